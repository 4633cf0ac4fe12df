import { database } from '../../database/database-helper';
import { Category } from '../../models/category';

/** The categories under which a till sells, in the shop's order. */
export async function readCategories(): Promise<Category[]> {
  const rows = await database().query(
    `SELECT * FROM product_categories WHERE ${database().getMerchantIdWhereClause()} AND status = 1 AND COALESCE(is_deleted, 0) = 0 ORDER BY sort_order, id`,
    database().getMerchantIdWhereArgs(),
  );
  return rows.map(Category.fromJson);
}
