import { getProductCategories } from '../../database/catalogue-accessors';
import { database } from '../../database/database-helper';
import type { Row, Values } from '../../database/executor';
import { storeChange } from '../../database/store-change';
import { Category } from '../../models/category';
import type { QueuedTable } from '../../models/sync-task';
import type { TextKey } from '../../l10n/text-keys';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';

/** What a shop sorts its goods under, and measures them in: two lists that are kept alike. */
export type GroupKind = 'category' | 'unit';

export const unitTypes = ['普通', '称重'] as const;
export type UnitType = (typeof unitTypes)[number];

export interface Group {
  id: number;
  name: string;
  sortOrder: number;
  /** Of a unit. It is only kept: what is weighed is told by the unit's name. */
  unitType: UnitType;
  updatedAt: string;
}

interface Source {
  table: QueuedTable;
  name: string;
  /** Which rows are shown. */
  isShown: string;
  isAllowed: () => boolean;
  right: TextKey;
  /** Which products of those on sale are meant by a name. */
  users: string;
}

const sources: Readonly<Record<GroupKind, Source>> = {
  category: {
    table: 'product_categories',
    name: 'category_name',
    isShown: 'status = 1',
    isAllowed: () => shared(PermissionService).canManageCategory,
    right: 'rights.edit_categories',
    // Two of one name, of which one was imported, count as one.
    users: 'category_id IN (SELECT id FROM product_categories WHERE category_name = ?)',
  },
  unit: {
    table: 'product_units',
    name: 'unit_name',
    isShown: '1',
    isAllowed: () => shared(PermissionService).canEditProduct,
    right: 'rights.edit_product',
    users: 'unit = ?',
  },
};

export const readCategories = async (): Promise<Category[]> => (await getProductCategories()).map(Category.fromJson).filter(({ isDeleted }) => !isDeleted);

/** For whoever keeps them. Throws where they cannot be read. */
export async function readGroups(kind: GroupKind): Promise<Group[]> {
  const { table, name, isShown } = sources[kind];
  const rows = await database().query<Row & { id: number }>(`SELECT * FROM ${table} WHERE ${isShown} AND COALESCE(is_deleted, 0) = 0 ORDER BY sort_order, id`);
  return rows.map((row) => ({
    id: row.id,
    name: String(row[name] ?? ''),
    sortOrder: Number(row.sort_order) || 0,
    unitType: /^(称重|weight)$/i.test(String(row.unit_type)) ? '称重' : '普通',
    updatedAt: String(row.updated_at),
  }));
}

export const mayKeep = (kind: GroupKind): boolean => sources[kind].isAllowed();

/** What whoever works here lacks where `mayKeep` says no. */
export const rightToKeep = (kind: GroupKind): TextKey => sources[kind].right;

export const saveGroup = (kind: GroupKind, { id, name, sortOrder, unitType }: Omit<Group, 'updatedAt'>): Promise<void> =>
  change(kind, 'UPDATE', { id, [sources[kind].name]: name, sort_order: sortOrder, ...(kind === 'unit' ? { unit_type: unitType } : {}) });

export const deleteGroup = (kind: GroupKind, id: number): Promise<void> => change(kind, 'DELETE', { id, is_deleted: 1 });

/** Here, and at the server as soon as there is one. Throws `NotAllowed` where the right is missing; a new one needs none. */
async function change(kind: GroupKind, operation: 'UPDATE' | 'DELETE', group: Values & { id: number }): Promise<void> {
  const { table, right } = sources[kind];
  if (!mayKeep(kind)) throw new NotAllowed(right);
  await database().transaction(`change ${kind}`, async (txn) => void (await storeChange(txn, table, operation, { ...group, updated_at: localTimeText() })));
}

/** How many products would be left without it. */
export async function productsInGroup(kind: GroupKind, name: string): Promise<number> {
  const [row] = await database().query<{ count: number }>(`SELECT COUNT(*) AS count FROM products WHERE ${sources[kind].users} AND (status IS NULL OR status != 0)`, [name]);
  return row!.count;
}
