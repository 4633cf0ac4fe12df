import { S } from '../../l10n/localization-service';
import * as lines from '../../services/cart/edit-line';
import type { ShortcutAction } from '../../services/shortcuts/shortcut-table';
import { Money } from '../../utils/money';
import { toThousandths } from '../../utils/real-text';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { tillMessages } from '../../widgets/cart/till-messages';
import { PriceChangeDialog } from '../../widgets/keyboard-till/price-change-dialog';
import { QuantityDialog } from '../../widgets/keyboard-till/quantity-dialog';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

// What keys do to the selected line. A dialog's answer goes to the line it was opened for, wherever that stands by then.

export function increaseQuantity({ service, selectedLine }: KeyboardTillState): void {
  if (selectedLine) attemptChange(() => lines.stepQuantity(service, selectedLine, 1));
}

export function decreaseQuantity({ service, selectedLine }: KeyboardTillState): void {
  if (selectedLine) attemptChange(() => lines.stepQuantity(service, selectedLine, -1));
}

export function deleteLine({ service, selectedLine }: KeyboardTillState): void {
  if (selectedLine) attemptChange(() => lines.takeLineOut(service, selectedLine));
}

/** These ask for a number. */
const asking: ReadonlySet<string> = new Set<ShortcutAction>(['quantity', 'priceModify', 'gift']);

/** A number that stands in the field when such a key is pressed is meant for its dialog. A longer one is a code, and stays. */
export function takeNumber({ scan }: KeyboardTillState, action: string): number | undefined {
  if (!asking.has(action) || !/^(\d{1,4}\.?|\d{0,4}\.\d+)$/.test(scan.text)) return undefined;
  const typed = Number(scan.text);
  scan.clear();
  return typed;
}

export async function askQuantity({ service, selectedLine }: KeyboardTillState, typed?: number): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_line_first'), 'red');
  const { product } = selectedLine;
  const quantity = toThousandths(selectedLine.quantity);
  const check = (typed: number): string | null => (typed > 0 ? null : S('keyboard.quantity_invalid'));
  const question = { title: S('keyboard.quantity_title', { name: product.name }), label: S('keyboard.new_quantity'), quantity, proposed: typed ?? quantity, check };
  const value = await ask(QuantityDialog, question, { dismissible: false });
  // Confirmed as it was proposed, it must not move the amount on the label.
  if (value && value !== quantity) attemptChange(() => lines.applyEdit(service, selectedLine, { kind: 'quantity', value }));
}

export async function changePrice({ service, selectedLine }: KeyboardTillState, typed?: number): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_price_first'), 'red');
  if (selectedLine.isGift) return tillMessages.center(S('keyboard.gift_has_no_price'), 'red');
  if (!attemptChange(() => service.check('changePrice'))) return;
  const { price: before, product } = selectedLine;
  const price = await ask(PriceChangeDialog, { line: selectedLine, proposed: typed ?? before }, { dismissible: false });
  if (price === undefined || !attemptChange(() => lines.applyEdit(service, selectedLine, { kind: 'price', value: price }))) return;
  const { name } = product;
  tillMessages.center(before > price ? S('keyboard.price_lowered', { name, price: Money.format(price) }) : S('keyboard.price_updated', { name }), 'green');
}

/** Gives the selected goods away, or a part of them, or takes the gift back. */
export async function giveLine({ service, selectedLine }: KeyboardTillState, typed = 1): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_gift_first'), 'red');
  const { isGift, product } = selectedLine;
  const quantity = toThousandths(selectedLine.quantity);
  const { name } = product;
  if (isGift || quantity <= 1) {
    if (attemptChange(() => lines.giveLine(service, selectedLine))) tillMessages.center(S(isGift ? 'keyboard.gift_cancelled' : 'keyboard.gift_given', { name }), 'green');
    return;
  }
  if (!attemptChange(() => service.check('giveLine'))) return;
  const check = (typed: number): string | null => (typed <= 0 ? S('keyboard.gift_invalid') : typed > quantity ? S('keyboard.gift_too_many') : null);
  const count = await ask(QuantityDialog, { title: S('keyboard.gift_title', { name }), label: S('keyboard.gift_quantity'), quantity, proposed: typed, check });
  // All that is shown is all there is.
  if (count && attemptChange(() => lines.giveLine(service, selectedLine, count < quantity ? count : undefined))) tillMessages.center(S('keyboard.gift_part_given', { name, count }), 'green');
}
