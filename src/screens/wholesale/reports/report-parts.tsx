/*
 * Draws the contents of the five report tabs from one WholesaleReport, which the parts only read.
 * Each part sets cards of figures on top, and most add a ranking or a list below. The debt part
 * alone starts a change: it takes a repayment and then asks its owner to read the report again.
 * Column lists are functions, so their titles are looked up when a part is drawn and not when the
 * module loads.
 */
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

/**
 * Ties a way of paying to its words and colour, so that the overview and the payment tab show the
 * same ways in the same order.
 */
interface Way {
  way: TradePayment;
  label: TextKey;
  /** Where it stands alone. */
  fullLabel: TextKey;
  color: string;
}

/**
 * The order here is the order on screen. The palette's names don't follow the ways: `credit` is
 * drawn in `colors.scan`, and `scan` in `colors.wechat`. Go by `way`, not by the colour's name.
 */
const ways: readonly Way[] = [
  { way: 'cash', label: 'traders.paid_cash', fullLabel: 'traders.paid_cash_detail', color: colors.cash },
  { way: 'scan', label: 'traders.paid_scan', fullLabel: 'traders.paid_scan_detail', color: colors.wechat },
  { way: 'credit', label: 'common.on_credit', fullLabel: 'traders.new_debt_note', color: colors.scan },
  { way: 'balance', label: 'traders.balance', fullLabel: 'traders.paid_balance_detail', color: colors.alipay },
];

/**
 * Without orders the average is 0, where a division would give NaN. Sales of 1200 in 8 orders give
 * 150.
 */
const average = ({ sales, orders }: WholesaleReport): string => money(orders ? sales / orders : 0);
const orderCount = ({ orders }: WholesaleReport): string => S('traders.orders_count', { count: orders });

/**
 * A profit of null means there is none to show: the figure is left out and the row has three
 * places instead of four. A profit of 0 is still shown. The share under each payment is its part
 * of everything paid, not of the sales.
 */
export const OverviewReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={report.profit === null ? 3 : 4}>
        <Figure label={S('traders.sales')} value={money(report.sales)} color={colors.wechat} note={orderCount(report)} />
        <Figure label={S('traders.average')} value={average(report)} color={colors.alipay} note={S('traders.customers_served', { count: report.customers })} />
        {report.profit !== null && <Figure label={S('traders.profit')} value={money(report.profit)} color={colors.cash} note={S('traders.margin', { rate: shareOf(report.profit, report.sales) })} />}
        <Figure label={S('traders.total_debt')} value={money(report.debt)} color={colors.scan} note={S('traders.debtors_count', { count: report.debtors.length })} />
      </Figures>
    </Card>
    <Card title={S('traders.payments')}>
      <Figures places={4}>
        {ways.map(({ way, label, color }) => (
          <Figure key={way} label={S(label)} value={money(report.paid[way])} color={color} note={`${shareOf(report.paid[way], paidInAll(report))}%`} />
        ))}
      </Figures>
    </Card>
    <div className={styles.rankings}>
      <Ranking title={bestOf('traders.best_customers', report.bestCustomers)} rows={report.bestCustomers} columns={customerColumns()} />
      <Ranking title={bestOf('traders.best_goods', report.bestGoods)} rows={report.bestGoods} columns={goodsColumns()} />
    </div>
  </>
);

/**
 * The number is the count of rows at hand, so a list of seven is headed TOP 7.
 */
const bestOf = (title: TextKey, { length }: readonly unknown[]): string => `${S(title)} · TOP ${length}`;

/**
 * Ranks the same customers as the overview, here with their phone numbers. The number of buyers is
 * its own figure in the report, not the length of this ranking.
 */
export const CustomerReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.customers_buying')} value={String(report.customers)} unit={S('traders.people')} color={colors.alipay} note={S('traders.customers_buying_note')} />
        <Figure label={S('traders.average')} value={average(report)} color={colors.wechat} note={S('traders.average_note')} />
        <Figure label={S('traders.debtors')} value={String(report.debtors.length)} unit={S('traders.people')} color={colors.cash} note={`${S('traders.total_debt')} ${money(report.debt)}`} />
      </Figures>
    </Card>
    <Ranking title={S('traders.customer_sales')} rows={report.bestCustomers} columns={customerColumns(true)} />
  </>
);

/**
 * The count of goods sold is also taken from the report and not from the rows below it, so the two
 * need not agree.
 */
export const ProductReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={2}>
        <Figure label={S('traders.goods_sold')} value={String(report.products)} unit={S('traders.kinds')} color={colors.alipay} note={S('traders.goods_sold_note')} />
        <Figure label={S('traders.sales_in_all')} value={money(report.sales)} color={colors.wechat} note={S('traders.orders_in_all', { count: report.orders })} />
      </Figures>
    </Card>
    <Ranking title={S('traders.goods_sales')} rows={report.bestGoods} columns={goodsColumns()} />
  </>
);

/**
 * `reload` is passed down to the button in each debtor's row, so the figures above are read again
 * along with the list. The debtors get a table in a box styled for them, not a `Ranking`, which
 * grows with its rows.
 */
export const DebtReport = ({ report, reload }: PartProps & { reload: () => void }) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.total_debt')} value={money(report.debt)} color={colors.scan} note={S('traders.debtors_note', { count: report.debtors.length })} />
        <Figure label={S('traders.new_debt')} value={money(report.newDebt)} color={colors.cash} note={S('traders.new_debt_note')} />
        <Figure label={S('traders.repaid')} value={money(report.repaid)} color={colors.wechat} note={S('traders.repaid_note')} />
      </Figures>
    </Card>
    <h3 className={styles.listTitle}>{S('traders.debtors_list', { count: report.debtors.length })}</h3>
    <div className={styles.debtors}>
      <VirtualTable columns={debtorColumns(reload)} rows={report.debtors} rowHeight={60} look="list" empty={<Notice icon={<CheckCircleIcon size={44} />} title={S('traders.no_debtors')} />} />
    </div>
  </>
);

/**
 * Uses the full labels, as each way stands alone here. All four shares are measured against the
 * same sum, the one shown as paid in all.
 */
export const PaymentReport = ({ report }: PartProps) => (
  <>
    <Card>
      <Figures places={3}>
        <Figure label={S('traders.paid_in_all')} value={money(paidInAll(report))} color={colors.wechat} />
        <Figure label={S('traders.orders')} value={String(report.orders)} unit={S('stats.unit_dan')} />
        <Figure label={S('traders.customers_count')} value={String(report.customers)} unit={S('traders.people')} />
      </Figures>
    </Card>
    <Card title={S('traders.payments')}>
      <Figures places={4}>
        {ways.map(({ way, fullLabel, color }) => (
          <PaidThisWay key={way} label={S(fullLabel)} color={color} paid={report.paid[way]} all={paidInAll(report)} />
        ))}
      </Figures>
    </Card>
  </>
);

function PaidThisWay({ label, color, paid, all }: { label: string; color: string; paid: number; all: number }) {
  // The share is a percentage, and the bar wants a fraction: 25 becomes a `--part` of 0.25. The
  // cast is there because React's style type doesn't know custom properties.
  const share = shareOf(paid, all);
  return (
    <div className={styles.way}>
      <Figure label={label} value={money(paid)} color={color} note={S('traders.share', { share })} />
      <i style={{ '--part': Number(share) / 100, color } as object} />
    </div>
  );
}

/** Ten rows need no scrolling of their own. */
function Ranking<Row>({ title, rows, columns }: { title: string; rows: readonly Row[]; columns: readonly TableColumn<Row>[] }) {
  // The box is made as high as its rows: ten give 46 + 440 = 486 pixels, three give 178, and an
  // empty table gets 140. The 44 must stay equal to the `rowHeight` below, or rows are cut off or
  // a gap is left.
  return (
    <Card title={title}>
      <div style={{ height: rows.length ? 46 + rows.length * 44 : 140 }}>
        <VirtualTable columns={columns} rows={rows} rowHeight={44} />
      </div>
    </Card>
  );
}

/**
 * Numbers the rows by their place, so the list must come already sorted, and equal amounts still
 * get different ranks. The row is `unknown` so that customers and goods can share the column.
 */
const rank = () => ({ key: 'rank', title: S('stats.ranking'), width: '60px', cell: (_row: unknown, index: number) => <b>{index + 1}</b> });

/**
 * A sale without a customer has no name and is shown as a passing customer. `??` keeps an empty
 * name as it is, while `||` turns an empty phone into a dash too. The `bdi` keeps the digits of a
 * phone in order inside right-to-left text. Without `hasPhone` an empty list is spread, so the
 * column is absent, not blank.
 */
const customerColumns = (hasPhone = false): readonly TableColumn<CustomerSales>[] => [
  rank(),
  { key: 'name', title: S('traders.name'), width: 'minmax(0, 2fr)', cell: ({ name }) => name ?? S('traders.passing_customer') },
  ...(hasPhone ? [{ key: 'phone', title: S('traders.short_phone'), width: '160px', cell: ({ phone }: CustomerSales) => <bdi dir="ltr">{phone || '-'}</bdi> }] : []),
  { key: 'orders', title: S('traders.orders'), width: '84px', align: 'end', cell: ({ orders }) => orders },
  { key: 'amount', title: S('traders.sales'), width: '140px', align: 'end', cell: ({ amount }) => <b>{money(amount)}</b> },
];

/**
 * The quantity is written together with its unit, as goods sold by different units stand in one
 * column.
 */
const goodsColumns = (): readonly TableColumn<BestSellers['best'][number]>[] => [
  rank(),
  { key: 'name', title: S('traders.goods'), width: 'minmax(0, 2fr)', cell: ({ name }) => name },
  { key: 'quantity', title: S('traders.quantity'), width: '110px', align: 'end', cell: ({ quantity, unit }) => quantityText(quantity, unit) },
  { key: 'sales', title: S('traders.sales'), width: '140px', align: 'end', cell: ({ sales }) => <b>{money(sales)}</b> },
];

async function repay({ id }: Debtor): Promise<void> {
  // The right is checked before anything is read, so whoever lacks it gets only the message.
  if (!shared(PermissionService).canManageCustomer) return tillMessages.noPermission('traders.rights');
  // The report's row only lends its id: the dialog needs the whole member, read at this moment. If
  // none is found, no dialog opens.
  const member = await getMemberById(id);
  if (member) await takeRepayment(member);
}

/**
 * Built with `reload` in hand, because the last column has to act and not only show.
 */
const debtorColumns = (reload: () => void): readonly TableColumn<Debtor>[] => [
  { key: 'name', title: S('traders.name'), width: 'minmax(0, 2fr)', cell: ({ name }) => <b>{name}</b> },
  { key: 'phone', title: S('traders.short_phone'), width: 'minmax(0, 1fr)', cell: ({ phone }) => <bdi dir="ltr">{phone || '-'}</bdi> },
  { key: 'debt', title: S('traders.debt_amount'), width: '180px', align: 'end', cell: ({ debt }) => <b className={styles.owed}>{money(debt)}</b> },
  {
    key: 'repay',
    title: S('marketing.operation'),
    width: '170px',
    align: 'center',
    // The report is read again once `repay` is done, even when it ended early for want of a right
    // or a member. If it throws, there is no reload.
    cell: (debtor) => (
      <TouchButton kind="softGo" size="small" onClick={() => repay(debtor).then(reload)}>
        {S('traders.repay')}
      </TouchButton>
    ),
  },
];
