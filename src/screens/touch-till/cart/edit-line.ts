/*
 * Carries out what the cashier does to cart lines: editing, stepping the quantity, removing, and
 * choosing a flavor. Each action first gets its answers, from a dialog or the stock check, and
 * only then changes the sale through attemptChange. The line is passed along as an object, while
 * the service is fetched again at the moment of use.
 */
import { S } from '../../../l10n/localization-service';
import type { CartItem } from '../../../models/cart-item';
import * as lines from '../../../services/cart/edit-line';
import { SaleService } from '../../../services/cart/sale-service';
import { flavorGroupsOf } from '../../../services/products/flavor-options';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { attempt, attemptChange } from '../../../widgets/cart/attempt-change';
import { EditLineDialog } from '../../../widgets/cart/dialogs/edit-line-dialog';
import { FlavorDialog } from '../../../widgets/cart/dialogs/flavor-dialog';
import { isInStock } from '../../../widgets/cart/sell-product';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';

const cart = (): SaleService => shared(SaleService);

/** The answer goes to this line, wherever it stands by then, or nowhere. */
export async function editLine(line: CartItem): Promise<void> {
  // The dialog gets changeForGood as a callback, so a lasting price is stored while the dialog is
  // still open and can learn from the boolean whether it worked.
  const edit = await ask(EditLineDialog, { line, changeForGood: (price: number) => changeForGood(line, price) });
  if (!edit) return;
  if (edit.kind === 'remove') return void takeLinesOut([line]);
  // Only a rise asks for stock: from 2 to 5 is checked, from 5 to 2 is not. A refusal leaves the
  // line as it was.
  if (edit.kind === 'quantity' && edit.value > line.quantity && !(await isInStock(cart(), line.product))) return;
  // For the line itself a permanent price is an ordinary price edit. Storing it for the product is
  // the job of the callback above.
  attemptChange(() => lines.applyEdit(cart(), line, edit.kind === 'permanentPrice' ? { kind: 'price', value: edit.value } : edit));
}

export async function stepQuantity(line: CartItem, by: 1 | -1): Promise<void> {
  // The order matters: a step down short-circuits and never waits for the stock check, so reducing
  // works even when the product has run out.
  if (by < 0 || (await isInStock(cart(), line.product))) attemptChange(() => lines.stepQuantity(cart(), line, by));
}

/** Answers whether they went. */
export const takeLinesOut = (gone: readonly CartItem[]): boolean => attemptChange(() => lines.takeLinesOut(cart(), gone));

async function changeForGood(line: CartItem, price: number): Promise<boolean> {
  const change = async (): Promise<boolean> => {
    const isStored = await lines.changeForGood(cart(), line, price);
    if (isStored) tillMessages.success(S('cashier.price_for_good', { price: Money.format(price) }));
    else tillMessages.center(S('cashier.edit_dialog.permanent_failed'), 'red');
    return isStored;
  };
  // The messages for stored and not stored are given inside, so attempt is left with what the
  // change throws.
  return attempt(change);
}

/** Size and preparation of the line that was touched last. */
export async function chooseFlavor(): Promise<void> {
  const { sale, selectedLineId } = cart();
  // Falls back to the last line when nothing is selected or the selected line has gone. In an
  // empty cart this is undefined, which the next line turns into a message.
  const line = sale.lines.find(({ id }) => id === selectedLineId) ?? sale.lines.at(-1);
  if (!line) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  const groups = await flavorGroupsOf(line.product.id ?? 0).catch((error: unknown) => tillMessages.error(`${S('common.load_failed')}: ${errorText(error)}`));
  // A failed load has already shown its error and ends here. An empty list is a different case:
  // the load worked, but the product has nothing to choose from.
  if (!groups) return;
  if (!groups.length) return tillMessages.center(S('cashier.no_options'), 'orange');
  const chosen = await ask(FlavorDialog, { line, groups }, { dismissible: false });
  if (chosen) attemptChange(() => lines.applyEdit(cart(), line, { kind: 'flavor', value: chosen }));
}
