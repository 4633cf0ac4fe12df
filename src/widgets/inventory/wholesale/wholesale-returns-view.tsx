/*
 * Shows the wholesale returns in a list and connects its buttons to viewing, editing, printing,
 * approving and deleting them. InventoryList hands its rows to the columns and to rowActions, and
 * its reload function travels on to the steps that change a return. The status decides which
 * actions a row has: only a waiting return can be changed or approved from here. The details are
 * read anew with readDocument instead of being drawn from the row.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { UndoIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { approve, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';
import { Total } from '../documents/document-head';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editWholesaleReturn } from './wholesale-return-dialog';
import { amountIn, lineColumns } from './wholesale-words';

type Reload = () => Promise<void>;

const type = 'wholesale_return';
const kind = documentKinds[type];
/**
 * Spares the cells the record's own field names for number, party, date and total; the original
 * order number and the quantity are read from the record directly.
 */
const of = ({ record }: InventoryRow): ReturnType<typeof facts> => facts(kind, record);

/**
 * The quantity is return_quantity, or item_count where the former is null or missing. Because of
 * ?? a return_quantity of 0 stays 0 and does not fall back: with 0 and an item_count of 4 the cell
 * gets 0, with no return_quantity it gets 4. If real finds no number in it, 0 is shown.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('wholesale.return_no'), width: 'minmax(104px, 2fr)', cell: (row) => <Words><b>{of(row).number || '-'}</b></Words> },
  { key: 'customer', title: S('wholesale.customer_name'), width: 'minmax(64px, 2fr)', cell: (row) => <Words>{of(row).party || '-'}</Words> },
  { key: 'order', title: S('wholesale.original_order_no'), width: 'minmax(104px, 2fr)', cell: ({ record }) => <Words>{filledText(record.original_order_no) ?? '-'}</Words> },
  { key: 'quantity', title: S('wholesale.return_quantity'), width: widthOf(92, 112), align: 'end', cell: ({ record }) => <b style={{ color: 'var(--warning)' }}>{figureText(real(record.return_quantity ?? record.item_count) ?? 0)}</b> },
  { key: 'amount', title: S('wholesale.return_amount'), width: widthOf(116, 144), align: 'end', cell: (row) => amountIn('danger', of(row).total) },
  { key: 'status', title: S('wholesale.return_status'), width: widthOf(88, 116), cell: ({ record }) => <StatusBadge words={statusWords()} status={said(kind, record)} /> },
];

/**
 * The right is asked for on the click, and the dialog opens only if it is there.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('wholesale.add_return')} onAdd={() => may(kind.right) && editWholesaleReturn({ record: null, onSaved: reload })} />;

/** What wholesale customers give back, page by page; its approval puts the goods into stock again. */
export const WholesaleReturnsView = ({ args }: PageProps) => (
  <InventoryList title={S('wholesale.return_management')} action="getWholesaleReturns" keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

/**
 * Takes the whole row, not just its record, because the approval message needs the number that of
 * reads from the row.
 */
function rowActions(row: InventoryRow, reload: Reload): RowAction[] {
  const { record } = row;
  const see: RowAction = { label: S('wholesale.view'), run: (isInSight) => show(record, isInSight) };
  const print: RowAction = { label: S('wholesale.print'), run: (isInSight) => printDocument(type, record, isInSight) };
  // A return that no longer waits can only be looked at and printed. The list's actionCount of 5
  // stands for the longer set below.
  if (statusOf(kind, record) !== 'waiting') return [see, print];
  // Viewing and printing are the same two actions as in the short set, here in between the ones
  // that change the return. Editing still asks isOpen on the click, and editing, approving and
  // deleting get reload so that the list can follow the change.
  return [
    see,
    { label: S('common.edit'), run: () => isOpen(type, record, 'edit') && editWholesaleReturn({ record, onSaved: reload }) },
    print,
    { label: S('wholesale.audit'), kind: 'softGo', run: () => approve(type, record, S('wholesale.audit_confirm_msg', { returnNo: of(row).number }), reload) },
    { label: S('common.delete'), kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

/**
 * Opens nothing if the document could not be read. The details are not waited for, so the action
 * ends once they are on their way.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  const sent = await readDocument(type, row, isInSight);
  if (!sent) return;
  const { number, party, date, total } = facts(kind, sent);
  // The reason gets a line of its own only if there is one: the details then have five facts,
  // otherwise four, because spreading an empty array adds nothing. The "as const" keeps label and
  // reason a pair for the type checker.
  const reason = filledText(sent.return_reason);
  void showDetail({
    title: `${S('wholesale.return_detail')} - ${number || '-'}`,
    icon: <UndoIcon />,
    heading: S('wholesale.return_info'),
    facts: [
      [S('wholesale.return_no'), number],
      [S('wholesale.customer_name'), party],
      [S('wholesale.return_date'), date],
      [S('wholesale.return_status'), <StatusBadge key="status" words={statusWords()} status={said(kind, sent)} />],
      ...(reason ? [[S('wholesale.return_reason'), reason] as const] : []),
    ],
    linesHeading: S('wholesale.return_products'),
    // Of an order's lines, those that nobody gave back stand there with nothing.
    lines: linesOf(kind, sent).filter(({ quantity }) => quantity > 0),
    columns: lineColumns('wholesale.amount', 'danger'),
    total: (
      <Total label={S('wholesale.return_total')} color="danger">
        ¥{Money.format(total)}
      </Total>
    ),
  });
}
