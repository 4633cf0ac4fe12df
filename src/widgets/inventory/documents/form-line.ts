import type { Product } from '../../../models/product';
import type { DocumentLine } from '../../../services/inventory/document-kinds';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { Money } from '../../../utils/money';
import { shortNumber, toThousandths } from '../../../utils/real-text';
import { shared } from '../../../utils/registry';
import { inOtherUnit, type SoldIn } from '../../../utils/weight-units';
import { toPlain } from '../../shell/keys/marked-fields';
import type { PickedProduct } from '../product-select-dialog';

/** A line as it is written: figures stand as they were typed. */
export interface FormLine {
  productId: number | null;
  name: string;
  barcode: string;
  code: string;
  unit: string;
  quantity: string;
  /** Who wrote the quantity: what a scan has proposed counts for nothing once somebody types, what a pack's label tells counts as typed. Absent where a stored document told it. */
  writtenBy?: 'scan' | 'keys';
  /** What was counted or weighed when its code came again, until another figure is typed: '0' where that was only proposed. */
  stood?: string;
  /** Such figures that were typed over since: of another shelf, of another crate, or mistakes. */
  typedOver?: readonly string[];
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
  productId: id, name, barcode, code: pluCode ?? '', unit: unit || '件', quantity: '1', writtenBy: 'scan', price: priceText(price), formerQuantity: stock, isNew: false,
});

export const ownPickedLine = ({ productId, name, barcode, code, unit, stock }: PickedProduct, price: number): FormLine => ({
  productId, name, barcode, code, unit, quantity: '1', writtenBy: 'scan', price: priceText(price), formerQuantity: stock, isNew: false,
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

/** One pack of it: its label tells how much that is. */
export function packedLine<Line extends FormLine>(line: Line, product: Product, quantity: number): Line {
  const packed = inStock({ ...ownLine(product, line.barcode, 0), quantity: figureText(quantity) }, product);
  return { ...line, quantity: packed.quantity, writtenBy: 'keys' };
}

const isWeighed = ({ productId, unit }: FormLine): boolean => isWeighedProduct({ unit, isWeighed: shared(ProductCatalogue).findById(productId ?? 0)?.isWeighed ?? null });

/**
 * What changes when its code comes again: it adds something, unless all of it is counted. What was typed, or is stored, is
 * kept for the question whether both count. A stocktake's books are no count.
 */
export function whenAgain(line: FormLine, added: Pick<FormLine, 'quantity' | 'writtenBy'> | null): Partial<FormLine> {
  const { quantity, writtenBy, formerQuantity } = line;
  const isTold = !writtenBy && (added !== null || quantity !== figureText(formerQuantity));
  // Pieces that are scanned one by one are counted by that; everything else that nobody has typed is proposed.
  const isCounting = writtenBy === 'scan' && !isWeighed(line);
  const stood = writtenBy === 'keys' || isTold ? quantity : (line.stood ?? (isCounting ? undefined : '0'));
  return { stood, ...(added && { quantity: figureText(soFar(quantity) + soFar(added.quantity)), writtenBy: added.writtenBy }) };
}

/** All that was counted of it, in several places or boxes: it stands so on the page until somebody says whether all of that is there. */
export const counted = ({ quantity, typedOver }: FormLine): number => (typedOver ? toThousandths([...typedOver, quantity].reduce((sum, figure) => sum + soFar(figure), 0)) : soFar(quantity));

/** What changes with a quantity that somebody types, be it the one that stood there. */
export const typedQuantity = ({ stood, typedOver = [] }: FormLine, quantity: string) => ({
  quantity,
  writtenBy: 'keys' as const,
  stood: undefined,
  ...(stood !== undefined && !isMistyped(stood) && soFar(stood) !== 0 && { typedOver: [...typedOver, stood] }),
});

/** What was typed, as a number; NaN where it is none. Some figures may be below zero. */
export const figure = (text: string): number => (/^\s*-?(\d+\.?\d*|\.\d+)\s*$/.test(text) ? Number(text) : NaN);

/** What nobody means as a figure. */
const codeAlone = /^(\d{8,}|0\d{3,})$/;

export const isCode = (text: string): boolean => codeAlone.test(text) || (/^\d{5,}$|[a-z]/i.test(text) && shared(ProductCatalogue).findByBarcode(text) !== null);

/** What somebody has typed to search for goods, as these write it: a field for codes makes the wide signs of an input method plain. Null where none are called so. */
export function partOfName(text: string): string | null {
  const { products, findByBarcode } = shared(ProductCatalogue);
  if (/^\d+$/.test(text) || findByBarcode(text)) return null;
  const part = text.toLowerCase();
  for (const { name } of products) {
    const place = toPlain(name).toLowerCase().indexOf(part);
    if (place >= 0) return name.slice(place, place + part.length);
  }
  return null;
}

/** Whether something else than a figure stands there: also a code that was left in its place. */
export const isMistyped = (text: string): boolean => text.trim() !== '' && (codeAlone.test(text.trim()) || Number.isNaN(figure(text)));

/** For sums and amounts beside a field in which somebody is typing. */
export const soFar = (text: string): number => figure(text) || 0;
