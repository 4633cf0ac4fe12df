/*
 * Tests the ranked product search in two ways. A short hand-made list pins down the expected
 * order, then 3000 generated products are searched while one index is edited between queries. Each
 * of those answers is compared with a plain filter and sort over the same list, so a stale entry
 * in the index shows up as a difference in ids.
 */
import { expect, test } from 'vitest';
import { Product } from '../../../models/product';
import { ProductSearchIndex } from './product-search-index';
import { indexProducts, searchAndRankProducts } from './product-search-ranker';

const product = (name: string, more: Partial<Product> = {}): Product => Product.create({ name, price: 1, ...more });
const group = ({ isWeighed }: Product): number => (isWeighed === 1 ? -1 : 2);

test('the group counts first, then how well it matches, then the shorter name', () => {
  const products = [
    product('含12的名字'),
    product('梨', { barcode: '1234' }),
    product('苹果汁', { pluCode: '12' }),
    product('Kiwi', { mnemonic: 'X12', isWeighed: 1 }),
    product('香蕉', { mnemonic: null }),
  ];
  const names = (query: string): string[] => searchAndRankProducts(products, query, group).map(({ name }) => name);
  // Kiwi merely holds 12, yet its group -1 beats 2. Within group 2 a PLU equal to the query comes
  // before a barcode that begins with it, and a name that holds it comes last.
  expect(names(' 12 ')).toEqual(['Kiwi', '苹果汁', '梨', '含12的名字']);
  expect(names('KIWI ')).toEqual(['Kiwi']);
  expect(names('   ')).toEqual([]);
});

/** The rules as they are written, without any haste. */
function slowly(products: readonly Product[], query: string): Product[] {
  const rank = ({ barcode, name, mnemonic, pluCode }: Product): number => {
    const texts = [barcode, name, mnemonic, pluCode].filter((text) => text).map((text) => text!.toLowerCase());
    // The extra 3 caps the result: a product with no texts at all would otherwise give Infinity.
    return Math.min(...texts.map((text) => (text === query ? 0 : text.startsWith(query) ? 1 : text.includes(query) ? 2 : 3)), 3);
  };
  const order = (one: Product, other: Product): number =>
    group(one) - group(other) || rank(one) - rank(other) || one.name.length - other.name.length || (one.name < other.name ? -1 : Number(one.name > other.name)) || one.id! - other.id!;
  return products.filter((found) => rank(found) < 3).toSorted(order);
}

test('typed, corrected and changed in between, it finds what a search without haste finds', () => {
  let seed = 1;
  // A fixed seed makes every run the same; the product stays below 2^53, so no digit is lost.
  const random = (limit: number): number => (seed = (seed * 48_271) % 2_147_483_647) % limit;
  const text = (letters: string, length: number): string => Array.from({ length: random(length) }, () => letters[random(letters.length)]).join('');
  const make = (id: number): Product => product(text('苹果汁12aB😀"%', 7), { id, barcode: text('0123', 5), mnemonic: text('ABP1', 4) || null, pluCode: text('012', 3), isWeighed: random(3) });
  const products = new Map(Array.from({ length: 3000 }, (_, id) => [id, make(id)]));
  const index = new ProductSearchIndex([...products.values()]);
  for (const query of ['1', '12', '120', '12', '2', '苹', '苹果', '果', 'b', 'bp', '😀', '"', '%', '2b', 'abc', '1']) {
    const list = [...products.values()];
    // Without this, each new list would get a fresh index, and the edits below would go untested.
    indexProducts(list, index);
    expect(searchAndRankProducts(list, query, group).map(({ id }) => id)).toEqual(slowly(list, query).map(({ id }) => id));
    for (let change = 0; change < 100; change++) {
      const id = random(3000);
      const old = products.get(id);
      if (old && !random(5)) {
        index.remove(old);
        products.delete(id);
        continue;
      }
      // Half the time only the group may change, so an answer kept for the old record must not
      // survive.
      const next = old && random(2) ? { ...old, isWeighed: random(3) } : make(id);
      if (old) index.replace(old, next);
      else index.add(next);
      products.set(id, next);
    }
  }
});
