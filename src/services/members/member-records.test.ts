/*
 * Checks what the till lists about one member: purchases, times cards and changes of the balance.
 * Each test starts a till, chooses the merchant and writes rows straight into the tables before it
 * reads them back through the functions under test. The later tests are about rows that stand
 * there twice, once written by the till and once sent back by the server.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { balanceChangesOf, purchasesOf, timesCardsOf } from './member-records';
import { getMemberTransactions } from './money/member-statement';

test('a member\'s purchases are found by number, card and phone, and by the name only where an order has none of these', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const orders = [
    ['own', { member_id: 7, member_name: '王芳' }],
    ['card', { member_no: '8007', member_name: '旧名' }],
    ['phone', { member_phone: '13900000007' }],
    ['name', { member_name: '王芳' }],
    ['namesake', { member_id: 8, member_name: '王芳' }],
    ['guest', { member_no: '', member_phone: '' }],
  ] as const;
  // Later entries get later times, so the newest first means the reverse of this list.
  for (const [index, [order_no, owner]] of orders.entries()) {
    await database().insert('orders', { order_no, merchant_id: 100001, final_amount: 5, payment_status: 'paid', created_at: 1000 + index, ...owner });
  }
  const found = await purchasesOf({ id: 7, memberNo: '8007', phone: '13900000007', name: '王芳' });
  // The namesake is left out because that order bears another member's id, and the guest because
  // empty fields match nobody.
  expect(found.map(({ orderNo }) => orderNo)).toEqual(['name', 'phone', 'card', 'own']);
});

test('a times card without a total of its own has that of its kind', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  await database().insert('member_times_card_config', { id: 3, merchant_id: '100001', card_name: '洗车卡', total_times: 9, bonus_times: 1 });
  await database().insert('member_times_cards', { merchant_id: 100001, member_id: 7, times_card_id: 3, card_no: 'T1', remaining_times: 7 });
  // The card was stored without a total, so it takes 9 plus 1 bonus visit from its kind, and its
  // name as well.
  expect(await timesCardsOf({ id: 7, memberNo: null, phone: null, name: '' })).toMatchObject([{ cardName: '洗车卡', remainingTimes: 7, totalTimes: 10, status: 1 }]);
});

test('a change of the balance that the server sends back is listed once, and another of the same order by itself', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const refund = (created_at: string, balance_after: number) =>
    database().insert('balance_details', { merchant_id: 100001, member_id: 7, change_type: 'refund', amount_type: 'principal', amount_change: 5, balance_before: balance_after - 5, balance_after, source_type: 'refund', source_no: 'A1', created_at });
  await refund('2026-12-24T09:00:00.000', 15);
  // The same change with a space in place of the T and a second later. Number, kinds, amount and
  // balance after it are equal, so the two count as one.
  await refund('2026-12-24 09:00:01', 15);
  // Same order and same amount, but the balance after it is 20 instead of 15, which makes it a
  // change of its own.
  await refund('2026-12-24T10:00:00.000', 20);
  expect((await balanceChangesOf({ id: 7, memberNo: null, phone: null, name: '' })).map(({ after }) => after)).toEqual([20, 15]);
});

test('a correction by hand, which has no number, is listed once, and an equal one by itself', async () => {
  await startTill();
  await database().switchToMerchant('100001');
  const correct = (created_at: string, description: string | null, more: object = {}) =>
    database().insert('balance_details', { merchant_id: 100001, member_id: 7, change_type: 'adjust', amount_type: 'principal', amount_change: -5, balance_before: 0, balance_after: 0, source_type: 'manual', description, created_at, ...more });
  const listed = async () => (await balanceChangesOf({ id: 7, memberNo: null, phone: null, name: '' })).map(({ time }) => time!.getHours());
  // The server's copy bears another change type and an empty number, so neither may be needed to
  // recognise it.
  const there = { change_type: 'refund', source_no: '' };
  // At another till, months ago.
  await correct('2026-03-01 08:00:00', '', { ...there, id: 4 });
  await correct('2026-12-24T09:00:00.000', null);
  await correct('2026-12-24T10:00:00.000', null);
  // Only the description differs, and that is enough to keep it apart from the other two.
  await correct('2026-12-24T11:00:00.000', '纠错');
  expect(await listed()).toEqual([11, 10, 9, 8]);
  // One copy cancels one correction, the oldest first. For 09:00 the count is 1 - 1 = 0, so the
  // till's row goes and the copy shows in its place; for 10:00 it is 1 - 2 = -1, so that row
  // stays.
  await correct('2026-12-24 09:00:01', '', { ...there, id: 5 });
  expect(await listed()).toEqual([11, 10, 9, 8]);
  // With two copies the 10:00 row reaches 2 - 2 = 0 and goes too. The hours listed stay the same
  // because each copy is only a second later.
  await correct('2026-12-24 10:00:01', '', { ...there, id: 6 });
  expect(await listed()).toEqual([11, 10, 9, 8]);
  // The member's statement must arrive at the same four.
  expect(await getMemberTransactions(7)).toHaveLength(4);
});
