import { CartItem, manualGift } from '../../models/cart-item';
import type { Product } from '../../models/product';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { ProductService } from '../products/product-service';
import { changeQuantity, isActivityGift, removeLine, replaceLine } from './cart-lines';
import { actionOf, changeLine, type LineChange } from './change-line';
import { type SaleService, SaleRefused } from './sale-service';
import { isPrepaid } from './sell-coupon-goods';
import { listPriceOf, tillRules } from './till-rules';

// What a cashier does to the lines of a sale, by whichever till, key or button. Each of these finds the line as it is by
// now, does nothing where it has gone, and throws `SaleRefused` where the cashier may not.

const find = ({ sale }: SaleService, { id }: Pick<CartItem, 'id'>): CartItem | undefined => sale.lines.find((line) => line.id === id);

/** What was agreed for a line is never raised by a discount; one discount takes the place of another. */
function mostOf({ sale: { till } }: SaleService, { product, price, discount, flavorExtra, isGift }: CartItem): number | null {
  if (tillRules[till].prices === 'retail') return null;
  return isGift || discount < 1 ? listPriceOf(till, product) + flavorExtra : price;
}

/** A lower price stands in the operation log. */
export function applyEdit(service: SaleService, { id }: Pick<CartItem, 'id'>, edit: LineChange): void {
  const line = find(service, { id });
  if (!line) return;
  if (isPrepaid(line) && edit.kind !== 'flavor') throw new SaleRefused('prepaid', actionOf(line, edit));
  service.change(actionOf(line, edit), (sale) => ({ ...sale, lines: replaceLine(sale.lines, id, (changed) => changeLine(changed, edit, mostOf(service, changed))) }));
  const { name: productName, price: total } = line.product;
  const log = shared(OperationLogService);
  if (edit.kind === 'price') void log.logPriceChange({ productName, oldPrice: line.price, newPrice: edit.value });
  else if (edit.kind === 'subtotal') void log.logPriceChange({ productName, oldPrice: line.price, newPrice: edit.value / line.quantity });
  else if (edit.kind === 'discount') void log.logOrderDiscount({ discount: total - Money.centsToYuan(Money.discountCents(Money.yuanToCents(total), edit.value / 100)), rate: edit.value / 100, total });
}

/** One more or one less. Where nothing is left, the line goes. */
export function stepQuantity(service: SaleService, { id }: Pick<CartItem, 'id'>, by: 1 | -1): void {
  const line = find(service, { id });
  if (!line) return;
  const quantity = line.quantity + by;
  const isLeft = tillRules[service.sale.till].leavesParts ? quantity > 0 : quantity >= 1;
  if (isLeft) applyEdit(service, line, { kind: 'quantity', value: quantity });
  else takeLineOut(service, line);
}

export const takeLineOut = (service: SaleService, line: Pick<CartItem, 'id'>): void => takeLinesOut(service, [line]);

/** Each of them stands in the operation log. */
export function takeLinesOut(service: SaleService, lines: readonly Pick<CartItem, 'id'>[]): void {
  const gone = lines.flatMap((line) => find(service, line) ?? []);
  if (!gone.length) return;
  const declined = gone.flatMap((line) => (isActivityGift(line) ? (line.product.id ?? []) : []));
  service.change('removeLine', (sale) => ({ ...sale, lines: gone.reduce((left, { id }) => removeLine(left, id), sale.lines), declinedGifts: [...sale.declinedGifts, ...declined] }));
  for (const { product, quantity, subtotal } of gone) void shared(OperationLogService).logItemDelete({ productName: product.name, quantity, amount: subtotal });
}

/** Gives the goods away, or takes the gift back. What is given of a larger line stands right below what is paid for. */
export function giveLine(service: SaleService, { id }: Pick<CartItem, 'id'>, count = Infinity): void {
  const line = find(service, { id });
  if (!line) return;
  const { isGift, quantity, product } = line;
  if (isGift || count >= quantity || isPrepaid(line)) return applyEdit(service, line, { kind: 'gift', value: !isGift });
  const gift = CartItem.create({ product, quantity: count, price: 0, subtotal: 0, isGift: true, promotionName: manualGift });
  const split = (each: CartItem): CartItem | CartItem[] => (each.id === id ? [...changeQuantity([each], id, each.quantity - count), gift] : each);
  service.change('giveLine', (sale) => ({ ...sale, lines: sale.lines.flatMap(split) }));
  service.selectLine(id);
}

/** The price of the product, and of this line: whoever may change the one may change both. A gift taken back costs the new one too. */
export async function changeForGood(service: SaleService, { id, product }: Pick<CartItem, 'id' | 'product'>, price: number): Promise<boolean> {
  if (!(await changeListPrice(service, product, price))) return false;
  const changed = tillRules[service.sale.till].prices === 'retail' ? { price } : { wholesalePrice: price };
  const reprice = (line: CartItem): CartItem => {
    const priced = isPrepaid(line) ? line : changeLine(line, { kind: 'price', value: price });
    return { ...priced, product: { ...priced.product, ...changed } };
  };
  if (find(service, { id })) service.change('changeProduct', (sale) => ({ ...sale, lines: replaceLine(sale.lines, id, reprice) }));
  return true;
}

/** The price of the product itself, for every sale from now on. Traders have their own, which others don't pay. Answers whether it was stored. */
export async function changeListPrice(service: SaleService, product: Product, price: number): Promise<boolean> {
  service.check('changeProduct');
  const products = shared(ProductService);
  const { till } = service.sale;
  const isStored = tillRules[till].prices === 'retail' ? (await products.updatePrice(product.id!, price)).success : await products.updateProduct({ ...product, wholesalePrice: price }, product).catch(() => false);
  if (isStored) void shared(OperationLogService).logPriceChange({ productName: product.name, oldPrice: listPriceOf(till, product), newPrice: price });
  return isStored;
}
