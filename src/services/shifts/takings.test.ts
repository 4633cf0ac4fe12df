/*
 * Checks which stored rows count as takings, for which tender, and at which moment. Each test
 * writes orders, refunds, recharges or payments straight into the database and compares what the
 * readers return, in cents. Periods are built around one fixed noon, while a null shift id asks
 * for the open shift, which follows stricter rules for orders from the internet. The last test
 * turns to goods and profits, and works out sales and costs from order lines.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { tenders } from '../../models/payment-methods';
import { memberOrders } from '../statistics/member-orders';
import { readSoldGoods } from '../statistics/sold-goods';
import { readOrderProfits, readProfitTotals } from '../statistics/sold-orders';
import { actualIncome, incomeOf, readOpenCash, readTakings } from './takings';

/**
 * Without an offset this is local time, like the day borders derived from it.
 */
const noon = dayjs('2026-03-10T12:00:00');
/**
 * The end is exclusive. The day's last moment is 23:59:59.999, which in whole seconds would be
 * 23:59:59 and lose that second; one millisecond more makes it midnight.
 */
const day = { from: noon.startOf('day').toDate(), until: noon.endOf('day').add(1, 'ms').toDate() };
/**
 * Shares its border with the day after, so that no moment falls into both or between them.
 */
const yesterday = { from: noon.subtract(1, 'day').startOf('day').toDate(), until: day.from };

/**
 * Numbers orders and recharges alike. It starts over for each test, so the first order is 1, which
 * the profit test expects as its order number.
 */
let lastId = 0;

async function order(values: Values): Promise<number> {
  const id = ++lastId;
  // The given values come last and may replace the defaults: by itself an order is paid, at noon.
  await database().insert('orders', { id, merchant_id: 7, order_no: `${id}`, payment_status: 'paid', created_at: noon.unix(), ...values });
  return id;
}

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant('7');
  lastId = 0;
});

/**
 * Net figures, in the sequence of the tenders: refunds are already off.
 */
const incomes = async (period = day): Promise<number[]> => {
  const takings = await readTakings(database(), period);
  return tenders.map((tender) => incomeOf(takings, tender));
};

/** What it adds to WeChat, Alipay, scanned codes and cash, in cents. */
test.each<[what: string, values: Values, adds: number[]]>([
  ['parts count, whatever the method says', { payment_method: 'mixed', final_amount: 50, cash_amount: 30, wechat_amount: 20 }, [2000, 0, 0, 3000]],
  ['without parts all of it belongs to the method', { payment_method: 'dcep', final_amount: 5.1 }, [0, 0, 510, 0]],
  ['a balance is no money', { payment_method: 'balance', final_amount: 9, member_card_amount: 9 }, [0, 0, 0, 0]],
  ['nor is a sale on credit', { payment_method: 'credit', payment_status: 'pending', final_amount: 9 }, [0, 0, 0, 0]],
  ['one on credit counts when it is paid, with what was left of it', { payment_method: 'cash', final_amount: 9, paid_amount: 6, created_at: noon.subtract(9, 'day').unix(), paid_at: noon.unix() }, [0, 0, 0, 600]],
  ['and not when the goods left', { payment_method: 'cash', final_amount: 9, paid_at: noon.add(9, 'day').unix() }, [0, 0, 0, 0]],
  ['a day begins with its first second', { payment_method: 'cash', final_amount: 1, created_at: dayjs(day.from).unix() }, [0, 0, 0, 100]],
  ['and ends before the next', { payment_method: 'cash', final_amount: 1, created_at: dayjs(day.until).unix() }, [0, 0, 0, 0]],
])('an order: %s', async (_, values, adds) => {
  // Parts win over the method: 30 in cash and 20 by WeChat add up to more than zero, so "mixed" is
  // never looked at. With no parts the method takes the smaller of final and paid amount: of 9 on
  // credit with 6 left, MIN(9, 6) gives 600 cents.
  await order(values);
  expect(await incomes()).toEqual(adds);
});

test.each<[what: string, sale: Values, refund: Values, takes: number[]]>([
  ['the way it was paid', { payment_method: 'alipay' }, { refund_method: 'original' }, [0, 1000, 0, 0]],
  ['in cash', { payment_method: 'alipay' }, { refund_method: 'cash' }, [0, 0, 0, 1000]],
  ['shared out, less what went to the card', { payment_method: 'mixed', cash_amount: 20, wechat_amount: 10, member_card_amount: 4 }, { refund_method: 'original', member_card_refund: 4 }, [200, 0, 0, 400]],
  ['as its payments gave it back', { payment_method: 'mixed' }, { refund_steps: '[{"method":"wechat","amount":7,"inCash":true},{"method":"unionpay","amount":2.5},{"method":"points","amount":0.5}]' }, [0, 0, 250, 700]],
  ['as it was booked, though the channel has refused it since', { payment_method: 'wechat' }, { refund_steps: '[{"method":"wechat","amount":10,"answer":{"state":"refused"}}]' }, [1000, 0, 0, 0]],
  ['when its money was back', { payment_method: 'cash' }, { refund_method: 'cash', created_at: '2026-03-09T23:59:00.000', completed_at: '2026-03-10T00:00:01.000' }, [0, 0, 0, 1000]],
  ['never before', { payment_method: 'cash' }, { refund_method: 'cash', refund_status: 'pending' }, [0, 0, 0, 0]],
])('a refund of 10 leaves the tender: %s', async (_, sale, refund, takes) => {
  // Sold in 1970, outside both periods, so that only the refund moves the figures.
  const order_id = await order({ final_amount: 34, created_at: 0, ...sale });
  // For the shared one, 10 less 4 for the card leaves 6, spread over 20 in cash and 10 by WeChat:
  // 4 and 2. Where steps are stored they decide instead: 7 marked inCash leaves the drawer though
  // its method is WeChat, and the points are dropped.
  await database().insert('refunds', { merchant_id: 7, order_id, refund_no: 'R1', refund_amount: 10, refund_status: 'completed', operator_id: 1, created_at: '2026-03-10 12:00:00', ...refund });
  // Subtracted rather than negated, because toEqual tells -0 from 0.
  expect(await incomes()).toEqual(takes.map((cents) => 0 - cents));
  // Matters for the refund begun at 23:59 and completed a second after midnight: it belongs to the
  // day it was completed.
  expect(await incomes(yesterday)).toEqual([0, 0, 0, 0]);
});

test('an order from the internet, which lies at every till, is in a shift only where it was settled there', async () => {
  const pays = { payment_method: 'wechat', final_amount: 10 };
  await order({ ...pays, order_type: 'pos' });
  await order({ ...pays, order_type: 'miniprogram' });
  await order({ ...pays, order_type: 'miniprogram', paid_at: noon.unix() });
  // The second order has neither the type of a till sale nor a time of payment, so the shift
  // leaves it out.
  expect(await readTakings(database(), { shiftId: null })).toMatchObject({ orders: 2, sales: { wechat: 2000 } });
  // A period doesn't ask where an order was settled: all three count.
  expect(await readTakings(database(), day)).toMatchObject({ orders: 3, sales: { wechat: 3000 } });
});

/**
 * The shift's query looks for "state":"refused" as plain text, so the JSON must have no space
 * after the colon.
 */
const refusedSince = JSON.stringify([{ method: 'wechat', amount: 10, answer: { state: 'refused', message: '' } }]);

test.each<[what: string, sale: Values, refund: Values, refunds: object]>([
  ['no shift had its money', {}, { refund_method: 'original' }, { wechat: 0, cash: 0 }],
  ['the drawer paid', {}, { refund_method: 'cash' }, { wechat: 0, cash: 1000 }],
  ['the drawer pays after all, and WeChat is noted to have it back', {}, { refund_method: 'original', refund_steps: refusedSince }, { wechat: 1000, cash: 0 }],
  ['it was paid in cash', { payment_method: 'cash' }, { refund_method: 'original' }, { wechat: 0, cash: 1000 }],
  ['it was settled here', { paid_at: noon.unix() }, { refund_method: 'original' }, { wechat: 1000, cash: 0 }],
])('an order from the internet that is refunded here: %s', async (_, sale, refund, refunds) => {
  // Without paid_at the order was not settled at this till, and its refund stays out of the shift
  // unless cash is involved or a channel refused it.
  const order_id = await order({ order_type: 'miniprogram', payment_method: 'wechat', final_amount: 10, ...sale });
  await database().insert('refunds', { merchant_id: 7, order_id, refund_no: 'R1', refund_amount: 10, ...refund, refund_status: 'completed', operator_id: 1, created_at: '2026-03-10 12:00:00' });
  expect(await readTakings(database(), { shiftId: null })).toMatchObject({ refunds });
  // The period counts the refund in every case, even where the shift has nothing of it.
  expect(await readTakings(database(), day)).toMatchObject({ refunded: 1000 });
});

test('points, debts and goods on credit that came back unpaid are neither sales nor money given back', async () => {
  await order({ payment_status: 'refunded', payment_method: 'credit', final_amount: 9 });
  const order_id = await order({ payment_method: 'cash', final_amount: 34 });
  // Of these, 4 by WeChat, 2 to the balance and the 1 handed out in cash count, 7 in all. Points
  // and the debt of 3 were no money.
  const steps = [{ method: 'wechat', amount: 4 }, { method: 'balance', amount: 2 }, { method: 'points', amount: 0.5 }, { method: 'credit', amount: 3 }, { method: 'credit', amount: 1, inCash: true }];
  const refund = { merchant_id: 7, order_id, refund_amount: 10.5, refund_status: 'completed', operator_id: 1, created_at: '2026-03-10 12:00:00' };
  await database().insert('refunds', { ...refund, refund_no: 'R1', refund_steps: JSON.stringify(steps), member_card_refund: 2 });
  // Has no steps, so its whole refund_amount counts: 1050 cents beside the 700 of the first.
  await database().insert('refunds', { ...refund, refund_no: 'R2', refund_method: 'cash' });
  expect(await readTakings(database(), day)).toMatchObject({ orders: 1, ordered: 3400, refunded: 700 + 1050, memberRefund: 200 });
});

test('recharges count once they are paid, however their time is stored', async () => {
  const recharge = (values: Values) => database().insert('member_recharge_records', { merchant_id: 7, member_id: 1, recharge_no: `${++lastId}`, recharge_amount: 100, payment_status: 'paid', payment_method: 'cash', created_at: noon.unix(), ...values });
  await recharge({ bonus_amount: 8 });
  // Its time is text, where the first has seconds; both must fall into the same day. Its gift
  // stands in the other column, and 8 and 5 make 1300 cents.
  await recharge({ payment_method: 'unionpay', gift_amount: 5, created_at: '2026-03-10T23:59:59.900' });
  await recharge({ payment_status: 'pending' });
  await recharge({ created_at: '2026-03-11 00:00:00' });
  const takings = await readTakings(database(), day);
  // Gifts raise no income: the two paid recharges bring 20,000 cents and nothing more.
  expect([takings.recharges, takings.recharged, takings.gifts, actualIncome(takings)]).toEqual([{ wechat: 0, alipay: 0, scan: 10_000, cash: 10_000 }, 20_000, 1300, 20_000]);
});

test('cash lies in the drawer from the moment it was given, whatever it is for, and stands in the books once', async () => {
  // A purpose without a move loses that key in JSON, and the query then finds null for its kind.
  const add = (order_no: string, amount: number, kind: string, move?: object, values: Values = {}) =>
    database().insert('pending_payments', { order_no, amount, pay_type: 'UNKNOWN', method: 'cash', status: 'paid', created_at: '', purpose: JSON.stringify({ kind, move }), ...values });
  await add('sale', 4, 'sale');
  await add('code', 7, 'sale', undefined, { method: 'wechat' });
  await add('undone', 9, 'sale', undefined, { status: 'cancelled' });
  await add('recharge', 100, 'member', { kind: 'recharge', amount: 100 });
  // The payment itself is 0, so the amount is taken from the move; for the points below, which are
  // no change, nothing is.
  await add('change', 0, 'member', { kind: 'change', amount: 0.5 });
  await add('points', 0, 'member', { kind: 'earned', amount: 30 });
  await add('credited', 50, 'member', { kind: 'recharge', amount: 50 });
  // The member's account has this one, matched by its number, so it is no longer open.
  await database().insert('member_moves', { move_no: 'credited', kind: 'recharge', card_no: '1', figure: 'balance', move: '{}', figures_before: '{}', state: 'done', sent_at: 0 });
  // 4 for the sale, 100 for the recharge and 0.5 of change make 104.50 yuan.
  expect(await readOpenCash(database())).toBe(10_450);
});

test('what came back counts no more, and a gift costs what it costs', async () => {
  await database().insert('product_categories', { id: 3, merchant_id: 7, category_name: '水果' });
  await database().insert('products', { id: 1, merchant_id: 7, product_name: '苹果', barcode: '69', category_id: 3, purchase_price: 2 });
  const line = (order_id: number, values: Values) => database().insert('order_items', { merchant_id: 7, order_id, product_id: 1, product_name: '苹果', quantity: 1, subtotal: 5, ...values });
  const first = await order({ member_id: 1, original_amount: 25, paid_amount: 30, change_amount: 5, final_amount: 25, refund_amount: 10 });
  // One of three is kept: 15 * 1 / 3 leaves sales of 5, at a cost of 3.
  await line(first, { quantity: 3, original_price: 10, subtotal: 15, refunded_quantity: 2, cost_price: 3 });
  // Sells for nothing, but costs the product's purchase price of 2, as the line has no cost of its
  // own.
  await line(first, { is_gift: 1, original_price: 5 });
  // No such product is stored, so it has neither category nor cost.
  await line(first, { product_id: 99, product_name: '旧商品', subtotal: 10 });
  await line(await order({ payment_status: 'refunded' }), {});
  // In the month before, under its earlier name.
  await line(await order({ created_at: noon.subtract(40, 'day').unix(), final_amount: 5, paid_amount: 5 }), { product_name: '红苹果' });

  const months = { from: noon.subtract(60, 'day').toDate(), until: day.until };
  // The fruit sums up one kept apple, the gift and the earlier sale: sales 5 + 0 + 5, cost 3 + 2 +
  // 2.
  expect(await readSoldGoods(months, 'category', { countsOrders: true })).toMatchObject([
    { name: '水果', barcode: '', quantity: 3, sales: 1000, cost: 700, products: 1, orders: 2 },
    { name: '未分类', barcode: '', quantity: 1, sales: 1000, cost: 0, products: 1, orders: 1 },
  ]);
  // The barcode finds the product under both names, and each name keeps its own row.
  expect((await readSoldGoods(months, 'product', { search: '69' })).map(({ name, quantity, cost }) => [name, quantity, cost])).toEqual([['红苹果', 1, 200], ['苹果', 2, 500]]);
  expect((await readSoldGoods(day, 'product')).map(({ name, quantity, sales, orders }) => [name, quantity, sales, orders])).toEqual([['旧商品', 1, 1000, 1], ['苹果', 2, 500, 1]]);
  // Covers all three lines of the order: sales 5 + 0 + 10, cost 3 + 2 + 0.
  expect(await readOrderProfits(day, 0, 10)).toEqual([{ orderNo: '1', createdAt: noon.unix(), sales: 1500, cost: 500 }]);
  // The earlier order adds sales of 5 and a cost of 2; the refunded one is not counted.
  expect(await readProfitTotals(months)).toEqual({ count: 2, sales: 2000, cost: 700 });
  expect(await memberOrders(day, '').load(0, 10)).toMatchObject([{ originalAmount: 35, paidAmount: 25 }]);
});
