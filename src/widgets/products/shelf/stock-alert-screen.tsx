import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type StockAlertRow, StockAlertService, type StockStatus } from '../../../services/products/shelf/stock-alert-service';
import type { TableColumn } from '../../kit/virtual-table';
import { CheckCircleIcon, ErrorIcon, WarningIcon } from '../../shell/icons';
import type { DialogProps } from '../../shell/layers/navigator';
import { AlertBoard, type Look, StatusChip } from './alert-board';
import { AlertList } from './alert-list';
import { PackageIcon } from '../catalogue-icons';

const looks: Readonly<Record<StockStatus, Look>> = {
  out_of_stock: { label: '缺货', color: '#EF4444', Icon: ErrorIcon },
  low_stock: { label: '低库存', color: '#F59E0B', Icon: WarningIcon },
  normal: { label: '正常', color: '#10B981', Icon: CheckCircleIcon },
};

function lookOf({ stock_quantity: stock, safety_stock: safety }: StockAlertRow): Look {
  if (stock <= 0) return looks.out_of_stock;
  return stock <= Math.trunc(safety) ? looks.low_stock : looks.normal;
}

const columns: readonly TableColumn<StockAlertRow>[] = [
  { key: 'number', title: '#', width: '64px', cell: (_, index) => index + 1 },
  { key: 'name', title: '商品名称', width: '3fr', cell: (row) => row.product_name },
  { key: 'barcode', title: '条码', width: '2fr', cell: (row) => row.barcode || '-' },
  { key: 'unit', title: '单位', width: '84px', cell: (row) => row.unit || '件' },
  {
    key: 'stock',
    title: '当前库存',
    width: '104px',
    cell: (row) => <strong style={{ color: lookOf(row).color }}>{Number.isInteger(row.stock_quantity) ? row.stock_quantity : row.stock_quantity.toFixed(1)}</strong>,
  },
  { key: 'safety', title: '预警值', width: '104px', cell: (row) => Math.trunc(row.safety_stock) },
  { key: 'status', title: '状态', width: '124px', cell: (row) => <StatusChip look={lookOf(row)}>{lookOf(row).label}</StatusChip> },
  { key: 'supplier', title: '供应商', width: '2fr', cell: (row) => row.supplier_name || '-' },
];

/** Which products have run out or are running low. */
export const StockAlertScreen = observer(function StockAlertScreen({ close }: DialogProps<void>) {
  const [list] = useState(() => {
    const service = new StockAlertService();
    return new AlertList<StockStatus, StockAlertRow>(async (filter, search) => {
      const { total: _, ...counts } = await service.getStockAlertStats();
      return { counts, rows: await service.getStockAlertProducts(filter, search) };
    });
  });
  return (
    <AlertBoard
      list={list}
      title="库存预警"
      icon={<PackageIcon size={28} />}
      searchHint="搜索商品/条码..."
      refreshHint="刷新"
      width={1800}
      looks={looks}
      total={{ label: '总计', color: '#3B82F6', Icon: PackageIcon }}
      columns={columns}
      empty={
        <>
          <CheckCircleIcon size={64} />
          {list.filter || list.search ? '没有符合条件的商品' : '暂无设置库存预警的商品'}
          <small>请在商品编辑中设置"库存预警值"</small>
        </>
      }
      onClose={() => close()}
    />
  );
});
StockAlertScreen.displayName = 'StockAlertScreen';
