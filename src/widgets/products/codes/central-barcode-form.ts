import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { Product } from '../../../models/product';
import { attempt } from '../../../services/products/attempt';
import type { LibraryRecord } from '../../../services/products/codes/central-barcode-service';
import { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { type ChoiceKind, findOrAddChoice, type ProductChoice, readChoices } from '../../../services/products/product-choices';
import { partOfCentFault, priceFault } from '../../../services/products/product-prices';
import { ProductService } from '../../../services/products/product-service';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';

export type PriceField = 'retail' | 'purchase';

export type SaveOutcome =
  | { kind: 'saved'; product: Product }
  /** Without a message where a field says what is wrong. `field` is the one to be put right. */
  | { kind: 'refused'; message?: string; field?: 'name' | PriceField }
  | { kind: 'taken'; by: DuplicateProductException };

const priceLabels = { retail: 'product_edit_form.retail_price', purchase: 'product_edit_form.purchase_price' } as const satisfies Record<PriceField, TextKey>;

/** The unit of goods of which nobody says another. It is stored, and thus the same whatever language the cashier speaks. */
const piece = '件';

/** A scanned product on its way into the shop's catalogue. */
export class CentralBarcodeForm {
  name: string;
  isNameMissing = false;
  prices: Readonly<Record<PriceField, string>>;
  activePrice: PriceField = 'retail';
  isSaving = false;
  categories: readonly ProductChoice[] = [];
  units: readonly ProductChoice[] = [];
  suppliers: readonly ProductChoice[] = [];
  category: ProductChoice | null = null;
  unit: ProductChoice | null = null;
  supplier: ProductChoice | null = null;
  readonly image: string | null;
  /** Whether the library knows the product. */
  readonly isKnown: boolean;
  /** The next key replaces the price instead of extending it. */
  private readonly replaced = new Set<PriceField>(['retail', 'purchase']);

  constructor(
    private readonly barcode: string,
    private readonly found: LibraryRecord,
  ) {
    this.name = String(found.product_name ?? '');
    this.isKnown = this.name !== '';
    this.prices = { retail: String(found.retail_price ?? 0), purchase: '0' };
    this.image = found.image_url ? String(found.image_url) : null;
    makeAutoObservable<this, 'barcode' | 'found' | 'replaced'>(this, { barcode: false, found: false, replaced: false }, { deep: false, autoBind: true });
  }

  /** The lists to choose from. What the library names and the shop does not have yet is made. */
  async load(): Promise<void> {
    try {
      const suppliers = await readChoices('supplier');
      const categories = await findOrCreate('category', String(this.found.category_name ?? ''));
      const units = await findOrCreate('unit', String(this.found.unit_name || piece));
      Object.assign(this, { suppliers, categories: categories.choices, category: categories.chosen, units: units.choices, unit: units.chosen });
    } catch (error) {
      debugLog(`❌ 加载数据失败: ${String(error)}`);
    }
  }

  setName(name: string): void {
    this.name = name;
    this.isNameMissing = false;
  }

  pressKey(key: string): void {
    const field = this.activePrice;
    const text = this.prices[field];
    const isFirst = this.replaced.has(field);
    if (key === 'C') {
      this.setPrice('');
      this.replaced.add(field);
    } else if (key === '⌫') {
      this.setPrice(text.slice(0, -1));
    } else if (key === '.') {
      this.replaced.delete(field);
      if (isFirst || !text) this.setPrice('0.');
      else if (!text.includes('.')) this.setPrice(`${text}.`);
    } else {
      this.replaced.delete(field);
      this.setPrice(isFirst ? key : text + key);
    }
  }

  /** Answers how to bring back the prices as they stand. */
  rememberPrices(): () => void {
    const { prices } = this;
    const replaced = [...this.replaced];
    return () => {
      this.prices = prices;
      replaced.forEach((field) => this.replaced.add(field));
    };
  }

  async save(): Promise<SaveOutcome> {
    if (this.isSaving) return { kind: 'refused' };
    this.isNameMissing = !this.name.trim();
    if (this.isNameMissing) return { kind: 'refused', field: 'name' };
    if (!this.category) return { kind: 'refused', message: S('dialogs.central_barcode.select_category') };
    const wrongPrice = this.checkPrices();
    if (wrongPrice) return { kind: 'refused', message: wrongPrice, field: this.activePrice };
    this.isSaving = true;
    try {
      const product = this.product(this.category);
      const id = await shared(ProductService).createProduct(product);
      return id === null ? { kind: 'refused', message: S('dialogs.central_barcode.save_failed') } : { kind: 'saved', product: { ...product, id } };
    } catch (error) {
      return error instanceof DuplicateProductException ? { kind: 'taken', by: error } : { kind: 'refused', message: S('product.not_saved', { reason: String(error) }) };
    } finally {
      this.isSaving = false;
    }
  }

  private product(category: ProductChoice): Product {
    return Product.create({
      name: this.name.trim(),
      price: Number(this.prices.retail),
      barcode: this.barcode,
      costPrice: Number(this.prices.purchase),
      unit: this.unit?.name || piece,
      categoryId: category.id,
      categoryName: category.name,
      supplierName: this.supplier?.name ?? null,
      image: this.image,
      isWeighed: 0,
    });
  }

  private setPrice(text: string): void {
    this.prices = { ...this.prices, [this.activePrice]: text };
  }

  /** Answers what is wrong with a price, which the next key begins anew. */
  private checkPrices(): string | null {
    const { retail, purchase } = this.prices;
    const faultOf = (field: PriceField, price: string): string | null => priceFault(priceLabels[field], price.trim(), 'product.price_too_high_code');
    const retailFault = Number(retail) > 0 ? faultOf('retail', retail) || partOfCentFault(retail) : S('product.retail_needed');
    const fault = retailFault || faultOf('purchase', purchase);
    if (!fault) return null;
    this.activePrice = retailFault ? 'retail' : 'purchase';
    this.replaced.add(this.activePrice);
    return fault;
  }
}

/** The choice of that name, also one that the shop hides, and made where there is none; the first one where nothing is named. */
async function findOrCreate(kind: ChoiceKind, name: string): Promise<{ choices: ProductChoice[]; chosen: ProductChoice | null }> {
  const found = name && (await attempt('新增选项失败', null, () => findOrAddChoice(kind, { name, sortOrder: 0 })));
  const offered = await readChoices(kind);
  const isHidden = found && !offered.some((choice) => choice.name === name);
  const choices = isHidden ? [{ id: found.id, name, mnemonic: '' }, ...offered] : offered;
  return { choices, chosen: choices.find((choice) => choice.name === name) ?? choices[0] ?? null };
}
