import type { Product } from '../../../models/product';
import type { DocumentLine } from '../../../services/inventory/document-kinds';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { Money } from '../../../utils/money';
import { shortNumber } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { inOtherUnit, type SoldIn } from '../../../utils/weight-units';
import type { PickedProduct } from '../product-select-dialog';

/** A line as it is written: figures stand as they were typed. */
export interface FormLine {
  productId: number | null;
  name: string;
  barcode: string;
  code: string;
  unit: string;
  quantity: string;
  /** Somebody has typed the quantity, be it the one that stood there: nothing corrects it any more. */
  isTyped?: boolean;
  /** Of one unit, in yuan. */
  price: string;
  /** Of a stocktake: what the books say; of a loss: what lies there; of a return: what was once bought. */
  formerQuantity: number;
  /** Goods that the shop has not sold yet. */
  isNew: boolean;
}

/** Tells the lines of one form apart. */
export type Keyed<Line> = Line & { key: number };

/** How a quantity first stands in a field, and in every list: to the gram. */
export const figureText = shortNumber;

/** With two decimals at least. */
export const priceText = (value: number): string => (Math.abs(value * 100 - Math.round(value * 100)) < 1e-4 ? value.toFixed(2) : String(Math.round(value * 1e6) / 1e6));

export const storedLine = ({ productId, name, barcode, code, unit, quantity, price, formerQuantity }: DocumentLine): FormLine => ({
  productId, name, barcode, code, unit, quantity: figureText(quantity), price: priceText(price), formerQuantity, isNew: false,
});

/** One of it, under its own code: so a delivery names it. */
export const ownLine = ({ id, name, pluCode, unit, stock }: Product, barcode: string, price: number): FormLine => ({
  productId: id, name, barcode, code: pluCode ?? '', unit: unit || '件', quantity: '1', price: priceText(price), formerQuantity: stock, isNew: false,
});

export const ownPickedLine = ({ productId, name, barcode, code, unit, stock }: PickedProduct, price: number): FormLine => ({
  productId, name, barcode, code, unit, quantity: '1', price: priceText(price), formerQuantity: stock, isNew: false,
});

const soldIn = ({ unit, isWeighed }: Product): SoldIn => ({ unit, isWeighed: isWeighed === 1 });

/** Goods under a second code lie in the stock of their main product. What moves them there names that one, in its unit. */
export function inStock(line: FormLine, product = shared(ProductCatalogue).findById(line.productId ?? 0)): FormLine {
  const holder = product && shared(ProductCatalogue).holderOf(product);
  if (!product || !holder || holder.id === product.id) return line;
  const [own, kept] = [soldIn(product), soldIn(holder)];
  const ownInOneKept = inOtherUnit(1, kept, own);
  return {
    ...line,
    productId: holder.id,
    barcode: holder.barcode ?? '',
    code: holder.pluCode ?? '',
    unit: holder.unit || '件',
    quantity: figureText(inOtherUnit(soFar(line.quantity), own, kept)),
    price: ownInOneKept === 1 ? line.price : Money.format(soFar(line.price) * ownInOneKept),
    formerQuantity: holder.stock,
  };
}

/** A price of the goods themselves. A second code without one has that of its main product, in its own unit. */
export function ownOrMainPrice(goods: Product | PickedProduct, name: 'costPrice' | 'wholesalePrice'): number {
  const price = goods[name] ?? 0;
  const product = 'productId' in goods ? shared(ProductCatalogue).findById(goods.productId) : goods;
  const holder = product && shared(ProductCatalogue).holderOf(product);
  if (price > 0 || !holder || holder.id === product.id) return price;
  return (holder[name] ?? 0) / inOtherUnit(1, soldIn(holder), soldIn(product));
}

/** One of it. */
export const productLine = (product: Product, barcode: string, price: number): FormLine => ({ ...inStock(ownLine(product, barcode, price), product), quantity: '1' });

export const pickedLine = (product: PickedProduct, price: number): FormLine => ({ ...inStock(ownPickedLine(product, price)), quantity: '1' });

/** What was typed, as a number; NaN where it is none. Some figures may be below zero. */
export const figure = (text: string): number => (/^\s*-?(\d+\.?\d*|\.\d+)\s*$/.test(text) ? Number(text) : NaN);

/** What nobody means as a figure. */
const codeAlone = /^(\d{8,}|0\d{3,})$/;

export const isCode = (text: string): boolean => codeAlone.test(text) || (/^\d{5,}$/.test(text) && shared(ProductCatalogue).findByBarcode(text) !== null);

/** Whether something else than a figure stands there: also a code that was left in its place. */
export const isMistyped = (text: string): boolean => text.trim() !== '' && (codeAlone.test(text.trim()) || Number.isNaN(figure(text)));

/** For sums and amounts beside a field in which somebody is typing. */
export const soFar = (text: string): number => figure(text) || 0;
