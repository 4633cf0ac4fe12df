/*
 * Makes the test server lose or distort its answers and checks what redeemCoupon and collectOrder
 * make of it. Their rules compare the server's records from before a request with those after it,
 * so that something that did happen counts as done and is not done twice. Other cases cover
 * refusals: by another till's coupon, by a refund known only here, by failed coupons and by a
 * missing network. The last one picks up a change left over from before a start.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { LossPreventionService } from '../loss-prevention/loss-prevention-service';
import { Notices } from '../shell/notices';
import { changeRules } from '../sync/change-rules';
import { settleChanges } from '../sync/send-change';
import { collectOrder } from './collect-order';
import { MiniprogramOrderService } from './miniprogram-order-service';
import { redeemCoupon } from './redeem-coupon';
import { whoHere } from './who-here';

test('what a lost answer hides is found: packages are named, orders handed over, and neither a second time', async () => {
  const control = await openShop();
  control.fail('lose-answer', { action: 'quickVerify', times: 2 });
  // This hits the touch page alone: the wholesale page sends verifyOrderFull.
  control.fail('lose-answer', { action: 'verify', times: 1 });
  // The result "found" shows that the data was built from the records, where yuan become cents:
  // 19.90 gives 1990.
  const found = { state: 'done', data: { result: 'found', total_pay_amount: 1990, unmapped_skus: [{ sku_title: '水果双人套餐' }] } };
  expect(await redeemCoupon('90010002')).toMatchObject(found);
  // The code now stands among the redeemed records, which is an obstacle to redeeming it again.
  expect(await redeemCoupon('90010002')).toMatchObject({ state: 'refused' });
  // Of a link nobody knows the codes.
  control.shop().records('group_coupons').change(control.shop().records('group_coupons').get(4)!, { order_id: '77' });
  // With no codes to compare, a record counts when it is newly redeemed and bears this till's name
  // or none.
  expect(await redeemCoupon('https://v.douyin.com/77')).toMatchObject(found);

  const [order] = await shared(MiniprogramOrderService).getPendingPickupOrders();
  expect(await collectOrder(order!, 'touch')).toMatchObject({ state: 'done' });
  expect(await collectOrder(order!, 'wholesale')).toMatchObject({ state: 'refused' });
  const [next] = await shared(MiniprogramOrderService).getPendingPickupOrders();
  expect(await collectOrder(next!, 'wholesale')).toMatchObject({ state: 'done' });
  expect(control.shop().records('miniprogram_orders').find({ order_no: next!.orderNo })).toMatchObject({ status: 2, sorting_status: 'completed' });
});

test('what the same account redeems at another till is not taken for a coupon whose request got lost here', async () => {
  const control = await openShop();
  // Replaces the rule's 35 seconds. The rules are shared, so the spy is removed when the test
  // ends.
  const patience = vi.spyOn(changeRules.redeemCoupon!, 'lostAfter', 'get').mockReturnValue(0);
  onTestFinished(() => patience.mockRestore());
  await shared(LossPreventionService).saveDeviceSeq(1);
  // Read while the device number is still 1, so the record below bears another name than this till
  // has as number 2.
  const verified_by = whoHere();
  await shared(LossPreventionService).saveDeviceSeq(2);
  // Adds the record while the request is under way, so it is new compared with the first look. For
  // a link, only verified_by can then tell that it is not ours.
  const redeemThere = () => Boolean(control.shop().records('group_records').add({ status: 1, origin_code: '90010003', sku_title: '早餐牛奶套餐', verified_by }));
  control.fail({ status: 504, body: {} }, { action: 'quickVerify', when: redeemThere, times: 1 });
  expect(await redeemCoupon('https://v.douyin.com/77')).toMatchObject({ state: 'refused' });
});

// The second case is still marked as paid, but 9 of 9 has been given back, which makes it a full
// refund.
test.each([
  ['at once', { payment_status: 'refunded' }],
  ['piece by piece', { payment_status: 'paid', final_amount: 9, refund_amount: 9 }],
])('an order that was refunded here %s is not handed over as well', async (_, refunded) => {
  const control = await openShop();
  speakChinese();
  const [order] = await shared(MiniprogramOrderService).getPendingPickupOrders();
  // Only the till's own table knows of the refund; at the server the order goes on waiting with
  // status 1.
  await database().insert('orders', { merchant_id: database().currentMerchantIdInt, order_no: order!.orderNo, ...refunded });
  expect(await collectOrder(order!, 'touch')).toEqual({ state: 'refused', message: '该订单已全额退款' });
  expect(control.shop().records('miniprogram_orders').get(order!.id)!.status).toBe(1);
});

test('a success that names no coupon is looked up, one whose coupons all failed is none, and without a network coupons say that they need one', async () => {
  const control = await openShop();
  speakChinese();
  // It names nobody in verified_by, and such a record is accepted as this till's own.
  const redeem = () => Boolean(control.shop().records('group_records').add({ status: 1, origin_code: '90010003', sku_title: '早餐牛奶套餐', pay_amount_yuan: '12.80' }));
  // Without a result or any list the success counts as unclear, and the records decide: 12.80 yuan
  // become 1280.
  control.fail({ status: 200, body: { success: true, message: '核销成功' } }, { action: 'quickVerify', when: redeem, times: 1 });
  expect(await redeemCoupon('90010003')).toMatchObject({ state: 'done', data: { total_pay_amount: 1280, unmapped_skus: [{ sku_title: '早餐牛奶套餐' }] } });
  // Every coupon listed has failed, which outweighs both the success and the verdict; the first
  // one's message is passed on.
  const failed = { success: true, data: { result: 'verified', details: [{ success: false, message: '券已过期' }] } };
  control.fail({ status: 200, body: failed }, { action: 'quickVerify', times: 1 });
  expect(await redeemCoupon('90010004')).toEqual({ state: 'refused', message: '券已过期' });
  await control.goOffline();
  expect(await redeemCoupon('90010004')).toEqual({ state: 'refused', message: '未完成，请重新操作：网络超时，请检查网络后重试（抖音券必须联网核销）' });
});

test('the packages of a coupon that is found redeemed after a start are named until somebody has read it', async () => {
  await openShop();
  speakChinese();
  const code = '90010002';
  expect(await redeemCoupon(code)).toMatchObject({ state: 'done' });
  // As a till leaves it that lost its power before the answer came.
  const sent = { code, verifiedBy: whoHere(), choice: null };
  // The redemption above left a record at the server, while "seen" holds none. So the record
  // counts as redeemed since this change was sent.
  await database().insert('server_changes', { change_no: 'DY1', kind: 'redeemCoupon', data: JSON.stringify(sent), seen: '{"records":[]}', sent_at: Date.now() });
  expect(await settleChanges()).toEqual([]);
  // No caller waits for this outcome, so the notice, filed under the change number, has to name
  // the packages.
  expect(shared(Notices).current).toMatchObject([{ topic: 'DY1', message: expect.stringContaining('水果双人套餐'), action: {} }]);
});
