/*
 * Builds the list pages for suppliers and wholesale customers from one function. viewOf takes the
 * party, picks its texts and returns a page component around InventoryList, to which it hands
 * columns, row actions and page buttons. InventoryList in turn passes a reload function and its
 * rows to those actions, which call editParty, deleteParty, a detail dialog or the print preview.
 * The pages differ just by party and texts.
 */
import { S } from '../../../l10n/localization-service';
import { filledText, integer, type JsonRecord, real, text } from '../../../models/read-json';
import { deleteParty, listOf, nameOf, type Party } from '../../../services/inventory/parties';
import { Money } from '../../../utils/money';
import { TouchButton } from '../../kit/touch-button';
import type { TableColumn } from '../../kit/virtual-table';
import { DownloadIcon, InfoIcon, PlusIcon, PrinterIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import type { PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { may } from '../documents/document-actions';
import { type Fact, showFacts } from '../documents/document-detail';
import { InventoryList, type InventoryRow, type RowAction, Words } from '../inventory-list';
import { type PreviewColumn, previewPage } from '../page-preview';
import { editParty } from './edit-party';
import { partyTexts } from './party-texts';

/**
 * Comes from InventoryList and is called once something in the list may have changed.
 */
type Reload = () => Promise<void>;

const shown = (value: unknown): string => filledText(value) ?? '-';
/**
 * What cannot be read as a number is shown as ¥0.00, not as a dash.
 */
const yuan = (value: unknown): string => `¥${Money.format(real(value) ?? 0)}`;
/** What the shop owes a supplier, or a customer the shop. */
const owed = ({ total_payable, total_receivable, total_debt }: JsonRecord): string => yuan(total_payable ?? total_receivable ?? total_debt);
/**
 * The record may carry its creation time under either name; create_time goes first.
 */
const since = ({ create_time, created_at }: JsonRecord): string => shown(create_time ?? created_at);

/**
 * Runs once per party when the module loads. Texts are therefore looked up with S inside the
 * functions below, when a page is drawn or an action runs, and not here.
 */
function viewOf(party: Party) {
  const texts = partyTexts[party];
  const columns = (): readonly TableColumn<InventoryRow>[] => [
    { key: 'name', title: S(texts.name), width: '2fr', cell: ({ record }) => <Words><b>{nameOf(party, record) || '-'}</b></Words> },
    { key: 'contact', title: S('wholesale.contact_person'), width: '1fr', cell: ({ record }) => <Words>{shown(record.contact_person)}</Words> },
    { key: 'phone', title: S('wholesale.contact_phone'), width: '148px', cell: ({ record }) => shown(record.phone) },
    { key: 'address', title: S(texts.address), width: '2fr', cell: ({ record }) => <Words>{shown(record.address)}</Words> },
    { key: 'owed', title: S(texts.owed), width: '120px', align: 'end', cell: ({ record }) => <b style={{ color: 'var(--danger)' }}>{owed(record)}</b> },
    { key: 'since', title: S('wholesale.create_time'), width: '196px', cell: ({ record }) => since(record) },
  ];
  // The paper's own selection: the columns of the screen without the creation time, with plain
  // texts for cells and shares for widths.
  const printed = (): readonly PreviewColumn<InventoryRow>[] => [
    { title: S(texts.name), share: 2, cell: ({ record }) => nameOf(party, record) || '-' },
    { title: S('wholesale.contact_person'), share: 1, cell: ({ record }) => shown(record.contact_person) },
    { title: S('wholesale.contact_phone'), share: 1.5, cell: ({ record }) => shown(record.phone) },
    { title: S(texts.address), share: 2, cell: ({ record }) => shown(record.address) },
    { title: S(texts.owed), share: 1.5, cell: ({ record }) => owed(record) },
  ];
  const edit = async (record: JsonRecord | null, reload: Reload): Promise<void> => {
    // Undefined means that no save was confirmed. The comparison must be exact, because 0 is also
    // the answer to a successful save.
    if ((await editParty({ party, record })) !== undefined) await reload();
  };
  // Deletes one party after a question, then tells how it went.
  const remove = async (record: JsonRecord, reload: Reload): Promise<void> => {
    const [id, name] = [integer(record.id), nameOf(party, record)];
    // Without a valid id there is nothing to delete at the server, so the user is not even asked.
    if (id === null) return ToastUtils.error(S('documents.id_invalid'));
    if (!(await confirm({ title: S('wholesale.confirm_delete'), content: S(texts.deleteQuestion, { name }), yes: S('common.delete'), danger: true }))) return;
    const outcome = await deleteParty(party, id, name);
    // Reloads whatever the outcome, since after a refusal or a lost answer the list may no longer
    // match the server. It is not awaited, so the message does not wait for the list.
    void reload();
    // A refusal is an error; an outcome that is neither done nor refused is a warning, because the
    // party may be gone after all. Where the server sent no message, a general one is shown.
    if (outcome.state === 'done') ToastUtils.success(S('wholesale.delete_success'));
    else ToastUtils[outcome.state === 'refused' ? 'error' : 'warning'](outcome.message || S('wholesale.delete_failed'));
  };
  // Shows what the list already holds, without a request. The credit limit appears here but not in
  // the table.
  const show = (record: JsonRecord): void => {
    const facts: readonly Fact[] = [
      [S(texts.name), nameOf(party, record)],
      [S('wholesale.contact_person'), shown(record.contact_person)],
      [S('wholesale.contact_phone'), shown(record.phone)],
      [S(texts.address), shown(record.address)],
      [S('wholesale.credit_limit'), yuan(record.credit_limit)],
      [S(texts.owed), owed(record)],
      [S('wholesale.create_time'), since(record)],
    ];
    void showFacts({ title: `${S(texts.detail)} - ${nameOf(party, record) || '-'}`, icon: <InfoIcon />, facts });
  };
  // The number of entries must agree with the actionCount given to InventoryList below.
  const rowActions = ({ record }: InventoryRow, reload: Reload): RowAction[] => [
    { label: S('common.edit'), run: () => edit(record, reload) },
    { label: S('wholesale.view'), run: () => show(record) },
    { label: S('common.delete'), kind: 'softDanger', run: () => remove(record, reload) },
  ];
  // Adding asks may for the right first, and the dialog opens when that passes. Printing takes the
  // rows it was handed by the list and loads no others.
  const pageButtons = (reload: Reload, rows: readonly InventoryRow[]) => (
    <>
      <TouchButton kind="go" size="small" icon={<PlusIcon size={20} />} onClick={() => may({ right: texts.right, name: texts.add }) && edit(null, reload)}>
        {S(texts.add)}
      </TouchButton>
      <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info(S('wholesale.export_developing'))}>
        {S('wholesale.export')}
      </TouchButton>
      <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={() => previewPage({ heading: S(texts.list), columns: printed(), rows })}>
        {S('wholesale.print')}
      </TouchButton>
    </>
  );
  // The columns are built anew on each render, which is when their titles are translated. A
  // keyword in the page's arguments goes to the list, and an empty one if there is none.
  return ({ args }: PageProps) => <InventoryList title={S(texts.title)} action={listOf(party)} keyword={text(args.keyword) ?? ''} columns={columns()} rowActions={rowActions} actionCount={3} actions={pageButtons} />;
}

/** Whom the shop buys from, page by page. */
export const SuppliersView = viewOf('supplier');

/** To whom the back office sells wholesale. They are not the members of the wholesale till. */
export const WholesaleCustomersView = viewOf('customer');
