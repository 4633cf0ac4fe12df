/*
 * Lists losses and offers what can be done with them: see, edit, print, approve, delete.
 * `InventoryLossView` gives `InventoryList` the columns, the buttons of the page and `rowActions`,
 * and the list does the reading by page. Actions that change something are handed the list's
 * `reload`, so that the rows can follow. Seeing a loss reads the document anew, as the detail is
 * drawn from that answer and not from the row.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { WarningIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { approve, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';
import { Total } from '../documents/document-head';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editLoss } from './inventory-loss-dialog';

type Reload = () => Promise<void>;

/**
 * The one key for this kind of document: the rights, the reading, the printing and the removal are
 * all asked with it or with `kind`.
 */
const type = 'inventory_loss';
const kind = documentKinds[type];
/**
 * For display only: a dash stands where there is no text, so don't send its result back or compare
 * it.
 */
const shown = (value: unknown): string => filledText(value) ?? '-';
/**
 * A record without a status counts as pending, and so can be edited, approved and deleted.
 */
const statusOf = ({ audit_status }: JsonRecord): string => text(audit_status) ?? 'pending';
const numberOf = ({ loss_no }: JsonRecord): string => text(loss_no) ?? '';

/**
 * A function, so that titles and widths are looked up again at each render. The count prefers
 * `total_quantity`, where 0 is kept, then takes `item_count`, then 0: a record with just an
 * `item_count` of 3 shows 3.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('documents.loss.number'), width: 'minmax(104px, 2fr)', cell: ({ record }) => <Words><b>{shown(record.loss_no)}</b></Words> },
  { key: 'date', title: S('documents.loss.date'), width: '112px', cell: ({ record }) => shown(record.loss_date) },
  { key: 'operator', title: S('documents.staff'), width: 'minmax(64px, 1fr)', cell: ({ record }) => <Words>{shown(record.operator_name)}</Words> },
  { key: 'quantity', title: S('documents.goods_count'), width: '92px', align: 'end', cell: ({ record }) => S('documents.pieces', { count: figureText(real(record.total_quantity ?? record.item_count) ?? 0) }) },
  { key: 'amount', title: S('documents.loss.amount'), width: '116px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(facts(kind, record).total)}</b> },
  { key: 'status', title: S('wholesale.status'), width: widthOf(88, 116), cell: ({ record }) => <StatusBadge words={statusWords()} status={statusOf(record)} /> },
];

/**
 * The right is asked at the click; without it no dialog opens. A null record makes the form start
 * a new loss.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('documents.loss.add')} onAdd={() => may(kind.right) && editLoss({ record: null, onSaved: reload })} />;

/** Losses, page by page; their approval takes the goods off the stock. */
export const InventoryLossView = ({ args }: PageProps) => (
  <InventoryList
    title={S('documents.loss.title')}
    action="getInventoryLosses"
    keyword={text(args.keyword) ?? ''}
    columns={columns()}
    rowActions={rowActions}
    actionCount={5}
    actions={pageButtons}
  />
);

/**
 * The status decides the buttons: approved leaves two (see, print), pending has five, and another
 * one such as draft has four, without approval. Five is the `actionCount` above, which makes the
 * column 348px wide in Chinese and 408px otherwise; a sixth button needs that number raised. The
 * list uses labels as React keys, so they must differ within a row.
 */
function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  const isApproved = statusOf(record) === 'approved';
  return [
    { label: S('documents.see'), run: (isInSight) => show(record, isInSight) },
    ...(isApproved ? [] : [{ label: S('common.edit'), run: () => isOpen(type, record, 'edit') && editLoss({ record, onSaved: reload }) }]),
    { label: S('wholesale.print'), run: (isInSight) => printDocument(type, record, isInSight) },
    ...(statusOf(record) === 'pending' ? [{ label: S('wholesale.audit'), run: () => approve(type, record, S('documents.loss.approve', { number: numberOf(record) }), reload) }] : []),
    ...(isApproved ? [] : [{ label: S('common.delete'), kind: 'softDanger' as const, run: () => remove(type, record, reload) }]),
  ];
}

/**
 * Reads the loss in full and shows it. `isInSight` goes along to the reading, because the list may
 * have left the screen before the server answers.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  const loss = await readDocument(type, row, isInSight);
  // Without a document there is nothing to show, and the action ends quietly here.
  if (!loss) return;
  // Not awaited: `show` is done once the detail is asked for, not when it is closed. Several facts
  // have a second source: the day falls back to the part of `created_at` before its first space,
  // the status to `status`, the reason to `reason`.
  void showDetail({
    title: `${S('documents.loss.detail')} - ${shown(loss.loss_no)}`,
    icon: <WarningIcon />,
    heading: S('documents.loss.info'),
    facts: [
      [S('documents.loss.number'), shown(loss.loss_no)],
      [S('documents.loss.date'), filledText(loss.loss_date) ?? shown(text(loss.created_at)?.split(' ')[0])],
      [S('documents.staff'), shown(loss.operator_name)],
      [S('wholesale.status'), <StatusBadge key="status" words={statusWords()} status={shown(loss.audit_status ?? loss.status)} />],
      [S('documents.loss.reason'), shown(loss.loss_reason ?? loss.reason)],
    ],
    linesHeading: S('documents.loss.goods'),
    lines: linesOf(kind, loss),
    columns: [
      { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: S('inventory.unit'), width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: S('documents.loss.quantity'), width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: S('wholesale.unit_price'), width: '100px', align: 'end', cell: ({ price }) => `¥${Money.format(price)}` },
      { key: 'amount', title: S('documents.loss.amount'), width: '120px', align: 'end', cell: ({ amount }) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(amount)}</b> },
    ],
    total: (
      <Total label={S('documents.loss.total')} color="danger">
        ¥{Money.format(facts(kind, loss).total)}
      </Total>
    ),
  });
}
