import type { TextKey } from '../../../l10n/text-keys';
import type { Party } from '../../../services/inventory/parties';

/** How each side of the trade is called. */
export const partyTexts = {
  supplier: {
    field: 'inventory.suppliers.field', hint: 'inventory.suppliers.hint', nothingFound: 'inventory.suppliers.nothing_found',
    title: 'inventory.suppliers.title', add: 'inventory.suppliers.add', edit: 'inventory.suppliers.edit', name: 'inventory.suppliers.name', address: 'inventory.suppliers.address', owed: 'inventory.suppliers.owed',
    detail: 'inventory.suppliers.detail', list: 'inventory.suppliers.list', nameMissing: 'inventory.suppliers.name_missing', deleteQuestion: 'inventory.suppliers.delete_question', enterName: 'inventory.suppliers.enter_name', created: 'inventory.suppliers.created', right: ['supplier', 'manage'],
  },
  customer: {
    field: 'wholesale.wholesale_customer', hint: 'wholesale.customer_search_hint', nothingFound: 'wholesale.no_match_customer',
    title: 'wholesale.customer_management', add: 'wholesale.add_customer', edit: 'wholesale.edit_customer', name: 'wholesale.customer_name', address: 'wholesale.customer_address', owed: 'wholesale.total_receivable',
    detail: 'wholesale.customer_detail', list: 'wholesale.customer_list', nameMissing: 'wholesale.customer_name_empty', deleteQuestion: 'wholesale.delete_customer_confirm_msg', enterName: 'wholesale.enter_customer_name', created: 'wholesale.customer_created', right: ['wholesale', 'customer'],
  },
} as const satisfies Record<Party, Record<string, TextKey | readonly [string, string]>>;
