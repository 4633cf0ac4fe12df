import type { Routes } from '../call';

const reports = '/backend/merchant-backend/api/reports.php';
const douyin = '/backend/merchant-backend/api/pos_douyin_api.php';

/** What a shop took besides its tills. */
export const reportRoutes: Routes = {
  [`GET ${reports} today_stats`]: {
    answer: () => ({ success: true, data: { miniprogram_order_count: 3, miniprogram_amount: 126.5, miniprogram_balance_amount: 40, miniprogram_wechat_amount: 86.5 } }),
  },
  [`GET ${douyin} getBindStatus`]: { answer: () => ({ success: true, data: { bound: true, platform_ready: true, poi_id: '6601', poi_name: '示范超市' } }) },
  [`GET ${douyin} getTodayStats`]: { answer: () => ({ success: true, data: { ok_count: 4, fail_count: 0, cancel_count: 0, pay_amount_yuan: '268.50' } }) },
};
