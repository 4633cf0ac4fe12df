/*
 * Holds the rules by which downloaded recharge packages, cards, coupons and promotions become rows
 * of the till. The field functions change a draft in place, while usedHere builds a query that
 * names coupons already spent by orders stored here. Gifts take a longer path: saveGifts walks the
 * packages, giftRow turns each gift into a row, and that row is matched against the stored ones to
 * insert, update or delete.
 */
import { type Executor, places, type Values } from '../../../database/executor';
import { activityFields } from '../../../models/marketing-activity';
import { localTimeText } from '../../../utils/local-time';
import type { SyncRun } from '../sync-run';
import type { ServerRow } from './page-reader';
import type { Draft, SaveRule, SaveRules } from './save-rule';

/**
 * Reads "12" and 12 alike as 12. Blank text stays text and so gives null, where Number('') would
 * have made it 0; 2.5 gives null too.
 */
const integer = (value: unknown): number | null => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return Number.isInteger(number) ? (number as number) : null;
};

/** An empty list limits nothing, which the till stores as no value. */
function timesCardFields(row: Draft): void {
  for (const name of ['applicable_products', 'service_items', 'member_level_limit']) {
    if (Array.isArray(row[name]) && !(row[name] as unknown[]).length) row[name] = null;
  }
}

function memberCouponFields(row: Draft): void {
  // Only undefined counts as absent: a couponId of null still replaces coupon_id.
  if (row.couponId !== undefined) row.coupon_id = row.couponId;
  if (row.templateId !== undefined) row.template_id = row.templateId;
  delete row.couponId;
  delete row.templateId;
  row.title ??= row.coupon_name;
}

const couponDefaults: Draft = { title: '优惠券', template_id: 0, member_id: 0, coupon_code: '', rule_config: '', valid_start: '', valid_end: '', status: 'unused', source: 'pos' };

/**
 * What a package gives away is listed inside it; the till keeps it in a table of its own. A gift keeps its number
 * there: what members have claimed refers to it.
 */
async function saveGifts({ connection, merchantId }: SyncRun, packages: readonly ServerRow[]): Promise<void> {
  for (const { id, gift_products: gifts } of packages) {
    const packageId = integer(id);
    // A package without a gift list keeps its stored gifts, whereas an empty list goes on and
    // removes them.
    if (packageId === null || !Array.isArray(gifts)) continue;
    await connection.transaction('recharge gifts', async (txn) => {
      // What was changed here, and is still to be sent, counts.
      const [unsent] = await txn.query("SELECT id FROM sync_queue WHERE table_name = 'member_recharge_config' AND record_id = ? LIMIT 1", [packageId]);
      if (unsent) return;
      // The cast lets a merchant number stored as text match as well.
      const stored = await txn.query('SELECT * FROM member_recharge_gift_products WHERE recharge_config_id = ? AND CAST(merchant_id AS INTEGER) = ?', [packageId, merchantId]);
      for (const gift of gifts as ServerRow[]) {
        const productId = integer(gift?.product_id);
        if (productId === null) continue;
        const row = await giftRow(txn, merchantId, packageId, productId, gift);
        // Each match is taken out of the stored rows, so a product listed twice needs two of them.
        // With 7, 7 and 9 stored and 7 and 8 listed, one 7 stays, 8 is inserted, and the other 7
        // and 9 are left for deletion.
        const place = stored.findIndex(({ product_id }) => product_id === productId);
        const [known] = place < 0 ? [] : stored.splice(place, 1);
        // The creation time is added only here. Inside giftRow it would differ at every download,
        // and unchanged gifts would be rewritten.
        if (!known) await txn.insert('member_recharge_gift_products', { ...row, created_at: localTimeText() });
        else if (Object.entries(row).some(([column, value]) => known[column] !== value)) await txn.update('member_recharge_gift_products', row, 'id = ?', [known.id!]);
      }
      for (const { id: gone } of stored) await txn.delete('member_recharge_gift_products', 'id = ?', [gone!]);
    });
  }
}

/**
 * Values are brought to plain numbers and text because the caller compares them with the stored
 * row by strict equality: a quantity of "2" would never equal 2. A quantity of 0 is kept, a
 * missing one becomes 1.
 */
async function giftRow(txn: Executor, merchantId: number, packageId: number, productId: number, gift: ServerRow): Promise<Values> {
  const barcode = String(gift.barcode ?? '').trim() || (await barcodeOf(txn, productId));
  return {
    merchant_id: merchantId,
    recharge_config_id: packageId,
    product_id: productId,
    barcode,
    product_name: String(gift.product_name ?? ''),
    quantity: integer(gift.quantity) ?? 1,
    limit_type: String(gift.limit_type ?? 'none'),
    limit_quantity: integer(gift.limit_quantity) ?? 0,
    valid_days: integer(gift.valid_days) ?? 365,
    status: 'active',
  };
}

async function barcodeOf(txn: Executor, productId: number): Promise<string> {
  const [product] = await txn.query('SELECT barcode FROM products WHERE id = ?', [productId]);
  return String(product?.barcode ?? '').trim();
}

/** What this till's own orders have used is used: the server learns it from them, and not every server keeps it. */
const usedHere = (table: string, key: string, order: string): SaveRule['alsoUnsent'] => async (txn, ids) => {
  // The order must name the coupon too; a coupon that merely points to an order does not count.
  const ofOrder = `EXISTS (SELECT 1 FROM orders WHERE orders.id = ${table}.${order} AND orders.coupon_id = ${table}."${key}")`;
  const rows = await txn.query<{ id: number }>(`SELECT "${key}" AS id FROM ${table} WHERE "${key}" IN (${places(ids)}) AND ${ofOrder}`, ids);
  return rows.map(({ id }) => id);
};

/**
 * The ids handed to usedHere are looked up in the column named there, so it has to be the same as
 * key.
 */
const memberCoupons: SaveRule = {
  key: 'coupon_id',
  sentAs: 'couponId',
  fields: memberCouponFields,
  defaults: couponDefaults,
  alsoUnsent: usedHere('member_coupons', 'coupon_id', 'used_order_id'),
};

export const marketingRules: SaveRules = {
  rechargePackages: { name: 'name', afterwards: saveGifts },
  // Cards that were sold take their name and products from their template.
  timesCardConfig: { fields: timesCardFields, name: 'card_name', absent: 'off-sale' },
  couponTemplates: { name: 'template_name' },
  coupons: { sameBy: ['coupon_code'], alsoUnsent: usedHere('coupons', 'id', 'order_id') },
  memberCoupons,
  promotions: { record: activityFields, defaults: { promotion_rule: '{}' } },
};
