import { currentId, database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { DuplicateProductException } from '../products/duplicate-product-exception';
import { ProductService } from '../products/product-service';

/** Goods that a document names and the shop has not sold yet. Amounts are in yuan. */
export interface GoodsToMake {
  name: string;
  barcode: string;
  unit: string;
  price: number;
  wholesale?: number;
  cost?: number;
  supplier: { id: number; name: string } | null;
}

/**
 * Adds a product without stock, which the upload queue tells the server. Where its barcode belongs to another one by now,
 * on sale or not, the goods are that. Answers the product's id.
 */
export async function makeGoods({ name, barcode, unit, price, wholesale, cost, supplier }: GoodsToMake): Promise<number> {
  const product = Product.create({ name, barcode: barcode || null, unit, price, wholesalePrice: wholesale, costPrice: cost, supplierId: supplier && currentId('suppliers', supplier.id), supplierName: supplier?.name });
  const id = await shared(ProductService).createProduct(product).catch(async (error: unknown) => {
    if (error instanceof DuplicateProductException) return (await productWith(barcode))?.id;
    throw error;
  });
  if (!id) throw new Error(S('documents.not_made', { name }));
  return id;
}

/** Whose barcode it is, or one of its further ones, on sale or not; one that is on sale comes first. */
export async function productWith(barcode: string): Promise<Product | null> {
  const [product] = await database().query(
    `SELECT * FROM products WHERE merchant_id = ? AND (barcode = ? OR id IN (SELECT product_id FROM product_extra_barcodes WHERE barcode = ?)) ORDER BY status = 1 DESC, barcode = ? DESC, id LIMIT 1`,
    [database().currentMerchantIdStr, barcode, barcode, barcode],
  );
  return product ? Product.fromJson(product) : null;
}
