import { S } from '../../l10n/localization-service';
import { integer, text } from '../../models/read-json';
import { type JsonObject, objectOf, objectsOf } from '../../utils/json';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { DeviceService } from '../device/device-service';
import { newMoveNo } from '../members/money/member-figures';
import { changeRules, type ServerChange } from '../sync/change-rules';
import { type ChangeOutcome, sendChange } from '../sync/send-change';
import type { ServerAnswer } from '../sync/server-client';
import { DouyinVerifyService, NoAnswer } from './douyin-verify-service';
import { whoHere } from './who-here';

/** Which of the coupons behind a scanned code are meant. */
export interface CouponChoice {
  /** All of them, as the server sent them. */
  certificates: readonly JsonObject[];
  encryptedCodes: readonly string[];
  orderId: string | null;
  verifyToken: string;
}

/** Redeems what a code or a link stands for, once. Without a choice the server can answer that there is one to be made. */
export function redeemCoupon(code: string, choice?: CouponChoice): Promise<ChangeOutcome> {
  return sendChange({ no: newMoveNo('DY'), kind: 'redeemCoupon', data: { code: code.trim(), verifiedBy: whoHere(), choice: choice ?? null } });
}

const choiceOf = ({ data }: ServerChange): CouponChoice | null => data.choice as CouponChoice | null;

/** What people know the coupons by. Nobody knows it of a link before it is redeemed. */
function couponCodes(change: ServerChange): string[] {
  const choice = choiceOf(change);
  if (choice) return choice.certificates.flatMap(({ encrypted_code, origin_code }) => (choice.encryptedCodes.includes(String(encrypted_code)) ? (text(origin_code) ?? []) : []));
  const code = String(change.data.code);
  return DouyinVerifyService.isDouyinShortUrl(code) ? [] : [code];
}

const recordsOf = ({ records }: JsonObject): JsonObject[] => objectsOf(records);
const isRedeemed = ({ status }: JsonObject): boolean => integer(status) === 1;

/** What this till has redeemed since. */
function redeemedSince(before: JsonObject, now: JsonObject, change: ServerChange): JsonObject[] {
  const known = new Set(recordsOf(before).flatMap((record) => (isRedeemed(record) ? integer(record.id) : [])));
  const codes = couponCodes(change);
  const isOurs = ({ verified_by: by, origin_code }: JsonObject): boolean => (!by || by === change.data.verifiedBy) && (!codes.length || codes.includes(String(origin_code)));
  return recordsOf(now).filter((record) => isRedeemed(record) && !known.has(integer(record.id)) && isOurs(record));
}

/** Packages of which the till does not know what they are made of. */
export const packagesByHand = ({ unmapped_skus }: JsonObject): string[] => objectsOf(unmapped_skus).map(({ sku_title, sku_id }) => text(sku_title) || S('coupons.unknown_package', { id: text(sku_id) ?? '' }));

/**
 * An answer that names neither a verdict nor a coupon says nothing of what was redeemed: the records do. One can also call
 * itself a success, and name nothing but coupons that have failed.
 */
function inSight(answer: ServerAnswer): ServerAnswer {
  if (answer.verdict === 'never sent') return { ...answer, message: S('coupons.needs_network') };
  const { result, details, cart_items, unmapped_skus } = objectOf(answer.body.data) ?? answer.body;
  const coupons = objectsOf(details);
  const hasFailed = coupons.length > 0 && coupons.every(({ success }) => success === false);
  if (answer.verdict === 'accepted' && hasFailed) return { ...answer, verdict: 'refused', message: text(coupons[0]!.message) ?? '' };
  const isNamed = Boolean(result) || [details, cart_items, unmapped_skus].some((list) => objectsOf(list).length > 0);
  return answer.verdict === 'accepted' && !isNamed ? { ...answer, verdict: 'unclear', body: {} } : answer;
}

changeRules.redeemCoupon = {
  target: ({ data }) => String(data.code),
  name: (change) => S('sync.change_of_coupon', { name: couponCodes(change).join('、') }).trim(),
  isAwaited: true,
  async look() {
    try {
      return { records: await shared(DouyinVerifyService).readList('getRecords', { page: 1, page_size: 20 }) };
    } catch (error) {
      throw error instanceof NoAnswer ? new Error(S('coupons.needs_network')) : error;
    }
  },
  obstacle(before, change) {
    const codes = couponCodes(change);
    const isGone = recordsOf(before).some((record) => isRedeemed(record) && codes.includes(String(record.origin_code)));
    return isGone ? { refusal: S('coupons.redeemed_before') } : null;
  },
  async send(change) {
    const who = { verified_by: change.data.verifiedBy, device_code: (await shared(DeviceService).getDeviceCodeOrNull()) ?? '' };
    const choice = choiceOf(change);
    const service = shared(DouyinVerifyService);
    if (!choice) return inSight(await service.command('quickVerify', { code: change.data.code, ...who }, change.no));
    const { verifyToken, encryptedCodes, orderId, certificates } = choice;
    return inSight(await service.command('verifyConfirm', { verify_token: verifyToken, encrypted_codes: encryptedCodes, ...(orderId !== null && { order_id: orderId }), certificates, ...who }, change.no));
  },
  hasHappened(before, now, change) {
    if (redeemedSince(before, now, change).length) return true;
    const [known, shown] = [recordsOf(before), recordsOf(now)];
    // So much has been redeemed since that it may have left the page.
    const isOutOfSight = shown.length >= 20 && !shown.some(({ id }) => known.some((record) => record.id === id));
    return isOutOfSight ? null : false;
  },
  /** The records name the packages; what they are made of is known to the answer alone. */
  found(before, now, change) {
    const coupons = redeemedSince(before, now, change).map((record) => ({ ...record, success: true, message: '', pay_amount: Money.yuanToCents(Number(record.pay_amount_yuan) || 0) }));
    return { result: 'found', verified_count: coupons.length, total_pay_amount: coupons.reduce((sum, { pay_amount }) => sum + pay_amount, 0), details: coupons, unmapped_skus: coupons };
  },
  toDo: (found) => S('coupons.to_add', { names: packagesByHand(found).join('、') }),
  // The server asks the platform in turn.
  lostAfter: 35_000,
};
