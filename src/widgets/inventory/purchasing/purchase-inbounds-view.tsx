import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import type { BadgeColor } from '../../kit/badge';
import type { TableColumn } from '../../kit/virtual-table';
import { BoxIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { payDocument } from '../bills/pay-document-dialog';
import { isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge } from '../documents/document-detail';
import { figureText } from '../documents/document-form';
import { InventoryList, type InventoryRow, type RowAction } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editPurchaseInbound } from './purchase-inbound-dialog';

type Reload = () => Promise<void>;

const type = 'purchase_inbound';
const kind = documentKinds[type];
const shown = (value: unknown): string => filledText(value) ?? '-';
const yuan = (value: unknown): string => `¥${(real(value) ?? 0).toFixed(2)}`;
const waiting = ['待审核', 'warning'] as const;
const received = ['已入库', 'success'] as const;
const words: Readonly<Record<string, readonly [string, BadgeColor]>> = { draft: waiting, pending: waiting, 待审核: waiting, approved: received, 已审核: received, rejected: ['已拒绝', 'danger'] };

const columns: readonly TableColumn<InventoryRow>[] = [
  { key: 'number', title: '入库单号', width: '2fr', cell: ({ record }) => <b style={{ color: 'var(--primary-dark)' }}>{shown(record.inbound_no)}</b> },
  { key: 'supplier', title: '供应商名称', width: '2fr', cell: ({ record }) => shown(record.supplier_name) },
  { key: 'date', title: '入库日期', width: '112px', cell: ({ record }) => shown(record.inbound_date) },
  { key: 'amount', title: '入库金额', width: '104px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--primary-dark)' }}>{yuan(record.total_amount)}</b> },
  { key: 'paid', title: '已付金额', width: '104px', align: 'end', cell: ({ record }) => <span style={{ color: 'var(--success)' }}>{yuan(record.paid_amount)}</span> },
  { key: 'status', title: '状态', width: '88px', cell: ({ record }) => <StatusBadge words={words} status={said(kind, record)} /> },
];

const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel="新增入库" onAdd={() => may('purchase', 'inbound', 'inventory.tabs.purchase_inbound') && editPurchaseInbound({ record: null, onSaved: reload })} />;

/** Deliveries of suppliers, page by page. */
export const PurchaseInboundView = ({ args }: PageProps) => (
  <InventoryList title="采购入库管理" action="getPurchaseInbound" keyword={text(args.keyword) ?? ''} columns={columns} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  const isWaiting = statusOf(kind, record) === 'waiting';
  return [
    { label: '查看', run: () => show(record) },
    ...(isWaiting ? [{ label: '编辑', run: () => isOpen(type, record, 'edit') && editPurchaseInbound({ record, onSaved: reload }) }] : []),
    { label: '付款', kind: isWaiting ? 'soft' : 'plain', run: () => payDocument({ side: 'purchase', record, reload }) },
    { label: '打印', run: () => printDocument(type, record) },
    { label: '删除', kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

async function show(row: JsonRecord): Promise<void> {
  const sent = await readDocument(type, row);
  if (!sent) return;
  const { number, date, total } = facts(kind, sent);
  void showDetail({
    title: `入库详情 - ${number || '-'}`,
    icon: <BoxIcon />,
    heading: '入库信息',
    facts: [
      ['入库单号', number],
      ['供应商', shown(sent.supplier_name)],
      ['入库日期', date],
      ['状态', <StatusBadge key="status" words={words} status={said(kind, sent)} />],
      ['操作员', shown(sent.operator_name)],
    ],
    linesHeading: '入库商品',
    lines: linesOf(kind, sent),
    columns: [
      { key: 'name', title: '商品名称', width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: '单位', width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: '数量', width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: '进价', width: '100px', align: 'end', cell: ({ price }) => `¥${price.toFixed(2)}` },
      { key: 'amount', title: '小计', width: '120px', align: 'end', cell: ({ amount }) => <b>¥{amount.toFixed(2)}</b> },
    ],
    total: (
      <>
        入库总额：<b style={{ color: 'var(--success)' }}>¥{total.toFixed(2)}</b>
      </>
    ),
  });
}
