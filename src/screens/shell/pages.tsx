import type { TextKey } from '../../l10n/text-keys';
import type { PosModule } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import type { PageName } from '../../services/shell/page-state-service';
import { shared } from '../../utils/registry';
import type { LoadView } from './lazy-view';

export interface FramePage {
  name: PageName;
  /** The key of its text in the top bar. */
  label: TextKey;
  /** Whoever may use this module may open the page. */
  module: PosModule;
  load: LoadView;
  /** Takes its place, and the whole screen, while the till is worked by keyboard. */
  loadForKeyboard?: LoadView;
}

/** The pages of the main frame, in the order of their buttons. They stay alive once opened: see `usePageShown`. */
export const pages: readonly FramePage[] = [
  {
    name: '收银',
    label: 'nav.cashier',
    module: 'cashier',
    load: async () => (await import('../touch-till/pos-screen')).POSScreen,
    loadForKeyboard: async () => (await import('../keyboard-till/keyboard-pos-screen')).KeyboardPOSScreen,
  },
  { name: '订单', label: 'nav.order', module: 'orders', load: async () => (await import('../orders/order-management-screen')).OrderManagementScreen },
  { name: '商品', label: 'nav.product', module: 'products', load: async () => (await import('../products/product-management-screen')).ProductManagementScreen },
  { name: '会员', label: 'nav.member', module: 'members', load: async () => (await import('../members/member-management-screen')).MemberManagementScreen },
  { name: '营销', label: 'nav.marketing', module: 'marketing', load: async () => (await import('../marketing/marketing-screen')).MarketingScreen },
  { name: '库存', label: 'nav.inventory', module: 'inventory', load: async () => (await import('../inventory/inventory-main-screen')).InventoryMainScreen },
  { name: '统计', label: 'nav.statistics', module: 'statistics', load: async () => (await import('../statistics/statistics-screen')).StatisticsScreen },
  { name: '设置', label: 'nav.settings', module: 'settings', load: async () => (await import('../settings/settings-screen')).SettingsScreen },
];

export const mayOpen = ({ module }: FramePage): boolean => shared(PermissionService).hasModuleAccess(module);

/** The page itself or, to a user without the right to it, the first one that is permitted. */
export function permittedPage(name: PageName): PageName | undefined {
  const wanted = pages.find((page) => page.name === name);
  return (wanted && mayOpen(wanted) ? wanted : pages.find(mayOpen))?.name;
}
