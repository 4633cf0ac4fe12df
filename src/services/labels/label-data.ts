import type { Product } from '../../models/product';
import { dateTime } from '../../models/read-json';
import { localDateText, localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { isWeighedProduct } from '../cart/add-product';
import { inStoreCode } from '../cart/in-store-code';
import { weightUnitOf } from '../cart/sold-unit';

/** What a label can say, by the names that stand in its template. */
export type LabelFields = Readonly<Record<string, string>>;

/** Goods in portions are weighed beforehand, and sold by the piece. */
export type GoodsKind = 'portion' | 'weighed' | 'normal';

export const goodsKind = (product: Product): GoodsKind => (product.unit === '份' ? 'portion' : isWeighedProduct(product) ? 'weighed' : 'normal');

/** What the price is for, as the till charges it. */
const unitOf = (product: Product): string => (goodsKind(product) === 'weighed' ? weightUnitOf(product) : product.unit || '件');

/** Fields that hold something. */
const filled = (fields: Readonly<Record<string, string | null>>): LabelFields => Object.fromEntries(Object.entries(fields).filter((field): field is [string, string] => !!field[1]));

const above0 = (value: number | null, write: (value: number) => string | null): string | null => (value !== null && value > 0 ? write(value) : null);

/** What is known of a product itself. `quantity`: pieces, or the weight in its own unit; 0 on a tag for the shelf. */
export function productFields(product: Product, isWeighed: boolean, quantity: number): LabelFields {
  const { memberPrice, wholesalePrice, stock, productionDate, shelfLife } = product;
  return {
    productName: product.name,
    price: Money.format(product.price),
    unit: unitOf(product),
    plu: product.pluCode ?? '',
    stock: Number.isInteger(stock) ? String(stock) : stock.toFixed(3),
    ...filled({
      barcode: product.barcode,
      memberPrice: above0(memberPrice, Money.format),
      memberSubtotal: above0(quantity && memberPrice, (price) => Money.display(totalOf(price, isWeighed, quantity))),
      wholesalePrice: above0(wholesalePrice, Money.format),
      spec: product.spec || product.specifications,
      origin: product.origin,
      supplier: product.supplierName,
      productionDate,
      shelfLife: above0(shelfLife, (days) => `${days}天`),
      expiryDate: above0(shelfLife, (days) => expiryOf(productionDate, days)),
    }),
  };
}

/** Cents, at a price in yuan. */
export const totalOf = (price: number, isWeighed: boolean, quantity: number): number => (isWeighed ? Money.weightSubtotalCents(price, quantity) : Money.subtotalCents(Money.yuanToCents(price), quantity));

function expiryOf(productionDate: string | null, days: number): string | null {
  const made = dateTime(productionDate);
  return made && localDateText(new Date(made.getFullYear(), made.getMonth(), made.getDate() + days));
}

/** Goods that get a label of their own, at the price that they are sold for. */
export interface Pack {
  product: Product;
  /** Pieces, or the weight in the product's own unit. */
  quantity: number;
  /** Yuan for one unit; without it, the product's own. */
  price?: number;
  /** Yuan for all of it, where it was rounded or set; without it, price times quantity. */
  total?: number;
}

/**
 * The fields of a pack. Null where no code can hold the amount or the product's number: any till would read other goods,
 * or another price. Every portion bears the price of one.
 */
export function packFields({ product, quantity, price = product.price, total }: Pack, shopName: string, time = new Date()): LabelFields | null {
  const kind = goodsKind(product);
  const isWeighed = kind === 'weighed';
  const subtotal = total ?? Money.centsToYuan(totalOf(price, isWeighed, quantity));
  // Its own code sells it at its own price only.
  const isOwnPrice = Money.yuanToCents(subtotal) === totalOf(product.price, isWeighed, quantity);
  const hasOwnCode = isOwnPrice && (kind === 'normal' || !product.pluCode);
  const barcode = hasOwnCode ? (product.barcode ?? '') : inStoreCode(product.pluCode ?? '', isWeighed ? subtotal : (total ?? price));
  if (barcode === null) return null;
  return {
    ...productFields(product, isWeighed, quantity),
    ...printedAt(time),
    price: Money.format(price),
    barcode,
    weight: quantity.toFixed(3),
    quantity: quantity.toFixed(isWeighed ? 3 : 0),
    subtotal: Money.format(subtotal),
    storeName: shopName,
  };
}

/** What stands on the shelf before the goods. Portions bear the code that sells one of them, where there is one. */
export function shelfTagFields(product: Product, shopName: string, time = new Date()): LabelFields {
  const code = goodsKind(product) === 'portion' && product.pluCode ? inStoreCode(product.pluCode, product.price) : null;
  return { ...productFields(product, false, 0), ...printedAt(time), ...(code && { barcode: code }), storeName: shopName };
}

function printedAt(time: Date): LabelFields {
  const [date = '', clock = ''] = localTimeText(time).split('T');
  const minute = clock.slice(0, 5);
  return { date, printDate: date, time: minute, printTime: minute };
}
