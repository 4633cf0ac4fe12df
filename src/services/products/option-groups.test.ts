/*
 * Runs one scenario for both kinds of options on a started till: a group is saved, edited, read
 * back, linked to a product and deleted. What product 7 is offered is checked after the edit and
 * again after the deletion, so the stored rows and their use in selling are tested together.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { flavorGroupsOf } from './flavor-options';
import { deleteOptionGroup, readOptionGroups, saveOptionGroup } from './option-groups';

test.each(['spec', 'practice'] as const)('a group of the kind %s keeps the numbers of its options, and takes its links along', async (kind) => {
  await startTill();
  await database().switchToMerchant(12);
  const option = (name: string, extra = 0) => ({ id: null, name, extra, isMulti: true });
  const id = await saveOptionGroup(kind, { id: null, name: '杯型', isRequired: true, count: 2, options: [option('大杯', 1.5), option('中杯'), option('小杯')] });
  const [group] = await readOptionGroups(kind);
  const [large, , small] = group!.options;
  // Drops the middle option, swaps the others, raises a price and adds an option without an id, so
  // one save must delete, update and insert.
  const edited = { ...group!, options: [small!, { ...large!, extra: 2 }, option('特大')] };
  expect(await saveOptionGroup(kind, edited)).toBe(id);
  expect(await readOptionGroups(kind)).toEqual([{ ...edited, options: [small, { ...large, extra: 2 }, { ...option('特大'), id: expect.any(Number) }] }]);
  expect(await flavorGroupsOf(7)).toMatchObject([{ kind, name: '杯型', options: [{ id: small!.id }, { id: large!.id, extra: 2 }, {}] }]);

  // This second group must outlive the first, whose link is inserted by hand just below.
  await saveOptionGroup(kind, { ...group!, id: null, name: '其他', options: [option('热')] });
  await database().insert('dish_attr_links', { dish_id: 7, attr_type: kind, group_id: id });
  await deleteOptionGroup(kind, id);
  expect(await flavorGroupsOf(7)).toMatchObject([{ name: '其他' }]);
});
