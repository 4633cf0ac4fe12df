/*
 * Lists the deliveries of suppliers and offers the work that can be done on each. The list fetches
 * its rows by the action name and hands each row, with a way to reload, to the row actions. Those
 * open the edit dialog, the payment, the print or the deletion, and pass the reload on so that the
 * list can follow a change. The detail reads the document anew before it shows anything, as a row
 * serves only for the table and as a starting point.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, facts, linesOf, said, statusOf } from '../../../services/inventory/document-kinds';
import { Money } from '../../../utils/money';
import type { TableColumn } from '../../kit/virtual-table';
import { BoxIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { payDocument } from '../bills/pay-document-dialog';
import { isOpen, may, readDocument, remove } from '../documents/document-actions';
import { DocumentButtons } from '../documents/document-buttons';
import { showDetail, StatusBadge, type StatusWords } from '../documents/document-detail';
import { figureText } from '../documents/form-line';
import { Total } from '../documents/document-head';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { printDocument } from '../paper/print-document';
import { editPurchaseInbound } from './purchase-inbound-dialog';

type Reload = () => Promise<void>;

/**
 * This key picks the document kind and also goes to the shared reading, printing, opening and
 * deleting, so all of them speak of the same sort of document.
 */
const type = 'purchase_inbound';
const kind = documentKinds[type];
const shown = (value: unknown): string => filledText(value) ?? '-';
/**
 * An amount that is missing or can't be read counts as 0, so the column shows a figure in every
 * row.
 */
const yuan = (value: unknown): string => `¥${Money.format(real(value) ?? 0)}`;

/**
 * The status may come as an English code or as a Chinese word, and both lead to the same badge:
 * pending and 待审核 are one, approved and 已审核 another. A draft reads as waiting too. It is a
 * function so that the texts are looked up at each call and not once when the module loads.
 */
function words(): StatusWords {
  const waiting = [S('wholesale.status_pending_audit'), 'warning'] as const;
  const received = [S('documents.inbound.received'), 'success'] as const;
  return { draft: waiting, pending: waiting, 待审核: waiting, approved: received, 已审核: received, rejected: [S('wholesale.status_rejected'), 'danger'] };
}

/**
 * Made anew for each render, so the titles are looked up then. The cells read the raw record of
 * the row, and a missing text shows as a dash.
 */
const columns = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'number', title: S('documents.inbound.number'), width: 'minmax(104px, 2fr)', cell: ({ record }) => <Words><b style={{ color: 'var(--primary-dark)' }}>{shown(record.inbound_no)}</b></Words> },
  { key: 'supplier', title: S('inventory.suppliers.name'), width: 'minmax(72px, 2fr)', cell: ({ record }) => <Words>{shown(record.supplier_name)}</Words> },
  { key: 'date', title: S('documents.inbound.date'), width: '112px', cell: ({ record }) => shown(record.inbound_date) },
  { key: 'amount', title: S('documents.inbound.amount'), width: '116px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--primary-dark)' }}>{yuan(record.total_amount)}</b> },
  { key: 'paid', title: S('wholesale.paid_amount'), width: '108px', align: 'end', cell: ({ record }) => <span style={{ color: 'var(--success)' }}>{yuan(record.paid_amount)}</span> },
  { key: 'status', title: S('wholesale.status'), width: widthOf(88, 116), cell: ({ record }) => <StatusBadge words={words()} status={said(kind, record)} /> },
];

/**
 * The right is asked for at the touch, before the dialog opens; without it nothing further happens
 * here. A null record makes the dialog start a new delivery, and the list is read again once it is
 * saved.
 */
const pageButtons = (reload: Reload) => <DocumentButtons type={type} addLabel={S('documents.inbound.add')} onAdd={() => may(kind.right) && editPurchaseInbound({ record: null, onSaved: reload })} />;

/** Deliveries of suppliers, page by page. */
export const PurchaseInboundView = ({ args }: PageProps) => (
  <InventoryList title={S('documents.inbound.title')} action="getPurchaseInbound" keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={5} actions={pageButtons} />
);

/**
 * A waiting delivery has five actions: see, edit, pay, print and delete. Any other has four, as
 * editing falls away. The list is told to expect five, so an added action has to raise actionCount
 * as well.
 */
function rowActions({ record }: InventoryRow, reload: Reload): RowAction[] {
  // The same test also sets the look of the pay button, soft while the delivery waits and plain
  // afterwards. Paying itself is offered in both cases.
  const isWaiting = statusOf(kind, record) === 'waiting';
  return [
    { label: S('documents.see'), run: (isInSight) => show(record, isInSight) },
    ...(isWaiting ? [{ label: S('common.edit'), run: () => isOpen(type, record, 'edit') && editPurchaseInbound({ record, onSaved: reload }) }] : []),
    { label: S('bills.purchase.pay'), kind: isWaiting ? 'soft' : 'plain', run: () => payDocument({ side: 'purchase', record, reload }) },
    { label: S('wholesale.print'), run: (isInSight) => printDocument(type, record, isInSight) },
    { label: S('common.delete'), kind: 'softDanger', run: () => remove(type, record, reload) },
  ];
}

/**
 * Reads the whole document and shows it in a dialog. The number, day, total and lines all come
 * from this reading, not from the row, which may be older or hold less.
 */
async function show(row: JsonRecord, isInSight: IsInSight): Promise<void> {
  const sent = await readDocument(type, row, isInSight);
  // Without a document there is nothing to show, so no detail opens.
  if (!sent) return;
  // A document without a number gets a dash in the title.
  const { number, date, total } = facts(kind, sent);
  // The detail is not awaited: the action is done as soon as the dialog has been asked for.
  void showDetail({
    title: `${S('documents.inbound.detail')} - ${number || '-'}`,
    icon: <BoxIcon />,
    heading: S('documents.inbound.info'),
    facts: [
      [S('documents.inbound.number'), number],
      [S('inventory.suppliers.field'), shown(sent.supplier_name)],
      [S('documents.inbound.date'), date],
      [S('wholesale.status'), <StatusBadge key="status" words={words()} status={said(kind, sent)} />],
      [S('documents.staff'), shown(sent.operator_name)],
    ],
    linesHeading: S('documents.inbound.goods'),
    lines: linesOf(kind, sent),
    columns: [
      { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: ({ name }) => name || '-' },
      { key: 'unit', title: S('inventory.unit'), width: '72px', cell: ({ unit }) => unit },
      { key: 'quantity', title: S('wholesale.quantity'), width: '100px', align: 'end', cell: ({ quantity }) => figureText(quantity) },
      { key: 'price', title: S('inventory.cost_price'), width: '100px', align: 'end', cell: ({ price }) => `¥${Money.format(price)}` },
      { key: 'amount', title: S('wholesale.subtotal'), width: '120px', align: 'end', cell: ({ amount }) => <b>¥{Money.format(amount)}</b> },
    ],
    total: (
      <Total label={S('documents.inbound.total')} color="success">
        ¥{Money.format(total)}
      </Total>
    ),
  });
}
