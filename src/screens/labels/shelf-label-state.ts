/*
 * Holds everything the shelf tag dialog shows and changes. The choice decides where goods come
 * from: an opened document for the two document sources, otherwise a search of the shared
 * catalogue. Goods become orders through ticks or through a search that means one product, and
 * print sends the orders off. While the print job runs, orders cannot be changed. Sets and maps
 * are replaced and not changed in place, because MobX watches only the references here.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { dayBefore, type DocumentSource, findGoods, type GoodsDocument, readDocumentGoods, readDocuments, type TagSource } from '../../services/labels/shelf-tag-goods';
import { printShelfTags, tagJob, type TagOrder } from '../../services/labels/shelf-tags';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { SoundService } from '../../services/voice/sound-service';
import { shared } from '../../utils/registry';
import { Latest } from '../../widgets/kit/latest';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { MessageBar } from '../../widgets/shell/messages/message-bar';

interface Choice {
  source: TagSource;
  /** How far back, in days. */
  days: number;
  category: number | null;
  supplier: string | null;
}

/** For one product: no shelf has more, and a scanned code is no count. */
export const mostTags = 999;

/**
 * Narrows the type as well, so that the readers of documents accept the source without a cast.
 */
const isDocumentSource = (source: TagSource): source is DocumentSource => source === 'stock_in' || source === 'purchase';

/** Whoever scans looks at the shelf. */
function refuseUnknown(): void {
  void shared(SoundService).playProductNotFound();
  CenteredToast.error(S('shelf_label.no_products'));
}

/** Which goods get new tags on their shelves, and how many. */
export class ShelfLabelState {
  choice: Choice = { source: 'all', days: 7, category: null, supplier: null };
  /** Stands in the search field. */
  text = '';
  /** What the goods in sight were searched by. */
  private searched = '';
  /**
   * Null until one is opened, and again after every choose.
   */
  document: GoodsDocument | null = null;
  /**
   * Product ids. Emptied whenever another list of goods is asked for, so that ticks do not outlive
   * the goods they were set on.
   */
  ticked: ReadonlySet<number> = new Set();
  /**
   * By product id. A Map keeps the place of a key whose value is replaced, so a card does not jump
   * when its count changes.
   */
  private orderOf: ReadonlyMap<number, TagOrder> = new Map();
  readonly documents = new Latest<readonly GoodsDocument[]>();
  private readonly documentGoods = new Latest<readonly Product[]>();
  private isClosed = false;

  constructor() {
    // autoBind lets components pass methods such as clear or print as bare handlers. The fields
    // marked false stay outside MobX: isClosed is only looked at after printing and draws nothing.
    makeAutoObservable<this, 'orderOf' | 'documentGoods' | 'isClosed'>(
      this,
      { choice: observableRef, document: observableRef, ticked: observableRef, orderOf: observableRef, documents: false, documentGoods: false, isClosed: false },
      { deep: false, autoBind: true },
    );
  }

  get documentSource(): DocumentSource | null {
    return isDocumentSource(this.choice.source) ? this.choice.source : null;
  }

  /** The goods to choose from. Those on sale follow every change. */
  get goods(): readonly Product[] {
    // Without an open document the list is empty, even if the goods of an earlier one are still
    // held.
    if (this.documentSource) return this.document ? (this.documentGoods.answer ?? []) : [];
    // The days count only for 'created'. With 'all' they are passed over, although their button
    // stays checked.
    const { source, days, category, supplier } = this.choice;
    return findGoods(shared(ProductCatalogue).products, { text: this.searched, category, supplier, since: source === 'created' ? dayBefore(days) : null });
  }

  /**
   * With a document source nothing is loading until a document is opened; the table then shows its
   * hint.
   */
  get isLoading(): boolean {
    return this.documentSource ? this.document !== null && this.documentGoods.isLoading : !shared(ProductCatalogue).isRead;
  }

  get error(): unknown {
    return this.documentSource && this.document ? this.documentGoods.error : null;
  }

  get orders(): readonly TagOrder[] {
    return [...this.orderOf.values()];
  }

  get tagCount(): number {
    return this.orders.reduce((sum, { count }) => sum + count, 0);
  }

  /** Meanwhile the list stays as it is. */
  get isPrinting(): boolean {
    // Asks the print job and keeps no flag of its own.
    return tagJob().isRunning;
  }

  /**
   * Even a change of days alone closes the document and drops the ticks, as the list they came
   * from is read anew. Fields not named in changes keep their values.
   */
  choose(changes: Partial<Choice>): void {
    this.choice = { ...this.choice, ...changes };
    // Words still standing in the field take effect with the filter; with an empty field the last
    // search is dropped.
    this.searched = this.text;
    this.document = null;
    this.ticked = new Set();
    this.loadDocuments();
  }

  loadDocuments(): void {
    // Taken before the read starts, so source and days belong to the same choice.
    const { documentSource, choice } = this;
    if (documentSource) void this.documents.ask(() => readDocuments(documentSource, dayBefore(choice.days)));
  }

  open(document: GoodsDocument): void {
    this.document = document;
    this.loadDocumentGoods();
  }

  /**
   * Serves open and the table's retry alike, and does nothing unless a document is open.
   */
  loadDocumentGoods(): void {
    const { documentSource, document } = this;
    if (!documentSource || !document) return;
    this.ticked = new Set();
    void this.documentGoods.ask(() => readDocumentGoods(documentSource, document.id));
  }

  type(text: string): void {
    this.text = text;
  }

  /** What stands in the field, which is free for the next at once. */
  searchTyped(): Promise<void> {
    // Blank text only empties the field and leaves the goods as they were.
    const text = this.text.trim();
    this.text = '';
    return text ? this.search(text) : Promise.resolve();
  }

  /** Shows what matches, and orders a tag for the one product that is meant. */
  async search(text: string): Promise<void> {
    const catalogue = shared(ProductCatalogue);
    // On an unread catalogue a good barcode would find nothing and be refused as unknown.
    if (!catalogue.isRead) await catalogue.load();
    if (!this.documentSource) {
      this.searched = text;
      this.ticked = new Set();
    }
    // A barcode wins and is looked up in the whole catalogue, whatever the filters or the
    // document. Otherwise the product is meant only if it is the single one left in goods, which
    // already reflects the new text. With a document source, only barcodes count.
    const meant = catalogue.findByBarcode(text) ?? (this.goods.length === 1 && !this.documentSource ? this.goods[0]! : null);
    // Reads the count at this moment, so quick scans add up: none, 1, 2. The step from 999 to 1000
    // is refused by order.
    if (meant) return this.order(meant, (this.orderOf.get(meant.id!)?.count ?? 0) + 1);
    // Several matches are no failure: they stay in sight to be ticked, without a sound.
    if (this.documentSource || !this.goods.length) refuseUnknown();
  }

  isTicked({ id }: Product): boolean {
    return this.ticked.has(id!);
  }

  /**
   * The length is tested because every is true for an empty list, which would show as fully
   * ticked.
   */
  get isAllTicked(): boolean {
    return this.goods.length > 0 && this.goods.every(this.isTicked);
  }

  tick(products: readonly Product[], isTicked: boolean): void {
    const ticked = new Set(this.ticked);
    for (const { id } of products) {
      if (isTicked) ticked.add(id!);
      else ticked.delete(id!);
    }
    this.ticked = ticked;
  }

  /** One tag for each; what is ordered already stays as it is. */
  addTicked(): void {
    if (this.isPrinting) return;
    // Goes through the goods in sight, so new orders follow their order in the list and not that
    // of the ticking.
    const orderOf = new Map(this.orderOf);
    for (const product of this.goods) if (this.isTicked(product) && !orderOf.has(product.id!)) orderOf.set(product.id!, { product, count: 1 });
    this.orderOf = orderOf;
    this.ticked = new Set();
  }

  /** Without any tag, a product leaves the list. */
  order(product: Product, count: number): void {
    if (this.isPrinting) return MessageBar.show(S('shelf_label.printing'), { kind: 'warning' });
    // Refused and not cut down to the limit, so the former count stays. This catches a barcode
    // that lands in a count, such as 6901234567890.
    if (count > mostTags) return MessageBar.show(S('shelf_label.too_many', { most: mostTags }), { kind: 'warning' });
    const orderOf = new Map(this.orderOf);
    if (count > 0) orderOf.set(product.id!, { product, count });
    else orderOf.delete(product.id!);
    this.orderOf = orderOf;
  }

  clear(): void {
    if (!this.isPrinting) this.orderOf = new Map();
  }

  /**
   * A failure keeps the whole list, so the next run prints every order again. The list is cleared
   * only if no tag failed.
   */
  async print(): Promise<void> {
    if (!this.orderOf.size) return MessageBar.show(S('shelf_label.please_add_products'), { kind: 'warning' });
    const result = await printShelfTags(this.orders);
    // Tested after the wait, since the dialog may have been closed during the run; then no message
    // appears. An undefined result is passed over silently, while any other empty one means that
    // no template is set up.
    if (this.isClosed || result === undefined) return;
    if (!result) return MessageBar.show(S('shelf_label.template_not_configured'), { kind: 'error' });
    const { printed, failed } = result;
    if (failed) return MessageBar.show(S('shelf_label.print_result', { success: printed, fail: failed }), { kind: 'warning' });
    MessageBar.show(S('shelf_label.print_result_success', { success: printed }), { kind: 'success' });
    this.clear();
  }

  dispose(): void {
    this.isClosed = true;
    this.documents.dispose();
    this.documentGoods.dispose();
  }
}
