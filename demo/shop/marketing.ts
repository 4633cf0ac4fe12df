/*
 * Gives the shop its promotions, its coupons and a prepaid card for breakfast bread. Products,
 * categories and members must already be there, because promotions and the card refer to products
 * and categories by the ids found under their names, and coupons and the sold card go to the first
 * members. Each template or card is added before the records that carry its id.
 */
import type { Shop } from '../backend';
import type { Fields } from '../records';

const always = { start_time: '2024-01-01 00:00:00', end_time: '2099-12-31 23:59:59', status: 1 };

export function addMarketing(shop: Shop): void {
  const product = (product_name: string): number => shop.records('products').find({ product_name })!.id;
  const category = (category_name: string): number => shop.records('product_categories').find({ category_name })!.id;
  const promote = (promotion_name: string, promotion_type: string, rule: Fields): void => {
    const { productScope = 'all', priority = 0 } = rule;
    // The rule is spread last, so what a promotion states replaces these defaults. Scope and
    // priority are also copied to the record itself.
    const promotion_rule = { activityType: promotion_type, minAmount: 0, productScope, selectedCategories: [], selectedProducts: [], memberScope: ['all', 'non_member'], ...rule };
    shop.records('promotions').add({ ...always, promotion_name, promotion_type, promotion_rule, product_scope: productScope, priority, member_scope: 'all,non_member', min_amount: 0 });
  };

  const levels = [{ threshold: 100, reduction: 5 }, { threshold: 200, reduction: 15 }];
  // The single fields repeat the first step, while levels holds both.
  promote('满100减5，满200减15', 'full_reduction', { fullAmount: 100, reduceAmount: 5, threshold: 100, reduction: 5, levels });
  promote('酸奶八八折', 'discount', { discountRate: 8.8, productScope: 'category', selectedCategories: [category('酸奶')], priority: 5 });
  // Three of these cost 12 at their shelf price of 4.
  promote('雪糕3支10元', 'n_items_m_yuan', { itemCount: 3, totalPrice: 10, productScope: 'specific', selectedProducts: [product('巧克力脆皮雪糕')], priority: 8 });
  promote('可乐第二瓶1元', 'seckill', { nthItem: 2, nthPrice: 1, productScope: 'specific', selectedProducts: [product('可乐500ml')], priority: 9 });

  for (const [discount_value, min_amount] of [[5, 50], [10, 100], [30, 300]] as const) addCoupons(shop, discount_value, min_amount);
  const applicable_products = [{ id: product('原味馕'), product_name: '原味馕' }];
  const validity = { validity_type: 'from_purchase', validity_days: 90 };
  // 30 times at 3 each, the shelf price of the bread, make 90; the card sells for 80.
  const value = { total_times: 30, sale_price: 80, single_value: 3, total_value: 90 };
  const card = { card_name: '早餐馕次卡', ...validity };
  const { id } = shop.records('member_times_card_config').add({ ...card, ...value, card_type: 'times_card', applicable_products, status: 1 });
  sellTimesCard(shop, id, card);
}

/** The first member has bought the card, and used it once. */
function sellTimesCard(shop: Shop, times_card_id: number, card: Fields): void {
  const member_id = shop.records('members').all()[0]!.id;
  // Used and remaining times add up to the total, and the single consumption below accounts for
  // the one used.
  const times = { total_times: 30, remaining_times: 29, used_times: 1 };
  const { id } = shop.records('member_times_cards').add({ ...card, ...times, times_card_id, member_id, card_no: 'TC0000001', status: 'active' });
  shop.records('times_card_consumption').add({ member_id, member_times_card_id: id, product_name: '原味馕', times_used: 1 });
}

/** A template, and a coupon of it for each of the first members. */
function addCoupons(shop: Shop, discount_value: number, min_amount: number): void {
  const coupon = { coupon_type: 'cash', discount_value, min_amount };
  const template_name = `满${min_amount}减${discount_value}元券`;
  const members = shop.records('members').all().slice(0, 5);
  // The issued quantity is the number of coupons the loop hands out: five, or fewer in a shop with
  // fewer members.
  const numbers = { valid_days: 30, total_quantity: 1000, issued_quantity: members.length, used_quantity: 0 };
  const { id: template_id } = shop.records('coupon_templates').add({ ...coupon, ...numbers, template_name, status: 1 });
  for (const { id: member_id } of members) {
    // One code for each pair of template and member: template 2 and member 17 give C2000017.
    const coupon_code = `C${template_id}${String(member_id).padStart(6, '0')}`;
    const owner = { template_id, member_id, coupon_code, status: 'unused' };
    // The owner has to come after always, so that the status is 'unused' and not 1.
    const { id: coupon_id } = shop.records('coupons').add({ ...coupon, ...always, ...owner, coupon_name: template_name });
    const validity = { valid_start: always.start_time, valid_end: always.end_time };
    shop.records('member_coupons').add({ coupon_id, ...owner, ...validity, title: template_name, rule_config: JSON.stringify(coupon) });
  }
}
