/*
 * Reads the catalogue figures of the current merchant and judges them. `readDatabaseReport`
 * gathers rows and counts into one report, from which `diagnose` derives problems with their
 * suggestions, and `reportStatements` writes similar queries as text for use by hand. Products
 * count only with status 1, while categories are read whatever their status.
 */
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';

export interface CategoryFigures {
  id: number;
  category_name: string | null;
  status: number | null;
  sort_order: number | null;
  product_count: number;
}

export interface ProductFigures {
  id: number;
  product_name: string | null;
  barcode: string | null;
  category_id: number | null;
  retail_price: number | null;
}

export interface DatabaseReport {
  merchantId: string | null;
  categories: CategoryFigures[];
  /** The first hundred that are on sale. */
  products: ProductFigures[];
  /**
   * `filed` and `unfiled` add up to `products`; `enabled` and `empty` overlap, since an enabled
   * category can be empty.
   */
  counts: { products: number; filed: number; unfiled: number; categories: number; enabled: number; empty: number };
}

/**
 * Stands for "no merchant" through its null `merchantId`, and is also what the screen's state
 * begins with.
 */
export const emptyReport: DatabaseReport = {
  merchantId: null,
  categories: [],
  products: [],
  counts: { products: 0, filed: 0, unfiled: 0, categories: 0, enabled: 0, empty: 0 },
};

/** What the current merchant's file holds of the catalogue, for whoever looks why something does not show at the till. */
export async function readDatabaseReport(): Promise<DatabaseReport> {
  await database().initialize();
  const merchantId = database().currentMerchantIdStr;
  if (merchantId === null) return emptyReport;
  // The conditions on products belong to the join, not to WHERE: there they would drop categories
  // without products. Such a category keeps one row whose `p.id` is null, which COUNT passes over,
  // giving 0.
  const categories = await database().query<CategoryFigures>(
    `SELECT c.id, c.category_name, c.status, c.sort_order, COUNT(p.id) AS product_count FROM product_categories c
     LEFT JOIN products p ON p.category_id = c.id AND p.merchant_id = c.merchant_id AND p.status = 1
     WHERE c.merchant_id = ? GROUP BY c.id ORDER BY c.sort_order`,
    [merchantId],
  );
  const products = await database().query<ProductFigures>(
    'SELECT id, product_name, barcode, category_id, retail_price FROM products WHERE merchant_id = ? AND status = 1 LIMIT 100',
    [merchantId],
  );
  // COUNT of a column skips nulls, so `filed` is the number of products with a category id. These
  // totals have no LIMIT, unlike the rows above. A sum without GROUP BY answers one row even for
  // an empty table, hence `sum!`.
  const [sum] = await database().query<{ products: number; filed: number }>(
    'SELECT COUNT(*) AS products, COUNT(category_id) AS filed FROM products WHERE merchant_id = ? AND status = 1',
    [merchantId],
  );
  const counts = {
    ...sum!,
    unfiled: sum!.products - sum!.filed,
    categories: categories.length,
    enabled: categories.filter(({ status }) => status === 1).length,
    empty: categories.filter(({ product_count: count }) => !count).length,
  };
  return { merchantId, categories, products, counts };
}

/**
 * Asks SQLite itself for the file behind the open connection, so the answer follows a change of
 * merchant.
 */
export async function databasePath(): Promise<string> {
  const [main] = await database().query<{ file: string }>("SELECT file FROM pragma_database_list WHERE name = 'main'");
  return main!.file;
}

export interface Diagnosis {
  problems: string[];
  suggestions: string[];
}

/**
 * Each finding is a problem followed by one or more suggestions, so the two lists of the result
 * can differ in length. Findings keep the order of the checks.
 */
export function diagnose({ categories, products }: Pick<DatabaseReport, 'categories' | 'products'>): Diagnosis {
  const findings: [problem: string, ...suggestions: string[]][] = [];
  const synchronise = S('database_debug.do_sync');
  if (!categories.length) findings.push([S('database_debug.lacks_categories'), synchronise, S('database_debug.do_check_categories')]);
  if (!products.length) findings.push([S('database_debug.lacks_products'), synchronise]);
  const unfiled = products.filter(({ category_id: category }) => category === null).length;
  if (unfiled) findings.push([S('database_debug.has_unfiled', { count: unfiled }), S('database_debug.do_file')]);
  // Without products every category would be empty, which the finding about lacking products
  // already covers; so none are counted then.
  const empty = products.length ? categories.filter(({ product_count: count }) => !count).length : 0;
  if (empty) findings.push([S('database_debug.has_empty', { count: empty }), S('database_debug.do_fill')]);
  return { problems: findings.map(([problem]) => problem), suggestions: findings.flatMap(([, ...suggestions]) => suggestions) };
}

/**
 * One of three gives "33.3"; a total of 0 gives "0" instead of dividing by it.
 */
export const percentage = (count: number, total: number): string => (total ? ((count / total) * 100).toFixed(1) : '0');

/** The statements behind the figures, to be tried in a database tool. */
export function reportStatements(merchantId: string | null): string {
  // Begins with the bare column name so that the fourth query can put `c.` before it: merchant 12
  // gives `c.merchant_id = '12'`. Without a merchant the comparison is with 0.
  const merchant = `merchant_id = ${merchantId === null ? 0 : `'${merchantId}'`}`;
  return `-- 查询1: 总商品数
SELECT COUNT(*) as count FROM products
WHERE ${merchant} AND status = 1;

-- 查询2: 已关联分类的商品数
SELECT COUNT(*) as count FROM products
WHERE ${merchant} AND status = 1
  AND category_id IS NOT NULL;

-- 查询3: 未关联分类的商品数
SELECT COUNT(*) as count FROM products
WHERE ${merchant} AND status = 1
  AND category_id IS NULL;

-- 查询4: 每个分类的商品统计
SELECT c.id, c.category_name, c.status, COUNT(p.id) as product_count
FROM product_categories c
LEFT JOIN products p ON c.id = p.category_id
  AND p.merchant_id = c.merchant_id AND p.status = 1
WHERE c.${merchant}
GROUP BY c.id, c.category_name, c.status
ORDER BY c.sort_order ASC;

-- 查询5: 未分类的商品列表
SELECT id, product_name, barcode, retail_price FROM products
WHERE ${merchant} AND status = 1
  AND category_id IS NULL
LIMIT 20;`;
}
