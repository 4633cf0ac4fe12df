import { makeAutoObservable } from 'mobx';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../services/products/search/product-search-ranker';
import { type KeyPress, latinKey } from '../../services/shortcuts/key-names';
import { shared } from '../../utils/registry';

/** Two rows of three cards. */
const onPage = 6;

/** Those on the scale are searched for most. */
const weighedFirst = (product: Product): number => (isWeighedProduct(product) ? 0 : 1);

/** Goods that a cashier types for, page by page. What changes in the catalogue meanwhile changes here too. */
export class GoodsSearch {
  text = '';
  private wantedPage = 0;
  /** What the keys that were typed here write on a Latin keyboard. */
  private readonly latin = new Map<string, string>();

  /** `groupOf`: which goods stand first, whatever fits better. */
  constructor(private readonly groupOf = weighedFirst) {
    makeAutoObservable<this, 'groupOf' | 'latin'>(this, { groupOf: false, latin: false }, { deep: false, autoBind: true });
  }

  get found(): readonly Product[] {
    const find = (text: string) => searchAndRankProducts(shared(ProductCatalogue).products, text, this.groupOf);
    const found = find(this.text);
    // First letters are Latin ones, whatever alphabet the keyboard is set to.
    const latin = [...this.text].map((letter) => this.latin.get(letter) ?? letter).join('');
    return found.length || latin === this.text ? found : find(latin);
  }

  get pages(): number {
    return Math.ceil(this.found.length / onPage);
  }

  /** Counted from 0. Goods can have gone since it was turned to. */
  get page(): number {
    return Math.max(0, Math.min(this.wantedPage, this.pages - 1));
  }

  get shown(): readonly Product[] {
    return this.found.slice(this.page * onPage, (this.page + 1) * onPage);
  }

  noteKey(event: KeyPress): void {
    this.latin.set(event.key, latinKey(event));
  }

  write(text: string): void {
    this.text = text;
    this.wantedPage = 0;
  }

  turn(by: 1 | -1): void {
    this.wantedPage = this.page + by;
  }
}
