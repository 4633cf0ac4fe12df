import { getProductCategories } from '../../database/catalogue-accessors';
import { currentId, database } from '../../database/database-helper';
import { Category } from '../../models/category';
import { localTimeText } from '../../utils/local-time';

const table = 'product_categories';

export const readCategories = async (): Promise<Category[]> => (await getProductCategories()).map(Category.fromJson).filter(({ isDeleted }) => !isDeleted);

/** Changes a category here, and at the server as soon as there is one. */
export function saveCategory(id: number, { name, sortOrder }: Pick<Category, 'name' | 'sortOrder'>): Promise<void> {
  return change(id, 'UPDATE', { category_name: name, sort_order: sortOrder });
}

export const deleteCategory = (id: number): Promise<void> => change(id, 'DELETE', { is_deleted: 1 });

function change(id: number, operation: 'UPDATE' | 'DELETE', columns: Record<string, string | number>): Promise<void> {
  return database().transaction('change category', async (txn) => {
    const current = currentId(table, id);
    const changed = { ...columns, updated_at: localTimeText() };
    await txn.update(table, changed, 'id = ?', [current]);
    await database().addToSyncQueue(table, current, operation, operation === 'DELETE' ? { id: current } : { id: current, ...changed }, { executor: txn });
  });
}

/** How many products would lose their category. Two of one name, of which one was imported, count as one. */
export async function productsInCategory(name: string): Promise<number> {
  const [row] = await database().query<{ count: number }>(
    `SELECT COUNT(*) AS count FROM products WHERE category_id IN (SELECT id FROM ${table} WHERE category_name = ?) AND (status IS NULL OR status != 0)`,
    [name],
  );
  return row!.count;
}
