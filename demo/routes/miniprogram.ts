import type { Routes } from '../call';
import { page } from './resource';

/** What customers have ordered in the shop's mini-program, the newest first. */
export const miniprogramRoutes: Routes = {
  'GET /backend/miniprogram/api/orders.php pos_list': {
    answer({ shop, query }) {
      const orders = shop.records('miniprogram_orders').all().toReversed();
      return page('list', orders.filter(({ status }) => query.status === undefined || String(status) === query.status), query);
    },
  },
  'GET /backend/miniprogram/api/receipt_push.php push': { answer: () => ({ success: true }) },
};
