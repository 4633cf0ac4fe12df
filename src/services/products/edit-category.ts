import { getProductCategories } from '../../database/catalogue-accessors';
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { storeChange } from '../../database/store-change';
import { Category } from '../../models/category';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';

const table = 'product_categories';

export const readCategories = async (): Promise<Category[]> => (await getProductCategories()).map(Category.fromJson).filter(({ isDeleted }) => !isDeleted);

/** Changes a category here, and at the server as soon as there is one. */
export const saveCategory = (id: number, { name, sortOrder }: Pick<Category, 'name' | 'sortOrder'>): Promise<void> => change('UPDATE', { id, category_name: name, sort_order: sortOrder });

export const deleteCategory = (id: number): Promise<void> => change('DELETE', { id, is_deleted: 1 });

/** Throws `NotAllowed` where the right is missing; a new category needs none. */
async function change(operation: 'UPDATE' | 'DELETE', category: Values & { id: number }): Promise<void> {
  if (!shared(PermissionService).canManageCategory) throw new NotAllowed('分类管理');
  await database().transaction('change category', async (txn) => void (await storeChange(txn, table, operation, { ...category, updated_at: localTimeText() })));
}

/** How many products would lose their category. Two of one name, of which one was imported, count as one. */
export async function productsInCategory(name: string): Promise<number> {
  const [row] = await database().query<{ count: number }>(
    `SELECT COUNT(*) AS count FROM products WHERE category_id IN (SELECT id FROM ${table} WHERE category_name = ?) AND (status IS NULL OR status != 0)`,
    [name],
  );
  return row!.count;
}
