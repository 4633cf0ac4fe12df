import { makeAutoObservable } from 'mobx';
import type { Product } from '../../../models/product';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { getProductByBarcode, getSubProductByMasterBarcode } from '../../../services/products/product-lookups';
import { shared } from '../../../utils/registry';
import { CodeLookUp } from './code-look-up';
import { blankEntry, type EntryHolder, type ProductEntry } from './product-entry';
import { ProductPlu } from './product-plu';

const codes = (): ProductCodeService => shared(ProductCodeService);

/** A further code of goods that label scales know: a product of its own, which sells from the stock of this one. */
export class SubCode {
  /** The stored one that has the barcode which stands in the form; others are made when the form is saved. */
  found: Product | null = null;
  /** The one that is linked as it is stored. */
  bound: Product | null = null;
  /** Of which the product is itself a further code. */
  master: Product | null = null;
  readonly plu: ProductPlu;
  private readonly lookUp = new CodeLookUp();
  private isProposing = false;

  constructor(private readonly form: EntryHolder) {
    this.plu = new ProductPlu(form, { plu: 'subPlu', barcode: 'subBarcode' });
    makeAutoObservable<this, 'form' | 'lookUp' | 'isProposing'>(this, { plu: false, form: false, lookUp: false, isProposing: false }, { deep: false, autoBind: true });
  }

  async load({ barcode, masterProductBarcode }: Product): Promise<void> {
    if (masterProductBarcode) {
      const master = await getProductByBarcode(masterProductBarcode);
      this.master = master;
      return;
    }
    const bound = barcode ? await getSubProductByMasterBarcode(barcode) : null;
    const { subBarcode, subPlu, subName } = this.form.entry;
    if (!bound || subBarcode || subPlu || subName) return;
    this.bound = bound;
    this.show(bound);
    this.form.set({ subBarcode: bound.barcode ?? '', subPlu: bound.pluCode ?? '' });
  }

  /** Whether the form says which one it is, or is to be. */
  get isNamed(): boolean {
    const { subBarcode, subPlu } = this.form.entry;
    return subBarcode.trim() !== '' || subPlu.trim() !== '';
  }

  /** What is made gets a number for the scales as soon as it has a name. */
  typeName(name: string): void {
    const { unit, subPlu } = this.form.entry;
    if (!name || subPlu || this.isProposing || !codes().needsPlu(unit)) return;
    this.isProposing = true;
    void this.plu.propose().finally(() => (this.isProposing = false));
  }

  typeBarcode(text: string): void {
    // Its number went with it.
    if (this.found?.pluCode && this.found.pluCode === this.form.entry.subPlu) this.form.set({ subPlu: '' });
    this.show(null);
    this.lookUp.cancel();
    const barcode = text.trim();
    if (barcode) this.lookUp.start((isWanted) => this.find(barcode, isWanted));
  }

  /** `former` is the number that stood there before this key. */
  typePlu(text: string, former: string): void {
    const plu = text.trim();
    const { subBarcode } = this.form.entry;
    // Another barcode that somebody typed stays.
    const follows = !subBarcode || subBarcode === barcodeOf(former) || this.found !== null;
    if (follows && (!plu || barcodeOf(plu))) this.write(barcodeOf(plu));
  }

  clear(): void {
    this.dispose();
    Object.assign(this, { found: null, bound: null, master: null });
  }

  dispose(): void {
    this.lookUp.cancel();
  }

  private write(subBarcode: string): void {
    this.form.set({ subBarcode });
    this.typeBarcode(subBarcode);
  }

  private show(found: Product | null): void {
    this.found = found;
  }

  private async find(barcode: string, isWanted: () => boolean): Promise<void> {
    const found = await getProductByBarcode(barcode);
    if (!isWanted()) return;
    this.show(found);
    if (found) {
      this.plu.release();
      return this.form.set({ subPlu: found.pluCode ?? '' });
    }
    // A new one costs what its master does, until somebody says otherwise.
    const { subName, name, subPrice, price, subMemberPrice, memberPrice } = this.form.entry;
    const changes: Partial<ProductEntry> = {
      subName: subName || name,
      subPrice: subPrice === blankEntry.subPrice ? price : subPrice,
      subMemberPrice: subMemberPrice === blankEntry.subMemberPrice ? memberPrice : subMemberPrice,
    };
    this.form.set(changes);
  }
}

/** Empty where the number is none. */
const barcodeOf = (plu: string): string => (/^\d+$/.test(plu.trim()) ? codes().pluToBarcode(Number(plu)) : '');
