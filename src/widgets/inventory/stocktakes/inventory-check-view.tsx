/*
 * Lists the stocktakes, with actions to see, print, edit, approve or delete them. The columns read
 * the raw records of the list, whereas the detail view first reads the document and takes its
 * lines from there. What a row offers depends on its status, and the actions that change something
 * are handed `reload`, so that the list can show the result.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { CheckCircleIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { approve, isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, statusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { Difference, DifferenceAmount } from './difference';
import { checkTypes, editCheck } from './inventory-check-dialog';

type Reload = () => Promise<void>;

const type = 'inventory_check';
const kind = documentKinds[type];
/**
 * Where `filledText` finds nothing, a dash stands in, so that the cell is not left blank.
 */
const shown = (value: unknown): string => filledText(value) ?? '-';
/**
 * Decides whether a row may still be changed: `rowActions` offers edit, approve and delete for
 * these alone.
 */
const isWaiting = (record: JsonRecord): boolean => statusOf(kind, record) === 'waiting';
/** The server has more kinds than the form offers. */
const typeInList = ({ check_type }: JsonRecord): string => (check_type === 'full' || check_type === 'partial' || check_type === 'category' ? S(`documents.check.types.${check_type}`) : S('documents.check.partial'));
/**
 * Knows just the two kinds of the form, so a `category` check is called partial here, while the
 * list gives it a label of its own. The index relies on the order of `checkTypes`.
 */
const typeOf = ({ check_type }: JsonRecord): string => checkTypes()[check_type === 'full' ? 0 : 1]!.label;
/**
 * `??` passes over a missing total but keeps one of 0. A total that is there but cannot be read as
 * a number gives 0; the second field is not tried then.
 */
const amountOf = ({ total_diff_amount, diff_amount }: JsonRecord): number => real(total_diff_amount ?? diff_amount) ?? 0;

/**
 * The minus is written before the currency sign, so the amount itself is formatted without one:
 * -12.5 begins with `-¥`. The goods count falls back from `total_products` to `item_count`, and to
 * 0 without both.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('documents.check.number'), width: 'minmax(104px, 2fr)', cell: ({ record }) => <Words><b>{shown(record.check_no)}</b></Words> },
  { key: 'date', title: S('documents.check.date'), width: '112px', cell: ({ record }) => shown(record.check_date) },
  { key: 'type', title: S('documents.check.type'), width: widthOf(92, 116), cell: ({ record }) => typeInList(record) },
  { key: 'operator', title: S('documents.check.staff'), width: 'minmax(64px, 1fr)', cell: ({ record }) => <Words>{shown(record.operator_name)}</Words> },
  { key: 'quantity', title: S('documents.goods_count'), width: '92px', align: 'end', cell: ({ record }) => S('documents.pieces', { count: text(record.total_products ?? record.item_count) ?? 0 }) },
  { key: 'amount', title: S('documents.check.difference_amount'), width: '132px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>{amountOf(record) < 0 && '-'}¥{Money.format(Math.abs(amountOf(record)))}</b> },
];

/**
 * `may` is asked before the dialog opens, so without the right the button opens no form. A null
 * record stands for a new stocktake.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('documents.check.add')} onAdd={() => may(kind.right) && editCheck({ record: null, onSaved: reload })} />;

/** Stocktakes, page by page; their approval sets the stock to what was counted. */
export const InventoryCheckView = ({ args }: PageProps) => (
  <InventoryList title={S('documents.check.title')} action="getInventoryChecks" keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  const see: RowAction = { label: S('documents.see'), run: (isInSight) => show(record, isInSight) };
  const print: RowAction = { label: S('wholesale.print'), run: (isInSight) => printDocument(type, record, isInSight) };
  // A stocktake that is not waiting can be seen and printed, nothing more. A waiting one gets five
  // actions, the number that the list is given as `actionCount`, so the two have to be changed
  // together.
  if (!isWaiting(record)) return [see, print];
  return [
    see,
    { label: S('common.edit'), run: () => isOpen(type, record, 'edit') && editCheck({ record, onSaved: reload }) },
    { label: S('wholesale.audit'), run: () => approve(type, record, S('documents.check.approve', { number: text(record.check_no) ?? '' }), reload) },
    print,
    { label: S('common.delete'), kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

/**
 * When `readDocument` comes back with nothing, no detail opens. What is shown comes from the
 * document it read, not from the row. The difference is counted less book, so 7 against 10 gives
 * -3, while the amount is taken from the line as it stands.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  const check = await readDocument(type, row, isInSight);
  if (!check) return;
  void showDetail({
    title: `${S('documents.check.detail')} - ${shown(check.check_no)}`,
    icon: <CheckCircleIcon />,
    heading: S('documents.check.info'),
    facts: [
      [S('documents.check.number'), shown(check.check_no)],
      [S('documents.check.date'), facts(kind, check).date || '-'],
      [S('documents.check.type'), typeOf(check)],
      [S('wholesale.status'), <StatusBadge key="status" words={statusWords()} status={said(kind, check)} />],
    ],
    linesHeading: S('documents.check.goods'),
    lines: linesOf(kind, check),
    columns: [
      { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: S('inventory.unit'), width: '72px', cell: ({ unit }) => unit },
      { key: 'book', title: S('documents.check.book'), width: '90px', align: 'end', cell: ({ formerQuantity }) => figureText(formerQuantity) },
      { key: 'quantity', title: S('documents.check.counted'), width: '90px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'difference', title: S('documents.check.difference'), width: '104px', align: 'end', cell: ({ quantity, formerQuantity }) => <Difference value={quantity - formerQuantity} /> },
      { key: 'amount', title: S('documents.check.difference_amount'), width: '110px', align: 'end', cell: ({ amount }) => <DifferenceAmount value={amount} /> },
    ],
  });
}
