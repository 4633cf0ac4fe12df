import { makeAutoObservable, runInAction } from 'mobx';
import { database } from '../../../database/database-helper';
import type { Category } from '../../../models/category';
import type { Product } from '../../../models/product';
import { isWeighedProduct } from '../../../services/cart/add-product';
import { readCategories } from '../../../services/products/read-categories';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../../services/products/search/product-search-ranker';
import { SettingsService } from '../../../services/shell/settings-service';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';

const rows = 2;
const [fewestColumns, mostColumns] = [2, 6];

/** Goods by weight stand before the others. */
const groupOf = (product: Product): number => (isWeighedProduct(product) ? 0 : 1);

/** The goods to be tapped: those of a category, or those that were searched for, page by page. */
export class GoodsState {
  categories: readonly Category[] = [];
  /** Null shows all goods. */
  categoryId: number | null = null;
  search = '';
  private wantedPage = 0;

  /** `ownColumns`: where the shop's choice for its goods does not hold. `most`: of those that have room beside each other. */
  constructor(
    private readonly ownColumns?: number,
    private readonly most = () => mostColumns,
  ) {
    makeAutoObservable<this, 'ownColumns' | 'most'>(this, { ownColumns: false, most: false }, { deep: false, autoBind: true });
  }

  /** For as long as they are on screen. */
  attach(): () => void {
    void this.loadCategories();
    return database().watch(['product_categories'], () => void this.loadCategories());
  }

  get columns(): number {
    return this.ownColumns ?? Math.min(this.most(), Math.max(fewestColumns, shared(SettingsService).productGridColumns));
  }

  get found(): readonly Product[] {
    const { products } = shared(ProductCatalogue);
    const { categoryId: chosen } = this;
    const isThere = ({ categoryId }: Product): boolean => chosen === null || categoryId === chosen;
    if (this.search.trim()) return searchAndRankProducts(products, this.search, groupOf).filter(isThere);
    const [weighed, counted]: [Product[], Product[]] = [[], []];
    for (const product of products) if (isThere(product)) (isWeighedProduct(product) ? weighed : counted).push(product);
    return [...weighed, ...counted];
  }

  get pages(): number {
    return Math.max(1, Math.ceil(this.found.length / this.pageSize));
  }

  /** Counted from 0. Goods can have gone since it was turned to. */
  get page(): number {
    return this.wantedPage < this.pages ? this.wantedPage : 0;
  }

  get shown(): readonly Product[] {
    return this.found.slice(this.page * this.pageSize, (this.page + 1) * this.pageSize);
  }

  turnTo(page: number): void {
    this.wantedPage = Math.min(Math.max(page, 0), this.pages - 1);
  }

  choose(categoryId: number | null): void {
    this.categoryId = categoryId;
    this.wantedPage = 0;
  }

  searchFor(text: string): void {
    this.search = text;
    this.wantedPage = 0;
  }

  get pageSize(): number {
    return this.columns * rows;
  }

  private async loadCategories(): Promise<void> {
    const categories = await readCategories().catch((error: unknown) => debugLog(`⚠️ 加载分类失败: ${String(error)}`));
    if (categories) runInAction(() => (this.categories = categories));
  }
}
