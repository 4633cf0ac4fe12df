import { S } from '../../l10n/localization-service';
import { CartItem, manualGift, newLineId } from '../../models/cart-item';
import { changeQuantity, removeLine, replaceLine } from '../../services/cart/cart-lines';
import { changeLine } from '../../services/cart/edit-line';
import { Money } from '../../utils/money';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { tillMessages } from '../../widgets/cart/till-messages';
import { PriceChangeDialog } from '../../widgets/keyboard-till/price-change-dialog';
import { QuantityDialog } from '../../widgets/keyboard-till/quantity-dialog';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

// What keys do to the selected line. A dialog's answer goes to the line it was opened for, wherever that stands by then.

function setQuantity({ service }: KeyboardTillState, id: string, quantity: number): boolean {
  return attemptChange(() => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, id, quantity) })));
}

export function increaseQuantity(state: KeyboardTillState): void {
  const line = state.selectedLine;
  if (line) setQuantity(state, line.id, line.quantity + 1);
}

export function decreaseQuantity(state: KeyboardTillState): void {
  const line = state.selectedLine;
  if (!line) return;
  if (line.quantity > 1) setQuantity(state, line.id, line.quantity - 1);
  else deleteLine(state);
}

/** The next line is selected then, or the new last one. */
export function deleteLine({ service, selectedLine }: KeyboardTillState): void {
  if (!selectedLine) return;
  const at = service.sale.lines.indexOf(selectedLine);
  if (!attemptChange(() => service.change('removeLine', (sale) => ({ ...sale, lines: removeLine(sale.lines, selectedLine.id) })))) return;
  const { lines } = service.sale;
  service.selectLine((lines[at] ?? lines.at(-1))?.id ?? null);
}

export async function askQuantity(state: KeyboardTillState): Promise<void> {
  const line = state.selectedLine;
  if (!line) return tillMessages.center(S('keyboard.choose_line_first'), 'red');
  const { product, quantity } = line;
  const decimals = line.isWeighed ? 3 : 0;
  const check = (typed: number): string | null => (typed > 0 ? null : S('keyboard.quantity_invalid'));
  const wanted = await ask(QuantityDialog, { title: S('keyboard.quantity_title', { name: product.name }), label: S('keyboard.new_quantity'), quantity, proposed: quantity, decimals, check }, { dismissible: false });
  if (wanted) setQuantity(state, line.id, wanted);
}

export async function changePrice({ service, selectedLine }: KeyboardTillState): Promise<void> {
  if (!selectedLine) return tillMessages.center(S('keyboard.choose_price_first'), 'red');
  if (selectedLine.isGift) return tillMessages.center(S('keyboard.gift_has_no_price'), 'red');
  if (!attemptChange(() => service.check('changePrice'))) return;
  const { id, price: before, product } = selectedLine;
  const price = await ask(PriceChangeDialog, { line: selectedLine }, { dismissible: false });
  if (price === undefined) return;
  const change = (line: CartItem): CartItem => changeLine(line, { kind: 'price', value: price });
  if (!attemptChange(() => service.change('changePrice', (sale) => ({ ...sale, lines: replaceLine(sale.lines, id, change) })))) return;
  const { name } = product;
  tillMessages.center(before > price ? S('keyboard.price_lowered', { name, price: Money.format(price) }) : S('keyboard.price_updated', { name }), 'green');
}

/** Gives the selected goods away, or a part of them, or takes the gift back. */
export async function giveLine(state: KeyboardTillState): Promise<void> {
  const line = state.selectedLine;
  if (!line) return tillMessages.center(S('keyboard.choose_gift_first'), 'red');
  const { isGift, quantity, product } = line;
  const { name } = product;
  if (isGift || quantity <= 1) {
    if (give(state, line, quantity)) tillMessages.center(S(isGift ? 'keyboard.gift_cancelled' : 'keyboard.gift_given', { name }), 'green');
    return;
  }
  if (!attemptChange(() => state.service.check('giveLine'))) return;
  const check = (typed: number): string | null => (typed <= 0 ? S('keyboard.gift_invalid') : typed > quantity ? S('keyboard.gift_too_many') : null);
  const count = await ask(QuantityDialog, { title: S('keyboard.gift_title', { name }), label: S('keyboard.gift_quantity'), quantity, proposed: 1, decimals: 0, check });
  if (count && give(state, line, count)) tillMessages.center(S('keyboard.gift_part_given', { name, count }), 'green');
}

/** What is given of a larger line stands right below what is paid for. */
function give({ service }: KeyboardTillState, { id, isGift }: CartItem, count: number): boolean {
  const turned = (line: CartItem): CartItem => changeLine(line, { kind: 'gift', value: !isGift });
  const split = (line: CartItem): CartItem[] => {
    if (count >= line.quantity) return [turned(line)];
    const { product } = line;
    const gift = CartItem.create({ id: newLineId(), product, quantity: count, price: 0, subtotal: 0, isGift: true, promotionName: manualGift });
    return [...changeQuantity([line], id, line.quantity - count), gift];
  };
  const done = attemptChange(() => service.change('giveLine', (sale) => ({ ...sale, lines: sale.lines.flatMap((line) => (line.id === id ? split(line) : line)) })));
  if (done) service.selectLine(id);
  return done;
}
