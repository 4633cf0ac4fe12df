import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { shared } from '../../utils/registry';
import { collectOrder } from './collect-order';
import { MiniprogramOrderService } from './miniprogram-order-service';
import { redeemCoupon } from './redeem-coupon';

test('what a lost answer hides is found: packages are named, orders handed over, and neither a second time', async () => {
  const control = await openShop();
  control.fail('lose-answer', { action: 'quickVerify', times: 2 });
  control.fail('lose-answer', { action: 'verify', times: 1 });
  const found = { state: 'done', data: { result: 'found', total_pay_amount: 1990, unmapped_skus: [{ sku_title: '水果双人套餐' }] } };
  expect(await redeemCoupon('90010002')).toMatchObject(found);
  expect(await redeemCoupon('90010002')).toMatchObject({ state: 'refused' });
  // Of a link nobody knows the codes.
  control.shop().records('group_coupons').change(control.shop().records('group_coupons').get(4)!, { order_id: '77' });
  expect(await redeemCoupon('https://v.douyin.com/77')).toMatchObject(found);

  const [order] = await shared(MiniprogramOrderService).getPendingPickupOrders();
  expect(await collectOrder(order!)).toMatchObject({ state: 'done' });
  expect(await collectOrder(order!)).toMatchObject({ state: 'refused' });
});
