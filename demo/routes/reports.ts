/*
 * Answers with the same mini-program figures for every shop; the balance and WeChat amounts, 40
 * and 86.5, make up the 126.5.
 */
import type { Routes } from '../call';

const reports = '/backend/merchant-backend/api/reports.php';

/** What a shop took besides its tills. */
export const reportRoutes: Routes = {
  [`GET ${reports} today_stats`]: {
    answer: () => ({ success: true, data: { miniprogram_order_count: 3, miniprogram_amount: 126.5, miniprogram_balance_amount: 40, miniprogram_wechat_amount: 86.5 } }),
  },
};
