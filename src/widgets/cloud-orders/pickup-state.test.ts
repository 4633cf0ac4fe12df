import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { PickupState } from './pickup-state';

test('a second tap hands over nothing: the next customer’s order stands in that place by then', async () => {
  const control = await openShop();
  const state = new PickupState();
  await expect.poll(() => state.waiting.answer?.length).toBeGreaterThan(1);
  const [first] = state.waiting.answer!;
  await state.collect(first!);
  await state.collect(state.waiting.answer![0]!);
  expect(control.requests.filter(({ action }) => action === 'verify')).toHaveLength(1);
});
