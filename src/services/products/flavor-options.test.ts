/*
 * Runs flavorGroupsOf on a small set of groups in the till's database, for a product with a link
 * of its own and for one without.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { flavorGroupsOf } from './flavor-options';

test('a product has the groups that are its own, else all, with their options in their order', async () => {
  await startTill();
  await database().switchToMerchant(12);
  // Sort orders run against the order of insertion, so a result in insertion order would fail. The
  // only link belongs to product 7.
  await database().batch([
    { sql: "INSERT INTO spec_groups (id, group_name, sort_order) VALUES (1, '杯型', 2), (2, '温度', 1)" },
    { sql: "INSERT INTO spec_group_items (group_id, spec_name, price_adjust, sort_order) VALUES (1, '大杯', 2, 2), (1, '小杯', -1, 1), (2, '热', 0, 1)" },
    { sql: "INSERT INTO practice_groups (id, group_name) VALUES (1, '辣度')" },
    { sql: "INSERT INTO practice_group_items (group_id, practice_name, extra_price) VALUES (1, '微辣', 0)" },
    { sql: "INSERT INTO dish_attr_links (dish_id, attr_type, group_id) VALUES (7, 'spec', 1)" },
  ]);
  const namesOf = async (id: number) => (await flavorGroupsOf(id)).map(({ name, options }) => [name, ...options.map((option) => option.name)]);
  // Its own link names a specification, so it gets no practice groups either.
  expect(await namesOf(7)).toEqual([['杯型', '小杯', '大杯']]);
  // Specifications come before practices, and 温度 with place 1 before 杯型 with 2.
  expect(await namesOf(8)).toEqual([['温度', '热'], ['杯型', '小杯', '大杯'], ['辣度', '微辣']]);
  expect((await flavorGroupsOf(7))[0]!.options[0]).toMatchObject({ name: '小杯', extra: -1 });
});
