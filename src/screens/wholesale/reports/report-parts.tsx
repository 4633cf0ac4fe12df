import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { getMemberById } from '../../../services/members/member-lookups';
import { PermissionService } from '../../../services/session/permission-service';
import { paidInAll, quantityText, shareOf } from '../../../services/statistics/wholesale-report-paper';
import type { CustomerSales, Debtor, TradePayment, WholesaleReport } from '../../../services/statistics/wholesale-report';
import type { BestSellers } from '../../../services/statistics/sold-goods';
import { shared } from '../../../utils/registry';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { Notice } from '../../../widgets/kit/notice';
import { TouchButton } from '../../../widgets/kit/touch-button';
import { type TableColumn, VirtualTable } from '../../../widgets/kit/virtual-table';
import { CheckCircleIcon } from '../../../widgets/shell/icons';
import { takeRepayment } from '../../../widgets/wholesale/customers/repayment-dialog';
import { Card, colors, Figure, Figures } from '../../statistics/figures';
import { money } from '../../statistics/formats';
import styles from './reports-view.module.css';

interface PartProps {
  report: WholesaleReport;
}

const ways = [
  ['cash', 'traders.paid_cash', colors.cash],
  ['scan', 'traders.paid_scan', colors.wechat],
  ['credit', 'common.on_credit', colors.scan],
  ['balance', 'traders.balance', colors.alipay],
] as const satisfies readonly (readonly [TradePayment, TextKey, string])[];

const average = ({ sales, orders }: WholesaleReport): string => money(orders ? sales / orders : 0);
const orderCount = ({ orders }: WholesaleReport): string => S('traders.orders_count', { count: orders });

export const OverviewReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={4}>
        <Figure label={S('traders.sales')} value={money(report.sales)} color={colors.wechat} note={orderCount(report)} />
        <Figure label={S('traders.average')} value={average(report)} color={colors.alipay} note={S('traders.customers_served', { count: report.customers })} />
        <Figure label={S('traders.profit')} value={money(report.profit)} color={colors.cash} note={S('traders.margin', { rate: shareOf(report.profit, report.sales) })} />
        <Figure label={S('traders.total_debt')} value={money(report.debt)} color={colors.scan} note={S('traders.debtors_count', { count: report.debtors.length })} />
      </Figures>
    </Card>
    <Payments report={report} />
    <div className={styles.rankings}>
      <Ranking title={S('traders.best_customers')} rows={report.bestCustomers} columns={customerColumns()} />
      <Ranking title={S('traders.best_goods')} rows={report.bestGoods} columns={goodsColumns()} />
    </div>
  </>
);

const Payments = ({ report }: PartProps) => (
  <Card title={S('traders.payments')}>
    <Figures places={4}>
      {ways.map(([way, label, color]) => (
        <Figure key={way} label={S(label)} value={money(report.paid[way])} color={color} note={`${shareOf(report.paid[way], paidInAll(report))}%`} />
      ))}
    </Figures>
  </Card>
);

export const CustomerReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.customers_buying')} value={String(report.customers)} color={colors.alipay} />
        <Figure label={S('traders.average')} value={average(report)} color={colors.wechat} />
        <Figure label={S('traders.owing')} value={String(report.debtors.length)} color={colors.cash} note={`${S('traders.total_debt')} ${money(report.debt)}`} />
      </Figures>
    </Card>
    <Ranking title={S('traders.best_customers')} rows={report.bestCustomers} columns={customerColumns(true)} />
  </>
);

export const ProductReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={2}>
        <Figure label={S('traders.goods_sold')} value={String(report.products)} color={colors.alipay} />
        <Figure label={S('traders.sales')} value={money(report.sales)} color={colors.wechat} note={orderCount(report)} />
      </Figures>
    </Card>
    <Ranking title={S('traders.best_goods')} rows={report.bestGoods} columns={goodsColumns()} />
  </>
);

export const DebtReport = ({ report, reload }: PartProps & { reload: () => void }) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.total_debt')} value={money(report.debt)} color={colors.scan} note={S('traders.debtors_count', { count: report.debtors.length })} />
        <Figure label={S('traders.new_debt')} value={money(report.newDebt)} color={colors.cash} />
        <Figure label={S('traders.repaid')} value={money(report.repaid)} color={colors.wechat} />
      </Figures>
    </Card>
    <div className={styles.debtors}>
      <VirtualTable columns={debtorColumns(reload)} rows={report.debtors} rowHeight={60} look="list" empty={<Notice icon={<CheckCircleIcon size={44} />} title={S('traders.no_debtors')} />} />
    </div>
  </>
);

export const PaymentReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.paid_in_all')} value={money(paidInAll(report))} color={colors.wechat} />
        <Figure label={S('traders.orders')} value={String(report.orders)} />
        <Figure label={S('traders.customers_buying')} value={String(report.customers)} />
      </Figures>
    </Card>
    <Payments report={report} />
  </>
);

/** Ten rows need no scrolling of their own. */
function Ranking<Row>({ title, rows, columns }: { title: string; rows: readonly Row[]; columns: readonly TableColumn<Row>[] }) {
  return (
    <Card title={title}>
      <div style={{ height: rows.length ? 46 + rows.length * 44 : 140 }}>
        <VirtualTable columns={columns} rows={rows} rowHeight={44} />
      </div>
    </Card>
  );
}

const rank = { key: 'rank', title: '', width: '40px', cell: (_row: unknown, index: number) => <b>{index + 1}</b> } as const;

const customerColumns = (hasPhone = false): readonly TableColumn<CustomerSales>[] => [
  rank,
  { key: 'name', title: S('traders.customer'), width: 'minmax(0, 2fr)', cell: ({ name }) => name ?? S('traders.passing_customer') },
  ...(hasPhone ? [{ key: 'phone', title: S('traders.phone'), width: '160px', cell: ({ phone }: CustomerSales) => <bdi dir="ltr">{phone || '-'}</bdi> }] : []),
  { key: 'orders', title: S('traders.orders'), width: '84px', align: 'end', cell: ({ orders }) => orders },
  { key: 'amount', title: S('traders.sales'), width: '140px', align: 'end', cell: ({ amount }) => <b>{money(amount)}</b> },
];

const goodsColumns = (): readonly TableColumn<BestSellers['best'][number]>[] => [
  rank,
  { key: 'name', title: S('traders.goods'), width: 'minmax(0, 2fr)', cell: ({ name }) => name },
  { key: 'quantity', title: S('traders.quantity'), width: '110px', align: 'end', cell: ({ quantity, unit }) => quantityText(quantity, unit) },
  { key: 'sales', title: S('traders.sales'), width: '140px', align: 'end', cell: ({ sales }) => <b>{money(sales)}</b> },
];

async function repay({ id }: Debtor): Promise<void> {
  if (!shared(PermissionService).canManageCustomer) return tillMessages.noPermission('traders.rights');
  const member = await getMemberById(id);
  if (member) await takeRepayment(member);
}

const debtorColumns = (reload: () => void): readonly TableColumn<Debtor>[] => [
  { key: 'name', title: S('traders.customer'), width: 'minmax(0, 2fr)', cell: ({ name }) => <b>{name}</b> },
  { key: 'phone', title: S('traders.phone'), width: 'minmax(0, 1fr)', cell: ({ phone }) => <bdi dir="ltr">{phone || '-'}</bdi> },
  { key: 'debt', title: S('traders.debt'), width: '180px', align: 'end', cell: ({ debt }) => <b className={styles.owed}>{money(debt)}</b> },
  {
    key: 'repay',
    title: '',
    width: '170px',
    align: 'center',
    cell: (debtor) => (
      <TouchButton kind="softGo" size="small" onClick={() => repay(debtor).then(reload)}>
        {S('traders.repay')}
      </TouchButton>
    ),
  },
];
