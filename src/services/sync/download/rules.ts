/*
 * Merges four sets of save rules into one lookup by type name, from which a table's watch settings
 * are derived too.
 */
import type { DataSyncType, DataSyncTypeName } from '../data-sync-type';
import { catalogueRules } from './catalogue';
import { marketingRules } from './marketing';
import { memberRules } from './members';
import type { WatchedTable } from './own-writes';
import type { SaveRule, SaveRules } from './save-rule';
import { staffRules } from './staff';

const rules: SaveRules = { ...catalogueRules, ...memberRules, ...marketingRules, ...staffRules };

/**
 * A type without a rule gets an empty one, so its users' defaults apply.
 */
export const saveRuleFor = (type: DataSyncTypeName): SaveRule => rules[type] ?? {};

export function watchedTable({ name, tableName: table }: Pick<DataSyncType, 'name' | 'tableName'>): WatchedTable {
  const { key = 'id', figures } = saveRuleFor(name);
  return { table, key, figures };
}
