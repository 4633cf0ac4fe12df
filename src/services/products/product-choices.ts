/*
 * Offers the categories, units and suppliers that a product can have, and adds new ones by name.
 * One map tells for each kind its table, its name column, how its rows are read and what a new row
 * holds, so the functions are the same for all three. Adding looks for the name in the table first
 * and inserts only where it finds none, within one transaction.
 */
import { getProductCategories, getSuppliers } from '../../database/catalogue-accessors';
import { database } from '../../database/database-helper';
import type { Row, Values } from '../../database/executor';
import { storeChange } from '../../database/store-change';
import type { QueuedTable } from '../../models/sync-task';
import { localTimeText } from '../../utils/local-time';
import { attempt } from './attempt';
import { generateMnemonicCode } from './codes/mnemonic-code';

/** What a product is sorted under, measured in or bought from. */
export interface ProductChoice {
  id: number;
  name: string;
  /** Finds it besides its name. */
  mnemonic: string;
}

export type ChoiceKind = 'category' | 'unit' | 'supplier';

export interface NewChoice {
  name: string;
  sortOrder?: number;
  isShown?: boolean;
}

interface Source {
  table: QueuedTable;
  column: string;
  read: () => Promise<readonly Row[]>;
  /** What a new row holds besides its name. */
  rest: (choice: Required<NewChoice>) => Values;
}

const usualUnits = ['斤', '公斤', 'KG', '个', '件', '包', '箱', '瓶', '盒', '袋', '罐', '桶', 'g', 'ml', 'L', '份'];

/**
 * A kind takes from a new choice only what its rest function uses: units ignore isShown, and
 * suppliers ignore sortOrder.
 */
const sources: Readonly<Record<ChoiceKind, Source>> = {
  category: {
    table: 'product_categories',
    column: 'category_name',
    read: getProductCategories,
    rest: ({ sortOrder, isShown }) => ({ parent_id: 0, sort_order: sortOrder, status: isShown, is_deleted: 0 }),
  },
  unit: { table: 'product_units', column: 'unit_name', read: readUnits, rest: ({ sortOrder }) => ({ unit_type: '普通', sort_order: sortOrder, is_deleted: 0 }) },
  supplier: { table: 'suppliers', column: 'supplier_name', read: async () => (await getSuppliers()).toSorted(byName), rest: ({ isShown }) => ({ status: isShown }) },
};

export async function readChoices(kind: ChoiceKind): Promise<ProductChoice[]> {
  const { column, read } = sources[kind];
  const choices = (await read()).filter(({ is_deleted }) => !is_deleted).map((row) => {
    const name = String(row[column] ?? '');
    // A usual unit that is not stored has no mnemonic code, so one is made from its name here.
    return { id: Number(row.id), name, mnemonic: String(row.mnemonic_code || generateMnemonicCode(name)) };
  });
  return choices.filter(({ name }) => name);
}

/** The one of that name that is offered; made, here and at the server, where there is none. */
export async function findOrAddChoice(kind: ChoiceKind, choice: NewChoice): Promise<{ id: number; isNew: boolean }> {
  const { column, read } = sources[kind];
  // For units this list can hold usual ones that have no row. '公斤' may thus be answered with the
  // id -2 and nothing stored; a caller that needs a real row has to use addChoice.
  const offered = (await read()).find((row) => row[column] === choice.name && !row.is_deleted);
  return offered ? { id: Number(offered.id), isNew: false } : addChoice(kind, choice);
}

/** As it is stored: the usual units are offered without. */
export function addChoice(kind: ChoiceKind, { name, sortOrder = 1000, isShown = true }: NewChoice): Promise<{ id: number; isNew: boolean }> {
  const { table, column, rest } = sources[kind];
  return database().transaction(`new ${kind}`, async (txn) => {
    // Deleted categories and units don't count, so their name can be added again as a new row.
    // Suppliers are matched by name and merchant alone.
    const isAlive = kind === 'supplier' ? '' : 'AND COALESCE(is_deleted, 0) = 0';
    const [hidden] = await txn.query<{ id: number }>(`SELECT id FROM ${table} WHERE ${column} = ? AND ${database().getMerchantIdWhereClause()} ${isAlive}`, [name, ...database().getMerchantIdWhereArgs()]);
    // The row stays as it is: the sortOrder and isShown of this call have no effect on it.
    if (hidden) return { id: hidden.id, isNew: false };
    const now = localTimeText();
    const row = { merchant_id: database().currentMerchantIdStr, [column]: name, ...rest({ name, sortOrder, isShown }), created_at: now, updated_at: now };
    const { id } = await storeChange(txn, table, 'INSERT', row);
    return { id, isNew: true };
  });
}

/**
 * Compares by character codes and not by the rules of a language, so 'B' comes before 'a'.
 */
const byName = (one: Row, other: Row): number => (String(one.supplier_name) < String(other.supplier_name) ? -1 : 1);

/** A shop that has only added to the usual units goes on with those as well. */
async function readUnits(): Promise<Row[]> {
  const condition = `${database().getMerchantIdWhereClause()} AND COALESCE(is_deleted, 0) = 0`;
  const units = await attempt('读取单位失败', [], () =>
    database().query(`SELECT id, unit_name, mnemonic_code FROM product_units WHERE ${condition} ORDER BY sort_order, id`, database().getMerchantIdWhereArgs()),
  );
  // One usual unit among the stored ones is enough to leave the built-in list out. A shop that
  // stored only '打' gets it followed by all 16 usual units; one that stored '打' and '斤' gets just
  // those two.
  const hasUsual = units.some(({ unit_name }) => usualUnits.includes(String(unit_name)));
  // Negative ids mark units without a row, from -1 for '斤' to -16 for '份'. They follow the
  // position in the list, so reordering it changes them.
  return hasUsual ? units : [...units, ...usualUnits.map((unit_name, index) => ({ id: -1 - index, unit_name }))];
}
