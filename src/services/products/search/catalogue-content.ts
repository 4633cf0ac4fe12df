import type { Product } from '../../../models/product';
import { firstPlace, ProductSearchIndex } from './product-search-index';

/** Products by a code. Several can share one: a list from elsewhere does not always keep them apart. */
class CodeIndex {
  private readonly holders = new Map<string, Product[]>();

  add(code: string | null, product: Product): void {
    if (!code) return;
    const holders = this.holders.get(code);
    if (!holders) this.holders.set(code, [product]);
    else holders.splice(firstPlace(holders, ({ id }) => id! >= product.id!), 0, product);
  }

  remove(code: string | null, product: Product): void {
    const others = code && this.holders.get(code)?.filter((holder) => holder !== product);
    if (!others) return;
    if (others.length) this.holders.set(code, others);
    else this.holders.delete(code);
  }

  oldest = (code: string): Product | null => this.holders.get(code)?.[0] ?? null;

  newest = (code: string): Product | null => this.holders.get(code)?.at(-1) ?? null;
}

/** Scales write a PLU with leading zeros, or without. */
export const plainPlu = (plu: string | null): string | null => (plu && /^\d+$/.test(plu) ? String(Number(plu)) : plu);

/** The products on sale with every way to find them. Each change costs as much as it changes, however many there are. */
export class CatalogueContent {
  /** The newest first. */
  readonly products: Product[] = [];
  readonly byId = new Map<number, Product>();
  readonly barcodes = new CodeIndex();
  readonly extraBarcodes = new CodeIndex();
  readonly plus = new CodeIndex();
  readonly search = new ProductSearchIndex();

  /** Takes in a product, in place of what it was before. */
  put(product: Product): void {
    const id = product.id!;
    const old = this.byId.get(id);
    const place = this.placeOf(id);
    this.products.splice(place, old ? 1 : 0, product);
    this.byId.set(id, product);
    if (old) {
      this.removeCodes(old);
      this.search.replace(old, product);
    } else {
      this.search.add(product);
    }
    this.barcodes.add(product.barcode, product);
    for (const code of new Set(product.extraBarcodes)) this.extraBarcodes.add(code, product);
    this.plus.add(plainPlu(product.pluCode), product);
  }

  remove(id: number): void {
    const product = this.byId.get(id);
    if (!product) return;
    this.products.splice(this.placeOf(id), 1);
    this.byId.delete(id);
    this.removeCodes(product);
    this.search.remove(product);
  }

  private placeOf(id: number): number {
    return firstPlace(this.products, (other) => other.id! <= id);
  }

  private removeCodes(product: Product): void {
    this.barcodes.remove(product.barcode, product);
    for (const code of product.extraBarcodes ?? []) this.extraBarcodes.remove(code, product);
    this.plus.remove(plainPlu(product.pluCode), product);
  }
}
