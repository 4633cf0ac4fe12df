/*
 * Holds what the touch till shows around the sale: categories, the chosen one, load failures, the
 * search and the last order. attach starts the first load and the watchers, and the function it
 * returns must be called when the page goes. The search and the recognising till affect each
 * other: the till reads the search letters through a callback, and an offer closes a search that
 * has none. Products come from the shared catalogue and are filtered here by category.
 */
import { makeAutoObservable, reaction } from 'mobx';
import { currentId, database } from '../../database/database-helper';
import type { Category } from '../../models/category';
import type { Product } from '../../models/product';
import { SaleService } from '../../services/cart/sale-service';
import { readCategories } from '../../services/products/read-categories';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { speakOfSelling } from '../../services/voice/till-voice';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { ScanInput } from '../../widgets/cart/scan-input';
import { tapProduct } from '../../widgets/cart/sell-product';
import { isOpening } from '../../widgets/checkout/check-out';
import { startSelling } from '../../widgets/checkout/start-selling';
import { GoodsSearch } from '../../widgets/recognition/goods-search';
import { RecognisingTill } from '../../widgets/recognition/recognising-till';
import { KeyPace } from '../../widgets/shell/keys/key-pace';
import { openCheckout } from './open-checkout';

/** Goods by weight first, then those by the piece. */
const groupOf = ({ isWeighed, unit }: Product): number => (isWeighed === 1 ? 0 : unit === '斤' || unit === '个' ? 1 : 2);

/** What the touch till shows besides the sale. */
export class TouchTillState {
  readonly scan = new ScanInput(() => shared(KeyPace).last, () => isOpening(shared(SaleService)));
  /**
   * The callback tells two cases apart: null means no search is open, an empty string an open one
   * without letters. It reads the fields when called, so their later declaration does no harm.
   */
  readonly pan = new RecognisingTill(shared(SaleService), tapProduct, () => (this.isSearchShown ? this.search.text : null));
  categories: readonly Category[] = [];
  /** Null shows all goods. */
  categoryId: number | null = null;
  /**
   * Turns true after the first pass through load, even if that pass failed; failure is told by
   * loadError.
   */
  isLoaded = false;
  loadError = '';
  isLastOrderShown = false;
  isSearchShown = false;
  readonly search = new GoodsSearch(groupOf);

  constructor() {
    // The three helpers are left out as objects that never get replaced. With deep off, a list is
    // observed by reference, so it must be replaced rather than changed in place.
    makeAutoObservable(this, { scan: false, pan: false, search: false }, { deep: false, autoBind: true });
  }

  get products(): readonly Product[] {
    const { products } = shared(ProductCatalogue);
    const { categoryId: chosen } = this;
    return chosen === null ? products : products.filter(({ categoryId }) => categoryId === chosen);
  }

  /** For as long as the page is open: categories follow what is stored, and the last order goes when the next sale begins. */
  attach(): () => void {
    void this.load();
    // Reactions run on a change and not at the start, so an order that is already there when the
    // page opens is not brought up.
    const stop = [
      speakOfSelling(shared(SaleService)),
      database().watch(['product_categories'], () => void this.loadCategories()),
      reaction(() => shared(SaleService).isEmpty, (isEmpty) => !isEmpty && this.showLastOrder(false)),
      reaction(() => this.pan.isOffering, (isOffering) => isOffering && !this.search.text && this.showSearch(false)),
      reaction(() => shared(SaleService).lastOrder, (order) => this.showLastOrder(order !== null)),
    ];
    return () => stop.forEach((end) => end());
  }

  async load(): Promise<void> {
    this.loadError = '';
    const fail = (error: unknown): void => {
      debugLog(`❌ 刷新商品失败: ${String(error)}`);
      this.loadError = String(error);
    };
    // A failure is noted and the steps go on, so categories and goods still load. If the catalogue
    // fails too, its message replaces this one.
    await startSelling(shared(SaleService), openCheckout).catch(fail);
    await this.loadCategories();
    this.isLoaded = true;
    // Codes are answered meanwhile.
    await shared(ProductCatalogue).load().catch(fail);
  }

  chooseCategory(id: number | null): void {
    this.scan.clearTyped();
    this.categoryId = id;
  }

  showLastOrder(shown: boolean): void {
    this.isLastOrderShown = shown;
  }

  showSearch(shown: boolean): void {
    this.isSearchShown = shown;
    // Letters are emptied on opening as well as closing, so each search starts blank.
    this.search.write('');
  }

  private async loadCategories(): Promise<void> {
    const categories = await readCategories().catch(() => null);
    // A failed read keeps the categories already shown.
    if (!categories) return;
    this.categories = categories;
    // The chosen one may have a new number by now, or be gone.
    const chosen = currentId('product_categories', this.categoryId);
    // With 7 chosen, the choice stays if the new list contains its current number; otherwise it
    // falls back to null and all goods show.
    this.categoryId = categories.some(({ id }) => id === chosen) ? chosen : null;
  }
}
