/*
 * Lists products by stock state on the shared alert board. The service supplies the counts and the
 * rows for the chosen filter and search, and an AlertList keeps the latest answer. The state shown
 * in a row is worked out here from its stock and safety stock, while the cards use the service's
 * counts. This screen only reads: its rows offer no action.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { type StockAlertRow, StockAlertService, type StockStatus } from '../../../services/products/shelf/stock-alert-service';
import { shared } from '../../../utils/registry';
import type { TableColumn } from '../../kit/virtual-table';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import { AlertBoard, type Look, StatusChip } from './alert-board';
import { AlertList } from './alert-list';
import { PackageIcon } from '../catalogue-icons';

/**
 * Called while rendering, so that the labels are looked up afresh. The cards appear in this key
 * order.
 */
const looksNow = (): Record<StockStatus, Look> => ({
  out_of_stock: { label: S('stock_alert.out_of_stock'), color: '#EF4444', ink: 'var(--danger)', Icon: ErrorIcon },
  low_stock: { label: S('stock_alert.low_stock'), color: '#F59E0B', ink: 'var(--warning)', Icon: WarningIcon },
  normal: { label: S('stock_alert.normal'), color: '#10B981', ink: 'var(--success)', Icon: CheckCircleIcon },
});

/**
 * Out of stock is tested first, so 0 or a negative stock is never shown as merely low, even with a
 * safety stock of 0. The safety stock is cut to a whole number, as its column shows it: with 5.9 a
 * stock of 5 is low, but 5.5 is normal.
 */
function lookOf({ stock_quantity: stock, safety_stock: safety }: StockAlertRow): Look {
  const looks = looksNow();
  if (stock <= 0) return looks.out_of_stock;
  return stock <= Math.trunc(safety) ? looks.low_stock : looks.normal;
}

/**
 * The stock figure and the chip both take their look from lookOf, so they agree within a row.
 */
const columnsNow = (): readonly TableColumn<StockAlertRow>[] => [
  { key: 'number', title: '#', width: '56px', cell: (_, index) => index + 1 },
  { key: 'name', title: S('inventory.product_name'), width: '3fr', cell: (row) => row.product_name },
  { key: 'barcode', title: S('inventory.barcode'), width: 'minmax(150px, 2fr)', cell: (row) => row.barcode || '-' },
  { key: 'unit', title: S('inventory.unit'), width: '68px', cell: (row) => row.unit || '件' },
  {
    key: 'stock',
    title: S('stock_records.stock_now'),
    width: '96px',
    // Whole stocks show without decimals, others with one: 12 stays 12, and 1.26 becomes 1.3.
    cell: (row) => <strong style={{ color: lookOf(row).ink }}>{Number.isInteger(row.stock_quantity) ? row.stock_quantity : row.stock_quantity.toFixed(1)}</strong>,
  },
  { key: 'safety', title: S('stock_alert.safety'), width: '80px', cell: (row) => Math.trunc(row.safety_stock) },
  { key: 'status', title: S('stock_alert.status'), width: '116px', cell: (row) => <StatusChip look={lookOf(row)}>{lookOf(row).label}</StatusChip> },
  { key: 'supplier', title: S('stock_alert.supplier'), width: '2fr', cell: (row) => row.supplier_name || '-' },
];

/** Which products have run out or are running low. */
export const StockAlertScreen = observer(function StockAlertScreen({ close }: DialogProps<void>) {
  // Made once, so that the filter and search are kept between renders and the board does not load
  // anew each time.
  const [list] = useState(() => {
    const service = shared(StockAlertService);
    return new AlertList<StockStatus, StockAlertRow>(async (filter, search) => {
      // The total has to go, because countOf(null) adds up all the counts it is given. With 2 out,
      // 3 low and 10 normal, a total of 15 left among them would make the last card say 30.
      const { total: _, ...counts } = await service.getStockAlertStats();
      return { counts, rows: await service.getStockAlertProducts(filter, search) };
    });
  });
  // Words for an empty table depend on whether a filter or search text is set: nothing found is
  // not the same as nothing to warn of. No tint is passed, so rows stay uncoloured.
  return (
    <AlertBoard
      list={list}
      title={S('stock_alert.title')}
      icon={<PackageIcon size={28} />}
      searchHint={S('stock_alert.search_hint')}
      refreshHint={S('common.refresh')}
      width={1800}
      looks={looksNow()}
      total={{ label: S('stock_alert.total'), color: '#3B82F6', ink: 'var(--primary-dark)', Icon: PackageIcon }}
      columns={columnsNow()}
      empty={
        <>
          <CheckCircleIcon size={64} />
          {S(list.filter || list.search ? 'stock_alert.none_found' : 'stock_alert.none')}
          <small>{S('stock_alert.hint')}</small>
        </>
      }
      onClose={() => close()}
    />
  );
});
