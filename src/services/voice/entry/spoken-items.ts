import type { Product } from '../../../models/product';
import { text } from '../../../models/read-json';
import type { JsonObject } from '../../../utils/json';
import { Money } from '../../../utils/money';
import { fromKilograms, isWeightUnit, toKilograms } from '../../../utils/weight-units';
import { isWeighedProduct } from '../../cart/add-product';
import { soldUnit } from '../../cart/sold-unit';
import type { ProductChoice } from '../../products/product-choices';
import { greatestPrice } from '../../products/product-prices';

/** What lines are for: new goods, new prices, or goods that came. */
export type EntryMode = 'create' | 'price' | 'stock';

export type ImportStatus = 'pending' | 'importing' | 'success' | 'failed';

/** Goods as somebody has named them aloud. */
export interface VoiceProductItem {
  id: string;
  name: string;
  /** Yuan; 0 where none was said. */
  price: number;
  /** Null where none was said: then it is the product's own. */
  unit: string | null;
  /** What the price is for: the unit that was said, until another price is typed. Null for the product's own. */
  priceUnit: string | null;
  category: string;
  /** Of the till, where it has one that sounds alike. */
  categoryId: number | null;
  categoryName: string | null;
  quantity: number | null;
  /** Ids of the products that may be meant, and of the one that is. */
  candidates: readonly number[];
  productId: number | null;
  status: ImportStatus;
  errorMessage: string | null;
  /** Whether it failed because the shop has such goods. */
  isKnown: boolean;
  /** What it has been used for; nothing else is made of it then. */
  usedFor: EntryMode | null;
  /** Price or stock as it was before. */
  before: number | null;
}

export const usualUnit = '个';

const mostCandidates = 8;

const amount = (value: unknown, most: number): number => {
  const number = value === null || value === '' ? 0 : Number(value);
  return number > 0 && number <= most ? number : 0;
};

/** Null for what names no goods. */
export function readItem({ name, price, unit, category, quantity }: JsonObject): VoiceProductItem | null {
  const words = (value: unknown): string => text(value)?.trim() ?? '';
  if (!words(name)) return null;
  return {
    id: crypto.randomUUID(),
    name: words(name),
    price: amount(price, greatestPrice),
    unit: words(unit) || null,
    priceUnit: words(unit) || null,
    category: words(category),
    categoryId: null,
    categoryName: null,
    quantity: amount(quantity, 1e9) || null,
    candidates: [],
    productId: null,
    status: 'pending',
    errorMessage: null,
    isKnown: false,
    usedFor: null,
    before: null,
  };
}

const contain = (one: string, other: string): boolean => one.includes(other) || other.includes(one);

export const matchCategory = (spoken: string, categories: readonly ProductChoice[]): ProductChoice | null =>
  (spoken && (categories.find(({ name }) => name === spoken) ?? categories.find(({ name }) => contain(name, spoken)))) || null;

const plain = (name: string): string => name.replace(/[\s_-]/g, '').toLowerCase();

/** Finds the products that a name may mean: those that are called so first, then those whose names hold it or are held by it, last those that are only written otherwise. */
export function productMatcher(products: readonly Product[], most = mostCandidates): (spoken: string) => Product[] {
  const named = products.filter(({ name }) => name).map((product) => ({ product, name: product.name, plainName: plain(product.name) }));
  return (spoken) => {
    if (!spoken) return [];
    const plainSpoken = plain(spoken);
    const tiers: [Product[], Product[], Product[]] = [[], [], []];
    for (const { product, name, plainName } of named) {
      if (name === spoken) tiers[0].push(product);
      else if (contain(name, spoken)) tiers[1].push(product);
      else if (plainSpoken && plainName && contain(plainName, plainSpoken)) tiers[2].push(product);
    }
    return tiers.flat().slice(0, most);
  };
}

/** What holds several pieces, as a carton of cigarettes does: it is never taken for one of them, or for another such unit. */
const packOf = (unit: string | null): string | undefined => /[箱条打提捆筐板]/.exec(unit ?? '')?.[0];

/** So much of the product's own unit is an amount in a spoken one; null where the two cannot be compared. */
function inOwnUnit(spoken: number, unit: string | null, product: Product): number | null {
  if (unit === null || unit === soldUnit(product)) return spoken;
  if (isWeightUnit(unit) !== isWeighedProduct(product)) return null;
  if (isWeightUnit(unit)) return fromKilograms(toKilograms(spoken, unit), product.unit);
  return packOf(unit) === packOf(product.unit) ? spoken : null;
}

/** By so much a price may change when it comes to whole cents: nobody pays a part of one. */
const coarse = 0.05;

/** What one of the product's own unit is to cost; null where the line doesn't say, names a unit that fits none of its goods, or comes to a gram that costs less than a cent. */
export function newPrice({ price, priceUnit }: VoiceProductItem, product: Product): number | null {
  // By the thousand: a gram is so small a part of others that little would be left of it.
  const units = inOwnUnit(1000, priceUnit, product);
  const exact = units ? (price * 1000) / units : 0;
  const charged = Money.centsToYuan(Money.yuanToCents(exact));
  return Math.abs(charged - exact) <= exact * coarse ? amount(charged, greatestPrice) || null : null;
}

/** How much of it came, in the product's own unit. */
export const newGoods = ({ quantity, unit }: VoiceProductItem, product: Product): number | null => (quantity === null ? null : inOwnUnit(quantity, unit, product) || null);
