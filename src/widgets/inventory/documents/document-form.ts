import { makeAutoObservable, observableRef, runInAction, when } from 'mobx';
import { currentId, database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import type { JsonRecord } from '../../../models/read-json';
import type { Product } from '../../../models/product';
import { approveDocument, type DocumentData, saveDocument, type StoredDocument } from '../../../services/inventory/document-changes';
import { approvedText, calledOf, type DocumentKind, documentKinds, type DocumentLine, type DocumentType, facts, hasLines, idOf, linesOf, statusOf } from '../../../services/inventory/document-kinds';
import { InventoryService, unreadable } from '../../../services/inventory/inventory-service';
import { ServerStock } from '../../../services/inventory/server-stock';
import { getProductByBarcode } from '../../../services/products/product-lookups';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { StorageService } from '../../../services/session/storage-service';
import { tell } from '../../../services/shell/notices';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectsOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { ToastUtils } from '../../shell/messages/toast-utils';
import { type PickedProduct, selectProducts } from '../product-select-dialog';
import { askSums } from './ask-sums';
import { may } from './document-actions';
import { counted, type FormLine, isCode, isMistyped, type Keyed, packedLine, partOfName, soFar, typedQuantity, whenAgain } from './form-line';
import { logInAgain } from './log-in-again';
import { readPack } from './pack-label';
import { reopenDocument } from './reopen-document';

/** What one kind of document makes of the form that all of them share. */
export interface FormRule<Head extends object, Line extends FormLine> {
  type: DocumentType;
  /** What stands around the lines; null for a new document. */
  head(record: JsonRecord | null): Head;
  ofStored(line: DocumentLine, record: JsonRecord): Line;
  /** What this till knows besides of the lines of a stored document. */
  complete?(lines: readonly Line[], record: JsonRecord): Promise<readonly Line[]>;
  ofProduct(product: Product, code: string): Line;
  ofPicked(product: PickedProduct): Line;
  /** A code that nobody sells here: what it becomes, or null after its fate was told. While the form `isOpen`, it may ask. */
  ofUnknown(code: string, isOpen: () => boolean): Promise<Line | null> | Line | null;
  /** Why a code that has its line already doesn't count once more; it does when absent. */
  again?: string;
  /** Where the labels of this shop's packs say nothing of the quantity. */
  ignoresLabels?: boolean;
  /** What else changes with a quantity that somebody types. */
  typed?(line: Line): Partial<FormLine>;
  /** Title of the picker. */
  picking: string;
  /** Why it cannot be saved as it stands; numbers are looked at by the form. */
  fault(form: DocumentForm<Head, Line>): string | null;
  /** What an empty quantity means; null where one has to be there. */
  emptyQuantity: number | null;
  /** What somebody has to answer before it is saved; false where it is left as it was. */
  ask?(form: DocumentForm<Head, Line>): Promise<boolean>;
  body(form: DocumentForm<Head, Line>): JsonRecord;
  /** What this till needs once it has happened. */
  here?(form: DocumentForm<Head, Line>): JsonRecord;
  /** Before anything is sent: what else the server has to know. Throws what people read. */
  prepare?(form: DocumentForm<Head, Line>): Promise<void>;
  /** Where its saving approves nothing, though the form says so. */
  isApprovedAfterwards?(form: DocumentForm<Head, Line>): boolean;
  /** What is said once it is saved, where that is more than the usual. */
  saved?(form: DocumentForm<Head, Line>): string;
}

export interface FormPlace {
  onSaved: () => unknown;
  close: () => void;
  /** What was sent once and did not arrive: it stands there again. */
  sent?: JsonRecord;
  /** The lines that the server had when somebody began to write that. */
  opened?: readonly DocumentLine[];
}

/**
 * A document while it is written. Codes are taken one after another, whoever sends them; nothing is saved before a
 * stored document has come; and once at a time.
 */
export class DocumentForm<Head extends object, Line extends FormLine> {
  head: Head;
  lines: readonly Keyed<Line>[] = [];
  /** While a stored document is on its way, or this one is saved. */
  isBusy = false;
  error: unknown = null;
  /** Codes that are looked up, the first of them now. */
  sought: readonly string[] = [];
  private readonly kind: DocumentKind;
  /** What stood there before anybody wrote: as the server has it, or an empty form. */
  private before: string;
  /** The lines of a stored document as this form found them at the server. */
  private opened: readonly DocumentLine[] | undefined;
  private codes: Promise<unknown> = Promise.resolve();
  private lastKey = 0;
  private isClosed = false;
  private isSaving = false;
  /** The line into which keys have written since `remember`, as it stood before. */
  private typedInto: Keyed<Line> | undefined;
  /** Why it could not be saved the last time. */
  private refusal: string | null = null;
  /** What others have made of it meanwhile would refuse it each time. */
  private isOutdated = false;
  /** It is at the server, or on its way there for good: its dialog goes. */
  private isSent = false;

  constructor(
    readonly rule: FormRule<Head, Line>,
    /** As the list shows it; null for a new one. */
    private readonly record: JsonRecord | null,
    private readonly place: FormPlace,
  ) {
    this.kind = documentKinds[rule.type];
    this.opened = place.opened;
    this.head = rule.head(null);
    this.before = this.written;
    makeAutoObservable<this, 'kind' | 'before' | 'opened' | 'codes' | 'lastKey' | 'isClosed' | 'isSaving' | 'isSent' | 'typedInto' | 'refusal' | 'isOutdated' | 'record' | 'place'>(
      this,
      { head: observableRef, lines: observableRef, error: observableRef, sought: observableRef, kind: false, before: false, opened: false, codes: false, lastKey: false, isClosed: false, isSaving: false, isSent: false, typedInto: false, refusal: false, isOutdated: false, record: false, place: false, rule: false },
      { deep: false, autoBind: true },
    );
    if (record || place.sent) void this.load();
  }

  /** Whether closing it now would lose what was written. A save that is under way goes on. */
  get isUnsaved(): boolean {
    return !this.isBusy && !this.isSent && this.written !== this.before;
  }

  private get written(): string {
    return JSON.stringify([this.head, this.lines.map((line) => ({ ...line, key: undefined, writtenBy: undefined, stood: undefined }))]);
  }

  get isNew(): boolean {
    return !this.record;
  }

  /** Its id at the server, for the body of a change. */
  get id(): number | null {
    return this.record && idOf(this.record);
  }

  get quantity(): number {
    return this.lines.reduce((sum, line) => sum + counted(line), 0);
  }

  get amount(): number {
    return this.lines.reduce((sum, line) => sum + counted(line) * soFar(line.price), 0);
  }

  async load(): Promise<void> {
    this.isBusy = true;
    this.error = null;
    try {
      // What did not arrive waits for no server: that may still be out of reach. Approved by now, it is refused when it is saved.
      const { sent } = this.place;
      const record = sent ?? (await this.read(this.record!));
      if (!sent && statusOf(this.kind, record) === 'approved') return this.refuse(approvedText(this.kind, 'edit'));
      // Shown as an empty one, it would lose its goods to the next that is added.
      if (!hasLines(record)) throw new Error(unreadable);
      const lines = linesOf(this.kind, record).map((line) => this.rule.ofStored(line, record));
      const complete = (await this.rule.complete?.(lines, record)) ?? lines;
      runInAction(() => {
        this.head = this.rule.head(record);
        this.lines = complete.map(this.keyed);
        // What did not arrive is stored nowhere.
        if (sent) return;
        this.before = this.written;
        this.opened = linesOf(this.kind, record);
      });
    } catch (error) {
      runInAction(() => (this.error = error));
    } finally {
      runInAction(() => (this.isBusy = false));
    }
  }

  set(changes: Partial<Head>): void {
    this.head = { ...this.head, ...changes };
  }

  /** Fills in what nobody has chosen: there is nothing to lose in that. */
  presume(changes: Partial<Head>): void {
    const { isUnsaved } = this;
    this.set(changes);
    if (!isUnsaved) this.before = this.written;
  }

  setLine(key: number, changes: Partial<Line>): void {
    this.lines = this.lines.map((line) => (line.key === key ? { ...line, ...changes } : line));
  }

  /** What somebody types, or enters elsewhere for the line. */
  writeQuantity(key: number, quantity: string): void {
    const line = this.lines.find((other) => other.key === key)!;
    this.typedInto ??= line;
    this.setLine(key, { ...typedQuantity(line, quantity), ...this.rule.typed?.(line) } as Partial<Line>);
  }

  /** Answers how to bring back the quantity that stands where keys write next: a code that is scanned into its field is none. */
  remember(): () => void {
    this.typedInto = undefined;
    return () => this.typedInto && this.putBack(this.typedInto);
  }

  remove(key: number): void {
    this.lines = this.lines.filter((line) => line.key !== key);
  }

  /** In the place of all that stood there. */
  replaceLines(lines: readonly Line[]): void {
    this.lines = lines.map(this.keyed);
  }

  add(...lines: readonly Line[]): void {
    this.lines = [...this.lines, ...lines.map(this.keyed)];
  }

  /**
   * What a line or the catalogue knows counts at once. Others are looked up one after another: side by side they would get two
   * lines. Answers the key of its line.
   */
  async takeCode(code: string): Promise<number | undefined> {
    const known = this.takeKnown(code, shared(ProductCatalogue).findByBarcode(code));
    if (known !== undefined) return known;
    this.sought = [...this.sought, code];
    const looking = this.codes
      .then(() => this.lookUp(code))
      .catch((error: unknown) => {
        debugLog(`扫码查询商品失败: ${errorText(error)}`);
        ToastUtils.error(S('inventory.query_failed'));
        return undefined;
      })
      .finally(() => runInAction(() => (this.sought = this.sought.slice(1))));
    this.codes = looking;
    return looking;
  }

  /** Enter has ended what was typed into a figure of the line. A code that was meant for the field below is taken, and the figure comes back. */
  endFigure(text: string, before: Keyed<Line>): void {
    const code = text.trim();
    if (!isCode(code) || this.lines.includes(before)) return;
    this.putBack(before);
    void this.takeCode(code);
  }

  /** What was typed into the field for codes: part of a name searches for its goods, and answers the key of the first that is chosen. */
  async takeTyped(text: string): Promise<number | undefined> {
    const part = partOfName(text);
    if (part !== null) return this.choose(part);
    void this.takeCode(text);
    return undefined;
  }

  async pick(): Promise<void> {
    await this.choose();
  }

  /** Goods that stand there already are ticked, except where somebody has typed a name: there is more of them, as when their code comes again. */
  private async choose(search?: string): Promise<number | undefined> {
    const chosen = (): readonly number[] => (search === undefined ? this.productIds : []);
    const picked = await selectProducts({ title: this.rule.picking, chosen: chosen(), search });
    const known = new Set(chosen());
    const lines = (picked ?? []).filter(({ productId }) => !known.has(productId)).map(this.rule.ofPicked);
    // Several codes can be one product here.
    const added = lines.filter(({ productId }) => !known.has(productId!) && known.add(productId!));
    const [first] = runInAction(() => added.map((line) => this.take(line)));
    // Counts stand beside this till's own stock, which can be older than what the list shows.
    if (this.rule.type === 'inventory_check' && added.length) shared(ServerStock).moved(added.map(({ productId }) => productId!));
    return first;
  }

  /** A second tap asks and sends nothing. */
  async save(): Promise<void> {
    if (this.isSaving || this.isSent) return;
    this.isSaving = true;
    await this.saveOnce().finally(() => (this.isSaving = false));
  }

  /** Whoever leaves what could not be saved finds it again, as it was typed; false where it would be lost. */
  keep(): boolean {
    if (this.refusal === null || this.isOutdated || this.fault !== null || this.lines.some(({ typedOver }) => typedOver)) return false;
    this.offerAgain(this.refusal, database().currentMerchantIdStr);
    return true;
  }

  open(): void {
    this.isClosed = false;
  }

  /** A save that is under way goes on, and tells how it ended. */
  dispose(): void {
    this.isClosed = true;
  }

  private read(record: JsonRecord): Promise<JsonRecord> {
    const { key, detail } = this.kind;
    return shared(InventoryService).detail(detail, key === 'id' ? this.id : facts(this.kind, record).number);
  }

  /** As the server numbers them, which may have learned of some only now. */
  private get productIds(): readonly number[] {
    return this.lines.flatMap(({ productId }) => currentId('products', productId) ?? []);
  }

  private async saveOnce(): Promise<void> {
    // What was scanned a moment ago belongs to it.
    await this.codes;
    if (this.isClosed || this.isBusy || this.error !== null) return;
    const { fault } = this;
    if (fault !== null) return ToastUtils.error(fault);
    if (!(await askSums(this))) return;
    if (this.rule.ask && !(await this.rule.ask(this))) return;
    runInAction(() => (this.isBusy = true));
    const { currentMerchantIdStr: shop } = database();
    const refusal = await this.send().catch(errorText).finally(() => runInAction(() => (this.isBusy = false)));
    if (refusal !== undefined) await this.tellRefusal(refusal || S('common.operation_failed'), shop);
  }

  /** Whom the server no longer knows can log in from here: what was typed comes back. So does a form that was closed by then, for the shop that wrote it. */
  private async tellRefusal(why: string, shop: string | null): Promise<void> {
    this.refusal = why;
    if (this.isClosed) return this.offerAgain(why, shop);
    if (shared(StorageService).needsLogin) return logInAgain(this.asTyped);
    ToastUtils.error(why);
  }

  /** To whoever may write it: for others the offer stands there again at once. */
  private offerAgain(why: string, shop: string | null): void {
    const data = this.asTyped;
    const action = { text: S('inventory.reopen'), run: () => (may(this.kind.right) ? reopenDocument({ data }, this.place.onSaved) : this.offerAgain(why, shop)) };
    when(() => database().currentMerchantIdStr === shop, () => void tell(`${calledOf(data.type)}: ${why}`, { kind: 'error', topic: `document ${crypto.randomUUID()}`, action }));
  }

  private get asTyped(): DocumentData {
    const { type } = this.rule;
    const body = this.rule.body(this);
    const products = objectsOf(body.products).map((line, index) => ({ ...line, unit: this.lines[index]!.unit }));
    return { type, stored: this.stored, body: { ...body, products }, here: this.rule.here?.(this) ?? {} };
  }

  private get stored(): StoredDocument | null {
    return this.record && { id: this.id!, number: facts(this.kind, this.record).number, opened: this.opened };
  }

  /** Answers why it was refused, if it was. */
  private async send(): Promise<string | undefined> {
    const { type } = this.rule;
    await this.rule.prepare?.(this);
    await shared(ServerStock).hearFirst(this.productIds, type === 'inventory_check');
    // What was made here has the server's numbers by now.
    runInAction(() => (this.lines = this.lines.map((line) => ({ ...line, productId: currentId('products', line.productId) }))));
    const body = this.rule.body(this);
    const outcome = await saveDocument(crypto.randomUUID(), type, this.stored, body, this.rule.here?.(this));
    if (outcome.state === 'refused') {
      this.isOutdated ||= outcome.isOutdated === true;
      return outcome.message;
    }
    if (outcome.state !== 'done') {
      // Nobody knows yet; it is followed, and told when it is known.
      this.end(outcome.message, 'warning');
      return undefined;
    }
    if (this.rule.isApprovedAfterwards?.(this)) await this.approve(outcome.data);
    else if (statusOf(this.kind, body) === 'approved') shared(ServerStock).moved(this.productIds);
    this.end(this.rule.saved?.(this) ?? (this.isNew ? S('wholesale.add_success') : S('wholesale.update_success')), 'success');
    return undefined;
  }

  private async approve(saved: JsonRecord): Promise<void> {
    const id = idOf(saved) ?? this.id;
    const outcome = id === null ? null : await approveDocument(crypto.randomUUID(), this.rule.type, { id, number: facts(this.kind, saved).number });
    if (outcome?.state === 'done') shared(ServerStock).moved(this.productIds);
    else tell(S('inventory.saved_unapproved', { name: calledOf(this.kind.type), why: outcome?.message ?? '' }), { kind: 'warning' });
  }

  private end(message: string, kind: 'success' | 'warning'): void {
    this.isSent = true;
    if (!this.isClosed) this.place.close();
    this.place.onSaved();
    this.say(message, kind);
  }

  /** Where the form is gone, its name goes with the message. */
  private say(message: string, kind: 'success' | 'warning'): void {
    if (this.isClosed) tell(`${calledOf(this.kind.type)}: ${message}`, { kind });
    else ToastUtils[kind](message);
  }

  private refuse(message: string): void {
    ToastUtils.warning(message);
    this.place.close();
  }

  /** Why it cannot be saved as it stands. */
  private get fault(): string | null {
    const fault = this.rule.fault(this);
    if (fault !== null) return fault;
    const isWrong = ({ quantity, price }: Line): boolean => (quantity.trim() ? isMistyped(quantity) : this.rule.emptyQuantity === null) || isMistyped(price);
    const line = this.lines.find(isWrong);
    return line ? S('inventory.line_unreadable', { name: line.name || line.barcode }) : null;
  }

  /** Goods that were made a moment ago are in the database alone. */
  private async lookUp(code: string): Promise<number | undefined> {
    const known = this.takeKnown(code, await getProductByBarcode(code));
    if (known !== undefined) return known;
    const pack = this.rule.ignoresLabels ? null : await readPack(code);
    if (pack) return this.take(packedLine(this.rule.ofProduct(pack.product, pack.product.barcode ?? ''), pack.product, pack.quantity));
    const added = await this.rule.ofUnknown(code, () => !this.isClosed);
    return added ? this.take(added) : undefined;
  }

  private takeKnown(code: string, product: Product | null | undefined): number | undefined {
    const line = this.lines.find(({ barcode }) => barcode === code);
    if (line) return this.countAgain(line);
    return product ? this.take(this.rule.ofProduct(product, code)) : undefined;
  }

  /** Goods that stand there already, under whatever code, get no second line. */
  private take(line: Line): number {
    const id = currentId('products', line.productId);
    const there = id !== null && this.lines.find(({ productId }) => currentId('products', productId) === id);
    if (there) return this.countAgain(there, line);
    this.add(line);
    return this.lastKey;
  }

  private countAgain(line: Keyed<Line>, added: Pick<FormLine, 'quantity' | 'writtenBy'> = { quantity: '1', writtenBy: 'scan' }): number {
    const { again } = this.rule;
    this.setLine(line.key, whenAgain(line, again ? null : added) as Partial<Line>);
    if (again) ToastUtils.info(again);
    else ToastUtils.success(S('inventory.quantity_plus_one', { count: added.quantity }));
    return line.key;
  }

  private putBack(before: Keyed<Line>): void {
    this.lines = this.lines.map((line) => (line.key === before.key ? before : line));
  }

  private keyed(line: Line): Keyed<Line> {
    return { ...line, key: ++this.lastKey };
  }
}
