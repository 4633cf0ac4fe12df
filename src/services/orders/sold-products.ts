import { database } from '../../database/database-helper';
import { places } from '../../database/executor';
import type { OrderItem } from '../../models/order';
import { integer, real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';

/** What the shelves tell of a product today that was sold once. */
export interface SoldProduct {
  image: string | null;
  retailPrice: number | null;
}

/** By the product's id; those that are gone, and goods that never were on a shelf, are missing. */
export async function soldProducts(lines: readonly OrderItem[]): Promise<Map<number, SoldProduct>> {
  const ids = [...new Set(lines.map(({ productId }) => productId))].filter((id) => id > 0);
  if (!ids.length) return new Map();
  try {
    const rows = await database().query(`SELECT id, product_image, retail_price FROM products WHERE id IN (${places(ids)})`, ids);
    return new Map(rows.map((row) => [integer(row.id)!, { image: text(row.product_image), retailPrice: real(row.retail_price) }]));
  } catch (error) {
    debugLog(`加载商品图片失败: ${String(error)}`);
    return new Map();
  }
}
