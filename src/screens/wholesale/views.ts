import type { TextKey } from '../../l10n/text-keys';
import type { PosModule } from '../../models/pos-rights';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import type { LoadView } from '../shell/lazy-view';
import { pages } from '../shell/pages';

export type WholesaleViewName = 'home' | 'sorting' | 'orders' | 'products' | 'tamsu_assistant' | 'tamsu_voice' | 'customer' | 'pricing' | 'marketing' | 'inventory' | 'reports' | 'verify' | 'settings';

export interface WholesaleView {
  name: WholesaleViewName;
  label: TextKey;
  /** What the till says when it opens, in the one language of its voice. */
  spoken?: string;
  /** Whether whoever is logged in may open it; everybody may when absent. */
  isAllowed?: () => boolean;
  /** It is given the way back to the till: `args.goHome`. */
  load: LoadView;
}

const rights = (): PermissionService => shared(PermissionService);

/** A page of the main frame, behind the same right as there. */
const framePage = (module: PosModule): Pick<WholesaleView, 'isAllowed' | 'load'> => ({ isAllowed: () => rights().hasModuleAccess(module), load: pages.find((page) => page.module === module)!.load });

/** In the order of their buttons: the till of the wholesale trader, the trade's own pages, and those of the back office. */
export const wholesaleViews: readonly WholesaleView[] = [
  { name: 'home', label: 'wholesale.views.home', load: async () => (await import('./home/home-view')).HomeView },
  { name: 'sorting', label: 'wholesale.views.sorting', spoken: '智能分拣', load: async () => (await import('../sorting/sorting-screen')).SortingScreen },
  { name: 'orders', label: 'wholesale.views.orders', spoken: '订单管理', ...framePage('orders') },
  { name: 'products', label: 'wholesale.views.products', spoken: '商品管理', ...framePage('products') },
  { name: 'tamsu_assistant', label: 'wholesale.views.tamsu_assistant', spoken: 'tamsu助手', load: async () => (await import('../../widgets/voice/entry/tamsu-assistant-dialog')).TamsuAssistantView },
  { name: 'tamsu_voice', label: 'wholesale.views.tamsu_voice', spoken: 'tamsu语音', load: async () => (await import('../../widgets/voice/entry/voice-product-dialog')).VoiceProductView },
  { name: 'customer', label: 'wholesale.views.customer', spoken: '客户管理', isAllowed: () => rights().canManageCustomer, load: async () => (await import('./customer/customer-view')).CustomerView },
  { name: 'pricing', label: 'wholesale.views.pricing', spoken: '每日调价', load: async () => (await import('./pricing/pricing-view')).PricingView },
  { name: 'marketing', label: 'wholesale.views.marketing', spoken: '营销管理', ...framePage('marketing') },
  { name: 'inventory', label: 'wholesale.views.inventory', spoken: '库存管理', ...framePage('inventory') },
  { name: 'reports', label: 'wholesale.views.reports', spoken: '报表统计', isAllowed: () => rights().hasPosPermission('statistics', 'business'), load: async () => (await import('./reports/reports-view')).ReportsView },
  { name: 'verify', label: 'wholesale.views.verify', spoken: '核销取货', load: async () => (await import('../sorting/pickup-screen')).PickupScreen },
  { name: 'settings', label: 'wholesale.views.settings', ...framePage('settings') },
];
