/*
 * Fills a merchant's database with sample goods and measures how fast products are found, by the
 * till's own search and by MiniSearch over the same products. openShop comes first, since the
 * searches and scans read the shared catalogue that it loads; fillLibrary has to follow before the
 * library is measured. Times are taken inside the page, around synchronous work.
 */
import MiniSearch from 'minisearch';
import type { Shop } from '../../demo/backend';
import { addGoods } from '../../demo/shop/goods';
import { seeded } from '../../demo/shop/random';
import { database } from '../../src/database/database-helper';
import type { Values } from '../../src/database/executor';
import type { Product } from '../../src/models/product';
import { ProductCatalogue } from '../../src/services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../src/services/products/search/product-search-ranker';
import { shared } from '../../src/utils/registry';

/** In milliseconds. */
export interface KeyTimes {
  median: number;
  slowest: number;
}

const catalogue = (): ProductCatalogue => shared(ProductCatalogue);

/** A merchant with the goods of the sample shop, and as many more. */
export async function openShop(count: number): Promise<void> {
  await database().switchToMerchant(7);
  const tables = new Map<string, Values[]>();
  // Stands in for the demo shop's tables, with just add and size, and keeps the rows in memory
  // until they are inserted together.
  const records = (name: string) => {
    const rows = tables.get(name) ?? [];
    tables.set(name, rows);
    // push answers the new length, so one less is the place of the row just added. The id is set
    // after the spread and wins over one in the row; the first row gets 1.
    const add = (row: Values): Values => rows[rows.push({ ...row, id: rows.length + 1, merchant_id: 7 }) - 1]!;
    return { add, get size() { return rows.length; } };
  };
  addGoods({ records } as unknown as Shop, seeded(7), count);
  await database().transaction('shelves', async (txn) => {
    for (const name of ['product_categories', 'products']) for (const row of tables.get(name)!) void txn.insert(name, row);
  });
  await catalogue().load();
  // Stops a measurement that would run over too few products.
  if (catalogue().products.length < count) throw new Error(`${catalogue().products.length} products are in the catalogue`);
}

/** It finds the beginnings of words: for parts of names and codes, every ending has to be a word. */
const library = new MiniSearch<Product>({
  fields: ['name', 'barcode', 'mnemonic', 'pluCode'],
  // "abc" is stored as "abc", "bc" and "c". The search text stays whole, so the prefix search for
  // "b" meets "bc" and finds the middle of a name.
  tokenize: (text) => Array.from(text, (_, index) => text.slice(index)),
  searchOptions: { prefix: true, tokenize: (text) => [text] },
});

/**
 * Call it once: MiniSearch throws on an id that it already holds.
 */
export const fillLibrary = (): void => library.addAll(catalogue().products);

const weighedFirst = ({ isWeighed }: Product): number => (isWeighed === 1 ? 0 : 1);

const places = {
  search: (text: string): unknown => searchAndRankProducts(catalogue().products, text, weighedFirst),
  library: (text: string): unknown => library.search(text),
};

/** Types words key by key, and searches at each. */
export function typeInto(place: keyof typeof places, words: readonly string[]): KeyTimes {
  // "abc" becomes "a", "ab" and "abc", one search for each key pressed.
  const texts = words.flatMap((word) => Array.from(word, (_, index) => word.slice(0, index + 1)));
  const times = texts.map((text) => timeOf(() => places[place](text))).sort((one, other) => one - other);
  // Of five times this is the third; of an even number, the later of the middle two. At least one
  // letter has to be typed.
  return { median: times[times.length >> 1]!, slowest: times.at(-1)! };
}

/** What one scanned code takes. */
export function scanAll(): number {
  const { products, findByBarcode } = catalogue();
  // The codes are timed together and the sum is divided, since one lookup can be shorter than the
  // steps of the browser's clock. findByBarcode is called without its catalogue, so it must not
  // need `this` from the call.
  return timeOf(() => products.forEach(({ barcode }) => findByBarcode(barcode!))) / products.length;
}

/**
 * For synchronous work only: a promise would be timed just until it is handed back.
 */
function timeOf(work: () => unknown): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}
