import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { attempt } from '../../../services/products/attempt';
import { CentralBarcodeService } from '../../../services/products/codes/central-barcode-service';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { ProductRelationValidator } from '../../../services/products/product-relation-validator';
import { ProductService } from '../../../services/products/product-service';
import { errorText } from '../../../utils/error-text';
import { shared } from '../../../utils/registry';
import type { SaveOutcome } from '../codes/central-barcode-form';
import { findOrAddChoice, type ProductChoice, readChoices } from '../../../services/products/product-choices';
import { blankEntry, entryOf, isMnemonicChosen, nextEntry, type ProductEntry, type ProductText, recordOf } from './product-entry';
import { ProductPlu } from './product-plu';
import { canBePrice, priceFault } from '../../../services/products/product-prices';

const priceLabels = { price: '零售价', memberPrice: '会员价', wholesalePrice: '批发价', costPrice: '进价' } as const;

/** Milliseconds after the last key: a scanner types faster. */
const lookUpDelay = 300;
const shortestBarcode = 8;

const codes = (): ProductCodeService => shared(ProductCodeService);

/** A product while it is entered or edited. */
export class ProductDraft {
  entry: ProductEntry;
  isSaving = false;
  private isMnemonicChosen: boolean;
  private readonly plu = new ProductPlu();
  /** What stood in the place of the held number's barcode. */
  private ownBarcode = '';
  private lookUpTimer: ReturnType<typeof setTimeout> | undefined;
  private lookUps = 0;

  /** A product without an id is a proposal for a new one. */
  constructor(
    private product: Product | null,
    private readonly tellKnown: (product: Product) => void,
  ) {
    this.entry = product ? entryOf(product) : blankEntry;
    this.isMnemonicChosen = isMnemonicChosen(this.entry);
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  get isNew(): boolean {
    return !this.product?.id;
  }

  /** Completes what a given product lacks: the codes, where it is a proposal. */
  async start(): Promise<void> {
    await this.findCategory();
    if (!this.product || !this.isNew) return;
    if (!this.entry.mnemonic) this.followName();
    if (codes().needsPlu(this.entry.unit) && !this.entry.plu) await this.proposePlu();
  }

  dispose(): void {
    this.cancelLookUp();
    // Whoever leaves in the middle of saving leaves a product that has the number.
    if (!this.isSaving) this.plu.release();
  }

  set(changes: Partial<ProductEntry>): void {
    this.entry = { ...this.entry, ...changes };
    if (changes.mnemonic !== undefined) this.isMnemonicChosen = true;
  }

  /** Sets a text, and what hangs on it follows. */
  type(field: ProductText, text: string): void {
    this.set({ [field]: text });
    if (field === 'name') this.followName();
    if (field !== 'barcode') return;
    this.cancelLookUp();
    const barcode = text.trim();
    if (barcode.length >= shortestBarcode) this.lookUpTimer = setTimeout(() => void this.lookUp(barcode), lookUpDelay);
  }

  /** What is weighed or portioned needs a number for the scales; other goods give theirs back. */
  async chooseUnit(unit: string): Promise<void> {
    this.set({ unit });
    this.followName();
    if (!codes().needsPlu(unit)) {
      const isOfPlu = this.entry.barcode === this.plu.held?.barcode;
      this.set({ plu: '', barcode: isOfPlu ? this.ownBarcode : this.entry.barcode });
      this.plu.release();
    } else if (this.product?.id && this.product.pluCode) {
      // Scales and printed labels know the product by it.
      this.set({ plu: this.product.pluCode });
    } else {
      // Stored goods keep their barcode: it stands on them.
      await this.proposePlu({ replacesBarcode: this.isNew });
    }
  }

  async save(): Promise<SaveOutcome> {
    if (this.isSaving) return { kind: 'refused' };
    const fault = this.findFault();
    if (fault) return { kind: 'refused', message: fault };
    this.isSaving = true;
    try {
      // The entry as it stands now: what is scanned in the meantime belongs to other goods.
      const entry = await this.settlePlu(this.entry);
      if (typeof entry === 'string') return { kind: 'refused', message: entry };
      const category = entry.category ?? (await attempt('获取默认分类失败', null, defaultCategory));
      this.set({ category });
      const product = Product.create({ ...this.product, ...recordOf({ ...entry, category }), barcode: await settleBarcode(entry) });
      const id = await this.store(product);
      if (!id) return { kind: 'refused', message: S('product_edit_form.save_failed') };
      this.plu.settle();
      return { kind: 'saved', product: { ...product, id } };
    } catch (error) {
      return error instanceof DuplicateProductException ? { kind: 'taken', by: error } : { kind: 'refused', message: `保存失败: ${reason(error)}` };
    } finally {
      this.isSaving = false;
    }
  }

  /** Begins the next product. */
  clear(): void {
    this.dispose();
    this.product = null;
    this.entry = nextEntry(this.entry);
    this.isMnemonicChosen = false;
  }

  private findFault(): string | null {
    const { entry } = this;
    if (!entry.name.trim()) return S('product_edit_form.enter_product_name_msg');
    if (!(Number(entry.price) > 0)) return S('product_edit_form.enter_valid_price');
    const fields = ['price', 'memberPrice', 'wholesalePrice', 'costPrice'] as const;
    return fields.map((field) => priceFault(priceLabels[field], entry[field], '条码或数量')).find(Boolean) ?? null;
  }

  /** Answers the stored product's id. What the form shows and nobody has changed stays as it is stored. */
  private async store(product: Product): Promise<number | null> {
    const before = this.product;
    if (!before?.id) return new ProductService().createProduct(product);
    return (await new ProductService().updateProduct(product, { ...before, ...recordOf(entryOf(before)) })) ? before.id : null;
  }

  /** Some records know only the number of their category, others only its name. */
  private async findCategory(): Promise<void> {
    const { category } = this.entry;
    if (!category || (category.id && category.name)) return;
    const found = (await readChoices('category')).find(({ id, name }) => id === category.id || name === category.name);
    if (found && this.entry.category === category) this.set({ category: found });
  }

  private followName(): void {
    const { name } = this.entry;
    if (name && !this.isMnemonicChosen) this.entry = { ...this.entry, mnemonic: codes().generateMnemonicCode(name) };
  }

  /** Where there is none to have, saving sees to it. */
  private proposePlu(options?: { replacesBarcode: boolean }): Promise<void> {
    return attempt('获取PLU失败', undefined, async () => void (await this.takePlu(options)));
  }

  /** Answers the codes that the entry has from then on. */
  private async takePlu({ replacesBarcode = false, entry }: { replacesBarcode?: boolean; entry?: ProductEntry } = {}): Promise<Pick<ProductEntry, 'plu' | 'barcode'> | null> {
    const former = this.plu.held?.barcode;
    const answer = await this.plu.take();
    if (!answer) return null;
    const { barcode } = entry ?? this.entry;
    if (barcode !== former) this.ownBarcode = barcode;
    const taken = { plu: String(answer.plu), barcode: replacesBarcode || !barcode || barcode === former ? answer.barcode : barcode };
    this.set(taken);
    return taken;
  }

  /** The entry with a number for the scales that is its product's alone, where it has one; or why it cannot have it. */
  private async settlePlu(given: ProductEntry): Promise<ProductEntry | string> {
    let entry = given;
    const takePlu = async (): Promise<void> => void (entry = { ...entry, ...(await this.takePlu({ entry })) });
    if (codes().needsPlu(entry.unit) && !entry.plu.trim() && !entry.barcode.trim()) await takePlu();
    const newPlu = entry.plu.trim();
    const holder = await new ProductService().getProductByPluCode(newPlu);
    const facts = { newPlu, currentPlu: (!this.isNew && this.product?.pluCode) || '', holderId: holder?.id ?? null, holderName: holder?.name ?? null, selfId: this.product?.id ?? null };
    const { message } = new ProductRelationValidator().checkPlu(facts);
    if (message) return message;
    if (newPlu !== String(this.plu.held?.plu)) this.plu.release();
    for (let tries = 3; tries; tries--) {
      if (await this.plu.confirm()) return entry;
      await takePlu();
    }
    return S('product_edit_form.plu_failed');
  }

  private cancelLookUp(): void {
    clearTimeout(this.lookUpTimer);
    this.lookUps++;
  }

  /** A barcode that the shop does not know may be known to others: what they say of new goods fills what is still empty. */
  private async lookUp(barcode: string): Promise<void> {
    if (!this.isNew && barcode === this.product?.barcode) return;
    const lookUp = this.lookUps;
    const known = await new ProductService().getProductByBarcode(barcode);
    if (lookUp !== this.lookUps || (known && known.id === this.product?.id)) return;
    if (known) return this.tellKnown(known);
    if (!this.isNew) return;
    const found = await shared(CentralBarcodeService).queryByBarcode(barcode);
    if (!found) return;
    const [units, categories] = await Promise.all([readChoices('unit'), readChoices('category')]);
    if (lookUp !== this.lookUps) return;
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

function settleBarcode({ barcode, unit, plu }: ProductEntry): string | Promise<string> {
  if (barcode.trim()) return barcode.trim();
  return codes().needsPlu(unit) && Number.isInteger(Number(plu)) && Number(plu) > 0 ? codes().pluToBarcode(Number(plu)) : codes().generateBarcode();
}

async function defaultCategory(): Promise<ProductEntry['category']> {
  const name = '默认分类';
  return { id: (await findOrAddChoice('category', { name, sortOrder: 9999 })).id, name };
}

function reason(error: unknown): string {
  const text = errorText(error);
  if (text.includes('UNIQUE constraint')) return '数据重复，请检查条码或名称';
  if (text.includes('no such column')) return '数据库字段缺失，请重启应用';
  return text.length > 50 ? `${text.slice(0, 50)}...` : text;
}
