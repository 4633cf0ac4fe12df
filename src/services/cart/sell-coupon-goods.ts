import { CartItem } from '../../models/cart-item';
import type { Product } from '../../models/product';
import type { SaleService } from './sale-service';

/** What a group-buying package is made of. */
export interface CouponGoods {
  product: Product;
  quantity: number;
  /** Whether the package has paid for it; else it costs its retail price. */
  isPaid: boolean;
  packageName: string;
}

/** Marks the lines that are paid for; printers know Chinese only. */
const couponName = '抖音团购';

/** What a line costs whose goods are paid for: what its options add. */
export const surchargeOf = ({ flavorExtra, quantity }: Pick<CartItem, 'flavorExtra' | 'quantity'>): number => CartItem.subtotalOf(Math.max(0, flavorExtra), quantity, 1);

/** Its price would come back with any change of it, but for its options. */
export const isPrepaid = (line: CartItem): boolean => line.isPromotionLocked && line.promotionName === couponName && line.subtotal === surchargeOf(line);

function lineOf({ product, quantity, isPaid, packageName }: CouponGoods): CartItem {
  const note = packageName ? `${couponName}·${packageName}` : couponName;
  const subtotal = isPaid ? 0 : CartItem.subtotalOf(product.price, quantity, 1);
  return CartItem.create({ product, quantity, price: product.price, subtotal, note, promotionName: isPaid ? couponName : null, isPromotionLocked: true });
}

/** Puts them into the cart, each as a line of its own that no activity prices, and without a word: the till says that the coupon was taken. Throws `SaleRefused`. */
export function sellCouponGoods(service: SaleService, goods: readonly CouponGoods[]): void {
  if (!goods.length) return;
  service.change('addProduct', (sale) => ({ ...sale, lines: [...sale.lines, ...goods.map(lineOf)] }));
}
