/*
 * Keeps the groups of options that go with products, for two kinds whose tables differ only in
 * their names and in two columns. Every function first looks up its kind in one map and builds its
 * SQL from the names found there. Reading joins groups and options in memory, while saving and
 * deleting each run in one transaction. The ids that reading gives out must come back with a save,
 * since they decide which rows are updated and which are inserted.
 */
import { database } from '../../database/database-helper';
import { places } from '../../database/executor';
import { integer, real, text } from '../../models/read-json';
import type { FlavorGroup } from './flavor-options';

export type OptionKind = FlavorGroup['kind'];

export interface GroupOption {
  /** Null for one that is not stored yet. */
  id: number | null;
  name: string;
  /** Yuan on top of the product's price. */
  extra: number;
  isMulti: boolean;
}

/** A list from which the buyer of a product chooses. */
export interface OptionGroup {
  id: number | null;
  name: string;
  isRequired: boolean;
  /** How many can be chosen. */
  count: number;
  options: readonly GroupOption[];
}

/**
 * These names are put into the SQL as they are, so they must stay constants and never come from
 * input.
 */
interface Tables {
  groups: string;
  items: string;
  name: string;
  extra: string;
}

const tables: Readonly<Record<OptionKind, Tables>> = {
  spec: { groups: 'spec_groups', items: 'spec_group_items', name: 'spec_name', extra: 'price_adjust' },
  practice: { groups: 'practice_groups', items: 'practice_group_items', name: 'practice_name', extra: 'extra_price' },
};

/**
 * A row whose is_deleted is null counts as not deleted, but one whose status is null is left out.
 */
const inUse = 'status = 1 AND COALESCE(is_deleted, 0) = 0';

export async function readOptionGroups(kind: OptionKind): Promise<OptionGroup[]> {
  const { groups, items, name, extra } = tables[kind];
  // Both tables are read whole, once each, and filtering keeps the order of the options. Options
  // of a group that is not in use match no group and drop out.
  const [stored, options] = await Promise.all([
    database().query(`SELECT * FROM ${groups} WHERE ${inUse} ORDER BY sort_order, id`),
    database().query(`SELECT * FROM ${items} WHERE ${inUse} ORDER BY sort_order, id`),
  ]);
  return stored.map((group) => ({
    id: integer(group.id),
    name: text(group.group_name) ?? '',
    isRequired: group.is_required === 1,
    count: integer(group.select_count) ?? 1,
    options: options
      .filter(({ group_id }) => group_id === group.id)
      .map((row) => ({ id: integer(row.id), name: text(row[name]) || text(row.item_name) || '', extra: real(row[extra]) ?? 0, isMulti: row.is_multi_select === 1 })),
  }));
}

/** All of a group or nothing. Options keep their numbers, by which the lines of open sales know them. Answers the group's id. */
export function saveOptionGroup(kind: OptionKind, group: OptionGroup): Promise<number> {
  const { groups, items, name, extra } = tables[kind];
  return database().transaction(`save ${groups}`, async (txn) => {
    const values = { group_name: group.name, is_required: group.isRequired, select_count: group.count };
    // An id whose row is gone updates nothing, so the group is inserted anew and the answered id
    // differs from the one passed in.
    const isThere = group.id !== null && (await txn.update(groups, values, 'id = ?', [group.id])) > 0;
    const id = isThere ? group.id! : await txn.insert(groups, { ...values, group_type: 'single', sort_order: 0, status: 1, is_deleted: 0 });
    const kept = group.options.flatMap((option) => option.id ?? []);
    // Must come before the loop: options inserted there are not among the kept ids and would be
    // deleted again. With ids 5, null and 7, kept is 5 and 7.
    await txn.delete(items, `group_id = ? AND id NOT IN (${places(kept)})`, [id, ...kept]);
    for (const [place, option] of group.options.entries()) {
      const row = { [name]: option.name, item_name: option.name, [extra]: option.extra, is_multi_select: option.isMulti, sort_order: place, status: 1, is_deleted: 0 };
      // The group is part of the condition so that an id from another group can't take over that
      // group's row. Such an option, like each one of a group just inserted, gets a row and number
      // of its own.
      const isKept = option.id !== null && (await txn.update(items, row, 'id = ? AND group_id = ?', [option.id, id])) > 0;
      // Only a new row sets is_default; an update leaves what is stored.
      if (!isKept) await txn.insert(items, { group_id: id, is_default: 0, ...row });
    }
    return id;
  });
}

/** Goods that were linked to it are had as if it had never been. */
export function deleteOptionGroup(kind: OptionKind, id: number): Promise<void> {
  const { groups, items } = tables[kind];
  return database().transaction(`delete ${groups}`, async (txn) => {
    await txn.delete(items, 'group_id = ?', [id]);
    await txn.delete(groups, 'id = ?', [id]);
    // Both kinds number their groups in tables of their own, so the same id can occur in each; the
    // kind keeps the other's links from being deleted.
    await txn.delete('dish_attr_links', 'attr_type = ? AND (attr_id = ? OR group_id = ?)', [kind, id, id]);
  });
}
