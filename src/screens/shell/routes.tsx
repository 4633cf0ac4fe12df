import type { ReactNode } from 'react';
import { AuthService } from '../../services/session/auth-service';
import type { PageName } from '../../services/shell/page-state-service';
import { shared } from '../../utils/registry';
import type { RouteArguments } from '../../widgets/shell/layers/navigator';
import { LoginScreen } from '../session/login-screen';
import { LazyView, type LoadView } from './lazy-view';

export const loadFrame: LoadView = async () => (await import('./main-frame-screen')).MainFrameScreen;

/** What opens before a login too. */
const openRoutes: Readonly<Record<string, LoadView>> = {
  '/register': async () => (await import('../session/register-screen')).RegisterScreen,
};

/** Pages with the whole screen to themselves. They open to those who have logged in. */
const routes: Readonly<Record<string, LoadView>> = {
  '/keyboard_pos': async () => (await import('../keyboard-till/keyboard-pos-screen')).KeyboardPOSScreen,
  '/keyboard_settings': async () => (await import('../keyboard-till/keyboard-settings-screen')).KeyboardSettingsScreen,
  '/wholesale': async () => (await import('../wholesale/wholesale-screen')).WholesaleScreen,
  '/database_debug': async () => (await import('../database-debug/database-debug-screen')).DatabaseDebugScreen,
};

/** The main frame, opened on one of its pages. */
const frameRoutes: Readonly<Record<string, PageName>> = {
  '/pos': '收银',
  '/order_management': '订单',
  '/product_management': '商品',
  '/member_management': '会员',
  '/marketing': '营销',
  '/inventory': '库存',
  '/statistics': '统计',
  '/settings': '设置',
};

/** The page of a route name; every other name leads to the login screen, and so do these before a login. */
export function buildPage(name: string, args: RouteArguments): ReactNode {
  const isLoggedIn = shared(AuthService).isLoggedIn;
  const load = openRoutes[name] ?? (isLoggedIn ? routes[name] : undefined);
  if (load) return <LazyView load={load} args={args} />;
  const page = isLoggedIn && frameRoutes[name];
  if (page) return <LazyView load={loadFrame} args={{ page }} />;
  return <LoginScreen args={args} />;
}
