import { integer, type JsonRecord, readList, real, text } from './read-json';

/** A product that comes with a recharge package; the member fetches it at the counter later. */
export interface RechargeGiftProduct {
  id: number | null;
  rechargeConfigId: number;
  productId: number;
  barcode: string;
  productName: string;
  quantity: number;
  /** "none", "per_member", "per_recharge", "daily", "weekly", "monthly" or "yearly". */
  limitType: string;
  limitQuantity: number;
  /** Days after the recharge; 0 for ever. */
  validDays: number;
}

/** What a shop offers whoever tops up a card. Amounts are in yuan. */
export interface RechargePackage {
  id: number | null;
  name: string;
  rechargeAmount: number;
  bonusAmount: number;
  giftProducts: readonly RechargeGiftProduct[];
}

export const RechargeGiftProduct = {
  fromJson: (map: JsonRecord): RechargeGiftProduct => ({
    id: integer(map.id),
    rechargeConfigId: integer(map.recharge_config_id) ?? 0,
    productId: integer(map.product_id) ?? 0,
    barcode: (text(map.barcode) ?? '').trim(),
    productName: text(map.product_name) ?? '',
    quantity: integer(map.quantity) ?? 1,
    limitType: text(map.limit_type) ?? 'none',
    limitQuantity: integer(map.limit_quantity) ?? 0,
    validDays: integer(map.valid_days) ?? 0,
  }),

  /** Null for a gift that never expires. The time of the recharge is in epoch seconds. */
  expireTimeFrom: ({ validDays }: RechargeGiftProduct, rechargeTime: number): Date | null => (validDays > 0 && rechargeTime > 0 ? new Date((rechargeTime + validDays * 86_400) * 1000) : null),

  isExpiredFor(gift: RechargeGiftProduct, rechargeTime: number): boolean {
    const expiry = RechargeGiftProduct.expireTimeFrom(gift, rechargeTime);
    return expiry !== null && Date.now() > expiry.getTime();
  },
};

export const RechargePackage = {
  fromJson: (map: JsonRecord): RechargePackage => ({
    id: integer(map.id),
    name: text(map.name ?? map.package_name) ?? '',
    rechargeAmount: real(map.recharge_amount) ?? 0,
    bonusAmount: real(map.bonus_amount ?? map.gift_amount) ?? 0,
    giftProducts: readList(map.gift_products, RechargeGiftProduct.fromJson, '储值赠品'),
  }),
};
