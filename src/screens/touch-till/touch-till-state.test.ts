import { expect, onTestFinished, test } from 'vitest';
import { standInPlacement } from '../../../test/stand-in-placement';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { TouchTillState } from './touch-till-state';

test('when the category that is looked through is deleted elsewhere, all goods are shown', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const id = await database().insert('product_categories', { merchant_id: 100001, category_name: '水果', status: 1 });
  const state = new TouchTillState();
  onTestFinished(state.attach());
  // The category must have arrived before it is chosen and deleted, or the later wait could pass
  // on the initial state.
  await expect.poll(() => state.categories.length).toBe(1);
  state.chooseCategory(id);
  await database().delete('product_categories', 'id = ?', [id]);
  await expect.poll(() => [state.categories.length, state.categoryId]).toEqual([0, null]);
});

test('a search without letters gives way to what lies on the scale, which waits for one with letters', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const pan = standInPlacement();
  const state = new TouchTillState();
  onTestFinished(state.attach());
  onTestFinished(state.pan.showPage());
  state.showSearch(true);
  pan.lay('found');
  expect([state.isSearchShown, state.pan.isOffering]).toEqual([false, true]);
  pan.lay('empty');
  state.showSearch(true);
  state.search.write('PG');
  pan.lay('found');
  // Whoever takes the letters out again types others.
  state.search.write('');
  // The search closes when an offer begins, not when its letters go, so emptying it here leaves it
  // open.
  expect([state.isSearchShown, state.pan.isOffering]).toEqual([true, false]);
  state.showSearch(false);
  // Nothing is laid again: the held result is offered as soon as the search is gone.
  expect(state.pan.isOffering).toBe(true);
});
