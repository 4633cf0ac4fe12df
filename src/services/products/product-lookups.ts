import { getProductCount, getProducts as getProductRows } from '../../database/catalogue-accessors';
import { currentId, database } from '../../database/database-helper';
import type { Bindable, Row } from '../../database/executor';
import { containing } from '../../database/like';
import { Product } from '../../models/product';
import { attempt } from './attempt';

export interface ProductPage {
  products: Product[];
  /** How many there are in all. */
  total: number;
  page: number;
  pageSize: number;
  totalPages: number;
}

/** The newest products; those that are not taken off sale when no status is given. */
export function getProducts({ keyword, pageSize = 50, status }: { keyword?: string; pageSize?: number; status?: number } = {}): Promise<ProductPage> {
  const page = { products: [], total: 0, page: 1, pageSize, totalPages: 0 };
  return attempt('获取商品列表失败', page, async () => {
    const filter = { keyword, status };
    const total = await getProductCount(filter);
    const rows = await getProductRows(filter, pageSize);
    return { ...page, products: Product.fromRows(rows), total, totalPages: Math.ceil(total / pageSize) };
  });
}

const withCategory = 'SELECT p.*, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id';

/** By its own barcode, else by one of its further ones. */
export function getProductByBarcode(code: string): Promise<Product | null> {
  return attempt('根据条码获取商品失败', null, async () => {
    const merchantId = database().currentMerchantIdStr;
    const own = await first(`${withCategory} WHERE p.barcode = ? AND p.merchant_id = ? AND p.status = 1 ORDER BY p.id`, [code, merchantId]);
    if (own) return own;
    return first(`${withCategory} JOIN product_extra_barcodes e ON e.product_id = p.id WHERE e.barcode = ? AND p.merchant_id = ? AND p.status = 1 ORDER BY p.id`, [code, merchantId]);
  });
}

/** The name of goods that were taken off sale, and keep their barcode. */
export async function nameOffSale(barcode: string): Promise<string | null> {
  const [row] = await database().query<{ name: string }>("SELECT COALESCE(product_name, '') AS name FROM products WHERE barcode = ? AND merchant_id = ? AND status <> 1 AND is_absent = 0", [barcode, database().currentMerchantIdStr]);
  return row?.name ?? null;
}

export const getProductById = (id: number): Promise<Product | null> => attempt('根据ID获取商品失败', null, () => first('SELECT * FROM products WHERE id = ? AND status = 1', [currentId('products', id)]));

/** Scales write a PLU with leading zeros, or without. */
export async function getProductByPluCode(plu: string): Promise<Product | null> {
  const code = plu.trim();
  if (!code) return null;
  const number = /^\d+$/.test(code) ? Number(code) : null;
  const condition = "p.merchant_id = ? AND p.status = 1 AND p.plu_code <> '' AND (p.plu_code = ? OR CAST(p.plu_code AS INTEGER) = ?)";
  return attempt('根据PLU码获取商品失败', null, () => first(`${withCategory} WHERE ${condition}`, [database().currentMerchantIdStr, code, number]));
}

/** The sub code of a product: it sells from the master's stock. */
export const getSubProductByMasterBarcode = (barcode: string): Promise<Product | null> => attempt('根据主商品条码查询副码商品失败', null, () => linkedBy('master_product_barcode', barcode));

/** The package one level above. */
export const getLargeProductBySmallBarcode = (barcode: string): Promise<Product | null> => attempt('根据小包装条码查询大包装商品失败', null, () => linkedBy('small_package_barcode', barcode));

export async function searchProducts(keyword: string, limit: number): Promise<Product[]> {
  if (!keyword) return [];
  const fields = ['product_name', 'barcode', 'plu_code', 'mnemonic_code'];
  const matches = fields.map((field) => `${field} LIKE ? ESCAPE '\\'`).join(' OR ');
  return attempt('搜索商品失败', [], async () => {
    const args = [...database().getMerchantIdWhereArgs(), ...fields.map(() => containing(keyword)), limit];
    const rows = await database().query(`SELECT * FROM products WHERE status = 1 AND ${database().getMerchantIdWhereClause()} AND (${matches}) ORDER BY product_name LIMIT ?`, args);
    return Product.fromRows(rows);
  });
}

/** At or below the safety stock, which is 10 where a product has none. The stock alerts judge by other rules. */
export const getLowStockProducts = (): Promise<Product[]> =>
  attempt('获取低库存商品失败', [], async () =>
    Product.fromRows(await database().query('SELECT * FROM products WHERE status = 1 AND current_stock <= COALESCE(safety_stock, 10) ORDER BY current_stock')),
  );

const linkedBy = (column: string, barcode: string): Promise<Product | null> =>
  first(`SELECT * FROM products WHERE ${column} = ? AND merchant_id = ? AND status = 1 ORDER BY id`, [barcode, database().currentMerchantIdStr]);

async function first(sql: string, args: readonly Bindable[]): Promise<Product | null> {
  const [row] = await database().query<Row>(`${sql} LIMIT 1`, args);
  return row ? Product.fromJson(row) : null;
}
