import { integer, type JsonRecord, real, text } from '../../../models/read-json';
import { type BillSide, owed, readBills } from '../../../services/inventory/pay-bills';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { Badge, type BadgeColor } from '../../kit/badge';
import { TouchButton } from '../../kit/touch-button';
import type { TableColumn } from '../../kit/virtual-table';
import { DownloadIcon, PrinterIcon, ReceiptIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { showDetail } from '../documents/document-detail';
import { InventoryList, type InventoryRow, type RowAction } from '../inventory-list';
import { type PreviewColumn, previewPage } from '../page-preview';
import { billWords, yuan } from './bill-words';
import { payParty } from './pay-party-dialog';

type Reload = () => Promise<void>;

/** What a supplier or a customer is owed or owes in all, in cents. */
interface Sum {
  total: number;
  paid: number;
  /** As the server says, which may have forgiven some of it. */
  unpaid: number;
}

const cents = (value: unknown): number => Money.yuanToCents(real(value) ?? 0);

function sumOf({ total_amount, paid_amount, unpaid_amount }: JsonRecord): Sum {
  const [total, paid] = [cents(total_amount), cents(paid_amount)];
  return { total, paid, unpaid: real(unpaid_amount) === null ? total - paid : cents(unpaid_amount) };
}

function billStatus({ paid, unpaid }: Sum): readonly [text: string, color: BadgeColor] {
  if (paid <= 0) return ['未付款', 'danger'];
  return unpaid > 0 ? ['部分付款', 'warning'] : ['已结清', 'success'];
}

const nameOf = ({ supplier_name, customer_name }: JsonRecord): string => text(supplier_name ?? customer_name) ?? '';
const partyOf = ({ supplier_id, customer_id, id }: JsonRecord): number | null => integer(supplier_id ?? customer_id ?? id);
const countOf = ({ bill_count, inbound_count, order_count }: JsonRecord): string => `${text(bill_count ?? inbound_count ?? order_count) ?? 0} 笔`;

function viewOf(side: BillSide) {
  const words = billWords[side];
  const amount = (key: keyof Sum, title: string, color: string): TableColumn<InventoryRow> => ({ key, title, width: '116px', align: 'end', cell: ({ record }) => <b style={{ color: `var(--${color})` }}>{yuan(sumOf(record)[key])}</b> });
  const columns: readonly TableColumn<InventoryRow>[] = [
    { key: 'name', title: words.party, width: '2fr', cell: ({ record }) => <b>{nameOf(record) || '-'}</b> },
    { key: 'contact', title: '联系人', width: '1fr', cell: ({ record }) => text(record.contact_person) || '-' },
    { key: 'phone', title: '联系电话', width: '136px', cell: ({ record }) => text(record.phone) || '-' },
    { key: 'count', title: '账单数量', width: '92px', align: 'end', cell: ({ record }) => <Badge color="info">{countOf(record)}</Badge> },
    amount('total', words.total, 'primary-dark'),
    amount('paid', words.paid, 'success'),
    amount('unpaid', words.unpaid, 'danger'),
    { key: 'status', title: '账单状态', width: '100px', cell: ({ record }) => <Status sum={sumOf(record)} /> },
  ];
  const printed: readonly PreviewColumn<InventoryRow>[] = [
    { title: words.party, share: 2, cell: ({ record }) => nameOf(record) || '-' },
    { title: '账单数量', share: 1, cell: ({ record }) => countOf(record) },
    { title: words.total, share: 1.5, cell: ({ record }) => yuan(sumOf(record).total) },
    { title: words.paid, share: 1.5, cell: ({ record }) => yuan(sumOf(record).paid) },
    { title: words.unpaid, share: 1.5, cell: ({ record }) => yuan(sumOf(record).total - sumOf(record).paid) },
  ];
  const rowActions = ({ record }: InventoryRow, reload: Reload): RowAction[] => {
    const known = (work: (party: number) => unknown) => () => {
      const party = partyOf(record);
      return party === null ? ToastUtils.error('ID无效') : work(party);
    };
    const see: RowAction = { label: '明细', run: known((party) => showBills(side, party, nameOf(record))) };
    return sumOf(record).unpaid > 0 ? [see, { label: words.pay, kind: 'softGo', run: known((party) => payParty({ side, party, name: nameOf(record), reload })) }] : [see];
  };
  const pageButtons = (_reload: Reload, rows: readonly InventoryRow[]) => (
    <>
      <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info('导出功能开发中...')}>
        导出
      </TouchButton>
      <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={() => previewPage({ heading: words.list, columns: printed, rows })}>
        打印
      </TouchButton>
    </>
  );
  const action = side === 'purchase' ? 'getSupplierBills' : 'getCustomerReceivables';
  return ({ args }: PageProps) => <InventoryList title={words.title} action={action} keyword={text(args.keyword) ?? ''} columns={columns} rowActions={rowActions} actionCount={2} actions={pageButtons} />;
}

function Status({ sum }: { sum: Sum }) {
  const [word, color] = billStatus(sum);
  return <Badge color={color}>{word}</Badge>;
}

/** Settled ones too. */
async function showBills(side: BillSide, party: number, name: string): Promise<void> {
  const bills = await readBills(side, party).catch((error: unknown) => (ToastUtils.error(errorText(error) || '获取详情失败'), null));
  if (!bills) return;
  const { number, documentTotal } = billWords[side];
  void showDetail({
    title: `账单明细 - ${name}`,
    icon: <ReceiptIcon />,
    lines: bills,
    empty: '暂无账单记录',
    columns: [
      { key: 'number', title: number, width: '2fr', cell: (bill) => bill.number },
      { key: 'date', title: '日期', width: '120px', cell: ({ date }) => date },
      { key: 'total', title: documentTotal, width: '120px', align: 'end', cell: ({ total }) => yuan(total) },
      { key: 'paid', title: '已付金额', width: '120px', align: 'end', cell: ({ paid }) => <span style={{ color: 'var(--success)' }}>{yuan(paid)}</span> },
      { key: 'owed', title: '欠款金额', width: '120px', align: 'end', cell: (bill) => <b style={{ color: `var(--${owed(bill) > 0 ? 'danger' : 'success'})` }}>{yuan(owed(bill))}</b> },
    ],
  });
}

/** What the shop owes its suppliers for their inbounds: one row a supplier. */
export const SupplierBillsView = viewOf('purchase');

/** What wholesale customers owe the shop for the back office's orders. */
export const CustomerReceivablesView = viewOf('wholesale');
