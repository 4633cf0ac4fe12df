import { expect, onTestFinished, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { TouchTillState } from './touch-till-state';

test('when the category that is looked through is deleted elsewhere, all goods are shown', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const id = await database().insert('product_categories', { merchant_id: 100001, category_name: '水果', status: 1 });
  const state = new TouchTillState();
  onTestFinished(state.attach());
  await expect.poll(() => state.categories.length).toBe(1);
  state.chooseCategory(id);
  await database().delete('product_categories', 'id = ?', [id]);
  await expect.poll(() => [state.categories.length, state.categoryId]).toEqual([0, null]);
});
