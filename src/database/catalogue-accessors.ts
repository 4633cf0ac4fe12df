import { debugLog } from '../utils/debug-logger';
import { database } from './database-helper';
import type { Bindable, Row } from './executor';
import { containing } from './like';

export interface ProductFilter {
  keyword?: string | null;
  /** All that are not taken off sale when absent. */
  status?: number | null;
}

/** What stands for a merchant whose id is no number, in columns that hold numbers. */
const noNumber = 0;

/** Categories in use, in their order. */
export const getProductCategories = (): Promise<Row[]> => activeRows('product_categories', 'sort_order');

export const getSuppliers = (): Promise<Row[]> => activeRows('suppliers', 'id');

/** Products with the name of their category, the newest first. */
export function getProducts(filter: ProductFilter, limit: number, offset = 0): Promise<Row[]> {
  const { where, args } = productConditions(filter);
  return database().query(
    `SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON p.category_id = c.id WHERE ${where} ORDER BY p.id DESC LIMIT ? OFFSET ?`,
    [...args, limit, offset],
  );
}

export async function getProductCount(filter: ProductFilter): Promise<number> {
  const { where, args } = productConditions(filter);
  const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count FROM products p WHERE ${where}`, args);
  return row!.count;
}

function productConditions({ keyword, status }: ProductFilter): { where: string; args: Bindable[] } {
  const conditions = ['p.merchant_id = ?', status == null ? '(p.status IS NULL OR p.status != 0)' : 'p.status = ?'];
  const args: Bindable[] = [database().currentMerchantIdStr, ...(status == null ? [] : [status])];
  if (keyword) {
    conditions.push("(p.product_name LIKE ? ESCAPE '\\' OR p.product_code LIKE ? ESCAPE '\\' OR p.barcode LIKE ? ESCAPE '\\')");
    args.push(...Array<string>(3).fill(containing(keyword)));
  }
  return { where: conditions.join(' AND '), args };
}

/** A table that cannot be read leaves its list empty; a file that does not open is the caller's to tell. */
async function activeRows(table: string, order: string): Promise<Row[]> {
  await database().initialize();
  const { currentMerchantIdStr: merchantId, currentMerchantIdInt: number } = database();
  try {
    if (merchantId === null) throw new Error('商户ID为空');
    return await database().query(`SELECT * FROM ${table} WHERE ${database().getMerchantIdWhereClause()} AND status = 1 ORDER BY ${order}`, [merchantId, number ?? noNumber]);
  } catch (error) {
    debugLog(`⚠️ 读取 ${table} 失败: ${String(error)}`);
    return [];
  }
}
