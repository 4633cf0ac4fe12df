/*
 * Checks the rules for card payments, points and member tags on records built in memory, with no
 * shop opened. Most tests loop over tables of cases, so a new rule usually means a new row.
 * Records hold balances and limits in yuan, while sums owed and paid are in cents; earned points
 * are the exception and start from yuan.
 */
import { beforeAll, expect, test } from 'vitest';
import { speakChinese } from '../../../../test/chinese';
import { Member } from '../../../models/member';
import { MemberLevel } from '../../../models/member-level';
import { PointsConfig } from '../../../models/points-config';
import { balanceLimits, balanceRefusal, limitPeriod, previewSplit } from './balance-rules';
import { tagsFor } from '../member-tag-service';
import { calculateEarnPoints, mostPoints, pointsRefusal } from './points-rules';

// Refusals are compared word for word in Chinese, so the language has to be set before the first
// test runs.
beforeAll(speakChinese);

/**
 * The status comes before the spread, so that a case can still pass a disabled card with `status:
 * 0`.
 */
const member = (values: Record<string, unknown>) => Member.fromJson({ status: 1, ...values });
const level = (values: Record<string, unknown>) => MemberLevel.fromJson(values);

test('a card pays what its level lets each part of the balance pay', () => {
  const ratio = { consumption_ratio_enabled: 1, principal_consumption_value: 80, gift_consumption_value: 20 };
  // Balances are in yuan, the other figures in cents. With 500 and 5 yuan, 10,000 owed and a ratio
  // of 80 to 20, principal may pay 8000 and gifts 2000; only 500 of gifts are there, hence 8500.
  // Earlier payments count towards the purchase: 1500 owed after 8000 and 500 makes 10,000 again,
  // whose principal share is used up.
  const cases: [balance: [number, number], level: Record<string, unknown> | null, owed: number, paid: [principal: number, gift: number], most: number][] = [
    [[50, 10], null, 10_000, [0, 0], 6000],
    [[500, 0], { consumption_limit_enabled: 1, single_limit_amount: 80 }, 10_000, [0, 0], 8000],
    [[500, 0], { consumption_limit_enabled: 0, single_limit_amount: 80 }, 10_000, [0, 0], 10_000],
    // The limit is one of each payment, the ratio one of the purchase.
    [[500, 0], { consumption_limit_enabled: 1, single_limit_amount: 80 }, 2000, [8000, 0], 2000],
    [[500, 5], ratio, 10_000, [0, 0], 8500],
    [[420, 0], ratio, 1500, [8000, 500], 0],
    [[470, 0], ratio, 5000, [3000, 2000], 5000],
    [[500, 500], ratio, 3333, [0, 0], 3333],
    [[500, 5], { ...ratio, gift_consumption_value: 0 }, 2000, [8000, 0], 0],
    [[500, 0], { ...ratio, principal_consumption_value: 0, gift_consumption_value: 0 }, 10_000, [0, 0], 10_000],
  ];
  for (const [[principal_balance, gift_balance], terms, owed, [principal, gift], most] of cases) {
    const card = member({ principal_balance, gift_balance, total_balance: principal_balance + gift_balance });
    expect(balanceLimits(card, terms && level(terms), owed, { principal, gift }).most, JSON.stringify(terms)).toBe(most);
  }
});

test('gifts are named as paying first, as they do', () => {
  const card = member({ principal_balance: 100, gift_balance: 20, total_balance: 120 });
  // Gifts hold 2000 cents: 1500 fits within them, while 3000 empties them and takes 1000 from the
  // principal.
  expect([1500, 3000].map((cents) => previewSplit(card, cents))).toEqual([{ principal: 0, gift: 1500 }, { principal: 1000, gift: 2000 }]);
});

test('a card is refused for what its level forbids, in words for the cashier', () => {
  const deny = { consumption_limit_enabled: 1, exceed_payment_type: 'deny', single_limit_amount: 100, daily_free_times: 3, limit_period: 'weekly' };
  // Of 120 yuan, a payment of 7000 cents leaves exactly the 50 to be kept and passes; one cent
  // more does not.
  const reserve = { reserve_balance_enabled: 1, min_reserve_balance: 50, reserve_balance_action: 'no_consume' };
  const cases: [card: Record<string, unknown>, level: Record<string, unknown>, cents: number, purchases: number, refusal: string | null][] = [
    [{}, deny, 10_000, 2, null],
    [{}, deny, 10_001, 0, '单次消费超过限额 ¥100.00'],
    [{}, { ...deny, exceed_payment_type: 'cash' }, 10_001, 9, null],
    [{}, deny, 100, 3, '本周消费次数已达上限 3 次'],
    [{}, reserve, 7000, 0, null],
    [{}, reserve, 7001, 0, '余额不足，需保留最低余额¥50.00才能使用余额消费'],
    [{}, { ...reserve, reserve_balance_action: 'no_discount' }, 7001, 0, null],
    [{ status: 0 }, {}, 100, 0, '该会员已禁用，禁止使用'],
  ];
  for (const [card, terms, cents, purchases, refusal] of cases) expect(balanceRefusal(member({ principal_balance: 100, gift_balance: 20, total_balance: 120, ...card }), level(terms), cents, purchases)).toBe(refusal);
  // Months count from 0: this is Sunday, 1 March 2026, a minute before its week ends. The week
  // runs from Monday to Monday, and its end is already outside, as the count of orders uses it.
  const { start, end } = limitPeriod({ limitPeriod: 'weekly' }, new Date(2026, 2, 1, 23, 59));
  expect([start, end]).toEqual([new Date(2026, 1, 23), new Date(2026, 2, 2)]);
});

test('points pay their share of a purchase, however often they are used', () => {
  const config = PointsConfig.fromJson({ redeem_enabled: 1, redeem_ratio: 0.01, redeem_max_percent: 50 });
  // A point is worth one cent here. With 2000 owed and 1000 paid by points before, half of the
  // whole 3000 is 1500, which leaves 500.
  for (const [points, owed, paid, most] of [[5000, 3000, 0, 1500], [1234, 3000, 0, 1234], [5000, 1500, 1500, 0], [5000, 2000, 1000, 500]] as const) expect(mostPoints(config, member({ available_points: points }), owed, paid)).toBe(most);
  // One cent above the share is let through: 3999 gives 1999.5, so 2000 points pass, but 3997
  // gives 1998.5 and they fail.
  for (const [points, owed, refusal] of [[2000, 4000, null], [2000, 3999, null], [2000, 3997, '超过最大可抵扣金额'], [0, 4000, '积分数量无效']] as const) expect(pointsRefusal(config, points, owed)).toBe(refusal);
  expect(pointsRefusal(PointsConfig.fromJson({}), 100, 4000)).toBe('积分抵扣未启用');
});

test('what is paid earns points to the tenth', () => {
  // 12.25 rounds up to 12.3, and an earning amount of 0 gives 0 points instead of a division by
  // zero.
  for (const [rules, yuan, ratio, points] of [[{}, 12.25, 1, 12.3], [{}, 25.5, 2, 51], [{ earn_amount: 0 }, 100, 1, 0], [{ earn_enabled: 0 }, 100, 1, 0]] as const) expect(calculateEarnPoints(PointsConfig.fromJson({ earn_enabled: 1, ...rules }), yuan, ratio)).toBe(points);
});

test('tags tell how a member buys', () => {
  const now = new Date(2026, 4, 20, 12);
  // Tags to add, then tags to drop. From 19 April, 08:00, to this noon is over 31 days, so that
  // member is inactive. Without a last purchase neither activity tag is touched.
  const cases: [Record<string, unknown>, string, string][] = [
    [{ total_times: 1, total_amount: 50, last_consume_at: '2026-05-20T08:00:00' }, 'new_member active', 'inactive lost'],
    [{ total_times: 12, total_amount: 6000, available_points: 100, last_consume_at: '2026-04-19 08:00:00' }, 'frequent high_value vip points_user inactive', 'occasional active'],
    [{ total_times: 5, total_amount: 150, total_balance: 1, birthday: '1990-05-01' }, 'occasional low_value balance_user birthday_month', ''],
    [{ total_times: 2, birthday: 'unknown' }, '', 'birthday_month'],
  ];
  // Splitting an empty string gives one empty word, which the filter removes so that no tags means
  // an empty list.
  for (const [figures, add, drop] of cases) expect(tagsFor(figures as never, now)).toEqual({ add: add.split(' ').filter(Boolean), drop: drop.split(' ').filter(Boolean) });
});
