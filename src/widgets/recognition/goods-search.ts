import { makeAutoObservable } from 'mobx';
import type { Product } from '../../models/product';
import { isWeighedProduct } from '../../services/cart/add-product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../services/products/search/product-search-ranker';
import { shared } from '../../utils/registry';

/** Two rows of three cards. */
const onPage = 6;

/** Those on the scale are searched for most. */
const weighedFirst = (product: Product): number => (isWeighedProduct(product) ? 0 : 1);

/** Goods that a cashier types for, page by page. What changes in the catalogue meanwhile changes here too. */
export class GoodsSearch {
  text = '';
  private wantedPage = 0;

  /** `groupOf`: which goods stand first, whatever fits better. */
  constructor(private readonly groupOf = weighedFirst) {
    makeAutoObservable<this, 'groupOf'>(this, { groupOf: false }, { deep: false, autoBind: true });
  }

  get found(): readonly Product[] {
    return searchAndRankProducts(shared(ProductCatalogue).products, this.text, this.groupOf);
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

  write(text: string): void {
    this.text = text;
    this.wantedPage = 0;
  }

  turn(by: 1 | -1): void {
    this.wantedPage = this.page + by;
  }
}
