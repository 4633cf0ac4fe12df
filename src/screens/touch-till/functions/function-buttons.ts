/*
 * The catalogue of function buttons lives here, along with the reading and writing of the shop's
 * own arrangement. Two lists of ids are stored, one for the order and one for what is visible,
 * while labels and rights come from the catalogue on each load. An id therefore has to keep its
 * meaning once it has been saved.
 */
import type { TextKey } from '../../../l10n/text-keys';
import type { PosRights } from '../../../models/pos-rights';
import { platform } from '../../../platform';

export interface FunctionButton {
  id: string;
  label: TextKey;
  visible: boolean;
  /** The action of the cashier module that it needs, and its name. */
  right?: { action: PosRights['cashier']; name: TextKey };
}

/**
 * Shared by the three buttons that need the right to sell. As const keeps the literal types, so
 * the values can be checked against those of right.
 */
const selling = { action: 'process_sale', name: 'rights.sell' } as const;

/** All there are, in their usual order. The ids are stored. */
export const allButtons: readonly FunctionButton[] = [
  { id: '1', label: 'cashier.func_btn.tamsu_assistant', visible: true, right: selling },
  { id: '11', label: 'cashier.func_btn.tamsu_voice', visible: true, right: selling },
  { id: '3', label: 'cashier.func_btn.temp_product', visible: true, right: { action: 'temp_product', name: 'rights.temporary_goods' } },
  { id: '7', label: 'cashier.func_btn.receipt_toggle', visible: true, right: { action: 'print_receipt', name: 'rights.print_receipt' } },
  { id: '6', label: 'cashier.func_btn.send_to_scale', visible: true },
  { id: '5', label: 'cashier.func_btn.cash_drawer', visible: true },
  { id: '8', label: 'cashier.func_btn.lock_screen', visible: false },
  { id: '12', label: 'cashier.func_btn.pre_package', visible: false, right: selling },
  { id: '13', label: 'cashier.func_btn.shelf_label', visible: false },
  { id: '14', label: 'cashier.func_btn.expiry', visible: false },
  { id: '16', label: 'cashier.func_btn.pickup_verify', visible: false },
  { id: '15', label: 'cashier.func_btn.abnormal_orders', visible: false },
  { id: '17', label: 'cashier.func_btn.stock_alert', visible: false },
  { id: '18', label: 'cashier.func_btn.flavor', visible: false },
  { id: '19', label: 'cashier.func_btn.loss_prevention', visible: false },
];

const orderKey = 'function_button_order';
const visibilityKey = 'function_button_visibility';

/** As the shop arranged them; buttons that came since then stand at the end. */
export function loadFunctionButtons(): FunctionButton[] {
  const order = platform.preferences.getStrings(orderKey);
  const shown = platform.preferences.getStrings(visibilityKey);
  // Without a stored order the visibility list is ignored too. The array is new, but its objects
  // are still those of allButtons and must not be changed.
  if (!order?.length) return [...allButtons];
  // An id that is no longer in the catalogue yields an empty array, which flatMap drops.
  const chosen = order.flatMap((id) => allButtons.find((button) => button.id === id) ?? []);
  // A missing visibility list means the defaults, whereas an empty one hides all the arranged
  // buttons. With order 3, 1 and shown 3, button 3 is visible and 1 is hidden.
  const arranged = chosen.map((button) => ({ ...button, visible: shown ? shown.includes(button.id) : button.visible }));
  // The test is by identity, so it must look in chosen, which holds the catalogue's own objects,
  // and not in the copies of arranged. Buttons added here keep their default visibility, although
  // their ids are not in the stored list.
  return [...arranged, ...allButtons.filter((button) => !chosen.includes(button))];
}

/**
 * The order takes in hidden buttons as well, so that they keep their place and are not taken for
 * new ones at the next load.
 */
export function saveFunctionButtons(buttons: readonly FunctionButton[]): Promise<void> {
  const ids = (list: readonly FunctionButton[]): string[] => list.map(({ id }) => id);
  return platform.preferences.set({
    [orderKey]: { type: 'strings', value: ids(buttons) },
    [visibilityKey]: { type: 'strings', value: ids(buttons.filter(({ visible }) => visible)) },
  });
}
