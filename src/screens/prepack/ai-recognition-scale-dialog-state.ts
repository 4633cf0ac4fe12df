/*
 * Holds what a weighing station shows and carries out what its keys and taps ask for. Goods arrive
 * by search, scan or recognition, and a tap or the print key hands one of them to the action of
 * the current mode. With no mode chosen, that action waits for a weight, builds the label fields,
 * prints and clears the search; the other modes lock goods for copies or store a typed price or
 * total, which display and label then share through the same pack calculation. attach has to run
 * first, because labels and messages are given up while the station is not open.
 */
import { makeAutoObservable, observableRef, reaction, when } from 'mobx';
import { currentId } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Product } from '../../models/product';
import { codeSources } from '../../services/cart/code-sources';
import { readGoods } from '../../services/cart/scanned-code';
import { goodsKind, type LabelFields, type Pack } from '../../services/labels/label-data';
import { LabelPrintHelper, type LabelPrintResult } from '../../services/labels/label-print-helper';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { packLabel } from '../../services/prepack/pack-label';
import { packOf } from '../../services/prepack/pack-price';
import { shopName } from '../../services/printing/shop-name';
import { ProductService } from '../../services/products/product-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import type { AiRecognitionResult } from '../../services/recognition/recogniser';
import { recognisedProducts } from '../../services/recognition/recognised-product';
import { isSameWeight, TillScale } from '../../services/scales/till-scale';
import { setting } from '../../services/shell/stored-settings';
import { TtsService } from '../../services/voice/tts-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { GoodsSearch } from '../../widgets/recognition/goods-search';
import { ask } from '../../widgets/shell/layers/navigator';
import { CopyCountDialog } from './copy-count-dialog';
import { askPackPrice } from './pack-price-dialog';
import { showMessage, warnOfNoWeight } from './station-message';

/** What a tap on goods does: prints their label, or what was chosen before. */
export type OperationMode = 'none' | 'tempPrice' | 'copy' | 'modifyTotal' | 'permanentPrice';

/**
 * The key type leaves out 'none' and demands the rest, so a mode added to OperationMode does not
 * compile until it has a label here.
 */
const modeLabels: Readonly<Record<Exclude<OperationMode, 'none'>, TextKey>> = {
  tempPrice: 'dialogs.ai_scale.mode_temp_price',
  copy: 'dialogs.ai_scale.mode_copy',
  modifyTotal: 'dialogs.ai_scale.mode_modify_total',
  permanentPrice: 'dialogs.ai_scale.mode_perm_price',
};

/**
 * Cuts what is offered from recognition; results of a search are not cut by it.
 */
const mostMatched = 6;

/** Goods by weight first, then portions. */
const groupOf = (product: Product): number => ({ weighed: 0, portion: 1, normal: 2 })[goodsKind(product)];

const productsOf = (results: readonly AiRecognitionResult[]): Product[] => recognisedProducts(results).map(({ product }) => product);

/** Yuan by product. */
type Typed = ReadonlyMap<number, number>;

/** The server may have given the product its number since. */
const isSame = (one: number | null, other: number | null): boolean => currentId('products', one) === currentId('products', other);

/**
 * An exact id wins; otherwise the keys are compared by their current numbers. A Map keeps the
 * order of insertion, so with two keys that now mean the same goods findLast takes the one added
 * later. A typed 0 is found too, since ?? passes over null and undefined alone.
 */
const typedFor = (typed: Typed, { id }: Product): number | undefined => typed.get(id!) ?? [...typed].findLast(([key]) => isSame(key, id))?.[1];

/**
 * Removes the keys under an old and a new number alike, so that typedFor cannot fall back to one
 * left behind. The result is a new Map, as the fields are observed by reference.
 */
const withoutThose = (typed: Typed, { id }: Product): Typed => new Map([...typed].filter(([key]) => !isSame(key, id)));

/** The station that weighs, names, prices and labels packs. What was typed and chosen here ends with it; of products it holds the ids alone. */
export class AiRecognitionScaleDialogState {
  /**
   * Goes back to 'none' once goods are locked or a price is kept, or when the same mode is chosen
   * again. A price entry that is left without an answer keeps the mode, so the next tap asks
   * again.
   */
  operationMode: OperationMode = 'none';
  readonly search = new GoodsSearch(groupOf);
  private recognised: readonly AiRecognitionResult[] = [];
  /**
   * Counts only while goods are locked; without a lock, print makes one label whatever stands
   * here.
   */
  copyCount = 1;
  /**
   * An id and not the product, so that each lookup gives the goods as the catalogue has them after
   * a reload.
   */
  private copiedId: number | null = null;
  private lastPrintedId: number | null = null;
  /**
   * Replace this map and the next one, never change them in place: they are observed by reference,
   * and a set on the old Map would redraw nothing.
   */
  private tempPrices: Typed = new Map();
  private modifiedTotals: Typed = new Map();
  /** The goods whose price was set last, what was searched for then, and the kilograms that lay there. */
  private served: { id: number | null; text: string; weight: number } | null = null;
  /**
   * Tells work that was waiting whether the station is still there. Nothing is drawn from it, so
   * it is not observed.
   */
  private isOpen = false;
  /**
   * Asked for once, when the state is made, and awaited for each copy in print.
   */
  private readonly storeName = shopName();

  constructor() {
    // The type argument lets the private fields be named in the overrides. autoBind is needed:
    // handlers are passed on without their object, and handleProductTap calls methods through a
    // table, where this would otherwise be the table.
    makeAutoObservable<this, 'recognised' | 'tempPrices' | 'modifiedTotals' | 'served' | 'isOpen' | 'storeName'>(
      this,
      { search: false, recognised: observableRef, tempPrices: observableRef, modifiedTotals: observableRef, served: observableRef, isOpen: false, storeName: false },
      { deep: false, autoBind: true },
    );
  }

  /** As long as the station is on screen, it has the pan. */
  attach(): () => void {
    // Set here and not just at creation, so that attaching again after leaving opens the station
    // anew.
    this.isOpen = true;
    const leave = shared(Placement).use({ triggerWeight: () => setting('ai_trigger_weight') });
    // A failure stays silent at this point because print reports its own.
    void shared(LabelPrintHelper).prepare().catch(() => undefined);
    // Results that are there already are shown at once. Only the results are tracked; what match
    // reads does not run it again, so a change of weight alone leaves the offer as it is.
    const stopMatching = reaction(() => shared(Placement).results, this.match, { fireImmediately: true });
    return () => {
      // Closed before the rest is released, so that answers still under way end without a message
      // or a label.
      this.isOpen = false;
      stopMatching();
      leave();
    };
  }

  /** Kilograms. */
  get currentWeight(): number {
    return shared(TillScale).weight;
  }

  get matchedProducts(): readonly Product[] {
    return productsOf(this.recognised).slice(0, mostMatched);
  }

  /** Locked, so that each print makes several labels of it. */
  get copiedProduct(): Product | null {
    return this.copiedId === null ? null : shared(ProductCatalogue).findById(this.copiedId);
  }

  /** What was searched for or recognised; first of it the goods that have just been priced. */
  get offered(): readonly Product[] {
    // A search that finds nothing leaves the recognised goods on offer.
    const products = this.search.shown.length ? this.search.shown : this.matchedProducts;
    const priced = this.hasServed && products.find(({ id }) => isSame(id, this.served!.id));
    // With A, B, C on offer and B just priced, this gives B, A, C, so the print key labels B.
    return priced ? [priced, ...products.filter((product) => product !== priced)] : products;
  }

  /** What stands at the top, and what the print key prints. */
  get shownProduct(): Product | null {
    // Locked goods come before any search or recognition, until they are unlocked.
    return this.copiedProduct ?? this.offered[0] ?? null;
  }

  packOf(product: Product, kilograms = this.currentWeight): Required<Pack> {
    // Both typed values are passed on, each undefined where nothing was typed. The display leaves
    // out the kilograms and gets the live weight, while labelOf passes the weight it waited for.
    const typed = { price: typedFor(this.tempPrices, product), total: typedFor(this.modifiedTotals, product) };
    return packOf(product, kilograms, typed, { roundingMode: setting('ai_scale_rounding_mode'), tailMode: setting('ai_scale_tail_mode') });
  }

  isRepriced(product: Product): boolean {
    // Compared with undefined, so that a typed 0 counts as a new price.
    return typedFor(this.tempPrices, product) !== undefined || typedFor(this.modifiedTotals, product) !== undefined;
  }

  /** A letter or a digit goes on with the search; one that has served gives way to it. */
  type(key: string): void {
    // After "AB" has served, typing C searches for "C"; before that it would give "ABC". served is
    // cleared after the text is built, as hasServed depends on it.
    this.search.write((this.hasServed ? '' : this.search.text) + key);
    this.served = null;
  }

  /** Finds the goods that a code names; that of a label too, which somebody tries out. */
  searchScanned(code: string): void {
    const read = readGoods(code, codeSources('touch'));
    const product = read.kind === 'label' ? read.label.product : read.kind === 'product' ? read.product : null;
    // The operator || also passes over an empty barcode or pluCode. A code that names no product
    // is searched for as it was scanned.
    this.search.write(product?.barcode || product?.pluCode || code);
    this.served = null;
  }

  handleProductTap(product: Product): unknown {
    // Every mode has its entry, so one added to OperationMode fails to compile at the lookup below
    // until it has an action.
    const actions = { none: this.labelPack, copy: this.handleCopyProduct, tempPrice: this.setTempPrice, modifyTotal: this.modifyTotal, permanentPrice: this.setPermanentPrice };
    return actions[this.operationMode](product);
  }

  handlePrintFirstProduct(): void {
    // Takes the same way as a tap, so in a pricing mode the print key asks for the price of the
    // goods at the top instead of printing.
    if (this.shownProduct) void this.handleProductTap(this.shownProduct);
    else this.tell('dialogs.ai_scale.no_printable_product', {}, true);
  }

  async handleReRecognize(): Promise<void> {
    const placement = shared(Placement);
    this.tell('dialogs.ai_scale.recognizing');
    // Looking again starts only once the opening is over; the first message is already on screen
    // during this wait.
    await when(() => !placement.isOpening);
    await placement.lookAgain();
    // Read after the waiting, so that these are the results of the new look.
    const { isSeeing, results } = placement;
    if (!isSeeing) return this.tell('dialogs.ai_scale.not_seeing', {}, true);
    // Set directly and not through match, which would keep the old order where the goods are the
    // same.
    this.show(results);
    // Products and raw results are counted apart: three results without a product say that nothing
    // matched, no results say that nothing was recognised.
    const count = productsOf(results).length;
    if (count) this.tell('dialogs.ai_scale.recognize_found', { count });
    else this.tell(results.length ? 'dialogs.ai_scale.recognize_matched_none' : 'dialogs.ai_scale.recognize_none', {}, true);
  }

  setOperationMode(mode: Exclude<OperationMode, 'none'>): void {
    // Pressing the key of the active mode leaves it; with 'copy' active, 'tempPrice' changes over
    // directly.
    const isLeft = this.operationMode === mode;
    this.operationMode = isLeft ? 'none' : mode;
    this.tell(isLeft ? 'dialogs.ai_scale.exited_mode' : 'dialogs.ai_scale.mode_select_product', { mode: S(modeLabels[mode]) });
  }

  async handleCopyButton(): Promise<void> {
    // The same key locks and unlocks. Without a lock the count comes first and the tap on the
    // goods after it; closing the dialog without a count changes nothing.
    if (this.copiedProduct) return this.unlock();
    const count = await ask(CopyCountDialog, {});
    if (count) this.chooseCopies(count);
  }

  async handleReprintLast(): Promise<void> {
    const product = this.lastPrintedId === null ? null : shared(ProductCatalogue).findById(this.lastPrintedId);
    if (!product) return this.tell('dialogs.ai_scale.no_last_print', {}, true);
    // A new label, not a repeat of the old one: it takes the present weight, price and typed
    // values.
    const fields = await this.labelOf(product);
    if (fields) void this.print(product, fields);
    this.speak(product);
  }

  async handleZero(): Promise<void> {
    const isDone = await shared(TillScale).zero();
    this.tell(isDone ? 'dialogs.ai_scale.zero_done' : 'dialogs.ai_scale.zero_failed', {}, !isDone);
  }

  async handleTare(): Promise<void> {
    const isDone = await shared(TillScale).tare();
    this.tell(isDone ? 'dialogs.ai_scale.tare_done' : 'dialogs.ai_scale.tare_failed', {}, !isDone);
  }

  async handleFeedPaper(): Promise<void> {
    const result = await shared(LabelPrintHelper).feedPaper();
    if (!result.success) this.tell('dialogs.ai_scale.feed_paper_failed', { error: result.message }, true);
  }

  /** The same goods stay where they are, though the recogniser is surer of others now: a finger may be on its way. */
  private match(results: readonly AiRecognitionResult[]): void {
    // Products are compared as objects, whatever their order.
    const before = new Set(this.matchedProducts);
    const now = productsOf(results);
    // Other goods would get the label of those that have a new price.
    if (now.length && this.hasServed && !isSameWeight(this.currentWeight, this.served!.weight)) this.endSearch();
    // With A, B shown, a result of B, A changes nothing, while A, C or an empty result replaces
    // the offer. An empty offer takes whatever comes.
    if (!before.size || before.size !== now.length || now.some((product) => !before.has(product))) this.show(results);
  }

  private get hasServed(): boolean {
    // Comparing the text ends the serving also where the search was written directly, as Backspace
    // does. With nothing served the left side is undefined, which equals no text.
    return this.served?.text === this.search.text;
  }

  private show(results: readonly AiRecognitionResult[]): void {
    this.recognised = results;
  }

  private async labelPack(product: Product): Promise<void> {
    const fields = await this.labelOf(product);
    if (!fields) return;
    // Not awaited, so the station is free for the next goods. The number of copies is settled
    // before print first waits, so an unlock that follows does not change it.
    void this.print(product, fields);
    this.speak(product);
    // A locked product is labelled whatever lies there.
    if (!this.copiedProduct) shared(Placement).choose(product);
    // Last, so that the station goes back to what is recognised. Where no label could be made, the
    // search stays for another try.
    this.endSearch();
  }

  private endSearch(): void {
    this.search.write('');
    this.served = null;
  }

  /** With what lies on the scale, once it lies still. Null where the cashier was told why there is none, has tapped anew, or has left. */
  private async labelOf(product: Product): Promise<LabelFields | null> {
    const isWeighed = goodsKind(product) === 'weighed';
    // Portions and other goods do not wait for the scale to settle.
    const weight = isWeighed ? await shared(TillScale).weightAtRest() : this.currentWeight;
    // Checked after the wait, during which the station may have been closed. An undefined weight
    // ends this tap without a word.
    if (!this.isOpen || weight === undefined) return null;
    // Null means that the weight did not settle; zero or less means that nothing is there to
    // weigh. Each has its own message.
    if (isWeighed && !(weight && weight > 0)) {
      if (weight === null) this.tell('cashier.weight_moves', {}, true);
      else void warnOfNoWeight();
      return null;
    }
    // Weighed goods without a weight were turned away above, so the 0 serves the type alone.
    const label = packLabel(this.packOf(product, weight ?? 0));
    if ('fields' in label) return label.fields;
    this.tell(label.refusal, {}, true);
    return null;
  }

  private async print({ id }: Product, fields: LabelFields): Promise<void> {
    // Read once at the start, so that printing and the closing message speak of the same number.
    const copies = this.copiedProduct ? this.copyCount : 1;
    // Noted before the outcome is known, so that goods whose label failed can be reprinted too.
    this.lastPrintedId = id;
    // Follows the copy whose fields were asked for last: if printing stops after the third
    // request, the message names 3. It starts at 1 for a failure before the first.
    let n = 1;
    const result: LabelPrintResult = await shared(LabelPrintHelper).printCopies(copies, async (copy) => {
      n = copy;
      return { ...fields, storeName: await this.storeName };
    });
    if (!result.success) this.tell('dialogs.ai_scale.print_failed_nth', { n, error: result.message }, true);
    else if (copies > 1) this.tell('dialogs.ai_scale.print_batch_done', { count: copies });
  }

  private speak({ name }: Product): void {
    if (setting('tts_speak_weight_product')) void shared(TtsService).speak(name);
  }

  private handleCopyProduct({ id, name }: Product): void {
    this.copiedId = id;
    // The tap that locks prints nothing; with the mode gone, the next one does.
    this.operationMode = 'none';
    this.tell('dialogs.ai_scale.locked_product', { name, count: this.copyCount });
  }

  private chooseCopies(count: number): void {
    this.copyCount = count;
    this.setOperationMode('copy');
  }

  private unlock(): void {
    this.copiedId = null;
    // The next lock starts again from one label unless a new count is chosen.
    this.copyCount = 1;
    this.tell('dialogs.ai_scale.unlock');
  }

  private async setTempPrice(product: Product): Promise<void> {
    // Gives the dialog both the product's own price and the one in force, which may have been
    // typed earlier.
    const price = await askPackPrice('tempPrice', product, product.price, this.packOf(product).price);
    if (price === undefined) return;
    this.keep(product, { tempPrices: new Map(this.tempPrices).set(product.id!, price) });
    this.tell('dialogs.ai_scale.temp_price_set', { price: Money.format(price) });
  }

  private async modifyTotal(product: Product): Promise<void> {
    // Worked out before asking, from the weight of that moment and with a total typed earlier.
    const { total } = this.packOf(product);
    const typed = await askPackPrice('modifyTotal', product, total);
    if (typed === undefined) return;
    this.keep(product, { modifiedTotals: new Map(this.modifiedTotals).set(product.id!, typed) });
    this.tell('dialogs.ai_scale.total_set', { price: Money.format(typed) });
  }

  private async setPermanentPrice(product: Product): Promise<void> {
    const price = await askPackPrice('permanentPrice', product, product.price);
    if (price === undefined) return;
    // Saved before anything else changes: on failure the mode, the typed values and the catalogue
    // stay as they were.
    if (!(await shared(ProductService).updateProductPrice(product.id!, price))) {
      return this.tell('dialogs.ai_scale.save_failed', { error: S('dialogs.ai_scale.unknown_error') }, true);
    }
    // Logged before the reload, with the old price from the product that was tapped.
    void shared(OperationLogService).logPriceChange({ productName: product.name, oldPrice: product.price, newPrice: price });
    // The next label must have it already.
    await shared(ProductCatalogue).load().catch(() => undefined);
    // A value typed earlier would still override the price just saved.
    this.keep(product, { tempPrices: withoutThose(this.tempPrices, product), modifiedTotals: withoutThose(this.modifiedTotals, product) });
    this.tell('dialogs.ai_scale.perm_price_set', { price: Money.format(price) });
  }

  /** What was typed holds, and the next tap prints again. */
  private keep({ id }: Product, { tempPrices = this.tempPrices, modifiedTotals = this.modifiedTotals }: { tempPrices?: Typed; modifiedTotals?: Typed }): void {
    this.tempPrices = tempPrices;
    this.modifiedTotals = modifiedTotals;
    this.operationMode = 'none';
    // Remembers the text and weight of this moment; hasServed compares the text, match the weight.
    this.served = { id, text: this.search.text, weight: this.currentWeight };
  }

  /** Unless the station was closed meanwhile. */
  private tell(text: TextKey, values: Record<string, string | number> = {}, isError = false): void {
    if (this.isOpen) showMessage(S(text, values), isError);
  }
}
