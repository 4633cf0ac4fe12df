import { database } from '../../../database/database-helper';
import { containing } from '../../../database/like';

export type StockStatus = 'out_of_stock' | 'low_stock' | 'normal';
export type StockStats = Record<StockStatus | 'total', number>;

export interface StockAlertRow {
  id: number;
  product_name: string | null;
  barcode: string | null;
  plu_code: string | null;
  unit: string | null;
  retail_price: number | null;
  cost_price: number;
  product_image: string | null;
  stock_quantity: number;
  safety_stock: number;
  supplier_name: string | null;
  category_id: number | null;
  category_name: string | null;
}

const listedAtMost = 200;

/** Only products with a safety stock take part, and no second codes, whose goods lie elsewhere; the low-stock list of the catalogue judges by another rule. */
const watchedProducts = (): string => `WITH watched AS (
  SELECT *, CASE WHEN COALESCE(current_stock, 0) <= 0 THEN 0 WHEN current_stock <= safety_stock THEN 1 ELSE 2 END AS state
  FROM products WHERE ${database().getMerchantIdWhereClause()} AND status = 1 AND safety_stock > 0 AND COALESCE(master_product_barcode, '') = ''
)`;

/** In the order of the numbers that the query gives them. */
const states: readonly StockStatus[] = ['out_of_stock', 'low_stock', 'normal'];

/** Tells which products have run out or are running low; throws where they can't be read. */
export class StockAlertService {
  /** The scarcest first; all states when none is given. */
  getStockAlertProducts(status: StockStatus | null = null, search: string | null = null): Promise<StockAlertRow[]> {
    const conditions = [...(status ? ['p.state = ?'] : []), ...(search ? ["(p.product_name LIKE ? ESCAPE '\\' OR p.barcode LIKE ? ESCAPE '\\' OR p.plu_code LIKE ? ESCAPE '\\')"] : [])];
    const args = [...(status ? [states.indexOf(status)] : []), ...(search ? Array<string>(3).fill(containing(search)) : [])];
    return database().query<StockAlertRow>(
      `${watchedProducts()}
       SELECT p.id, p.product_name, p.barcode, p.plu_code, p.unit, p.retail_price, CASE WHEN p.cost_price > 0 THEN p.cost_price ELSE COALESCE(p.purchase_price, 0) END AS cost_price,
         p.product_image, COALESCE(p.current_stock, 0) AS stock_quantity, p.safety_stock, p.supplier_name, p.category_id, c.category_name
       FROM watched p LEFT JOIN product_categories c ON c.id = p.category_id
       ${conditions.length ? `WHERE ${conditions.join(' AND ')}` : ''}
       ORDER BY p.state, p.current_stock, p.id LIMIT ?`,
      [...database().getMerchantIdWhereArgs(), ...args, listedAtMost],
    );
  }

  async getStockAlertStats(): Promise<StockStats> {
    const stats: StockStats = { out_of_stock: 0, low_stock: 0, normal: 0, total: 0 };
    for (const { state, count } of await database().query<{ state: number; count: number }>(`${watchedProducts()} SELECT state, COUNT(*) AS count FROM watched GROUP BY state`, database().getMerchantIdWhereArgs())) {
      stats[states[state]!] = count;
      stats.total += count;
    }
    return stats;
  }
}
