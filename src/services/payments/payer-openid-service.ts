import { Member } from '../../models/member';
import { text } from '../../models/read-json';
import { errorText } from '../../utils/error-text';
import { exchange, serverUrl } from '../../utils/http';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';

/** Whom a WeChat payment code belongs to. */
export interface OpenidResult {
  success: boolean;
  openid: string;
  subOpenid: string;
  /** The shop's member with this wallet, with the terms that hold for them. */
  member: Member | null;
  message: string;
}

const rest = 300_000;

/** Milliseconds for an answer; where the last one has not come, customers wait less for it. */
const patience = { usual: 10_000, inVain: 3500 };
const remembered = 60_000;

/** Asks the merchant back-end who is about to pay, so that the till knows its member before the payment. */
export class PayerOpenidService {
  /** A merchant without a channel for it is not asked about again for a while. */
  private resting: { until: number; message: string } | null = null;
  private unansweredAt = -Infinity;

  async getOpenidByAuthCode(authCode: string, merchantId: string, { timeout = this.patience } = {}): Promise<OpenidResult> {
    if (/^(2[5-9]|30|62)/.test(authCode)) return failed('仅支持微信付款码获取openid');
    if (this.resting && Date.now() < this.resting.until) return failed(this.resting.message);
    try {
      const answer = await ask(authCode, merchantId, timeout);
      const data = answer.success === true ? objectOf(answer.data) : null;
      if (!data) return this.refused(text(answer.message));
      this.resting = null;
      return { success: true, openid: text(data.openid) ?? '', subOpenid: text(data.sub_openid) ?? '', member: memberOf(objectOf(data.member)), message: text(data.message) ?? '成功' };
    } catch (error) {
      this.unansweredAt = performance.now();
      return failed(`获取openid异常: ${errorText(error)}`);
    }
  }

  private get patience(): number {
    return performance.now() - this.unansweredAt < remembered ? patience.inVain : patience.usual;
  }

  private refused(message: string | null): OpenidResult {
    if (message && /未配置|支付通道/.test(message)) this.resting = { until: Date.now() + rest, message };
    return failed(message ?? '获取openid失败');
  }
}

const failed = (message: string): OpenidResult => ({ success: false, openid: '', subOpenid: '', member: null, message });

/** A refusal of the token says nothing of the session here: the sale goes on. */
async function ask(authCode: string, merchantId: string, timeout: number): Promise<JsonObject> {
  const token = await shared(StorageService).getToken();
  const { status, text } = await exchange('POST', serverUrl('/backend/merchant-backend/api/pos_payment_api.php'), {
    query: { action: 'get-openid', merchant_id: merchantId },
    headers: { 'x-merchant-id': merchantId, ...(token && { authorization: `Bearer ${token}` }) },
    body: { auth_code: authCode },
    timeouts: { connect: timeout, send: timeout, receive: timeout },
  });
  const answer = objectOf(parseJson(text));
  if (status < 200 || status > 299 || !answer) throw new Error(`HTTP ${status}`);
  return answer;
}

const memberOf = (member: JsonObject | null): Member | null => (member && Object.keys(member).length ? Member.fromJson(member) : null);
