/*
 * Keeps the fixed table of inventory views and hands out those that the current user may open.
 * Each row ties a button to a right and a loader. The import inside a loader runs only when the
 * loader is called, so filtering the table or drawing the buttons loads none of the view modules.
 * Some rows share a module and differ in the export they take from it, as customers and suppliers
 * do.
 */
import type { TextKey } from '../../l10n/text-keys';
import type { PosRight } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import type { LoadView } from '../shell/lazy-view';

export interface InventoryView {
  /**
   * Has to be unique: the page finds the chosen view by it, and React tells the buttons and the
   * mounted view apart by it. The page starts with "wholesale", so renaming that row would make it
   * fall back on the first visible view.
   */
  key: string;
  label: TextKey;
  /** What opens it. */
  right: PosRight;
  /** It is given the word that the page searches for: `args.keyword`. */
  load: LoadView;
}

/** In the order of their buttons. */
const inventoryViews: readonly InventoryView[] = [
  { key: 'wholesale', label: 'inventory.tabs.wholesale_orders', right: ['wholesale', 'order'], load: async () => (await import('../../widgets/inventory/wholesale/wholesale-orders-view')).WholesaleOrdersView },
  { key: 'wholesale_returns', label: 'inventory.tabs.wholesale_returns', right: ['wholesale', 'return'], load: async () => (await import('../../widgets/inventory/wholesale/wholesale-returns-view')).WholesaleReturnsView },
  { key: 'purchase_inbound', label: 'inventory.tabs.purchase_inbound', right: ['purchase', 'inbound'], load: async () => (await import('../../widgets/inventory/purchasing/purchase-inbounds-view')).PurchaseInboundView },
  { key: 'purchase_returns', label: 'inventory.tabs.purchase_returns', right: ['purchase', 'return'], load: async () => (await import('../../widgets/inventory/purchasing/purchase-returns-view')).PurchaseReturnsView },
  { key: 'inventory_check', label: 'inventory.tabs.inventory_check', right: ['inventory', 'stocktake'], load: async () => (await import('../../widgets/inventory/stocktakes/inventory-check-view')).InventoryCheckView },
  { key: 'inventory_loss', label: 'inventory.tabs.inventory_loss', right: ['inventory', 'loss'], load: async () => (await import('../../widgets/inventory/losses/inventory-loss-view')).InventoryLossView },
  { key: 'wholesale_customers', label: 'inventory.tabs.wholesale_customers', right: ['wholesale', 'customer'], load: async () => (await import('../../widgets/inventory/parties/parties-view')).WholesaleCustomersView },
  { key: 'customer_receivables', label: 'inventory.tabs.customer_receivables', right: ['wholesale', 'receivables'], load: async () => (await import('../../widgets/inventory/bills/bills-view')).CustomerReceivablesView },
  { key: 'suppliers', label: 'inventory.tabs.suppliers', right: ['supplier', 'manage'], load: async () => (await import('../../widgets/inventory/parties/parties-view')).SuppliersView },
  { key: 'supplier_bills', label: 'inventory.tabs.supplier_bills', right: ['supplier', 'bills'], load: async () => (await import('../../widgets/inventory/bills/bills-view')).SupplierBillsView },
  { key: 'stock_records', label: 'inventory.tabs.stock_records', right: ['inventory', 'view'], load: async () => (await import('../../widgets/inventory/stock/stock-records-view')).StockRecordsView },
];

/**
 * Asks for the rights anew at each call. The order of the table is kept, so the first entry is the
 * one the page falls back on, and the result can be empty. The right is spread into arguments:
 * ['supplier', 'bills'] becomes hasPosPermission('supplier', 'bills').
 */
export const visibleViews = (): InventoryView[] => inventoryViews.filter(({ right }) => shared(PermissionService).hasPosPermission(...right));
