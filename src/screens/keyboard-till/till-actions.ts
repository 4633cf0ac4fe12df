/*
 * Ties the name of a key's action to its work and tells the cashier when it fails. runAction finds
 * the name in one table and runs the entry inside told, which turns an error into a log entry and
 * a red message. Actions on the whole sale, such as holding, restoring and clearing, are written
 * here; those for lines, members and orders come from the neighbouring modules. A number typed
 * beforehand is passed to whatever entry is run, and entries that take none ignore it.
 */
import { S } from '../../l10n/localization-service';
import { SaleStore } from '../../services/cart/sale-store';
import { PermissionService } from '../../services/session/permission-service';
import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { clearSale, holdSale, recallSale } from '../../widgets/cart/hold-sale';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { tillMessages } from '../../widgets/cart/till-messages';
import { AnswerDialog } from '../../widgets/keyboard-till/answer-dialog';
import { HeldOrdersDialog } from '../../widgets/keyboard-till/held-orders-dialog';
import { KeyboardHelpDialog } from '../../widgets/keyboard-till/keyboard-help-dialog';
import { LeaveSaleDialog } from '../../widgets/keyboard-till/leave-sale-dialog';
import { SavingsDialog } from '../../widgets/keyboard-till/savings-dialog';
import { ask, navigator } from '../../widgets/shell/layers/navigator';
import { leaveTill } from '../shell/close-program';
import type { TillAction } from './key-dispatch';
import type { KeyboardTillState } from './keyboard-till-state';
import { askQuantity, changePrice, decreaseQuantity, deleteLine, giveLine, increaseQuantity } from './line-actions';
import { toggleMember } from './member-actions';
import { openCashBox, queryOrders, reprintLastOrder, switchReceipts, syncData } from './order-actions';
import { savingsOf, totalOf } from './savings';

/**
 * An empty sale is left alone without a word. The number is renewed only after holdSale agrees, so
 * a sale that could not be held keeps the one it has.
 */
export async function holdOrder(state: KeyboardTillState): Promise<void> {
  if (state.service.isEmpty || !(await holdSale(state.service))) return;
  state.renewOrderNo();
  tillMessages.center(S('keyboard.held'), 'green');
}

async function restoreOrder(state: KeyboardTillState): Promise<void> {
  if (!shared(PermissionService).canRecallOrder) return tillMessages.noPermission('rights.recall');
  // A checkout that is called for on a busy page waits for this list, and gives way to it.
  const held = await lookUpsOf(state.service).during(shared(SaleStore).held('keyboard'));
  if (!held.length) return tillMessages.center(S('keyboard.nothing_held'), 'red');
  const { service } = state;
  const chosen = await ask(HeldOrdersDialog, { held });
  if (!chosen || !(await recallSale(service, chosen.sale))) return;
  // The selection is set anew after the recall, on the first line of the sale as it is then, or on
  // nothing if it has no lines.
  service.selectLine(service.sale.lines[0]?.id ?? null);
  tillMessages.center(S('keyboard.restored'), 'green');
}

async function clearCart({ service }: KeyboardTillState): Promise<void> {
  if (service.isEmpty) return;
  const question = { title: S('keyboard.clear_title'), content: S('keyboard.clear_text'), confirm: S('keyboard.key.clear'), danger: true };
  // Both have to agree, the cashier first and then clearSale. If either does not, no message
  // claims that the cart was cleared.
  if ((await ask(AnswerDialog, question)) && (await clearSale(service))) tillMessages.center(S('keyboard.cleared'), 'green');
}

/**
 * The total is summed from the very entries that are listed, so the two agree. Both are worked out
 * once, when the dialog is opened.
 */
export function showSavings({ service }: KeyboardTillState): Promise<void> {
  const savings = savingsOf(service.sale, service.totals);
  return ask(SavingsDialog, { savings, total: totalOf(savings) });
}

export const showHelp = (): Promise<void> => ask(KeyboardHelpDialog, { configs: shared(KeyboardShortcutService).getAllConfigs() });

/** First out of what was typed, then out of the till: with the shift handed over. */
async function escape({ scan, service }: KeyboardTillState): Promise<void> {
  // One press does one thing: with 12 in the field it only empties the field, and a second press
  // is needed to leave.
  if (scan.text) return scan.clear();
  if (service.isEmpty || (await ask(LeaveSaleDialog, {}))) await leaveTill();
}

/**
 * The Record type demands an entry for each TillAction, so a new action does not compile until it
 * is listed here. An entry has to return its promise if told is to see it fail. Only quantity,
 * priceModify and gift make use of typed, as the number their dialog proposes.
 */
const actions: Readonly<Record<TillAction, (state: KeyboardTillState, typed?: number) => unknown>> = {
  escape,
  help: showHelp,
  settings: () => navigator().push('/keyboard_settings'),
  syncData,
  clearCart,
  minimize: () => tillMessages.center(S('keyboard.no_minimize'), 'red'),
  receiptToggle: switchReceipts,
  delete: deleteLine,
  quantity: askQuantity,
  quantityAdd: increaseQuantity,
  quantityMinus: decreaseQuantity,
  hold: holdOrder,
  restore: restoreOrder,
  gift: giveLine,
  reprintLast: reprintLastOrder,
  queryOrder: queryOrders,
  memberTrade: toggleMember,
  openCashBox,
  priceModify: changePrice,
};

/** Does what a key stands for, with the number that was typed for it. What fails is told: the cashier looks at the keys, not at a log. */
export async function runAction(state: KeyboardTillState, action: string, typed?: number): Promise<void> {
  // action can be any string, so this has to come before the cast: a name such as toString would
  // otherwise find an inherited function and call it. An unknown name is logged and the cashier
  // sees nothing.
  if (!Object.hasOwn(actions, action)) return debugLog(`未处理的快捷键: ${action}`);
  await told(() => actions[action as TillAction](state, typed));
}

/**
 * Awaiting inside the try catches an error thrown at once as well as a rejected promise, so
 * neither is passed on to the caller.
 */
export async function told(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    // The log gets the error as it is, while the cashier reads the wording of errorText.
    debugLog(`❌ 键盘模式操作失败: ${String(error)}`);
    tillMessages.center(S('keyboard.failed', { reason: errorText(error) }), 'red');
  }
}
