/*
 * Finds how a table's changes are sent: the groups' rules are spread into one record, where a
 * later group wins a shared key, and a table in none gets the plain three actions.
 */
import { catalogueRules } from './catalogue';
import { couponRules } from './coupons';
import { memberLedgerRules } from './member-ledgers';
import { memberRules } from './members';
import { orderRules } from './orders';
import { byOperation, type UploadRule, type UploadRules } from './upload-rule';
import { wholesaleRules } from './wholesale';

const rules: UploadRules = { ...catalogueRules, ...memberRules, ...memberLedgerRules, ...orderRules, ...wholesaleRules, ...couponRules };

/**
 * A deletion sends the id alone; the other two send the data as queued.
 */
const plain: UploadRule = { request: byOperation({ INSERT: 'create', UPDATE: 'update', DELETE: 'delete' }, { deletion: ({ id }) => ({ id }) }) };

export const uploadRuleFor = (table: string): UploadRule => rules[table] ?? plain;
