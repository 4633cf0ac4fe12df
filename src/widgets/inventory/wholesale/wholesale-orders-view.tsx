/*
 * Shows the wholesale orders in a list and connects its buttons to the dialogs that add, edit,
 * pay, print, delete and show them. InventoryList is given the server action by name, hands its
 * rows to the columns and rowActions, and supplies a reload function that is passed on to whatever
 * may change an order. The cells draw from the row's own record, while the details are read anew
 * with readDocument before they open. Texts are looked up when the view draws, not when the module
 * loads.
 */
import { S } from '../../../l10n/localization-service';
import { type JsonRecord, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { ReceiptIcon, WarningIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import type { PageProps } from '../../shell/layers/navigator';
import { payDocument } from '../bills/pay-document-dialog';
import { isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge } from '../documents/document-detail';
import { Total } from '../documents/document-head';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { amountIn, lineColumns, orderWords } from './wholesale-words';
import { editWholesaleOrder } from './wholesale-order-dialog';

type Reload = () => Promise<void>;

const type = 'wholesale_order';
const kind = documentKinds[type];
/**
 * Number, party, date and total are taken through facts, so the cells need not know the record's
 * field names for them.
 */
const of = ({ record }: InventoryRow): ReturnType<typeof facts> => facts(kind, record);

/**
 * The fallbacks use || so that an empty text also becomes a dash, not just a missing one. The paid
 * amount is read straight from the record, and amountIn turns what is not a number into 0.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('wholesale.order_no'), width: 'minmax(104px, 2fr)', cell: (row) => <Words><b>{of(row).number || '-'}</b></Words> },
  { key: 'customer', title: S('wholesale.customer_name'), width: 'minmax(72px, 2fr)', cell: (row) => <Words>{of(row).party || '-'}</Words> },
  { key: 'date', title: S('wholesale.order_date'), width: '112px', cell: (row) => of(row).date || '-' },
  { key: 'amount', title: S('wholesale.order_amount'), width: widthOf(116, 144), align: 'end', cell: (row) => amountIn('primary-dark', of(row).total) },
  { key: 'paid', title: S('wholesale.paid_amount'), width: widthOf(108, 136), align: 'end', cell: ({ record }) => amountIn('success', record.paid_amount) },
  { key: 'status', title: S('wholesale.status'), width: widthOf(88, 116), cell: ({ record }) => <StatusBadge words={orderWords()} status={said(kind, record)} /> },
];

/**
 * The right is checked at the moment of the click; without it the && ends there and no dialog
 * opens. A null record starts a new order.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('wholesale.add_order')} onAdd={() => may(kind.right) && editWholesaleOrder({ record: null, onSaved: reload })} />;

/** What the back office sells to wholesale customers, page by page; an order can be paid once it is approved. */
export const WholesaleOrdersView = ({ args }: PageProps) => (
  <InventoryList title={S('wholesale.order_management')} action="getWholesaleOrders" keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

/**
 * The five actions are there whatever the order's status, matching the actionCount given to the
 * list; what is not possible is decided on the click. Payment goes to the pay dialog for an
 * approved order. For another status it asks first, and a yes leads into the same edit step as the
 * edit button, with its check.
 */
function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  // isOpen decides whether this order may still be edited, and a false answer ends the action
  // before the dialog. The return type is unknown because the result is either that false or the
  // dialog's promise.
  const edit = (): unknown => isOpen(type, record, 'edit') && editWholesaleOrder({ record, onSaved: reload });
  return [
    { label: S('wholesale.view'), run: (isInSight) => show(record, isInSight) },
    { label: S('common.edit'), run: edit },
    { label: S('wholesale.payment'), kind: 'softGo', run: async () => (statusOf(kind, record) === 'approved' ? payDocument({ side: 'wholesale', record, reload }) : (await askToApprove()) && edit()) },
    { label: S('wholesale.print'), run: (isInSight) => printDocument(type, record, isInSight) },
    { label: S('common.delete'), kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

/**
 * The answer may be undefined as well as false; the payment action tests it with &&, so both leave
 * the order as it is.
 */
const askToApprove = (): Promise<boolean | undefined> => confirm({ title: S('wholesale.order_not_approved'), icon: <WarningIcon />, content: S('wholesale.order_not_approved_msg'), yes: S('wholesale.go_approve') });

/**
 * Everything shown comes from the document just read, not from the row, so the details can hold
 * lines and newer figures that the row lacks. If the reading gives nothing, no dialog opens.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  const sent = await readDocument(type, row, isInSight);
  if (!sent) return;
  const { number, party, date, total } = facts(kind, sent);
  void showDetail({
    title: `${S('wholesale.order_detail')} - ${number || '-'}`,
    icon: <ReceiptIcon />,
    heading: S('wholesale.order_info'),
    facts: [
      [S('wholesale.order_no'), number],
      [S('wholesale.customer_name'), party],
      [S('wholesale.order_date'), date],
      [S('wholesale.status'), <StatusBadge key="status" words={orderWords()} status={said(kind, sent)} />],
    ],
    linesHeading: S('wholesale.product_detail'),
    lines: linesOf(kind, sent),
    columns: lineColumns('wholesale.subtotal', 'primary-dark'),
    total: (
      <Total label={S('wholesale.total_amount')} color="primary-dark">
        ¥{Money.format(total)}
      </Total>
    ),
  });
}
