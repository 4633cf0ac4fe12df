/*
 * Checks that managing categories needs a right while adding them does not, and that renaming and
 * deleting reach the server. The second test follows one category from its making to its deletion
 * with the id it got at first, polling the shop's records because changes arrive there some time
 * after the local call returns.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { registerShared, shared } from '../../utils/registry';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';
import { NetworkManager } from '../sync/network-manager';
import { deleteCategory, productsInCategory, readCategories, saveCategory } from './edit-category';
import { findOrAddChoice } from './product-choices';

test('who may not manage categories adds them only', async () => {
  await startTill();
  const { id } = await findOrAddChoice('category', { name: '烤饼' });
  // Replaces the shared service after the category was made, so the same till now lacks the right.
  registerShared(PermissionService, { canManageCategory: false } as PermissionService);
  await expect(saveCategory(id, { name: '馕', sortOrder: 0 })).rejects.toThrow(NotAllowed);
  await expect(deleteCategory(id)).rejects.toThrow(NotAllowed);
  expect((await findOrAddChoice('category', { name: '馕' })).isNew).toBe(true);
});

test('a category is renamed and deleted at the server too, whatever number it had when it was made; its name is free again', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const there = (name: string) => control.shop().records('product_categories').all().filter((category) => category.category_name === name || category.name === name).length;
  const { id } = await findOrAddChoice('category', { name: '烤饼' });
  expect(await findOrAddChoice('category', { name: '烤饼' })).toEqual({ id, isNew: false });
  // The rename below has to work on a category that the server has already taken in, still by the
  // id from before.
  await expect.poll(() => there('烤饼'), { timeout: 5000 }).toBe(1);

  await saveCategory(id, { name: '馕', sortOrder: 3 });
  await expect.poll(() => [there('烤饼'), there('馕')], { timeout: 5000 }).toEqual([0, 1]);
  expect(await readCategories()).toContainEqual(expect.objectContaining({ name: '馕', sortOrder: 3 }));

  await deleteCategory(id);
  await expect.poll(() => there('馕'), { timeout: 5000 }).toBe(0);
  // A deleted category must not be found by its name, or the new one would come back as the old.
  expect((await findOrAddChoice('category', { name: '馕' })).isNew).toBe(true);
  // Counts products that came with the download, not with this test.
  expect(await productsInCategory('新鲜水果')).toBeGreaterThan(0);
});
