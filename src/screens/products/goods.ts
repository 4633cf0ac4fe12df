import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { currentId, database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { forEachMatch } from '../../services/products/search/product-search-ranker';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { ListPage, type PageAnswer, type PageQuestion } from '../../widgets/kit/list-page';

export interface GoodsFilter {
  /** As it was typed. */
  text: string;
  category: number | null;
  kind: 'all' | 'normal' | 'weight';
  /** By name; an empty one means goods without a supplier. */
  supplier: string | null;
}

export const everything: GoodsFilter = { text: '', category: null, kind: 'all', supplier: null };

/** The goods of the shop as their page lists them, the newest first: all but those that were taken off sale. */
export class Goods {
  readonly list = new ListPage<Product, GoodsFilter>((question) => this.read(question), everything);
  /** Neither on sale nor taken off: few shops have any, and the catalogue knows none of them. */
  private others: readonly Product[] = [];

  constructor() {
    makeAutoObservable<this, 'others'>(this, { list: false, others: observableRef }, { deep: false, autoBind: true });
  }

  /** How many there are before any filter. */
  get count(): number {
    return shared(ProductCatalogue).products.length + this.others.length;
  }

  /** Keeps the list up to date from now on; answers how to end it. */
  follow(): () => void {
    void this.reload();
    return reaction(() => shared(ProductCatalogue).products, () => void this.list.reload());
  }

  async reload(): Promise<void> {
    await this.list.reload();
    const before = this.others;
    const others = await readOthers().catch((error: unknown) => {
      debugLog(`❌ 读取其他状态的商品失败: ${String(error)}`);
      return before;
    });
    if (!others.length && !before.length) return;
    runInAction(() => (this.others = others));
    await this.list.reload();
  }

  /** Has a change that was stored a moment ago be seen at once. */
  async catchUp(): Promise<void> {
    await shared(ProductCatalogue).load();
    await this.reload();
  }

  private read({ filter, ...page }: PageQuestion<GoodsFilter>): PageAnswer<Product> | Promise<PageAnswer<Product>> {
    const catalogue = shared(ProductCatalogue);
    // A new category gets another number from the server.
    const findNow = (): PageAnswer<Product> => find(catalogue.products, this.others, { ...page, filter: { ...filter, category: currentId('product_categories', filter.category) } });
    return catalogue.isRead ? findNow() : catalogue.load().then(findNow);
  }

  dispose(): void {
    this.list.dispose();
  }
}

const readOthers = async (): Promise<Product[]> =>
  Product.fromRows(
    await database().query('SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id WHERE p.merchant_id = ? AND (p.status IS NULL OR p.status NOT IN (0, 1))', [database().currentMerchantIdStr]),
  );

/** A page of those that a filter leaves, the newest first. A category is that of the goods themselves, not one above it. */
export function find(products: readonly Product[], others: readonly Product[], { filter, page, size }: PageQuestion<GoodsFilter>): PageAnswer<Product> {
  const { category, kind, supplier } = filter;
  const text = filter.text.trim();
  const first = (page - 1) * size;
  const takesAll = category === null && kind === 'all' && supplier === null;
  // The catalogue has them in order.
  if (takesAll && !text && !others.length) return { rows: products.slice(first, first + size), total: products.length };
  const newest = new Newest(first + size);
  const takeMeant = (product: Product): void => {
    const { categoryId, isWeighed, supplierName } = product;
    if ((category === null || categoryId === category) && (kind === 'all' || (isWeighed === 1) === (kind === 'weight')) && (supplier === null || (supplierName ?? '').trim() === supplier)) newest.take(product);
  };
  const take = takesAll ? (product: Product): void => newest.take(product) : takeMeant;
  for (const list of [products, others]) {
    if (text) forEachMatch(list, text, take);
    else list.forEach(take);
  }
  return { rows: newest.all().slice(first), total: newest.total };
}

/** So many more than wanted are gathered before they are sorted. */
const atOnce = 1000;

/** The newest of many products that come in any order: to hold and to sort them all would hold up a frame. */
class Newest {
  total = 0;
  private products: Product[] = [];
  private oldest = Number.NEGATIVE_INFINITY;

  constructor(private readonly count: number) {}

  take(product: Product): void {
    this.total++;
    if (product.id! <= this.oldest) return;
    this.products.push(product);
    if (this.products.length >= this.count + atOnce) this.oldest = this.all().at(-1)!.id!;
  }

  all(): readonly Product[] {
    this.products = this.products.sort((one, other) => other.id! - one.id!).slice(0, this.count);
    return this.products;
  }
}
