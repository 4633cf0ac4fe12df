import type { JsonRecord } from '../../../models/read-json';
import { filledText, real, text } from '../../../models/read-json';
import { InventoryService } from '../../../services/inventory/inventory-service';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { TouchButton } from '../../kit/touch-button';
import { type TableColumn, VirtualTable } from '../../kit/virtual-table';
import { DownloadIcon, HistoryIcon, PrinterIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps, type PageProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { InventoryList, type InventoryRow } from '../inventory-list';
import { previewPage } from '../page-preview';
import { changeText, stockText } from './stock-amount';

const unitOf = ({ unit_name, unit }: JsonRecord): string => filledText(unit_name) ?? filledText(unit) ?? '';
const stockOf = ({ record }: InventoryRow): string => stockText(real(record.stock ?? record.current_stock) ?? 0, unitOf(record));
const shown = (value: unknown): string => filledText(value) ?? '-';

const columns: readonly TableColumn<InventoryRow>[] = [
  { key: 'name', title: '商品名称', width: '3fr', cell: ({ record }) => <b>{shown(record.product_name)}</b> },
  { key: 'barcode', title: '商品条码', width: '2fr', cell: ({ record }) => shown(record.barcode) },
  { key: 'stock', title: '当前库存', width: '140px', align: 'end', cell: (row) => <b style={{ color: 'var(--primary-dark)' }}>{stockOf(row)}</b> },
  { key: 'unit', title: '计量单位', width: '120px', cell: ({ record }) => unitOf(record) || '-' },
];

/** What lies on the shelves, as the server knows it, with every movement. */
export const StockRecordsView = ({ args }: PageProps) => (
  <InventoryList
    title="库存记录"
    action="getStockRecords"
    keyword={text(args.keyword) ?? ''}
    columns={columns}
    rowActions={({ record }) => [{ label: '查看记录', run: () => showMovements(record) }]}
    actionCount={2}
    actions={pageButtons}
  />
);

const pageButtons = (_reload: unknown, rows: readonly InventoryRow[]) => (
  <>
    <TouchButton size="small" icon={<DownloadIcon size={20} />} onClick={() => ToastUtils.info('导出功能开发中...')}>
      导出
    </TouchButton>
    <TouchButton size="small" icon={<PrinterIcon size={20} />} onClick={() => printPage(rows)}>
      打印
    </TouchButton>
  </>
);

const printPage = (rows: readonly InventoryRow[]): void =>
  previewPage({
    heading: '库存记录列表',
    rows,
    columns: [
      { title: '商品名称', share: 3, cell: ({ record }) => shown(record.product_name) },
      { title: '商品条码', share: 2, cell: ({ record }) => shown(record.barcode) },
      { title: '当前库存', share: 1.5, cell: stockOf },
      { title: '计量单位', share: 1, cell: ({ record }) => unitOf(record) || '-' },
    ],
  });

async function showMovements(product: JsonRecord): Promise<void> {
  try {
    const movements = await shared(InventoryService).rows('getProductStockDetails', product.id ?? product.product_id);
    void ask(MovementsDialog, { product, movements });
  } catch (error) {
    ToastUtils.error(errorText(error) || '获取明细失败');
  }
}

const movementTypes: Readonly<Record<string, string>> = {
  wholesale: '批发出库', wholesale_return: '批发退货', purchase: '采购入库', purchase_return: '采购退货',
  check: '库存盘点', loss: '库存报损', sale: '销售出库', refund: '销售退货',
};

function typeOf({ change_type_name, business_type_name, change_type, type }: JsonRecord): string {
  const code = shown(change_type ?? type);
  return filledText(change_type_name) ?? filledText(business_type_name) ?? movementTypes[code] ?? code;
}

const movementColumns = (unit: string): readonly TableColumn<JsonRecord>[] => [
  { key: 'time', title: '时间', width: '180px', cell: ({ change_time, created_at }) => shown(change_time ?? created_at) },
  { key: 'type', title: '类型', width: '1fr', cell: typeOf },
  { key: 'number', title: '单据号', width: '1.4fr', cell: ({ reference_no, document_no }) => shown(reference_no ?? document_no) },
  {
    key: 'change', title: '变动数量', width: '100px', align: 'end',
    cell({ change_amount, change_quantity }) {
      const change = real(change_amount ?? change_quantity) ?? 0;
      return <b style={{ color: `var(--${change < 0 ? 'danger' : 'success'})` }}>{changeText(change, unit)}</b>;
    },
  },
  { key: 'after', title: '变动后库存', width: '110px', align: 'end', cell: ({ stock_after, after_quantity }) => stockText(real(stock_after ?? after_quantity) ?? 0, unit) },
];

const MovementsDialog = ({ product, movements }: { product: JsonRecord; movements: readonly JsonRecord[] } & DialogProps<void>) => (
  <DialogFrame title={`库存明细 - ${shown(product.product_name)}`} icon={<HistoryIcon />} width={800} height={560}>
    <VirtualTable columns={movementColumns(unitOf(product))} rows={movements} empty="暂无库存变动记录" />
  </DialogFrame>
);
