import { later } from './shell/later';

/** The first thing that a program does which uses the services. */
export function handOverParts(): void {
  later.afterLogin = () => import('./session/after-login');
  later.sync = () => import('./sync/sync-manager');
  later.push = () => import('./push/push-events');
  later.afterSale = () => import('./checkout/after-sale-steps');
}
