/*
 * Puts together the day's figures of the till from its own books and, as far as they are known,
 * those of the mini-program shop from the server. Each call for the figures also starts a request
 * to the server but doesn't wait for it. The answer is kept in the service and shows up in a later
 * call, so the first one normally has zeros there.
 */
import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import { real } from '../../models/read-json';
import { localDateText } from '../../utils/local-time';
import { objectOf } from '../../utils/json';
import { Money } from '../../utils/money';
import { callServer } from '../sync/server-client';
import { actualIncome, incomeOf, readTakings } from '../shifts/takings';

/** The figures of the mini-program shop, which the server keeps. */
const noMiniprogram = { miniprogramOrderCount: 0, miniprogramAmount: 0, miniprogramBalanceAmount: 0, miniprogramWechatAmount: 0 };

/** A day's figures of this till; amounts in yuan. */
export type TodayStatistics = Awaited<ReturnType<StatisticsService['getTodayStatistics']>>;

export class StatisticsService {
  /**
   * `of` names the merchant and the day that the figures belong to.
   */
  private miniprogram = { of: '', figures: noMiniprogram };

  /** At once, and never wrong: throws where the till's books can't be read. The mini-program's part is as far as the server has told it. */
  async getTodayStatistics() {
    const today = dayjs().startOf('day');
    // Fixed before the request starts: an answer that arrives after midnight, or after a change of
    // merchant, is stored under the old key and doesn't show among the new figures.
    const of = `${database().currentMerchantIdStr} ${localDateText()}`;
    void this.askForMiniprogram(of);
    const takings = await readTakings(database(), { from: today.toDate(), until: today.add(1, 'day').toDate() });
    const yuan = Money.centsToYuan;
    // Still in cents, since it goes into the revenue, the total and the average.
    const actual = actualIncome(takings);
    // Refunds to members are taken out of the total refund and shown by themselves. Without orders
    // the average is 0 instead of a division by zero; 12000 cents over 4 orders give 30 yuan.
    return {
      actualRevenue: yuan(actual),
      totalRevenue: yuan(actual + takings.balance + takings.bankCode),
      orderCount: takings.orders,
      avgOrderAmount: takings.orders ? yuan(actual) / takings.orders : 0,
      cashAmount: yuan(incomeOf(takings, 'cash')),
      wechatAmount: yuan(incomeOf(takings, 'wechat')),
      alipayAmount: yuan(incomeOf(takings, 'alipay')),
      scanAmount: yuan(incomeOf(takings, 'scan')),
      totalRefundAmount: yuan(takings.refunded - takings.memberRefund),
      memberRefund: yuan(takings.memberRefund),
      memberCardAmount: yuan(takings.balance),
      bankCodeAmount: yuan(takings.bankCode),
      memberRecharge: yuan(takings.recharged),
      giftAmount: yuan(takings.gifts),
      memberConsume: yuan(takings.balance),
      onlineOrderCount: takings.onlineOrders,
      onlineAmount: yuan(takings.online),
      ...(this.miniprogram.of === of ? this.miniprogram.figures : noMiniprogram),
    };
  }

  /** Nobody waits for it. */
  private async askForMiniprogram(of: string): Promise<void> {
    const merchant_id = database().currentMerchantIdStr;
    if (merchant_id === null) return;
    const { verdict, body } = await callServer({
      path: '/backend/merchant-backend/api/reports.php',
      query: { action: 'today_stats', merchant_id },
      timeouts: { connect: 3000, send: 2000, receive: 5000 },
      keepsLogin: true,
    });
    const data = verdict === 'accepted' ? objectOf(body.data) : null;
    // Without an accepted answer the last figures stay in place.
    if (!data) return;
    // A figure that the server leaves out counts as 0.
    const figure = (name: string): number => real(data[name]) ?? 0;
    const figures = {
      miniprogramOrderCount: figure('miniprogram_order_count'),
      miniprogramAmount: figure('miniprogram_amount'),
      miniprogramBalanceAmount: figure('miniprogram_balance_amount'),
      miniprogramWechatAmount: figure('miniprogram_wechat_amount'),
    };
    // Key and figures are replaced together, so that one can't be read with the other's old value.
    this.miniprogram = { of, figures };
  }
}
