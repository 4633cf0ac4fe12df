import { S } from '../../l10n/localization-service';
import * as lines from '../../services/cart/edit-line';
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

export async function askQuantity({ service, selectedLine }: KeyboardTillState): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_line_first'), 'red');
  const { product, isWeighed } = selectedLine;
  const quantity = toThousandths(selectedLine.quantity);
  const check = (typed: number): string | null => (typed > 0 ? null : S('keyboard.quantity_invalid'));
  const question = { title: S('keyboard.quantity_title', { name: product.name }), label: S('keyboard.new_quantity'), quantity, proposed: quantity, decimals: isWeighed ? 3 : 0, check };
  const value = await ask(QuantityDialog, question, { dismissible: false });
  // Confirmed as it was proposed, it must not move the amount on the label.
  if (value && value !== quantity) attemptChange(() => lines.applyEdit(service, selectedLine, { kind: 'quantity', value }));
}

export async function changePrice({ service, selectedLine }: KeyboardTillState): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_price_first'), 'red');
  if (selectedLine.isGift) return tillMessages.center(S('keyboard.gift_has_no_price'), 'red');
  if (!attemptChange(() => service.check('changePrice'))) return;
  const { price: before, product } = selectedLine;
  const price = await ask(PriceChangeDialog, { line: selectedLine }, { dismissible: false });
  if (price === undefined || !attemptChange(() => lines.applyEdit(service, selectedLine, { kind: 'price', value: price }))) return;
  const { name } = product;
  tillMessages.center(before > price ? S('keyboard.price_lowered', { name, price: Money.format(price) }) : S('keyboard.price_updated', { name }), 'green');
}

/** Gives the selected goods away, or a part of them, or takes the gift back. */
export async function giveLine({ service, selectedLine }: KeyboardTillState): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_gift_first'), 'red');
  const { isGift, quantity, product } = selectedLine;
  const { name } = product;
  if (isGift || quantity <= 1) {
    if (attemptChange(() => lines.giveLine(service, selectedLine))) tillMessages.center(S(isGift ? 'keyboard.gift_cancelled' : 'keyboard.gift_given', { name }), 'green');
    return;
  }
  if (!attemptChange(() => service.check('giveLine'))) return;
  const check = (typed: number): string | null => (typed <= 0 ? S('keyboard.gift_invalid') : typed > quantity ? S('keyboard.gift_too_many') : null);
  const count = await ask(QuantityDialog, { title: S('keyboard.gift_title', { name }), label: S('keyboard.gift_quantity'), quantity, proposed: 1, decimals: 0, check });
  if (count && attemptChange(() => lines.giveLine(service, selectedLine, count))) tillMessages.center(S('keyboard.gift_part_given', { name, count }), 'green');
}
