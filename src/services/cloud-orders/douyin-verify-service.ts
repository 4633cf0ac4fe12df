import { makeAutoObservable } from 'mobx';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { type JsonObject, objectOf } from '../../utils/json';
import { callServer } from '../sync/server-client';

const boundKey = 'douyin_bound';

/** Group-buying coupons of Douyin, which the server redeems for the shop. */
export class DouyinVerifyService {
  /** Whether the shop takes them. */
  isBound = false;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** What is known of the shop at once, and soon what the server says. */
  loadBoundCache(): void {
    this.isBound = platform.preferences.getBool(boundKey) ?? false;
    void this.refreshBindStatus();
  }

  async refreshBindStatus(): Promise<JsonObject | null> {
    const info = await this.ask('getBindStatus', '查询绑定状态');
    if (!info) return null;
    this.isBound = info.bound === true;
    await platform.preferences.setBool(boundKey, this.isBound).catch(() => undefined);
    return info;
  }

  /** What was redeemed today; null where the server does not tell. */
  getTodayStats(): Promise<JsonObject | null> {
    return this.ask('getTodayStats', '查询今日统计');
  }

  private async ask(action: string, purpose: string): Promise<JsonObject | null> {
    const merchant_id = database().currentMerchantIdStr;
    if (merchant_id === null) return null;
    const { verdict, body, message } = await callServer({ path: '/backend/merchant-backend/api/pos_douyin_api.php', query: { action, merchant_id }, timeouts: { receive: 30_000 } });
    if (verdict === 'accepted') return objectOf(body.data) ?? {};
    debugLog(`❌ [抖音] ${purpose}失败: ${message}`);
    return null;
  }
}
