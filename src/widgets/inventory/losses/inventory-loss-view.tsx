import { filledText, type JsonRecord, text } from '../../../models/read-json';
import { documentKinds, linesOf } from '../../../services/inventory/document-kinds';
import type { TableColumn } from '../../kit/virtual-table';
import { WarningIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { approve, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/document-form';
import { InventoryList, type InventoryRow, type RowAction } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editLoss } from './inventory-loss-dialog';

type Reload = () => Promise<void>;

const type = 'inventory_loss';
const shown = (value: unknown): string => filledText(value) ?? '-';
const statusOf = ({ audit_status }: JsonRecord): string => text(audit_status) ?? 'pending';
const numberOf = ({ loss_no }: JsonRecord): string => text(loss_no) ?? '';

const columns: readonly TableColumn<InventoryRow>[] = [
  { key: 'number', title: '报损单号', width: '2fr', cell: ({ record }) => <b>{shown(record.loss_no)}</b> },
  { key: 'date', title: '报损日期', width: '120px', cell: ({ record }) => shown(record.loss_date) },
  { key: 'operator', title: '操作员', width: '1fr', cell: ({ record }) => shown(record.operator_name) },
  { key: 'quantity', title: '商品数量', width: '110px', align: 'end', cell: ({ record }) => `${text(record.total_quantity ?? record.item_count) ?? 0} 件` },
  { key: 'amount', title: '报损金额', width: '120px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>¥{text(record.total_amount) ?? '0.00'}</b> },
  { key: 'status', title: '状态', width: '100px', cell: ({ record }) => <StatusBadge words={statusWords} status={statusOf(record)} /> },
];

const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel="新增报损" onAdd={() => may('inventory', 'loss', 'inventory.rights.loss') && editLoss({ record: null, onSaved: reload })} />;

/** Losses, page by page; their approval takes the goods off the stock. */
export const InventoryLossView = ({ args }: PageProps) => (
  <InventoryList
    title="库存报损管理"
    action="getInventoryLosses"
    keyword={text(args.keyword) ?? ''}
    columns={columns}
    rowActions={rowActions}
    actionCount={5}
    actions={pageButtons}
  />
);

function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  const isApproved = statusOf(record) === 'approved';
  return [
    { label: '查看', run: () => show(record) },
    ...(isApproved ? [] : [{ label: '编辑', run: () => isOpen(type, record, 'edit') && editLoss({ record, onSaved: reload }) }]),
    { label: '打印', run: () => printDocument(type, record) },
    ...(statusOf(record) === 'pending' ? [{ label: '审核', run: () => approve(type, record, `确定要审核通过报损单 "${numberOf(record)}" 吗？\n审核后将自动扣减库存。`, reload) }] : []),
    ...(isApproved ? [] : [{ label: '删除', kind: 'softDanger' as const, run: () => remove(type, record, reload) }]),
  ];
}

async function show(row: JsonRecord): Promise<void> {
  const loss = await readDocument(type, row);
  if (!loss) return;
  void showDetail({
    title: `报损详情 - ${shown(loss.loss_no)}`,
    icon: <WarningIcon />,
    heading: '报损信息',
    facts: [
      ['报损单号', shown(loss.loss_no)],
      ['报损日期', filledText(loss.loss_date) ?? shown(text(loss.created_at)?.split(' ')[0])],
      ['操作员', shown(loss.operator_name)],
      ['状态', <StatusBadge key="status" words={statusWords} status={shown(loss.audit_status ?? loss.status)} />],
      ['报损原因', shown(loss.loss_reason ?? loss.reason)],
    ],
    linesHeading: '报损商品',
    lines: linesOf(documentKinds[type], loss),
    columns: [
      { key: 'name', title: '商品名称', width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: '单位', width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: '报损数量', width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: '单价', width: '100px', align: 'end', cell: ({ price }) => `¥${price.toFixed(2)}` },
      { key: 'amount', title: '报损金额', width: '120px', align: 'end', cell: ({ amount }) => <b style={{ color: 'var(--danger)' }}>¥{amount.toFixed(2)}</b> },
    ],
    total: (
      <>
        报损总额：<b style={{ color: 'var(--danger)' }}>¥{text(loss.total_amount ?? loss.loss_amount) ?? '0.00'}</b>
      </>
    ),
  });
}
