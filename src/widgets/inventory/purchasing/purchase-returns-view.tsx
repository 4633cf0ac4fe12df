import { filledText, type JsonRecord, text } from '../../../models/read-json';
import { documentKinds, facts, idOf, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import type { TableColumn } from '../../kit/virtual-table';
import { UndoIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { approveAtOnce, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/document-form';
import { InventoryList, type InventoryRow, type RowAction } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editPurchaseReturn } from './purchase-return-dialog';

type Reload = () => Promise<void>;

const type = 'purchase_return';
const kind = documentKinds[type];
const shown = (value: unknown): string => filledText(value) ?? '-';

const columns: readonly TableColumn<InventoryRow>[] = [
  { key: 'number', title: '退货单号', width: '2fr', cell: ({ record }) => <b>{shown(record.return_no)}</b> },
  { key: 'supplier', title: '供应商名称', width: '2fr', cell: ({ record }) => shown(record.supplier_name) },
  { key: 'quantity', title: '退货数量', width: '100px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--warning)' }}>{text(record.total_quantity ?? record.return_quantity) ?? 0}</b> },
  { key: 'amount', title: '退货金额', width: '120px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>¥{facts(kind, record).total.toFixed(2)}</b> },
  { key: 'status', title: '退货状态', width: '100px', cell: ({ record }) => <StatusBadge words={statusWords} status={said(kind, record)} /> },
];

const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel="新增退货" onAdd={() => may('purchase', 'return', 'inventory.rights.purchase_return') && editPurchaseReturn({ record: null, onSaved: reload })} />;

/** Goods on their way back to suppliers, page by page; the server takes them off the stock. */
export const PurchaseReturnsView = ({ args }: PageProps) => (
  <InventoryList title="采购退货管理" action="getPurchaseReturns" keyword={text(args.keyword) ?? ''} columns={columns} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  /** Without one the server can't find it. */
  const known = (work: () => unknown) => () => (idOf(record) === null ? ToastUtils.error('无效操作：退货单ID为空') : work());
  const see: RowAction = { label: '查看', run: known(() => show(record)) };
  const print: RowAction = { label: '打印', run: known(() => printDocument(type, record)) };
  if (statusOf(kind, record) !== 'waiting') return [see, print];
  return [
    see,
    { label: '编辑', run: known(() => isOpen(type, record, 'edit') && editPurchaseReturn({ record, onSaved: reload })) },
    print,
    { label: '删除', kind: 'softDanger', run: known(() => remove(type, record, reload)) },
    { label: '审核', run: known(() => approveAtOnce(type, record, reload)) },
  ];
}

async function show(row: JsonRecord): Promise<void> {
  const sent = await readDocument(type, row);
  if (!sent) return;
  const { number, date, total } = facts(kind, sent);
  void showDetail({
    title: `退货详情 - ${number || '-'}`,
    icon: <UndoIcon />,
    heading: '退货信息',
    facts: [
      ['退货单号', number],
      ['供应商', shown(sent.supplier_name)],
      ['退货日期', date],
      ['状态', <StatusBadge key="status" words={statusWords} status={said(kind, sent)} />],
      ['关联入库单', shown(sent.inbound_no)],
    ],
    linesHeading: '退货商品',
    lines: linesOf(kind, sent),
    columns: [
      { key: 'name', title: '商品名称', width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: '单位', width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: '数量', width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: '单价', width: '100px', align: 'end', cell: ({ price }) => `¥${price.toFixed(2)}` },
      { key: 'amount', title: '金额', width: '120px', align: 'end', cell: ({ amount }) => <b style={{ color: 'var(--danger)' }}>¥{amount.toFixed(2)}</b> },
    ],
    total: (
      <>
        退货总额：<b style={{ color: 'var(--danger)' }}>¥{total.toFixed(2)}</b>
      </>
    ),
  });
}
