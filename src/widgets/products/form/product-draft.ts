import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { attempt } from '../../../services/products/attempt';
import { CentralBarcodeService } from '../../../services/products/codes/central-barcode-service';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { findOrAddChoice, type ProductChoice, readChoices } from '../../../services/products/product-choices';
import { canBePrice } from '../../../services/products/product-prices';
import { ProductService } from '../../../services/products/product-service';
import { SyncRun } from '../../../services/sync/sync-run';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import { KeyPace } from '../../shell/keys/key-pace';
import type { SaveOutcome } from '../codes/central-barcode-form';
import { CodeLookUp } from './code-look-up';
import { blankEntry, type EntryFault, type EntryHolder, entryFault, entryOf, isMnemonicChosen, nextEntry, type ProductEntry, type ProductText, recordOf, settleBarcode } from './product-entry';
import { findLinks, linkedProducts, type ProductLinks } from './product-links';
import { ProductPlu } from './product-plu';
import { SmallPackage } from './small-package';
import { SubCode } from './sub-code';

const shortestBarcode = 8;

const codes = (): ProductCodeService => shared(ProductCodeService);

/** What a draft has to say, or to ask, while somebody works on it. */
export interface DraftQuestions {
  /** The shop has the barcode already. */
  tellKnown: (product: Product) => void;
  /** Whether a link is wanted that may do harm. */
  confirmLink: (message: string) => Promise<boolean>;
  /** What somebody has typed or chosen, or what followed from it. */
  tellChange?: ((changes: Partial<ProductEntry>) => void) | undefined;
}

/** With what became of its further code. */
export type DraftOutcome = Extract<SaveOutcome, { kind: 'taken' }> | ({ kind: 'refused' } & Partial<EntryFault>) | { kind: 'saved'; product: Product; subCode: 'created' | 'bound' | null };

/** What stands below the keypad. */
export type LinkTab = 'package' | 'codes' | 'picture';

/** A product while it is entered or edited. */
export class ProductDraft implements EntryHolder {
  entry: ProductEntry;
  isSaving = false;
  tab: LinkTab = 'package';
  /** The package that holds this product. */
  large: Product | null = null;
  readonly small = new SmallPackage(this);
  readonly subCode = new SubCode(this);
  private isMnemonicChosen: boolean;
  private readonly plu = new ProductPlu(this, { plu: 'plu', barcode: 'barcode' });
  private readonly barcodeLookUp = new CodeLookUp();
  /** Of the next product: it was scanned while this one was being saved. */
  private nextBarcode = '';

  /** A product without an id is a proposal for a new one. */
  constructor(
    private product: Product | null,
    private readonly questions: DraftQuestions,
  ) {
    this.entry = product ? entryOf(product) : blankEntry;
    this.isMnemonicChosen = isMnemonicChosen(this.entry);
    makeAutoObservable<this, 'plu' | 'barcodeLookUp' | 'nextBarcode' | 'questions'>(this, { small: false, subCode: false, plu: false, barcodeLookUp: false, nextBarcode: false, questions: false }, { deep: false, autoBind: true });
  }

  /** As it is stored; null for a new one. */
  get stored(): Product | null {
    return this.product?.id ? this.product : null;
  }

  get isNew(): boolean {
    return !this.stored;
  }

  /** Whether its further codes are products of their own. */
  get hasSubCode(): boolean {
    return codes().needsPlu(this.entry.unit);
  }

  /** Whether the small package is that which is stored, and no other was entered. */
  get keepsSmallPackage(): boolean {
    const code = this.entry.smallBarcode.trim();
    return code !== '' && code === this.stored?.smallPackageBarcode;
  }

  private get numbers(): readonly ProductPlu[] {
    return [this.plu, this.small.plu, this.subCode.plu];
  }

  /** Completes what a given product lacks: the codes, where it is a proposal. */
  async start(): Promise<void> {
    await Promise.all([this.findCategory(), this.product && this.findLinked(this.product)]);
    if (!this.product || !this.isNew) return;
    if (!this.entry.mnemonic) this.followName();
    if (codes().needsPlu(this.entry.unit) && !this.entry.plu) await this.plu.propose();
  }

  dispose(): void {
    this.barcodeLookUp.cancel();
    this.small.dispose();
    this.subCode.dispose();
    // Whoever leaves in the middle of saving leaves a product that has the number.
    if (!this.isSaving) for (const plu of this.numbers) plu.release();
  }

  set(changes: Partial<ProductEntry>): void {
    this.entry = { ...this.entry, ...changes };
    if (changes.mnemonic !== undefined) this.isMnemonicChosen = true;
    this.questions.tellChange?.(changes);
  }

  show(tab: LinkTab): void {
    this.tab = tab;
  }

  /** Brings a field in sight. */
  showField(field: ProductText): void {
    if (/^small|^package/.test(field)) this.show('package');
    else if (/^sub|^extra/.test(field)) this.show('codes');
  }

  /** Sets a text, and what hangs on it follows. */
  type(field: ProductText, text: string): void {
    const former = this.entry[field];
    this.set({ [field]: text });
    if (field === 'name') this.followName();
    else if (field === 'barcode') this.typeBarcode(text.trim());
    else if (field === 'smallBarcode') this.small.typeBarcode(text);
    else if (field === 'subName') this.subCode.typeName(text);
    else if (field === 'subBarcode') this.subCode.typeBarcode(text);
    else if (field === 'subPlu') this.subCode.typePlu(text, former);
  }

  scan(barcode: string): void {
    if (this.isSaving) this.nextBarcode = barcode;
    else this.type('barcode', barcode);
  }

  /** What is weighed or portioned needs a number for the scales; other goods give theirs back. */
  async chooseUnit(unit: string): Promise<void> {
    this.set({ unit });
    this.followName();
    if (!codes().needsPlu(unit)) {
      this.plu.drop();
    } else if (this.stored?.pluCode) {
      // Scales and printed labels know the product by it.
      this.set({ plu: this.stored.pluCode });
    } else {
      // Stored goods keep their barcode: it stands on them.
      await this.plu.propose({ replacesBarcode: this.isNew });
    }
  }

  /** Adds the further code that is typed. Answers why it cannot be had. */
  async addExtraBarcode(): Promise<string | null> {
    const code = this.entry.extraBarcode.trim();
    if (!code) return S('product_edit_form.extra_empty');
    if (code === this.entry.barcode.trim()) return S('product_edit_form.extra_is_own');
    if (this.entry.extraBarcodes.includes(code)) return S('product_edit_form.extra_is_there');
    const holder = await shared(ProductService).getProductByBarcode(code);
    if (holder && holder.id !== this.stored?.id) return S('product_edit_form.extra_taken', { name: holder.name });
    const { extraBarcodes, extraBarcode } = this.entry;
    // A scanner may have been quicker than the answer.
    if (!extraBarcodes.includes(code)) this.set({ extraBarcodes: [...extraBarcodes, code] });
    if (extraBarcode.trim() === code) this.set({ extraBarcode: '' });
    return null;
  }

  removeExtraBarcode(code: string): void {
    this.set({ extraBarcodes: this.entry.extraBarcodes.filter((other) => other !== code) });
  }

  /** At once where it is stored. Throws where that fails. */
  async unbindSmallPackage(): Promise<boolean> {
    const { stored } = this;
    if (stored && !(await shared(ProductService).clearPackageRelation(stored.id!))) return false;
    if (stored) this.product = { ...stored, smallPackageBarcode: null, smallPackageName: null, smallPackagePrice: null, packagingQuantity: null };
    this.small.clear();
    return true;
  }

  async unbindFromLarge(): Promise<boolean> {
    const id = this.large?.id;
    if (!id || !(await shared(ProductService).clearPackageRelation(id))) return false;
    this.large = null;
    return true;
  }

  async save(): Promise<DraftOutcome> {
    if (this.isSaving) return { kind: 'refused' };
    const fault = entryFault(this.entry, this.stored && entryOf(this.stored));
    if (fault) return { kind: 'refused', ...fault };
    this.isSaving = true;
    const run = SyncRun.forCurrentMerchant();
    try {
      const code = this.entry.extraBarcode.trim();
      const pending = code && !this.hasSubCode && !this.entry.extraBarcodes.includes(code) ? await this.addExtraBarcode() : null;
      if (pending) return { kind: 'refused', field: 'extraBarcode', message: pending };
      // The entry as it stands now: what is scanned in the meantime belongs to other goods.
      const given = this.entry;
      await run?.begin();
      const links = await findLinks(this, given, this.questions.confirmLink);
      if (!links) return { kind: 'refused' };
      if ('message' in links) return { kind: 'refused', ...links };
      const entry = await this.settlePlus(given, links);
      if (!entry) return { kind: 'refused', message: S('product_edit_form.plu_failed') };
      // The server may have taken so long that another merchant works here.
      run?.check();
      const category = entry.category ?? (await defaultCategory());
      this.set({ category });
      const outcome = await this.store({ ...entry, category }, links);
      // A code that is only half scanned by now belongs to the next product as well.
      if (shared(KeyPace).isScan) await shared(KeyPace).pause();
      return outcome;
    } catch (error) {
      return error instanceof DuplicateProductException ? { kind: 'taken', by: error } : { kind: 'refused', message: S('product.not_saved', { reason: reason(error) }) };
    } finally {
      this.isSaving = false;
    }
  }

  /** Begins the next product. */
  goOn(): void {
    const { nextBarcode } = this;
    this.clear();
    if (nextBarcode) this.type('barcode', nextBarcode);
  }

  /** As a form that was just opened, for goods of the same delivery. */
  clear(): void {
    this.dispose();
    this.small.clear();
    this.subCode.clear();
    Object.assign(this, { product: null, large: null, tab: 'package', nextBarcode: '' });
    this.entry = nextEntry(this.entry);
    this.isMnemonicChosen = false;
  }

  private async store(entry: ProductEntry, links: ProductLinks): Promise<DraftOutcome> {
    const { stored } = this;
    const product = Product.create({ ...this.product, ...recordOf(entry), ...links.smallPackage, barcode: await settleBarcode(entry) });
    // What the form shows and nobody has changed stays as it is stored.
    const before = stored && { ...stored, ...recordOf(entryOf(stored)) };
    const linked = linkedProducts(links, entry, product);
    const ids = await shared(ProductService).saveProducts([{ product, before }, ...linked]);
    if (!ids) return { kind: 'refused', message: `${S('product_edit_form.save_failed')}: ${S('product_management.no_such_product')}` };
    for (const plu of this.numbers) plu.forget();
    return { kind: 'saved', product: { ...product, id: ids[0]! }, subCode: links.subCode && (links.subCode.target ? 'bound' : 'created') };
  }

  /** Whatever is stored below a number for the scales has it to itself by then. Null where that cannot be. */
  private async settlePlus(given: ProductEntry, { newSmallPackage, subCode }: ProductLinks): Promise<ProductEntry | null> {
    const isWeighed = codes().isWeightUnit(given.unit);
    const parts = [
      { plu: this.plu, isWanted: true, lacksOne: codes().needsPlu(given.unit) && !given.plu.trim() && !given.barcode.trim() },
      { plu: this.small.plu, isWanted: newSmallPackage && isWeighed, lacksOne: !given.smallPlu },
      { plu: this.subCode.plu, isWanted: subCode && !subCode.target, lacksOne: isWeighed && !given.subPlu.trim() },
    ];
    let entry: ProductEntry | null = given;
    for (const { plu, isWanted, lacksOne } of parts) {
      if (!isWanted || !entry) continue;
      entry = await plu.settle(lacksOne ? await plu.take({ entry }) : entry);
    }
    return entry;
  }

  /** Some records know only the number of their category, others only its name. One that is proposed, and that the shop lacks, is none. */
  private async findCategory(): Promise<void> {
    const { category } = this.entry;
    if (!category || (category.id && category.name)) return;
    const found = (await readChoices('category')).find(({ id, name }) => id === category.id || name === category.name);
    if ((found || !category.id) && this.entry.category === category) this.set({ category: found ?? null });
  }

  /** What is linked to a product stands in sight when it is opened. */
  private async findLinked(product: Product): Promise<void> {
    const { barcode, smallPackageBarcode, packagingQuantity, masterProductBarcode, extraBarcodes } = product;
    const [large] = await Promise.all([
      barcode ? shared(ProductService).getLargeProductBySmallBarcode(barcode) : null,
      smallPackageBarcode && this.small.load(smallPackageBarcode),
      this.subCode.load(product),
    ]);
    if (this.product !== product) return;
    this.large = large;
    const hasFurtherCodes = masterProductBarcode || extraBarcodes?.length || this.subCode.bound;
    if (!smallPackageBarcode && !packagingQuantity && hasFurtherCodes) this.show('codes');
  }

  private followName(): void {
    const { name } = this.entry;
    if (name && !this.isMnemonicChosen) this.entry = { ...this.entry, mnemonic: codes().generateMnemonicCode(name) };
  }

  private typeBarcode(barcode: string): void {
    this.barcodeLookUp.cancel();
    if (barcode.length >= shortestBarcode) this.barcodeLookUp.start((isWanted) => this.lookUp(barcode, isWanted));
  }

  /** A barcode that the shop does not know may be known to others: what they say of new goods fills what is still empty. */
  private async lookUp(barcode: string, isWanted: () => boolean): Promise<void> {
    if (barcode === this.stored?.barcode) return;
    const known = await shared(ProductService).getProductByBarcode(barcode);
    if (!isWanted() || (known && known.id === this.product?.id)) return;
    if (known) return this.questions.tellKnown(known);
    if (!this.isNew) return;
    const found = await shared(CentralBarcodeService).queryByBarcode(barcode);
    if (!found) return;
    const [units, categories] = await Promise.all([readChoices('unit'), readChoices('category')]);
    if (!isWanted()) return;
    if (found.product_name && !this.entry.name) this.type('name', found.product_name);
    const price = String(found.retail_price ?? '');
    const named = (choices: readonly ProductChoice[], name: unknown) => choices.find((choice) => choice.name === name);
    this.set({
      price: this.entry.price === blankEntry.price && canBePrice(price) ? price : this.entry.price,
      unit: named(units, found.unit_name)?.name ?? this.entry.unit,
      category: named(categories, found.category_name) ?? this.entry.category,
    });
  }
}

/** For goods without one: no tab of a till would list them. Null where it can't be had. */
export function defaultCategory(): Promise<ProductEntry['category']> {
  const name = '默认分类';
  return attempt('获取默认分类失败', null, async () => ({ id: (await findOrAddChoice('category', { name, sortOrder: 9999 })).id, name }));
}

function reason(error: unknown): string {
  const text = errorText(error);
  if (text.includes('UNIQUE constraint')) return S('product.is_double');
  if (text.includes('no such column')) return S('product.lacks_column');
  return text.length > 50 ? `${text.slice(0, 50)}...` : text;
}
