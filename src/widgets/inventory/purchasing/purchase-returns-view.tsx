/*
 * Lists the returns to suppliers and offers the work on each of them. The page's list fetches the
 * rows; a row's actions first make sure that the record has an id and then hand it to the shared
 * reading, printing, deleting and approving, or to the edit dialog. Work that changes a return
 * gets the list's reload with it. The detail is filled from a fresh reading of the document.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, idOf, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { UndoIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { approveAtOnce, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';
import { Total } from '../documents/document-head';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editPurchaseReturn } from './purchase-return-dialog';

type Reload = () => Promise<void>;

/**
 * The kind behind this key tells the shared functions how to read the record's id, status, total
 * and lines.
 */
const type = 'purchase_return';
const kind = documentKinds[type];
/**
 * Stands in for a missing text with a dash, in the table and in the detail.
 */
const shown = (value: unknown): string => filledText(value) ?? '-';

/**
 * The quantity may come under two names: return_quantity is read only when total_quantity is null
 * or absent, so a total of 0 stays 0. The amount is taken through facts, like the total of the
 * detail, so both go by the same reading of a record.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('wholesale.return_no'), width: 'minmax(104px, 2fr)', cell: ({ record }) => <Words><b>{shown(record.return_no)}</b></Words> },
  { key: 'supplier', title: S('inventory.suppliers.name'), width: 'minmax(72px, 2fr)', cell: ({ record }) => <Words>{shown(record.supplier_name)}</Words> },
  { key: 'quantity', title: S('wholesale.return_quantity'), width: '100px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--warning)' }}>{figureText(real(record.total_quantity ?? record.return_quantity) ?? 0)}</b> },
  { key: 'amount', title: S('wholesale.return_amount'), width: '120px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(facts(kind, record).total)}</b> },
  { key: 'status', title: S('wholesale.return_status'), width: widthOf(88, 116), cell: ({ record }) => <StatusBadge words={statusWords()} status={said(kind, record)} /> },
];

/**
 * The right is asked for before the dialog opens. A null record begins a new return, and the list
 * is read again once it is saved.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('wholesale.add_return')} onAdd={() => may(kind.right) && editPurchaseReturn({ record: null, onSaved: reload })} />;

/** Goods on their way back to suppliers, page by page; the server takes them off the stock. */
export const PurchaseReturnsView = ({ args }: PageProps) => (
  <InventoryList title={S('documents.return.title')} action="getPurchaseReturns" keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

/**
 * What can be done depends on the status: a waiting return has five actions, any other just see
 * and print. Five is also the actionCount given to the list, and the two have to be changed
 * together.
 */
function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  /** Without one the server can't find it. */
  const known = (work: RowAction['run']): RowAction['run'] => (isInSight) => (idOf(record) === null ? ToastUtils.error(S('documents.return.id_missing')) : work(isInSight));
  // The id is looked for when the button is touched, not when the row is drawn. A record without
  // one therefore keeps its buttons, and touching them brings an error message in place of the
  // work.
  const see: RowAction = { label: S('documents.see'), run: known((isInSight) => show(record, isInSight)) };
  const print: RowAction = { label: S('wholesale.print'), run: known((isInSight) => printDocument(type, record, isInSight)) };
  // A return that no longer waits can't be edited, deleted or approved from here, so those actions
  // are left out instead of being shown and refused.
  if (statusOf(kind, record) !== 'waiting') return [see, print];
  return [
    see,
    { label: S('common.edit'), run: known(() => isOpen(type, record, 'edit') && editPurchaseReturn({ record, onSaved: reload })) },
    print,
    { label: S('common.delete'), kind: 'softDanger', run: known(() => remove(type, record, reload)) },
    { label: S('wholesale.audit'), run: known(() => approveAtOnce(type, record, reload)) },
  ];
}

/**
 * Fetches the document and opens its detail. The row serves to find it; everything shown comes
 * from what was read.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  // The reading takes time, so isInSight goes along to tell whether the row's page is still being
  // looked at.
  const sent = await readDocument(type, row, isInSight);
  // No document means no detail, and nothing more is said here.
  if (!sent) return;
  // Facts gives the number, the day and the total in one shape, whatever the fields of this kind
  // are called.
  const { number, date, total } = facts(kind, sent);
  // The badge takes the status from the document just read, so it can differ from the one in the
  // row if the return was approved in between. The call is not awaited.
  void showDetail({
    title: `${S('wholesale.return_detail')} - ${number || '-'}`,
    icon: <UndoIcon />,
    heading: S('wholesale.return_info'),
    facts: [
      [S('wholesale.return_no'), number],
      [S('inventory.suppliers.field'), shown(sent.supplier_name)],
      [S('wholesale.return_date'), date],
      [S('wholesale.status'), <StatusBadge key="status" words={statusWords()} status={said(kind, sent)} />],
      [S('documents.return.inbound'), shown(sent.inbound_no)],
    ],
    linesHeading: S('wholesale.return_products'),
    lines: linesOf(kind, sent),
    columns: [
      { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: S('inventory.unit'), width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: S('wholesale.quantity'), width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: S('wholesale.unit_price'), width: '100px', align: 'end', cell: ({ price }) => `¥${Money.format(price)}` },
      { key: 'amount', title: S('wholesale.amount'), width: '120px', align: 'end', cell: ({ amount }) => <b style={{ color: 'var(--danger)' }}>¥{Money.format(amount)}</b> },
    ],
    total: (
      <Total label={S('wholesale.return_total')} color="danger">
        ¥{Money.format(total)}
      </Total>
    ),
  });
}
