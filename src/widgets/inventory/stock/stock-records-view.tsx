/*
 * Shows the stock of each product and, on request, the movements behind it. The list fetches the
 * products and passes its present rows to the print button; a row's action reads that product's
 * movements and opens them in a dialog. Table and printed page use the same small readers for
 * stock, unit and empty texts, so they agree. Records name their fields in more than one way,
 * which is why many readers try a second name.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { filledText, type JsonRecord, real, text } from '../../../models/read-json';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { TouchButton } from '../../kit/touch-button';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { DownloadIcon, HistoryIcon, PrinterIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps, type PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { InventoryList, type InventoryRow, type IsInSight } from '../inventory-list';
import { previewPage } from '../page-preview';
import { changeText, stockText } from './stock-amount';

/**
 * Gives an empty text when neither field is filled, and the columns turn that into a dash. The
 * empty text also goes on as the unit when amounts are written.
 */
const unitOf = ({ unit_name, unit }: JsonRecord): string => filledText(unit_name) ?? filledText(unit) ?? '';
/**
 * The second name counts only when stock is null or absent, so a stock of 0 is kept. What can't be
 * read as a number shows as 0.
 */
const stockOf = ({ record }: InventoryRow): string => stockText(real(record.stock ?? record.current_stock) ?? 0, unitOf(record));
const shown = (value: unknown): string => filledText(value) ?? '-';

/**
 * The stock is written with the unit of its own record, since the unit decides how many decimals
 * it gets.
 */
const columnsOf = (): readonly TableColumn<InventoryRow>[] => [
  { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: ({ record }) => <b>{shown(record.product_name)}</b> },
  { key: 'barcode', title: S('stock_records.barcode'), width: '2fr', cell: ({ record }) => shown(record.barcode) },
  { key: 'stock', title: S('stock_records.stock_now'), width: '140px', align: 'end', cell: (row) => <b style={{ color: 'var(--primary-dark)' }}>{stockOf(row)}</b> },
  { key: 'unit', title: S('stock_records.unit'), width: '120px', cell: ({ record }) => unitOf(record) || '-' },
];

/** What lies on the shelves, as the server knows it, with every movement. */
export const StockRecordsView = observer(({ args }: PageProps) => (
  <InventoryList
    title={S('inventory.tabs.stock_records')}
    action="getStockRecords"
    keyword={text(args.keyword) ?? ''}
    columns={columnsOf()}
    rowActions={({ record }) => [{ label: S('stock_records.show'), run: (isInSight) => showMovements(record, isInSight) }]}
    actionCount={2}
    actions={pageButtons}
  />
));

/**
 * The list hands over its rows, and just those are printed; nothing is fetched for it.
 */
const pageButtons = (_reload: unknown, rows: readonly InventoryRow[]) => (
  <>
    <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info(S('stock_records.no_export'))}>
      {S('stock_records.export')}
    </TouchButton>
    <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={() => printPage(rows)}>
      {S('stock_records.print')}
    </TouchButton>
  </>
);

/**
 * The columns repeat those of the table in the same order. They give a share in place of a CSS
 * width and plain text in place of markup, so a column changed above has to be changed here too.
 */
const printPage = (rows: readonly InventoryRow[]): void =>
  previewPage({
    heading: S('stock_records.list'),
    rows,
    columns: [
      { title: S('inventory.product_name'), share: 3, cell: ({ record }) => shown(record.product_name) },
      { title: S('stock_records.barcode'), share: 2, cell: ({ record }) => shown(record.barcode) },
      { title: S('stock_records.stock_now'), share: 1.5, cell: stockOf },
      { title: S('stock_records.unit'), share: 1, cell: ({ record }) => unitOf(record) || '-' },
    ],
  });

/**
 * Reads the movements first and opens the dialog with them complete, so the dialog needs no state
 * for loading.
 */
async function showMovements(product: JsonRecord, isInSight: IsInSight): Promise<void> {
  try {
    const movements = await shared(InventoryService).rows('getProductStockDetails', product.id ?? product.product_id);
    // The user may have gone elsewhere during the reading; then the result is dropped and no
    // dialog appears over another page.
    if (isInSight()) void ask(MovementsDialog, { product, movements });
  } catch (error) {
    // An error without a text of its own still gets a message, the general one.
    ToastUtils.error(errorText(error) || S('stock_records.not_read'));
  }
}

/**
 * These are the codes that have a text under stock_records. The literal types let the key be put
 * together below, so a new code needs both an entry here and its text.
 */
const movementTypes = ['wholesale', 'wholesale_return', 'purchase', 'purchase_return', 'check', 'loss', 'sale', 'refund'] as const;

/**
 * Names sent by the server come first, then our own text for a known code, then the bare code.
 * Without any name, "loss" gives the text of stock_records.loss, an unlisted "transfer" stays
 * "transfer", and a record without a code gives a dash.
 */
function typeOf({ change_type_name, business_type_name, change_type, type }: JsonRecord): string {
  const code = shown(change_type ?? type);
  // Only a listed code is made into a text key; any other would ask for a text that this list
  // doesn't vouch for.
  const known = movementTypes.find((type) => type === code);
  return filledText(change_type_name) ?? filledText(business_type_name) ?? (known ? S(`stock_records.${known}`) : code);
}

/**
 * The unit is that of the product and holds for all its movements; the movement's own record is
 * not asked for one.
 */
const movementColumns = (unit: string): readonly TableColumn<JsonRecord>[] => [
  { key: 'time', title: S('stock_records.time'), width: '196px', cell: ({ change_time, created_at }) => shown(change_time ?? created_at) },
  { key: 'type', title: S('stock_records.type'), width: '1fr', cell: typeOf },
  { key: 'number', title: S('stock_records.number'), width: '1.4fr', cell: ({ reference_no, document_no }) => shown(reference_no ?? document_no) },
  {
    key: 'change', title: S('stock_records.change'), width: '100px', align: 'end',
    // The sign decides the colour: below 0 is red, all else green. A change that is missing counts
    // as 0 and so reads as a green "+0", or "+0.0" for a weight.
    cell({ change_amount, change_quantity }) {
      const change = real(change_amount ?? change_quantity) ?? 0;
      return <b style={{ color: `var(--${change < 0 ? 'danger' : 'success'})` }}>{changeText(change, unit)}</b>;
    },
  },
  { key: 'after', title: S('stock_records.after'), width: '110px', align: 'end', cell: ({ stock_after, after_quantity }) => stockText(real(stock_after ?? after_quantity) ?? 0, unit) },
];

/**
 * Gets the movements ready-made and shows them in the order they came; a product without any gets
 * the text for an empty table.
 */
const MovementsDialog = ({ product, movements }: { product: JsonRecord; movements: readonly JsonRecord[] } & DialogProps<void>) => (
  <DialogFrame title={S('stock_records.details', { name: shown(product.product_name) })} icon={<HistoryIcon />} width={800} height={560}>
    <VirtualTable columns={movementColumns(unitOf(product))} rows={movements} empty={S('stock_records.no_movements')} />
  </DialogFrame>
);
