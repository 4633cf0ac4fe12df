/*
 * Checks the timing of PickupState against a test shop: taps, typing and scans that fall into a
 * request still running. Each test waits for the list or for an order, since the constructor
 * starts the load without anyone awaiting it.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { PickupState } from './pickup-state';

test('a second tap hands over nothing: the next customer’s order stands in that place by then', async () => {
  const control = await openShop();
  const state = new PickupState('touch');
  await expect.poll(() => state.waiting.answer?.length).toBeGreaterThan(1);
  const [first] = state.waiting.answer!;
  await state.collect(first!);
  // The first collect has ended, so collecting is null again; what stops this one is the 800 ms
  // after a success.
  await state.collect(state.waiting.answer![0]!);
  expect(control.requests.filter(({ action }) => action === 'verify')).toHaveLength(1);
});

test.each(['listed', 'chosen'])('a code that is typed while the order before is noted stays, where that was %s', async (way) => {
  const control = await openShop();
  // A scanned code needs no server where its order is listed.
  control.fail({ status: 500 }, { action: 'get_by_pickup_code' });
  const state = new PickupState('touch');
  await expect.poll(() => state.waiting.answer?.length).toBeGreaterThan(1);
  const [first, second] = state.waiting.answer!;
  if (way === 'chosen') await state.find(first!.pickupCode);
  expect(state.selected).toBe(way === 'chosen' ? first : null);
  // Not awaited, so that both digits arrive while the order is being noted.
  const collected = state.collect(first!);
  state.type('4');
  state.type('2');
  await collected;
  expect([state.code, state.waiting.answer![0]]).toEqual(['42', second]);
});

test('a code that is scanned before the list has come is found in it, however long the server looks for it', async () => {
  const control = await openShop();
  const code = String(control.shop().records('miniprogram_orders').find({ status: 1 })!.pickup_code);
  control.fail({ delay: 600_000 }, { action: 'get_by_pickup_code' });
  const state = new PickupState('touch');
  // The server's answer is 600 seconds away, so the order can just come from the list, where load
  // selects it.
  void state.find(code);
  await expect.poll(() => state.selected?.pickupCode).toBe(code);
  expect(state.search.isLoading).toBe(false);
});
