import type { DataSyncTypeName } from '../data-sync-type';
import { catalogueRules } from './catalogue';
import { marketingRules } from './marketing';
import { memberRules } from './members';
import type { SaveRule, SaveRules } from './save-rule';
import { staffRules } from './staff';

const rules: SaveRules = { ...catalogueRules, ...memberRules, ...marketingRules, ...staffRules };

export const saveRuleFor = (type: DataSyncTypeName): SaveRule => rules[type] ?? {};
