/*
 * Makes two list pages from one recipe, one for suppliers and one for wholesale customers,
 * differing in their words and in the server action that fills them. Each row is a raw record from
 * the server, and its money is turned into cents by sumOf whenever a cell, a print or an action
 * needs it. From a row the single bills can be opened, or paid while something is still unpaid;
 * the payment dialog is given the list's reload.
 */
import { S } from '../../../l10n/localization-service';
import { integer, type JsonRecord, real, text } from '../../../models/read-json';
import { partyOf } from '../../../services/inventory/document-kinds';
import { type BillSide, owed, readBills } from '../../../services/inventory/pay-bills';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { Badge, type BadgeColor } from '../../kit/badge';
import { TouchButton } from '../../kit/touch-button';
import type { TableColumn } from '../../kit/virtual-table';
import { DownloadIcon, PrinterIcon, ReceiptIcon } from '../../shell/icons';
import type { PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { showDetail } from '../documents/document-detail';
import { InventoryList, type InventoryRow, type IsInSight, type RowAction, widthOf, Words } from '../inventory-list';
import { type PreviewColumn, previewPage } from '../page-preview';
import { yuan } from './bill-words';
import { payParty } from './pay-party-dialog';

type Reload = () => Promise<void>;

/** What a supplier or a customer is owed or owes in all, in cents. */
interface Sum {
  total: number;
  paid: number;
  /** As the server says, which may have forgiven some of it. */
  unpaid: number;
}

/**
 * An amount that is missing or can't be read counts as zero.
 */
const cents = (value: unknown): number => Money.yuanToCents(real(value) ?? 0);

function sumOf({ total_amount, paid_amount, unpaid_amount }: JsonRecord): Sum {
  const [total, paid] = [cents(total_amount), cents(paid_amount)];
  // The server's figure wins whenever there is one, even a zero. For a total of 100 and 30 paid,
  // no figure gives 10000 - 3000 = 7000 cents, while a figure of 50 gives 5000.
  return { total, paid, unpaid: real(unpaid_amount) === null ? total - paid : cents(unpaid_amount) };
}

function billStatus({ paid, unpaid }: Sum): readonly [text: string, color: BadgeColor] {
  if (paid <= 0) return [S('bills.status_unpaid'), 'danger'];
  // Judged by what is unpaid and not by total against paid: 3000 paid of 10000 is partial with
  // 7000 unpaid, but settled if the server says that 0 is left.
  return unpaid > 0 ? [S('wholesale.status_partial'), 'warning'] : [S('bills.status_settled'), 'success'];
}

/**
 * Empty when neither name is there; the table and the print then put a dash.
 */
const nameOf = ({ supplier_name, customer_name }: JsonRecord): string => text(supplier_name ?? customer_name) ?? '';
/**
 * The row's own id serves where the record names no party. Null is possible and is dealt with when
 * an action is run.
 */
const idOf = (record: JsonRecord): number | null => partyOf(record) ?? integer(record.id);
/**
 * The number goes by a different name depending on the record, so the first that is present is
 * taken, and 0 if none is.
 */
const countOf = ({ bill_count, inbound_count, order_count }: JsonRecord): string => S('bills.bills', { count: text(bill_count ?? inbound_count ?? order_count) ?? 0 });

/**
 * Called once for each side when the module loads, never during a render: a component made anew
 * each time would be mounted afresh and lose its state. Columns and print are functions for a
 * related reason, as their words are looked up only when they are needed.
 */
function viewOf(side: BillSide) {
  // The key both names the column and picks the figure out of the sum, so it has to be a field of
  // Sum. The colour is the name of a CSS variable without its dashes.
  const amount = (key: keyof Sum, title: string, color: string): TableColumn<InventoryRow> => ({ key, title, width: '116px', align: 'end', cell: ({ record }) => <b style={{ color: `var(--${color})` }}>{yuan(sumOf(record)[key])}</b> });
  const columns = (): readonly TableColumn<InventoryRow>[] => [
    { key: 'name', title: S(`bills.${side}.party`), width: 'minmax(96px, 2fr)', cell: ({ record }) => <Words><b>{nameOf(record) || '-'}</b></Words> },
    { key: 'contact', title: S('wholesale.contact_person'), width: 'minmax(64px, 1fr)', cell: ({ record }) => <Words>{text(record.contact_person) || '-'}</Words> },
    { key: 'phone', title: S('wholesale.contact_phone'), width: '136px', cell: ({ record }) => text(record.phone) || '-' },
    { key: 'count', title: S('bills.count'), width: '92px', align: 'end', cell: ({ record }) => <Badge color="info">{countOf(record)}</Badge> },
    amount('total', S(`bills.${side}.total`), 'primary-dark'),
    amount('paid', S(`bills.${side}.paid`), 'success'),
    amount('unpaid', S(`bills.${side}.unpaid`), 'danger'),
    { key: 'status', title: S('bills.status'), width: widthOf(100, 116), cell: ({ record }) => <Status sum={sumOf(record)} /> },
  ];
  // Paper gets fewer columns than the screen, without contact, phone and status, and shares of the
  // width instead of pixels.
  const printed = (): readonly PreviewColumn<InventoryRow>[] => [
    { title: S(`bills.${side}.party`), share: 2, cell: ({ record }) => nameOf(record) || '-' },
    { title: S('bills.count'), share: 1, cell: ({ record }) => countOf(record) },
    { title: S(`bills.${side}.total`), share: 1.5, cell: ({ record }) => yuan(sumOf(record).total) },
    { title: S(`bills.${side}.paid`), share: 1.5, cell: ({ record }) => yuan(sumOf(record).paid) },
    { title: S(`bills.${side}.unpaid`), share: 1.5, cell: ({ record }) => yuan(sumOf(record).total - sumOf(record).paid) },
  ];
  const rowActions = ({ record }: InventoryRow, reload: Reload): RowAction[] => {
    // Wraps an action so that it runs only with a party's number. The id is worked out when the
    // button is pressed, and a row without one gets a message instead of a request.
    const known = (work: (party: number, isInSight: IsInSight) => unknown) => (isInSight: IsInSight) => {
      const party = idOf(record);
      return party === null ? ToastUtils.error(S('documents.id_invalid')) : work(party, isInSight);
    };
    const see: RowAction = { label: S('bills.details'), run: known((party, isInSight) => showBills(side, party, nameOf(record), isInSight)) };
    // Follows the server's unpaid figure: a row whose remainder was forgiven can be looked at but
    // offers no payment.
    return sumOf(record).unpaid > 0 ? [see, { label: S(`bills.${side}.pay`), kind: 'softGo', run: known((party, isInSight) => payParty({ side, party, name: nameOf(record), reload }, isInSight)) }] : [see];
  };
  // Prints the rows that the list hands over and reads nothing again.
  const pageButtons = (_reload: Reload, rows: readonly InventoryRow[]) => (
    <>
      <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info(S('stock_records.no_export'))}>
        {S('stock_records.export')}
      </TouchButton>
      <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={() => previewPage({ heading: S(`bills.${side}.list`), columns: printed(), rows })}>
        {S('stock_records.print')}
      </TouchButton>
    </>
  );
  const action = side === 'purchase' ? 'getSupplierBills' : 'getCustomerReceivables';
  // The page may be opened with a keyword to search for; without one the search starts empty. Two
  // is the most actions a row can have.
  return ({ args }: PageProps) => <InventoryList title={S(`bills.${side}.title`)} action={action} keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={2} actions={pageButtons} />;
}

function Status({ sum }: { sum: Sum }) {
  const [word, color] = billStatus(sum);
  return <Badge color={color}>{word}</Badge>;
}

/** Settled ones too. */
async function showBills(side: BillSide, party: number, name: string, isInSight: IsInSight): Promise<void> {
  // A failure is told here and becomes null, which keeps it apart from an empty list: that one is
  // still shown, with its own words.
  const bills = await readBills(side, party).catch((error: unknown) => (ToastUtils.error(errorText(error) || S('documents.not_read')), null));
  // Asked after the wait and not before it, because the list may have gone out of sight while the
  // bills were being read.
  if (!bills || !isInSight()) return;
  // These are bills and no longer raw records: their amounts are in cents already and go to yuan
  // as they are.
  void showDetail({
    title: S('bills.details_of', { name }),
    icon: <ReceiptIcon />,
    lines: bills,
    empty: S('bills.none'),
    columns: [
      { key: 'number', title: S(`bills.${side}.number`), width: '2fr', cell: (bill) => bill.number },
      { key: 'date', title: S('bills.date'), width: '120px', cell: ({ date }) => date },
      { key: 'total', title: S(`bills.${side}.document_total`), width: '120px', align: 'end', cell: ({ total }) => yuan(total) },
      { key: 'paid', title: S('wholesale.paid_amount'), width: '120px', align: 'end', cell: ({ paid }) => <span style={{ color: 'var(--success)' }}>{yuan(paid)}</span> },
      { key: 'owed', title: S('bills.amount_owed'), width: '120px', align: 'end', cell: (bill) => <b style={{ color: `var(--${owed(bill) > 0 ? 'danger' : 'success'})` }}>{yuan(owed(bill))}</b> },
    ],
  });
}

/** What the shop owes its suppliers for their inbounds: one row a supplier. */
export const SupplierBillsView = viewOf('purchase');

/** What wholesale customers owe the shop for the back office's orders. */
export const CustomerReceivablesView = viewOf('wholesale');
