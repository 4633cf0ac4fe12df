/*
 * Checks how categories and units are added, renamed and deleted, and which of this needs a right.
 * Adding goes through findOrAddChoice or addChoice, while renaming and deleting go through
 * saveGroup and deleteGroup, which ask for the right first. What should reach the server is polled
 * for, because the calls return before it has arrived there.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { registerShared, shared } from '../../utils/registry';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';
import { NetworkManager } from '../sync/network-manager';
import { deleteGroup, productsInGroup, readCategories, readGroups, saveGroup } from './categories-and-units';
import { addChoice, findOrAddChoice } from './product-choices';

test('who may not manage categories adds them only', async () => {
  await startTill();
  const { id } = await findOrAddChoice('category', { name: '烤饼' });
  // Replaces the shared service for the calls below. The category above is made beforehand, so
  // that there is something to rename and delete.
  registerShared(PermissionService, { canManageCategory: false } as PermissionService);
  await expect(saveGroup('category', { id, name: '馕', sortOrder: 0, unitType: '普通' })).rejects.toThrow(NotAllowed);
  await expect(deleteGroup('category', id)).rejects.toThrow(NotAllowed);
  expect((await findOrAddChoice('category', { name: '馕' })).isNew).toBe(true);
});

test('a category is renamed and deleted at the server too, whatever number it had when it was made; its name is free again', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  // A record at the server can carry its name in either of two fields, so both are compared; a
  // record with both still counts once.
  const there = (name: string) => control.shop().records('product_categories').all().filter((category) => category.category_name === name || category.name === name).length;
  const { id } = await findOrAddChoice('category', { name: '烤饼' });
  expect(await findOrAddChoice('category', { name: '烤饼' })).toEqual({ id, isNew: false });
  await expect.poll(() => there('烤饼')).toBe(1);

  await saveGroup('category', { id, name: '馕', sortOrder: 3, unitType: '普通' });
  // Both counts are polled together: the old name must be gone and the new one there once, so a
  // rename that made a second record would fail.
  await expect.poll(() => [there('烤饼'), there('馕')]).toEqual([0, 1]);
  expect(await readCategories()).toContainEqual(expect.objectContaining({ name: '馕', sortOrder: 3 }));

  await deleteGroup('category', id);
  await expect.poll(() => there('馕')).toBe(0);
  // A deleted category does not hold its name: adding it again makes a new one instead of finding
  // the old.
  expect((await findOrAddChoice('category', { name: '馕' })).isNew).toBe(true);
  expect(await productsInGroup('category', '新鲜水果')).toBeGreaterThan(0);
});

test('a unit is kept as it is, with the type that somebody gave it', async () => {
  await openShop();
  // It is offered to every shop, but no row of this one's yet.
  const { id, isNew } = await addChoice('unit', { name: '斤', sortOrder: 2 });
  // The first call makes this shop's own row; the second finds that row and adds nothing.
  expect([isNew, (await addChoice('unit', { name: '斤' })).isNew]).toEqual([true, false]);
  await addChoice('unit', { name: '板', sortOrder: 0 });
  await saveGroup('unit', { id, name: '市斤', sortOrder: 1, unitType: '称重' });
  // 板 comes first by its sort order 0, and has 普通 though no type was given for it.
  expect(await readGroups('unit')).toMatchObject([{ name: '板', unitType: '普通' }, { name: '市斤', unitType: '称重', sortOrder: 1 }]);
  await deleteGroup('unit', id);
  expect(await readGroups('unit')).toMatchObject([{ name: '板' }]);
  expect(await productsInGroup('unit', '板')).toBe(0);
});
