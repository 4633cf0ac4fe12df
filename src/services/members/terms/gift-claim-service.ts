/*
 * Works out which gifts from paid recharges a member can still fetch, and enters each claim
 * together with its stock movement. What remains is not stored as a counter: it is derived from
 * the claim records, by the same functions for the list shown to the cashier and for the check at
 * the claim. A claim runs in one transaction that looks up the gift, tests expiry and limits,
 * writes the record and then hands out the goods. The record written there is what the next count
 * finds, so its status, barcode, recharge and time have to match what the counting query asks for.
 */
import { currentId, database } from '../../../database/database-helper';
import type { Bindable, Executor } from '../../../database/executor';
import { storeChange } from '../../../database/store-change';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { integer, type JsonRecord, readList, real, text } from '../../../models/read-json';
import { RechargeGiftProduct } from '../../../models/recharge-package';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { epochSeconds, localDateText, localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { handOut } from '../../orders/hand-out';
import { newMoveNo } from '../money/member-figures';
import { RechargeConfigService } from '../money/recharge-config-service';

/** One gift of one recharge that the member can still fetch. */
export interface MemberGiftProduct {
  rechargeRecordId: number;
  /** Yuan. */
  rechargeAmount: number;
  /** Epoch seconds. */
  rechargeTime: number;
  giftProduct: RechargeGiftProduct;
  /**
   * As counted when the list was built; claimGift counts again before it gives anything out.
   */
  remainingQuantity: number;
}

const day = 86_400_000;

export const MemberGiftProduct = {
  /** Whole days; null for a gift that never expires. */
  daysUntilExpire({ giftProduct, rechargeTime }: MemberGiftProduct): number | null {
    const expiry = RechargeGiftProduct.expireTimeFrom(giftProduct, rechargeTime);
    // Truncated towards zero: 36 hours ahead gives 1, and less than a day on either side of the
    // expiry gives 0. So 0 alone does not tell whether the gift has expired; isExpiredFor does.
    return expiry && Math.trunc((expiry.getTime() - Date.now()) / day);
  },
  isExpiringSoon(gift: MemberGiftProduct): boolean {
    // Part days are cut off, so a gift with 7 days and 20 hours left still counts as expiring
    // soon. One without an expiry does not.
    const days = MemberGiftProduct.daysUntilExpire(gift);
    return days !== null && days >= 0 && days <= 7;
  },
  // Expiry is tested again because it can pass while the list is on screen.
  canClaim: ({ remainingQuantity, giftProduct, rechargeTime }: MemberGiftProduct): boolean => remainingQuantity > 0 && !RechargeGiftProduct.isExpiredFor(giftProduct, rechargeTime),
  expireText({ giftProduct, rechargeTime }: MemberGiftProduct): string {
    const expiry = RechargeGiftProduct.expireTimeFrom(giftProduct, rechargeTime);
    return expiry ? S('members.gift_until', { date: localDateText(expiry) }) : S('members.gift_for_ever');
  },
  // The recharge time is in seconds, while Date expects milliseconds.
  rechargeTimeStr: ({ rechargeTime }: MemberGiftProduct): string => localDateText(new Date(rechargeTime * 1000)),
};

/** A gift that was fetched. */
export interface GiftClaimRecord {
  id: number | null;
  productName: string;
  quantity: number;
  claimNo: string;
  operatorName: string | null;
  createdAt: string | null;
}

/**
 * The creation time may be text, as enter writes it, or a number of epoch seconds. Numbers are
 * turned into local time text so that the caller gets one form.
 */
const readClaim = (map: JsonRecord): GiftClaimRecord => ({
  id: integer(map.id),
  productName: text(map.product_name) ?? '',
  quantity: integer(map.quantity) ?? 1,
  claimNo: text(map.claim_no) ?? '',
  operatorName: text(map.operator_name),
  createdAt: typeof map.created_at === 'number' ? localTimeText(new Date(map.created_at * 1000)) : text(map.created_at),
});

/**
 * The product name and quantity also stand in for the gift's own where its row in the package no
 * longer exists.
 */
export interface GiftClaim {
  memberId: number;
  rechargeRecordId: number;
  giftProductId: number;
  productId: number;
  productName: string;
  quantity: number;
  operatorName: string;
}

export type GiftClaimResult = { success: true; message: string; claimNo: string } | { success: false; message: string };

/** How the limits count, and how their refusals speak of them. */
const limits: Readonly<Record<string, { refusal: TextKey; since?: (now: Date) => Date }>> = {
  per_member: { refusal: 'members.gift_limit.per_member' },
  per_recharge: { refusal: 'members.gift_limit.per_recharge' },
  daily: { refusal: 'members.gift_limit.daily', since: (now) => new Date(now.getFullYear(), now.getMonth(), now.getDate()) },
  weekly: { refusal: 'members.gift_limit.weekly', since: (now) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - ((now.getDay() + 6) % 7)) },
  monthly: { refusal: 'members.gift_limit.monthly', since: (now) => new Date(now.getFullYear(), now.getMonth()) },
  yearly: { refusal: 'members.gift_limit.yearly', since: (now) => new Date(now.getFullYear(), 0) },
};

/** What came with recharge packages, and is fetched at the counter in one visit or several. */
export class GiftClaimService {
  /** The newest recharges first. */
  async getMemberGiftProducts(memberId: number): Promise<MemberGiftProduct[]> {
    try {
      // Only paid recharges that were made with a package can carry gifts.
      const recharges = await database().query(
        `SELECT id, recharge_amount, created_at, recharge_config_id FROM member_recharge_records
         WHERE member_id = ? AND ${database().getMerchantIdWhereClause()} AND recharge_config_id IS NOT NULL AND payment_status IN ('paid', 'success') ORDER BY created_at DESC`,
        [currentId('members', memberId), ...database().getMerchantIdWhereArgs()],
      );
      const gifts: MemberGiftProduct[] = [];
      for (const row of recharges) {
        const recharge = { rechargeRecordId: Number(row.id), rechargeAmount: real(row.recharge_amount) ?? 0, rechargeTime: integer(row.created_at) ?? 0 };
        for (const giftProduct of await shared(RechargeConfigService).getGiftProducts(Number(row.recharge_config_id))) {
          // Skipping expired gifts first spares the counting queries of leftOf.
          if (RechargeGiftProduct.isExpiredFor(giftProduct, recharge.rechargeTime)) continue;
          const remainingQuantity = await leftOf(database(), giftProduct, currentId('members', memberId), recharge.rechargeRecordId);
          if (remainingQuantity > 0) gifts.push({ ...recharge, giftProduct, remainingQuantity });
        }
      }
      return gifts;
    } catch (error) {
      // A failure looks the same to the caller as a member without gifts; only the log tells them
      // apart.
      debugLog(`❌ 获取会员赠品失败: ${String(error)}`);
      return [];
    }
  }

  /** Enters what the member takes home, and takes it from the stock: both or neither. */
  async claimGift(given: GiftClaim): Promise<GiftClaimResult> {
    try {
      return await database().transaction('claim gift', async (txn) => {
        // From here on the checks, the record and the stock movement all use the current numbers
        // of member and product.
        const claim = { ...given, memberId: currentId('members', given.memberId), productId: currentId('products', given.productId) };
        const gift = await giftOf(txn, claim);
        const refusal = await refusalOf(txn, claim, gift);
        // A refusal is returned, not thrown. That leaves nothing half done, since the checks only
        // read and the first write comes after them.
        if (refusal !== null) return { success: false, message: refusal };
        const claimNo = await enter(txn, claim, gift);
        // Needs the claim number from enter, which ties the stock movement to the claim record. If
        // this throws, the catch below answers with the reason and the transaction does not
        // complete.
        await handOut(txn, { productId: claim.productId, quantity: claim.quantity, changeType: 'gift_claim', reason: S('member_management.gift_claim_reason'), referenceNo: claimNo });
        return { success: true, message: S('members.gift_given'), claimNo };
      });
    } catch (error) {
      return { success: false, message: S('members.gift_not_given', { reason: errorText(error) }) };
    }
  }

  /** The newest 50. */
  async getMemberClaimRecords(memberId: number): Promise<GiftClaimRecord[]> {
    try {
      const args = [currentId('members', memberId), ...database().getMerchantIdWhereArgs()];
      return readList(await database().query(`SELECT * FROM member_gift_claim_records WHERE member_id = ? AND ${database().getMerchantIdWhereClause()} ORDER BY created_at DESC LIMIT 50`, args), readClaim, '赠品领取记录');
    } catch (error) {
      debugLog(`❌ 获取赠品领取记录失败: ${String(error)}`);
      return [];
    }
  }
}

/** As the package has it now. Of a gift that was taken out of its package, nothing but the product is known. */
async function giftOf(txn: Executor, { giftProductId, productId, productName, quantity }: GiftClaim): Promise<RechargeGiftProduct> {
  const [row] = await txn.query('SELECT * FROM member_recharge_gift_products WHERE id = ?', [giftProductId]);
  // For a gift missing from its package the claimed quantity becomes the whole allowance. Without
  // a limit, a claim of 2 after 1 was already fetched from that recharge finds 1 left and is
  // refused.
  const gift = row ? RechargeGiftProduct.fromJson(row) : { ...RechargeGiftProduct.fromJson({}), productId, productName, quantity };
  if (gift.barcode) return gift;
  // The product lends its barcode to a gift that has none, so that claimed can match by barcode
  // and enter can record it. If the product has none either, the empty text makes claimed match by
  // product id.
  const [product] = await txn.query('SELECT barcode FROM products WHERE id = ?', [productId]);
  return { ...gift, barcode: (text(product?.barcode) ?? '').trim() };
}

async function refusalOf(txn: Executor, { memberId, rechargeRecordId, quantity }: GiftClaim, gift: RechargeGiftProduct): Promise<string | null> {
  const [recharge] = await txn.query('SELECT created_at FROM member_recharge_records WHERE id = ?', [rechargeRecordId]);
  const rechargeTime = integer(recharge?.created_at) ?? 0;
  if (RechargeGiftProduct.isExpiredFor(gift, rechargeTime)) return S('members.gift_expired', { date: localDateText(RechargeGiftProduct.expireTimeFrom(gift, rechargeTime)!) });
  const limit = limitOf(gift);
  // A per_member limit counts claims, so this one adds 1 whatever its quantity; the other limits
  // add up pieces. With a daily limit of 3 and 2 pieces fetched today, a claim of 2 makes 4 and is
  // refused.
  const taken = gift.limitType === 'per_member' ? 1 : quantity;
  if (limit && (await countedBy(txn, gift, memberId, rechargeRecordId)) + taken > gift.limitQuantity) return S(limit.refusal, { count: gift.limitQuantity });
  // Passing the limit is not enough: the pieces still open on this recharge must cover the claim
  // too. With 1 left, a claim of 2 is told that 1 remains.
  const left = await leftOf(txn, gift, memberId, rechargeRecordId);
  if (quantity <= left) return null;
  return left > 0 ? S('members.gift_left', { count: left }) : S('members.gift_none_left');
}

/** Whoever lifts a limit leaves its figure standing. */
const limitOf = ({ limitType, limitQuantity }: RechargeGiftProduct) => (limitQuantity > 0 ? limits[limitType] : undefined);

/** How many the member may still take of this recharge. */
async function leftOf(executor: Executor, gift: RechargeGiftProduct, memberId: number, rechargeRecordId: number): Promise<number> {
  const limit = limitOf(gift);
  const isPerMember = limit !== undefined && gift.limitType === 'per_member';
  // Once the member's claims have reached the limit, nothing is left on any recharge, even where
  // pieces of this one were not fetched.
  if (isPerMember && (await countedBy(executor, gift, memberId, rechargeRecordId)) >= gift.limitQuantity) return 0;
  // A per_member limit is a number of claims and cannot serve as a number of pieces, so the gift's
  // quantity is used. With per_recharge the limit replaces it: quantity 5, limit 3 and 2 already
  // fetched leave 1.
  const all = limit && !isPerMember ? gift.limitQuantity : gift.quantity;
  // Can fall below zero when the package was cut after the claims: 3 fetched and a quantity now of
  // 2 give -1. Callers therefore test for more than 0, or compare the claim with it.
  return all - (await claimed(executor, gift, memberId, { rechargeRecordId }));
}

/** What the gift's own limit has counted so far. */
function countedBy(executor: Executor, gift: RechargeGiftProduct, memberId: number, rechargeRecordId: number): Promise<number> {
  // Passes no recharge, so claims from all the member's recharges count towards this limit.
  if (gift.limitType === 'per_member') return claimed(executor, gift, memberId, { counts: 'COUNT(*)' });
  if (gift.limitType === 'per_recharge') return claimed(executor, gift, memberId, { rechargeRecordId });
  // Periods begin at local midnight. For a weekly limit the start is Monday: on a Sunday the
  // formula goes back (0 + 6) % 7 = 6 days. These limits, too, count across recharges.
  const since = limits[gift.limitType]?.since?.(new Date());
  return claimed(executor, gift, memberId, { since: since && localTimeText(since) });
}

/**
 * What is left out does not narrow the count; by default pieces are added up.
 */
interface Counting {
  counts?: 'COUNT(*)' | 'COALESCE(SUM(quantity), 0)';
  rechargeRecordId?: number;
  since?: string;
}

/** A gift is known by its barcode, so that it keeps its history when its product is made anew. */
async function claimed(executor: Executor, { barcode, productId }: RechargeGiftProduct, memberId: number, { counts = 'COALESCE(SUM(quantity), 0)', rechargeRecordId, since }: Counting): Promise<number> {
  // Each condition travels with its own arguments, so the placeholders and the flattened values
  // below stay in the same order. A record that carries a different barcode is not counted even if
  // its product id is the same; the id decides only for records without a barcode.
  const conditions: [string, ...Bindable[]][] = [
    ["member_id = ? AND status = 'claimed'", memberId],
    barcode ? ["(barcode = ? OR (COALESCE(barcode, '') = '' AND product_id = ?))", barcode, productId] : ['product_id = ?', productId],
  ];
  if (rechargeRecordId !== undefined) conditions.push(['recharge_record_id = ?', rechargeRecordId]);
  if (since !== undefined) conditions.push(['created_at >= ?', since]);
  // SUM over no rows is NULL in SQL, so COALESCE turns a member without claims into 0.
  const [counted] = await executor.query<{ count: number }>(`SELECT ${counts} AS count FROM member_gift_claim_records WHERE ${conditions.map(([condition]) => condition).join(' AND ')}`, conditions.flatMap(([, ...args]) => args));
  return counted?.count ?? 0;
}

async function enter(txn: Executor, claim: GiftClaim, { barcode }: RechargeGiftProduct): Promise<string> {
  const claimNo = newMoveNo('GC');
  const { memberId, rechargeRecordId, giftProductId, productId, productName, quantity, operatorName } = claim;
  const place = { merchant_id: database().currentMerchantIdInt ?? 0, member_id: memberId, recharge_record_id: rechargeRecordId, gift_product_id: giftProductId };
  // The status must be the one that claimed filters on, or the claim would not reduce what is
  // left. The barcode is stored so that later counts still find it under another product id.
  const record = { ...place, product_id: productId, barcode, product_name: productName, quantity, claim_no: claimNo, status: 'claimed', operator_name: operatorName };
  const [now, seconds] = [localTimeText(), epochSeconds()];
  // The row gets its times as text, the form in which claimed compares created_at with the start
  // of a period. The same times go along separately as epoch seconds.
  await storeChange(txn, 'member_gift_claim_records', 'INSERT', { ...record, created_at: now, updated_at: now }, { created_at: seconds, updated_at: seconds });
  return claimNo;
}
