import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, objectsOf } from '../../utils/json';
import { callServer, type ServerAnswer } from '../sync/server-client';

const boundKey = 'douyin_bound';
const script = '/backend/merchant-backend/api/pos_douyin_api.php';

/** Where the links of shared coupons lead. */
const linkHosts = ['v.douyin.com', 'iesdouyin.com'];

/** Nobody has answered. */
export class NoAnswer extends Error {}

/** Group-buying coupons of Douyin, which the server redeems for the shop. */
export class DouyinVerifyService {
  /** Whether the shop takes them. */
  isBound = false;
  /** What the server last said of it. */
  bindInfo: JsonObject | null = null;

  constructor() {
    makeAutoObservable(this, { bindInfo: observableRef }, { autoBind: true });
  }

  /** What is known of the shop at once, and soon what the server says. */
  loadBoundCache(): void {
    this.isBound = platform.preferences.getBool(boundKey) ?? false;
    void this.refreshBindStatus();
  }

  /** Null where the server does not tell: the shop stays as it was. */
  refreshBindStatus(): Promise<JsonObject | null> {
    return this.readBindStatus().catch((error: unknown) => (debugLog(`❌ [抖音] 查询绑定状态失败: ${errorText(error)}`), null));
  }

  /** The same, but throws why. */
  async readBindStatus(): Promise<JsonObject> {
    const info = await this.read('getBindStatus');
    runInAction(() => {
      this.bindInfo = info;
      this.isBound = info.bound === true;
    });
    await platform.preferences.setBool(boundKey, this.isBound).catch(() => undefined);
    return info;
  }

  /** What was redeemed today; null where the server does not tell. */
  getTodayStats(): Promise<JsonObject | null> {
    return this.read('getTodayStats').catch((error: unknown) => (debugLog(`❌ [抖音] 查询今日统计失败: ${errorText(error)}`), null));
  }

  /** Throws where the server does not tell. */
  async read(action: string, query: Readonly<Record<string, string | number>> = {}): Promise<JsonObject> {
    const merchant_id = database().currentMerchantIdStr;
    if (merchant_id === null) throw new Error('未获取到商户信息');
    const { verdict, status, body, message } = await callServer({ path: script, query: { action, merchant_id, ...query }, timeouts: { receive: 30_000 }, keepsLogin: true });
    if (verdict !== 'accepted') throw status ? new Error(message) : new NoAnswer(message);
    return objectOf(body.data) ?? {};
  }

  async readList(action: string, query?: Readonly<Record<string, string | number>>): Promise<JsonObject[]> {
    const { list } = await this.read(action, query);
    return objectsOf(list);
  }

  /** Has the server do something. */
  async command(action: string, body: JsonObject = {}, idempotencyKey?: string): Promise<ServerAnswer> {
    const merchant_id = database().currentMerchantIdStr;
    if (merchant_id === null) return { verdict: 'never sent', status: 0, body: {}, message: '未获取到商户信息' };
    return callServer({ method: 'POST', path: script, query: { action }, body: { merchant_id, ...body }, idempotencyKey, timeouts: { receive: 30_000 }, keepsLogin: true });
  }

  /** Whether the shop takes what this link stands for. */
  isCouponLink(text: string): boolean {
    return this.isBound && DouyinVerifyService.isDouyinShortUrl(text);
  }

  /** Whether a code that names no goods can be one of a coupon. */
  isCouponCode(text: string): boolean {
    return this.isBound && DouyinVerifyService.mayBeManualCouponCode(text);
  }

  static isDouyinShortUrl(text: string): boolean {
    const link = text.toLowerCase();
    return linkHosts.some((host) => link.includes(host));
  }

  static mayBeManualCouponCode(text: string): boolean {
    return /^[A-Za-z0-9]{6,32}$/.test(text.trim());
  }
}
