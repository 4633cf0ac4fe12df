import type { TextKey } from '../../l10n/text-keys';
import { PermissionService } from '../../services/session/permission-service';
import { shared } from '../../utils/registry';
import type { LoadView } from '../shell/lazy-view';
import { pages } from '../shell/pages';

export type WholesaleViewName = 'home' | 'sorting' | 'orders' | 'products' | 'tamsu_assistant' | 'tamsu_voice' | 'customer' | 'pricing' | 'marketing' | 'inventory' | 'reports' | 'verify' | 'settings';

export interface WholesaleView {
  name: WholesaleViewName;
  label: TextKey;
  /** Whether whoever is logged in may open it; everybody may when absent. */
  isAllowed?: () => boolean;
  /** It is given the way back to the till: `args.goHome`. Without it the view is still to come. */
  load?: LoadView;
}

const rights = (): PermissionService => shared(PermissionService);

/** A page of the main frame, behind the same right as there. */
const framePage = (module: string): Pick<WholesaleView, 'isAllowed' | 'load'> => ({ isAllowed: () => rights().hasModuleAccess(module), load: pages.find((page) => page.module === module)!.load });

/** In the order of their buttons: the till of the wholesale trader, the trade's own pages, and those of the back office. */
export const wholesaleViews: readonly WholesaleView[] = [
  { name: 'home', label: 'wholesale.views.home', load: async () => (await import('./home/home-view')).HomeView },
  { name: 'sorting', label: 'wholesale.views.sorting', load: async () => (await import('../sorting/sorting-screen')).SortingScreen },
  { name: 'orders', label: 'wholesale.views.orders', ...framePage('orders') },
  { name: 'products', label: 'wholesale.views.products', ...framePage('products') },
  { name: 'tamsu_assistant', label: 'wholesale.views.tamsu_assistant' },
  { name: 'tamsu_voice', label: 'wholesale.views.tamsu_voice' },
  { name: 'customer', label: 'wholesale.views.customer', isAllowed: () => rights().canManageCustomer, load: async () => (await import('./customer/customer-view')).CustomerView },
  { name: 'pricing', label: 'wholesale.views.pricing', load: async () => (await import('./pricing/pricing-view')).PricingView },
  { name: 'marketing', label: 'wholesale.views.marketing', ...framePage('marketing') },
  { name: 'inventory', label: 'wholesale.views.inventory', ...framePage('inventory') },
  { name: 'reports', label: 'wholesale.views.reports', isAllowed: () => rights().hasModuleAccess('statistics'), load: async () => (await import('./reports/reports-view')).ReportsView },
  { name: 'verify', label: 'wholesale.views.verify', load: async () => (await import('../sorting/pickup-screen')).PickupScreen },
  { name: 'settings', label: 'wholesale.views.settings', ...framePage('settings') },
];
