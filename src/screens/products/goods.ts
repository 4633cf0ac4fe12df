import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { searchAndRankProducts } from '../../services/products/search/product-search-ranker';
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

  private async read({ filter, page, size }: PageQuestion<GoodsFilter>): Promise<PageAnswer<Product>> {
    const catalogue = shared(ProductCatalogue);
    if (!catalogue.isRead) await catalogue.load();
    const found = find(catalogue.products, this.others, filter);
    return { rows: newest(found, (page - 1) * size, size), total: found.length };
  }

  dispose(): void {
    this.list.dispose();
  }
}

const readOthers = async (): Promise<Product[]> =>
  Product.fromRows(
    await database().query('SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id WHERE p.merchant_id = ? AND (p.status IS NULL OR p.status NOT IN (0, 1))', [database().currentMerchantIdStr]),
  );

const alike = (): number => 0;

/** In any order. A category is that of the goods themselves, not one above it. */
export function find(products: readonly Product[], others: readonly Product[], { text, category, kind, supplier }: GoodsFilter): readonly Product[] {
  const searched = text.trim();
  const known = searched ? searchAndRankProducts(products, searched, alike) : products;
  const all = others.length ? [...known, ...(searched ? searchAndRankProducts(others, searched, alike) : others)] : known;
  if (category === null && kind === 'all' && supplier === null) return all;
  return all.filter(
    ({ categoryId, isWeighed, supplierName }) =>
      (category === null || categoryId === category) && (kind === 'all' || (isWeighed === 1) === (kind === 'weight')) && (supplier === null || (supplierName ?? '').trim() === supplier),
  );
}

/** Some of them, counted from the newest. Only their numbers are sorted: as many records would hold up a frame. */
export function newest(products: readonly Product[], first: number, count: number): Product[] {
  // The catalogue has them in order.
  if (products === shared(ProductCatalogue).products) return products.slice(first, first + count);
  const ids = new Float64Array(products.length);
  for (let place = 0; place < ids.length; place++) ids[place] = products[place]!.id!;
  ids.sort();
  const [most, least] = [ids.at(-1 - first)!, ids[Math.max(ids.length - first - count, 0)]!];
  return products.filter(({ id }) => id! <= most && id! >= least).sort((one, other) => other.id! - one.id!);
}
