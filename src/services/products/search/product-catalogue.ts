import { makeAutoObservable, observableRef } from 'mobx';
import type { DatabaseConnection } from '../../../database/connection';
import { DatabaseError } from '../../../database/database-error';
import { currentId, database } from '../../../database/database-helper';
import { places, type Statement } from '../../../database/executor';
import { Product } from '../../../models/product';
import { debugLog } from '../../../utils/debug-logger';
import { pause } from '../../../utils/pause';
import { shared } from '../../../utils/registry';
import { Turns } from '../../../utils/turns';
import { ProductEvents } from '../product-events';
import { CatalogueContent, plainPlu } from './catalogue-content';
import { indexProducts } from './product-search-ranker';

const onSale = 'SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id WHERE p.merchant_id = ? AND p.status = 1';

/** In milliseconds: a burst of writes, such as a download, is followed step by step. */
const followEvery = 200;
/** The same, where something has held the database for too long. */
const retryAfter = 1000;
/** So few that no frame has to wait. */
const readAtOnce = 200;

/** What a scanned code can name goods by. */
export interface GoodsNames {
  barcodes: readonly [string, string];
  /** As label scales write it. */
  plu: number | null;
}

/** What label scales and shelf labels say of a product. They know only those that have a number. */
const shown = ['name', 'price', 'barcode', 'pluCode', 'unit', 'isWeighed', 'productType', 'categoryName', 'origin', 'specifications', 'supplierName'] as const;

const looksOther = (one: Product | undefined, other: Product | undefined): boolean => !!(one?.pluCode || other?.pluCode) && shown.some((name) => one?.[name] !== other?.[name]);

type WriteEvent = 'INSERT' | 'UPDATE' | 'DELETE';

/** Has every write of a table note the products that it concerns. */
function note(event: WriteEvent, table: string, products: readonly string[]): Statement {
  const notes = products.map((ids) => `INSERT INTO changed_products (product_id) ${ids};`).join(' ');
  return { sql: `CREATE TEMP TRIGGER IF NOT EXISTS ${table}_${event} AFTER ${event} ON main.${table} BEGIN ${notes} END` };
}

const inCategory = (row: 'OLD' | 'NEW'): string => `SELECT id FROM products WHERE category_id = ${row}.id`;

/**
 * The connection keeps a list of the products that anything on this till writes, sales and downloads included:
 * so nobody has to say what has changed. It lives as long as the connection.
 */
const watchProducts: readonly Statement[] = [
  { sql: 'CREATE TEMP TABLE IF NOT EXISTS changed_products (number INTEGER PRIMARY KEY, product_id INTEGER)' },
  note('INSERT', 'products', ['SELECT NEW.id']),
  note('UPDATE', 'products', ['SELECT OLD.id', 'SELECT NEW.id']),
  note('DELETE', 'products', ['SELECT OLD.id']),
  note('INSERT', 'product_categories', [inCategory('NEW')]),
  note('UPDATE', 'product_categories', [inCategory('OLD'), inCategory('NEW')]),
  note('DELETE', 'product_categories', [inCategory('OLD')]),
];

const named = `SELECT id FROM products WHERE barcode IN (?, ?) UNION SELECT product_id FROM product_extra_barcodes WHERE barcode IN (?, ?)
  UNION SELECT id FROM products WHERE plu_code <> '' AND CAST(plu_code AS INTEGER) = ?`;

/** The products on sale, in memory: every key that a cashier types and every scanned code is answered from here. */
export class ProductCatalogue {
  private content = new CatalogueContent();
  /** The newest first. Replaced with every change; a list once given out stays as it is. */
  products: readonly Product[] = [];
  /** The one that everything was read from. */
  private connection: DatabaseConnection | null = null;
  private lastChange = 0;
  private readonly turns = new Turns();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private disposed = false;
  private stopWatching: (() => void) | null = null;

  constructor() {
    makeAutoObservable<this, 'content' | 'connection' | 'lastChange' | 'turns' | 'timer' | 'disposed' | 'stopWatching'>(
      this,
      { content: false, connection: observableRef, lastChange: false, turns: false, timer: false, disposed: false, stopWatching: false },
      { deep: false, autoBind: true },
    );
  }

  /**
   * Has the catalogue hold what the database holds: the first time and after a change of merchant it reads
   * everything, later only what changed. From then on it follows by itself.
   */
  load(): Promise<void> {
    return this.turns.take(this.update);
  }

  /** Whether every product is here. */
  get isRead(): boolean {
    return this.connection !== null;
  }

  /** Has the products that a scanned code can name be found before all of them are here. */
  async readNamed({ barcodes, plu }: GoodsNames): Promise<void> {
    const { content } = this;
    const rows = await database().query(`${onSale} AND p.id IN (${named})`, [database().currentMerchantIdStr, ...barcodes, ...barcodes, plu]);
    for (const product of Product.fromRows(rows)) content.put(product);
  }

  findById(id: number): Product | null {
    const { byId } = this.current();
    return byId.get(id) ?? byId.get(currentId('products', id)) ?? null;
  }

  /** By its own barcode, else by one of its further ones. */
  findByBarcode(code: string): Product | null {
    const { barcodes, extraBarcodes } = this.current();
    return barcodes.oldest(code) ?? extraBarcodes.oldest(code);
  }

  /** In whose stock goods lie: those of a second code in that of their main product, while that is on sale. */
  holderOf(product: Product): Product {
    return (product.masterProductBarcode && this.current().barcodes.oldest(product.masterProductBarcode)) || product;
  }

  findByPlu(plu: string): Product | null {
    return this.current().plus.newest(plainPlu(plu)!);
  }

  dispose(): void {
    this.disposed = true;
    clearTimeout(this.timer);
    this.stopWatching?.();
  }

  /** Whoever draws what was found here is drawn anew when the products change. */
  private current(): CatalogueContent {
    return this.products && this.content;
  }

  private async update(): Promise<void> {
    const connection = await database().database();
    if (this.disposed) return;
    try {
      await (connection === this.connection ? this.follow(connection) : this.readFrom(connection));
    } catch (error) {
      if (connection.isOpen) throw error;
      // Another merchant came, or the file was closed for a moment.
      return this.update();
    }
  }

  private async readFrom(connection: DatabaseConnection): Promise<void> {
    // Nothing of one merchant may be sold by another.
    if (connection.file !== this.connection?.file) this.publish(new CatalogueContent());
    this.connection = null;
    this.stopWatching ??= database().watch(['products', 'product_categories'], this.followSoon);
    await connection.batch(watchProducts);
    const content = await readAll(connection);
    if (!connection.isOpen) return this.update();
    this.publish(content);
    this.connection = connection;
    this.lastChange = 0;
    return this.follow(connection);
  }

  private followSoon(): void {
    this.followAfter(followEvery);
  }

  private followAfter(milliseconds: number): void {
    if (this.disposed) return;
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      this.load().catch((error: unknown) => {
        debugLog(`⚠️ 商品目录更新失败: ${String(error)}`);
        // A damaged file stays damaged: to read it again and again would slow each sale.
        if (!(error instanceof DatabaseError && error.trouble === 'damaged')) this.followAfter(retryAfter);
      });
    }, milliseconds);
  }

  private async follow(connection: DatabaseConnection): Promise<void> {
    const changes = await connection.query<{ id: number; number: number }>('SELECT product_id AS id, MAX(number) AS number FROM changed_products WHERE number > ? GROUP BY product_id', [
      this.lastChange,
    ]);
    const others: number[] = [];
    for (let start = 0; start < changes.length; start += readAtOnce) {
      const ids = changes.slice(start, start + readAtOnce).map(({ id }) => id);
      const rows = await connection.query(`${onSale} AND p.id IN (${places(ids)})`, [database().currentMerchantIdStr, ...ids]);
      const found = new Map(Product.fromRows(rows).map((product) => [product.id!, product]));
      for (const id of ids) {
        const product = found.get(id);
        if (looksOther(this.content.byId.get(id), product)) others.push(id);
        if (product) this.content.put(product);
        else this.content.remove(id);
      }
    }
    // Once, however many there are: whoever lists products reads and draws them anew.
    if (changes.length) this.publish(this.content);
    this.lastChange = changes.reduce((last, { number }) => Math.max(last, number), this.lastChange);
    if (others.length) shared(ProductEvents).tell({ kind: 'shown', ids: others });
  }

  private publish(content: CatalogueContent): void {
    const products = content.products.slice();
    indexProducts(products, content.search);
    this.content = content;
    this.products = products;
  }
}

async function readAll(connection: DatabaseConnection): Promise<CatalogueContent> {
  const content = new CatalogueContent();
  for await (const rows of connection.slices(`${onSale} ORDER BY p.id DESC`, [database().currentMerchantIdStr], readAtOnce)) {
    for (const product of Product.fromRows(rows)) content.put(product);
  }
  for (const _ of content.search.prepare()) await pause();
  return content;
}
