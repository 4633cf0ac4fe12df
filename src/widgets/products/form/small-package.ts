import { makeAutoObservable } from 'mobx';
import type { Product } from '../../../models/product';
import { getProductByBarcode } from '../../../services/products/product-lookups';
import { readChoices } from '../../../services/products/product-choices';
import { CodeLookUp } from './code-look-up';
import { blankEntry, type EntryHolder, type ProductEntry } from './product-entry';
import { ProductPlu } from './product-plu';

/** How names say that a whole case is meant. */
const caseWords = ['（整箱）', '(整箱)', '整箱', '（箱）', '(箱)', '箱装', '大包装', '（大）', '(大)'];

/** The product of which one that is sold by the case holds several. */
export class SmallPackage {
  /** The stored one that has the barcode which stands in the form; others are made when the form is saved. */
  found: Product | null = null;
  readonly plu: ProductPlu;
  private readonly lookUp = new CodeLookUp();

  constructor(private readonly form: EntryHolder) {
    this.plu = new ProductPlu(form, { plu: 'smallPlu', barcode: 'smallBarcode' });
    makeAutoObservable<this, 'form' | 'lookUp'>(this, { plu: false, form: false, lookUp: false }, { deep: false, autoBind: true });
  }

  /** Of a stored product. */
  async load(barcode: string): Promise<void> {
    const found = await getProductByBarcode(barcode);
    if (this.form.entry.smallBarcode === barcode) this.show(found);
  }

  typeBarcode(text: string): void {
    this.show(null);
    this.lookUp.cancel();
    const barcode = text.trim();
    if (barcode) this.lookUp.start((isWanted) => this.find(barcode, isWanted));
    else this.form.set({ smallName: '', smallPrice: blankEntry.smallPrice });
  }

  /** Names it after its case. */
  takeName(): boolean {
    const name = this.form.entry.name.trim();
    const word = caseWords.find((ending) => name.endsWith(ending)) ?? '';
    if (name) this.form.set({ smallName: name.slice(0, name.length - word.length) });
    return name !== '';
  }

  clear(): void {
    this.dispose();
    this.found = null;
    const { smallBarcode, smallName, smallPrice, packageQuantity } = blankEntry;
    this.form.set({ smallBarcode, smallName, smallPrice, packageQuantity });
  }

  dispose(): void {
    this.lookUp.cancel();
  }

  private show(found: Product | null): void {
    this.found = found;
  }

  /** What is known of the small package says much of its case, where nothing else is said yet. */
  private async find(barcode: string, isWanted: () => boolean): Promise<void> {
    const [found, categories] = await Promise.all([getProductByBarcode(barcode), readChoices('category')]);
    if (!isWanted()) return;
    this.show(found);
    if (!found) return;
    const { entry } = this.form;
    const changes: Partial<ProductEntry> = {
      category: entry.category ?? categories.find(({ id }) => id === found.categoryId) ?? null,
      unit: entry.unit === blankEntry.unit ? found.unit || entry.unit : entry.unit,
    };
    this.form.set(changes);
    if (!entry.name) this.form.type('name', `${found.name}（整箱）`);
  }
}
