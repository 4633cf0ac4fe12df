import type { Product } from '../../../models/product';
import { type GroupOf, Query, SearchTexts } from './search-texts';

/** So many products share their arrays; a change of a name builds those of one block anew. */
const blockSize = 512;

const sameTexts = (one: Product, other: Product): boolean =>
  one.name === other.name && one.barcode === other.barcode && one.mnemonic === other.mnemonic && one.pluCode === other.pluCode;

/** Short names first, then by their characters. */
function inOrder(one: Product, other: Product): number {
  if (one.name.length !== other.name.length) return one.name.length - other.name.length;
  if (one.name !== other.name) return one.name < other.name ? -1 : 1;
  return (one.id ?? 0) - (other.id ?? 0);
}

interface Block {
  products: Product[];
  /** Built when they are needed. */
  texts: SearchTexts | null;
}

function searchIn(block: Block, query: Query): SearchTexts {
  const texts = (block.texts ??= new SearchTexts(block.products));
  texts.search(query);
  return texts;
}

/** Products in the order in which equally good matches are shown, and what a typed text is compared with. */
export class ProductSearchIndex {
  private readonly blocks: Block[] = [];

  constructor(products: readonly Product[] = []) {
    for (const product of products) this.add(product);
  }

  add(product: Product): void {
    const place = Math.min(firstPlace(this.blocks, ({ products }) => inOrder(products.at(-1)!, product) >= 0), this.blocks.length - 1);
    const block = this.blocks[place];
    if (!block) {
      this.blocks.push({ products: [product], texts: null });
      return;
    }
    const { products } = block;
    products.splice(firstPlace(products, (other) => inOrder(other, product) >= 0), 0, product);
    block.texts = null;
    if (products.length > blockSize) this.blocks.splice(place + 1, 0, { products: products.splice(blockSize / 2), texts: null });
  }

  remove(product: Product): void {
    const { place, block, index } = this.find(product);
    if (!block) return;
    block.products.splice(index, 1);
    block.texts = null;
    if (!block.products.length) this.blocks.splice(place, 1);
  }

  /** Puts the new record of a product in the place of the old one. */
  replace(old: Product, product: Product): void {
    const { block, index } = this.find(old);
    if (block && sameTexts(old, product)) {
      block.products[index] = product;
      block.texts?.forgetGroup(index);
      return;
    }
    this.remove(old);
    this.add(product);
  }

  /** Does beforehand, in small steps, what would make the first search slow. */
  *prepare(): Generator<void> {
    for (const block of this.blocks) {
      if (block.texts) continue;
      block.texts = new SearchTexts(block.products);
      // A first search makes the engine compile what the cashier's first key would have to wait for.
      block.texts.search(new Query('0'));
      yield;
    }
  }

  /** By group, then by how well they match, then in order. The text is in lower case. */
  search(text: string, groupOf: GroupOf): Product[] {
    const query = new Query(text);
    const groups = new Map<number, Product[][]>();
    for (const block of this.blocks) {
      const { products } = block;
      const texts = searchIn(block, query);
      const { hits, ranks, hitCount } = texts;
      for (let index = 0; index < hitCount; index++) {
        const place = hits[index]!;
        const product = products[place]!;
        const group = texts.groupAt(place, product, groupOf);
        let ranked = groups.get(group);
        if (!ranked) groups.set(group, (ranked = [[], [], []]));
        ranked[ranks[index]!]!.push(product);
      }
    }
    const sorted = [...groups].sort(([one], [other]) => one - other);
    // `flat` would take several times as long.
    return ([] as Product[]).concat(...sorted.flatMap(([, ranked]) => ranked));
  }

  /** Hands over what matches, one by one: a list of them all would take several times as long. */
  forEachMatch(text: string, take: (product: Product) => void): void {
    const query = new Query(text, false);
    for (const block of this.blocks) {
      const { products } = block;
      const { hits, hitCount } = searchIn(block, query);
      for (let index = 0; index < hitCount; index++) take(products[hits[index]!]!);
    }
  }

  private find(product: Product): { place: number; block: Block | undefined; index: number } {
    const place = firstPlace(this.blocks, ({ products }) => inOrder(products.at(-1)!, product) >= 0);
    const block = this.blocks[place];
    const index = block ? firstPlace(block.products, (other) => inOrder(other, product) >= 0) : 0;
    return { place, block: block?.products[index] === product ? block : undefined, index };
  }
}

/** Where in a sorted list the entries begin for which `reached` holds. */
export function firstPlace<T>(list: readonly T[], reached: (entry: T) => boolean): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (reached(list[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
