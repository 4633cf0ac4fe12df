import { S } from '../../../l10n/localization-service';
import { CartItem } from '../../../models/cart-item';
import type { Sale } from '../../../models/sale';
import { changeQuantity, removeLine, replaceLine } from '../../../services/cart/cart-lines';
import { actionOf, changeLine } from '../../../services/cart/edit-line';
import { SaleService } from '../../../services/cart/sale-service';
import { flavorGroupsOf } from '../../../services/products/flavor-options';
import { ProductService } from '../../../services/products/product-service';
import { OperationLogService } from '../../../services/logs/operation-log-service';
import { errorText } from '../../../utils/error-text';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { EditLineDialog } from '../../../widgets/cart/dialogs/edit-line-dialog';
import type { LineEdit } from '../../../widgets/cart/dialogs/edit-line-state';
import { FlavorDialog } from '../../../widgets/cart/dialogs/flavor-dialog';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ask } from '../../../widgets/shell/layers/navigator';
import { attemptChange } from '../../../widgets/cart/attempt-change';
import { isInStock, mayEditProducts } from '../products/sell-product';

/** The answer goes to this line, wherever it stands by then, or nowhere. */
export async function editLine(line: CartItem): Promise<void> {
  const edit = await ask(EditLineDialog, { line, changeForGood: (price: number) => changeForGood(line, price) });
  if (!edit) return;
  if (edit.kind === 'remove') return takeLineOut(line);
  if (edit.kind === 'quantity' && edit.value > line.quantity && !(await isInStock(line.product))) return;
  applyEdit(line, edit.kind === 'permanentPrice' ? { kind: 'price', value: edit.value } : edit);
}

/** One more or one less, counted from what is there by then. Below one there is nothing left to sell. */
export async function stepQuantity(line: CartItem, by: 1 | -1): Promise<void> {
  if (by > 0 && !(await isInStock(line.product))) return;
  const service = shared(SaleService);
  const current = service.sale.lines.find(({ id }) => id === line.id);
  if (!current) return;
  const quantity = current.quantity + by;
  if (quantity < 1) return takeLineOut(current);
  attemptChange(() => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, line.id, quantity) })));
}

export const takeLineOut = (line: CartItem): void => takeLinesOut([line]);

export function takeLinesOut(gone: readonly CartItem[]): void {
  const remove = (lines: Sale['lines']): Sale['lines'] => gone.reduce((left, { id }) => removeLine(left, id), lines);
  if (!attemptChange(() => shared(SaleService).change('removeLine', (sale) => ({ ...sale, lines: remove(sale.lines) })))) return;
  for (const { product, quantity, subtotal } of gone) void shared(OperationLogService).logItemDelete({ productName: product.name, quantity, amount: subtotal });
}

function applyEdit(line: CartItem, edit: Exclude<LineEdit, { kind: 'remove' | 'permanentPrice' }>): void {
  const service = shared(SaleService);
  const change = (changed: CartItem): CartItem => changeLine(changed, edit);
  if (!attemptChange(() => service.change(actionOf(edit), (sale) => ({ ...sale, lines: replaceLine(sale.lines, line.id, change) })))) return;
  const { name, price } = line.product;
  const log = shared(OperationLogService);
  if (edit.kind === 'price') void log.logPriceChange({ productName: name, oldPrice: line.price, newPrice: edit.value });
  else if (edit.kind === 'subtotal') void log.logPriceChange({ productName: name, oldPrice: line.price, newPrice: edit.value / line.quantity });
  else if (edit.kind === 'discount') void log.logOrderDiscount({ discount: price - Money.centsToYuan(Money.discountCents(Money.yuanToCents(price), edit.value / 100)), rate: edit.value / 100, total: price });
}

/** The price of the product itself, which the line then has too. */
async function changeForGood({ product }: CartItem, price: number): Promise<boolean> {
  if (!mayEditProducts() || !attemptChange(() => shared(SaleService).check('changePrice'))) return false;
  const stored = await shared(ProductService).updateProductPrice(product.id!, price);
  if (stored) tillMessages.success(`✅ 商品价格已永久修改为 ￥${Money.format(price)}`);
  else tillMessages.center(S('cashier.edit_dialog.permanent_failed'), 'red');
  return stored;
}

/** Size and preparation of the line that was touched last. */
export async function chooseFlavor(): Promise<void> {
  const service = shared(SaleService);
  const line = service.sale.lines.find(({ id }) => id === service.selectedLineId) ?? service.sale.lines.at(-1);
  if (!line) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  const groups = await flavorGroupsOf(line.product.id ?? 0).catch((error: unknown) => tillMessages.error(`加载失败: ${errorText(error)}`));
  if (!groups) return;
  if (!groups.length) return tillMessages.center('暂无可用的规格和做法', 'orange');
  const chosen = await ask(FlavorDialog, { line, groups }, { dismissible: false });
  if (!chosen) return;
  const { spec, practice, extraPrice, itemIds, note } = chosen;
  const change = (changed: CartItem): CartItem => ({
    ...changed,
    price: Money.centsToYuan(Money.yuanToCents(changed.price) - Money.yuanToCents(changed.flavorExtra) + Money.yuanToCents(extraPrice)),
    flavorExtra: extraPrice,
    flavorItemIds: itemIds,
    flavorSpec: spec,
    flavorPractice: practice,
    note: note || null,
  });
  const withAmount = (changed: CartItem): CartItem => CartItem.copyWith(change(changed), {});
  attemptChange(() => service.change('changeLine', (sale) => ({ ...sale, lines: replaceLine(sale.lines, line.id, withAmount) })));
}
