/*
 * Runs SortingState against a test shop and a scale whose readings are set by hand. openSorting
 * brings an order of two lines to the point where its first line is recorded; each test then
 * changes the scale or the order and checks how the run follows.
 */
import { makeAutoObservable } from 'mobx';
import { expect, onTestFinished, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { TillScale } from '../../services/scales/till-scale';
import { Notices } from '../../services/shell/notices';
import { registerShared, shared } from '../../utils/registry';
import { SortingState } from './sorting-state';

/**
 * Observable, because SortingState reacts to its readings. Both tests share it, so openSorting
 * sets it back to 0.
 */
const scale = makeAutoObservable({
  weight: 0,
  hasReading: true,
  // Both fields change within one action. Otherwise null would first look like a heard weight of
  // 0, that is, an emptied pan.
  say(kilograms: number | null) {
    Object.assign(this, { weight: kilograms ?? 0, hasReading: kilograms !== null });
  },
});

async function openSorting() {
  const control = await openShop();
  await download();
  // Has to come before the SortingState is built, which reads the scale for its run at once.
  registerShared(TillScale, scale as unknown as TillScale);
  scale.say(0);
  const [apple, pear] = control.shop().records('products').all();
  const line = (product: typeof apple, quantity: number) => ({ product_id: product!.id, product_name: product!.product_name, price: 5, quantity, total_amount: 5 * quantity });
  const mall = control.shop().records('miniprogram_orders');
  const order = mall.add({ order_no: 'MP1', status: 1, pay_amount: 20, pickup_code: '77', items: [line(apple, 2), line(pear, 2)] });
  const state = new SortingState();
  onTestFinished(state.attach());
  await expect.poll(() => state.orders.answer?.some(({ order: { orderNo } }) => orderNo === 'MP1')).toBe(true);
  state.begin(state.orders.answer!.find(({ order: { orderNo } }) => orderNo === 'MP1')!);
  scale.say(1);
  await expect.poll(() => state.run.recorded.size).toBe(1);
  return { state, change: (values: object) => mall.change(order, { ...values }), half: [line(apple, 2), line(pear, 4)] };
}

test('goods that lie there while the scale is not heard are for no other line afterwards', async () => {
  const { state } = await openSorting();
  // Silence and then the same weight must not count as new goods; only a heard 0 in between makes
  // the next kilogram match the second line.
  scale.say(null);
  scale.say(1);
  expect([state.run.status, state.run.recorded.size]).toEqual(['waiting', 1]);
  scale.say(0);
  scale.say(1);
  expect(state.run.status).toBe('matched');
});

test('an order that is changed while it is picked goes on with what it says now; one that is cancelled ends, and somebody hears of it', async () => {
  const { state, change, half } = await openSorting();
  // Only the second line changes, from 2 to 4, so the record of the first must survive.
  change({ items: half });
  await state.refresh();
  await expect.poll(() => state.run.line?.quantity).toBe(4);
  expect([...state.run.recorded]).toEqual([[0, 2]]);
  // With this status the order is no longer among those that wait, which ends the run and leaves a
  // notice.
  change({ status: 3 });
  await state.refresh();
  await expect.poll(() => state.run.order).toBeNull();
  expect(shared(Notices).current.map(({ topic }) => topic)).toContain('gone MP1');
});
