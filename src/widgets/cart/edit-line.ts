import { S } from '../../l10n/localization-service';
import { CartItem } from '../../models/cart-item';
import { isWeighedProduct } from '../../services/cart/add-product';
import { changeLine, type FlavorResult, type LineChange } from '../../services/cart/change-line';
import * as lines from '../../services/cart/edit-line';
import { noActivities, priceLines } from '../../services/cart/price-lines';
import type { SaleService } from '../../services/cart/sale-service';
import { isPrepaid, surchargeOf } from '../../services/cart/sell-coupon-goods';
import { listPriceOf, tillRules } from '../../services/cart/till-rules';
import { flavorGroupsOf } from '../../services/products/flavor-options';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { attempt, attemptChange } from './attempt-change';
import { EditLineDialog } from './dialogs/edit-line-dialog';
import type { EditMode } from './dialogs/edit-line-state';
import { FlavorDialog } from './dialogs/flavor-dialog';
import { isInStock, sellReading } from './sell-product';
import { tillMessages } from './till-messages';
import { ask } from '../shell/layers/navigator';

/** The answer goes to this line, wherever it stands by then, or nowhere. `first` is what it asks for unless something else is chosen. */
export async function editLine(service: SaleService, line: CartItem, first?: EditMode): Promise<void> {
  const { till } = service.sale;
  service.selectLine(line.id);
  const isTrade = tillRules[till].prices === 'wholesale';
  const price = listPriceOf(till, line.product);
  const costOf = (quantity?: number): number => {
    // Traders agree on prices line by line, and what was agreed holds for every quantity.
    if (isTrade) return quantity === undefined ? line.subtotal : CartItem.subtotalOf(line.price, quantity, line.discount);
    return CartItem.subtotalOf(price, quantity ?? line.quantity, 1);
  };
  const mode = first ?? (isWeighedProduct(line.product) && !isTrade ? 'quantity' : 'price');
  const edit = await ask(EditLineDialog, { line, first: mode, changeForGood: (price: number) => changeForGood(service, line, price), price, costOf });
  // A price for good was changed while the dialog stood.
  if (!edit || edit.kind === 'permanentPrice') return;
  // A trader who types 0 wants no discount; goods are given away by their own button.
  if (edit.kind === 'discount' && edit.value === 0 && isTrade) return;
  if (edit.kind === 'remove') return void takeLinesOut(service, [line]);
  if (edit.kind === 'quantity' && edit.value > line.quantity && !(await isInStock(service, line.product))) return;
  const apply = (change: LineChange): boolean => attemptChange(() => lines.applyEdit(service, line, change));
  if (edit.kind === 'quantity' && isWeighedProduct(line.product)) return sellReading(service, { quantity: edit.value, unit: line.product.unit }, (value) => apply({ kind: 'quantity', value }));
  if (!apply(edit) || edit.kind !== 'discount' || edit.value === 100 || !isTrade) return;
  // A discount is one on the retail price, and traders may pay less than that already.
  if (costsAsBefore(service, line)) tillMessages.center(S('cashier.edit_dialog.no_lower'), 'orange');
}

const unitPriceOf = ({ price, discount }: CartItem): number => CartItem.subtotalOf(price, 1, discount);

function costsAsBefore({ sale }: SaleService, line: CartItem): boolean {
  const now = sale.lines.find(({ id }) => id === line.id);
  return now !== undefined && unitPriceOf(now) === unitPriceOf(line);
}

export async function stepQuantity(service: SaleService, line: CartItem, by: 1 | -1): Promise<void> {
  if (by < 0 || (await isInStock(service, line.product))) attemptChange(() => lines.stepQuantity(service, line, by));
}

/** Answers whether they went. */
export const takeLinesOut = (service: SaleService, gone: readonly CartItem[]): boolean => attemptChange(() => lines.takeLinesOut(service, gone));

async function changeForGood(service: SaleService, line: Pick<CartItem, 'id' | 'product'>, price: number): Promise<boolean> {
  const change = async (): Promise<boolean> => {
    const isStored = await lines.changeForGood(service, line, price);
    if (isStored) tillMessages.success(S('cashier.price_for_good', { price: Money.format(price) }));
    else tillMessages.center(S('cashier.edit_dialog.permanent_failed'), 'red');
    return isStored;
  };
  return attempt(change);
}

/** Size and preparation of the line that was tapped or changed last. */
export async function chooseFlavor(service: SaleService): Promise<void> {
  const { sale, selectedLineId } = service;
  const line = sale.lines.find(({ id }) => id === selectedLineId) ?? sale.lines.at(-1);
  if (!line) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  const groups = await flavorGroupsOf(line.product.id ?? 0).catch((error: unknown) => tillMessages.error(`${S('common.load_failed')}: ${errorText(error)}`));
  if (!groups) return;
  if (!groups.length) return tillMessages.center(S('cashier.no_options'), 'orange');
  // Without offers, which look at the whole cart; what one gives away costs nothing.
  const priceWith = (value: FlavorResult): number => {
    if (isPrepaid(line)) return surchargeOf({ flavorExtra: value.extraPrice, quantity: 1 });
    return priceLines({ ...sale, lines: [changeLine(line, { kind: 'flavor', value })] }, noActivities).lines[0]?.price ?? 0;
  };
  const chosen = await ask(FlavorDialog, { line, groups, priceWith }, { dismissible: false });
  if (chosen) attemptChange(() => lines.applyEdit(service, line, { kind: 'flavor', value: chosen }));
}
