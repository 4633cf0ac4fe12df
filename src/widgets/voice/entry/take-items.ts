/*
 * Writes a spoken line to the shop, with one way for each mode. entry.take gets such a function
 * and calls it for its lines: a returned before is kept with the line, and a throw counts as a
 * failure, where KnownGoods sets duplicates apart. New goods take the longest path, from the
 * checks of price and name through the numbers for scales to a second look at the merchant before
 * anything is stored.
 */
import { database } from '../../../database/database-helper';
import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { ProductCodeService } from '../../../services/products/codes/product-code-service';
import { DuplicateProductException } from '../../../services/products/duplicate-product-exception';
import { partOfCentFault } from '../../../services/products/product-prices';
import { ProductService } from '../../../services/products/product-service';
import { type EntryMode, newGoods, newPrice, usualUnit, type VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import { SyncRun } from '../../../services/sync/sync-run';
import { stockIn } from '../../../services/voice/entry/stock-in';
import { KnownGoods, type Take, type VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { shared } from '../../../utils/registry';
import { blankEntry, type EntryHolder, type ProductEntry } from '../../products/form/product-entry';
import { defaultCategory } from '../../products/form/product-draft';
import { ProductPlu } from '../../products/form/product-plu';

/** What becomes of a line, by what it is for. */
export const takers: Readonly<Record<EntryMode, (entry: VoiceProductEntry) => Take>> = {
  create: () => createGoods,
  price: (entry) => async (item) => {
    const product = entry.productOf(item);
    // newPrice reckons in the unit of the product: 5 for a 斤 becomes 10 for goods sold by 公斤. No
    // product, null and 0 all end in the error below.
    const price = product && newPrice(item, product);
    if (!price) throw new Error(S('product_management.no_such_product'));
    mustBeWholeCents(price);
    if (!(await shared(ProductService).updateProductPrice(product.id!, price))) throw new Error(S('dialogs.voice_product.price_failed'));
    return { before: product.price };
  },
  stock: (entry) => async (item) => {
    // A product that shares the stock of another is booked on that other one, and the quantity is
    // converted to its unit.
    const product = entry.stockedProduct(item);
    const quantity = product && newGoods(item, product);
    if (!quantity) throw new Error(S('product_management.no_such_product'));
    return { before: await stockIn(product.id!, quantity, item.id) };
  },
};

/** A form without fields: it holds the number for scales while there is no product that has it. */
class Numbers implements EntryHolder {
  /**
   * ProductPlu works on an EntryHolder, as a form would be; here set only merges the changes into
   * this plain object.
   */
  entry: ProductEntry = blankEntry;

  set(changes: Partial<ProductEntry>): void {
    this.entry = { ...this.entry, ...changes };
  }

  type(): void {}
}

function mustBeWholeCents(price: number): void {
  const fault = partOfCentFault(price);
  if (fault) throw new Error(fault);
}

async function createGoods({ name, price, unit, quantity, categoryId, categoryName }: VoiceProductItem): Promise<void> {
  // Comes before any number is asked for, so a price that is refused takes up none.
  mustBeWholeCents(price ?? 0);
  // Ties the work to the merchant of this moment, ahead of the first wait. The check after the
  // numbers throws if the till has changed over since, and nothing is stored.
  const run = SyncRun.forCurrentMerchant();
  await run?.begin();
  if (await isOnSale(name)) throw new KnownGoods(S('dialogs.voice_product.name_exists'));
  const codes = shared(ProductCodeService);
  const productType = codes.getProductTypeByUnit(unit ?? usualUnit);
  const isWeighed = productType === 'weight';
  const plu = new ProductPlu(new Numbers(), { plu: 'plu', barcode: 'barcode' });
  try {
    // Only goods sold by weight take a number; the others are stored without PLU and barcode.
    const numbers = isWeighed ? await plu.settle(await plu.take()) : null;
    if (isWeighed && !numbers) throw new Error('PLU确认失败');
    const category = categoryId ? { id: categoryId, name: categoryName } : await defaultCategory();
    // The numbers may come when the till has gone over to another merchant.
    run?.check();
    const product = Product.create({ name, price, unit: unit ?? usualUnit, categoryId: category?.id, categoryName: category?.name, mnemonic: codes.generateMnemonicCode(name), pluCode: numbers?.plu, barcode: numbers?.barcode, stock: quantity ?? 0, status: 1, productType, isWeighed: Number(isWeighed) });
    if (!(await shared(ProductService).createProduct(product))) throw new Error(S('product_edit_form.save_failed'));
    // Runs only once the product is stored, and before the release in finally. After any failure,
    // release comes without it.
    plu.forget();
  } catch (error) {
    // A duplicate that comes to light only while storing is treated like one found by name, so
    // takeAll lists it among the known goods.
    throw error instanceof DuplicateProductException ? new KnownGoods(error.message) : error;
  } finally {
    plu.release();
  }
}

async function isOnSale(name: string): Promise<boolean> {
  // Only goods with status 1 of the current merchant block a name.
  const found = await database().query('SELECT id FROM products WHERE product_name = ? AND merchant_id = ? AND status = 1 LIMIT 1', [name, database().currentMerchantIdStr]);
  return found.length > 0;
}
