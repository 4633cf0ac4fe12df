/*
 * Creates the member levels, random members, the history behind some of their balances, and the
 * rules for points and recharges. Members come first, since the history is derived from the
 * balances they were given. The products must exist as well, because both the history and the
 * recharge rules look up the same gift by its name.
 */
import type { Shop } from '../backend';
import type { Fields } from '../records';
import { between, pick, type Random } from './random';

const levels: readonly Fields[] = [
  { level_code: 'ordinary', level_name: '普通会员', discount_rate: 100, min_points: 0, points_ratio: 1, is_default: 1 },
  { level_code: 'silver', level_name: '银卡会员', discount_rate: 98, min_points: 1000, points_ratio: 1.2 },
  { level_code: 'gold', level_name: '金卡会员', discount_rate: 95, min_points: 5000, points_ratio: 1.5 },
  { level_code: 'diamond', level_name: '钻石会员', discount_rate: 90, min_points: 20_000, points_ratio: 2 },
];

const surnames = [...'王李张刘陈杨赵黄周吴徐孙马朱胡郭何高林罗'];
const givenNames = ['伟', '芳', '娜', '秀英', '敏', '静', '丽', '强', '磊', '军', '洋', '勇', '艳', '杰', '娟', '涛', '明', '超', '秀兰', '霞', '平', '刚', '桂英', '建华', '雪梅'];
const uyghurNames = ['阿依古丽', '买买提', '古丽娜尔', '艾尔肯', '热依罕', '吐尔逊', '帕提古丽', '阿不都拉', '米热古丽', '玉素甫'];

export function addMembers(shop: Shop, random: Random, count = 80): void {
  // The level is spread last, so the ordinary one keeps its is_default of 1. The added records are
  // kept because members need their ids.
  const known = levels.map((level, index) => shop.records('member_levels').add({ is_default: 0, enable_member_price: 1, status: 1, sort_order: index + 1, ...level }));
  for (let index = 0; index < count; index++) {
    // Draws twice, first how many levels are open and then one of those, so lower levels are more
    // frequent: about 52% are ordinary and 6% diamond.
    const level = pick(random, known.slice(0, between(random, 1, known.length)));
    // From 0 to 200 in steps of 50, with a tenth of it as the gift: 150 brings 15, in total 165.
    // About one member in five has nothing.
    const principal_balance = between(random, 0, 4) * 50;
    const gift_balance = principal_balance / 10;
    const points = between(random, 0, 3000);
    // The random fields are drawn in the order they are written, so moving or adding one changes
    // all members after it. Days of birth end at 28, which exists in each month.
    shop.records('members').add({
      member_no: String(80_000_001 + index),
      member_name: random() < 0.3 ? pick(random, uyghurNames) : pick(random, surnames) + pick(random, givenNames),
      phone: String(13_900_000_000 + index * 7 + 1),
      gender: pick(random, ['male', 'female', 'unknown']),
      birthday: `19${between(random, 55, 99)}-${String(between(random, 1, 12)).padStart(2, '0')}-${String(between(random, 1, 28)).padStart(2, '0')}`,
      level_id: level.id,
      member_level: level.level_code,
      principal_balance,
      gift_balance,
      total_balance: principal_balance + gift_balance,
      available_points: points,
      points,
      total_points: points,
      total_amount: points * 2,
      total_times: Math.ceil(points / 40),
      debt: 0,
      credit_limit: 0,
      source: 'pos',
      status: 1,
    });
  }
}

/** How some members came to their balance; the first of them has also paid back a debt, and taken a gift home. */
export function addMemberHistory(shop: Shop): void {
  // Members without a balance are passed over, as they have no recharge to explain.
  const members = shop.records('members').all().filter(({ total_balance }) => total_balance).slice(0, 10);
  for (const { id: member_id, member_no, principal_balance, gift_balance, total_balance } of members) {
    const recharge_no = `RC${member_no}`;
    const amounts = { recharge_amount: principal_balance, bonus_amount: gift_balance };
    shop.records('member_recharge_records').add({ member_id, recharge_no, ...amounts, payment_method: 'cash', payment_status: 'paid' });
    const change = { member_id, member_no, change_type: 'recharge', source_type: 'recharge', source_no: recharge_no, balance_after: total_balance };
    // The gift is booked on top of the principal: with 100 and 10, the first row starts at 0 and
    // the second at 100.
    const parts = [['principal', principal_balance, 0, '会员充值(本金)'], ['gift', gift_balance, principal_balance, '会员充值(赠送)']] as const;
    for (const [amount_type, amount_change, balance_before, description] of parts) {
      shop.records('balance_details').add({ ...change, amount_type, amount_change, balance_before, description });
    }
  }
  // Needs at least one member with a balance.
  const { id: member_id, member_no } = members[0]!;
  // The credit of 35 and its repayment cancel out, which agrees with the debt of 0 that members
  // are created with.
  shop.records('member_transactions').add({ member_id, member_no, type: 'credit', amount: 35, balance_before: 0, balance_after: 35, remark: '赊账' });
  shop.records('member_transactions').add({ member_id, member_no, type: 'repayment', amount: 35, balance_before: 35, balance_after: 0, payment_method: 'cash' });
  const { product_id, barcode, product_name } = giftOf(shop);
  shop.records('member_gift_claim_records').add({ member_id, product_id, barcode, product_name, quantity: 1, claimed_quantity: 1, claim_no: 'GC0000001', status: 'claimed' });
}

export function addMemberRules(shop: Shop): void {
  const earning = { earn_enabled: 1, earn_amount: 1, earn_points: 1 };
  const redeeming = { redeem_enabled: 1, redeem_ratio: 0.01, redeem_min_points: 100, redeem_max_percent: 50 };
  shop.records('member_points_settings').add({ ...earning, ...redeeming });
  // Matches the numbers given to the members above, which start at 80000001.
  shop.records('member_settings').add({ setting_key: 'member_no_prefix', setting_value: '8' });
  const gift = { ...giftOf(shop), quantity: 1, limit_type: 'none', limit_quantity: 0, valid_days: 30 };
  for (const [recharge_amount, bonus_amount] of [[100, 5], [300, 20], [500, 50], [1000, 120]] as const) {
    const fields = { name: `充${recharge_amount}送${bonus_amount}`, recharge_amount, bonus_amount, bonus_points: 0, sort_order: recharge_amount, status: 'active' };
    // Recharges of 500 and 1000 bring the eggs as well; 100 and 300 bring only the bonus.
    shop.records('member_recharge_config').add({ ...fields, gift_products: recharge_amount < 500 ? [] : [gift] });
  }
}

function giftOf(shop: Shop): Fields {
  const { id: product_id, barcode, product_name } = shop.records('products').find({ product_name: '鲜鸡蛋10枚' })!;
  // The id is renamed, so that spreading these fields into another record doesn't bring the
  // product's id along as that record's own.
  return { product_id, barcode, product_name };
}
