import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import type { TableColumn } from '../../kit/virtual-table';
import { CheckCircleIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { approve, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/document-form';
import { InventoryList, type InventoryRow, type RowAction } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { Difference, DifferenceAmount } from './difference';
import { checkTypes, editCheck } from './inventory-check-dialog';

type Reload = () => Promise<void>;

const type = 'inventory_check';
const kind = documentKinds[type];
const shown = (value: unknown): string => filledText(value) ?? '-';
const isWaiting = (record: JsonRecord): boolean => statusOf(kind, record) === 'waiting';
/** The server has more kinds than the form offers. */
const typesInList: Readonly<Record<string, string>> = { full: '全盘盘点', partial: '单品盘点', category: '分类盘点' };
const typeOf = ({ check_type }: JsonRecord): string => checkTypes[check_type === 'full' ? 0 : 1]!.label;
const yuan = (value: unknown): string => `¥${(real(value) ?? 0).toFixed(2)}`;

const columns: readonly TableColumn<InventoryRow>[] = [
  { key: 'number', title: '盘点单号', width: '2fr', cell: ({ record }) => <b>{shown(record.check_no)}</b> },
  { key: 'date', title: '盘点日期', width: '120px', cell: ({ record }) => shown(record.check_date) },
  { key: 'type', title: '盘点类型', width: '100px', cell: ({ record }) => typesInList[text(record.check_type) ?? ''] ?? '抽盘' },
  { key: 'operator', title: '盘点员工', width: '1fr', cell: ({ record }) => shown(record.operator_name) },
  { key: 'quantity', title: '商品数量', width: '100px', align: 'end', cell: ({ record }) => `${text(record.total_products ?? record.item_count) ?? 0} 件` },
  { key: 'amount', title: '差异金额', width: '120px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>{yuan(record.total_diff_amount ?? record.diff_amount)}</b> },
];

const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel="新增盘点" onAdd={() => may('inventory', 'stocktake', 'inventory.rights.stocktake') && editCheck({ record: null, onSaved: reload })} />;

/** Stocktakes, page by page; their approval sets the stock to what was counted. */
export const InventoryCheckView = ({ args }: PageProps) => (
  <InventoryList title="库存盘点管理" action="getInventoryChecks" keyword={text(args.keyword) ?? ''} columns={columns} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  const see: RowAction = { label: '查看', run: () => show(record) };
  const print: RowAction = { label: '打印', run: () => printDocument(type, record) };
  if (!isWaiting(record)) return [see, print];
  return [
    see,
    { label: '编辑', run: () => isOpen(type, record, 'edit') && editCheck({ record, onSaved: reload }) },
    { label: '审核', run: () => approve(type, record, `确定要审核通过盘点单 "${text(record.check_no) ?? ''}" 吗？\n审核后将自动调整库存。`, reload) },
    print,
    { label: '删除', kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

async function show(row: JsonRecord): Promise<void> {
  const check = await readDocument(type, row);
  if (!check) return;
  void showDetail({
    title: `盘点详情 - ${shown(check.check_no)}`,
    icon: <CheckCircleIcon />,
    heading: '盘点信息',
    facts: [
      ['盘点单号', shown(check.check_no)],
      ['盘点日期', facts(kind, check).date || '-'],
      ['盘点类型', typeOf(check)],
      ['状态', <StatusBadge key="status" words={statusWords} status={said(kind, check)} />],
    ],
    linesHeading: '盘点商品',
    lines: linesOf(kind, check),
    columns: [
      { key: 'name', title: '商品名称', width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: '单位', width: '72px', cell: ({ unit }) => unit },
      { key: 'book', title: '账面', width: '90px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
      { key: 'quantity', title: '实盘', width: '90px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'difference', title: '差异', width: '90px', align: 'end', cell: ({ quantity, formerQuantity }) => <Difference value={quantity - formerQuantity} /> },
      { key: 'amount', title: '差异金额', width: '110px', align: 'end', cell: ({ amount }) => <DifferenceAmount value={amount} /> },
    ],
  });
}
