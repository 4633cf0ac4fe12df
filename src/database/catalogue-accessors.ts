import { integer } from '../models/read-json';
import { supplierFields } from '../models/supplier';
import { debugLog } from '../utils/debug-logger';
import { localTimeText } from '../utils/local-time';
import { database } from './database-helper';
import type { Bindable, Row, Values } from './executor';
import { containing } from './like';

export interface ProductFilter {
  keyword?: string | null;
  /** All that are not taken off sale when absent. */
  status?: number | null;
}

/** What stands for a merchant whose id is no number, in columns that hold numbers. */
const noNumber = 0;

const defaultUnits: readonly Row[] = ['个', '斤', '件', '盒', '袋', '瓶', '包', '箱'].map((name, index) => ({ id: index + 1, unit_name: name, name }));

/** Categories in use, in their order. */
export const getProductCategories = (): Promise<Row[]> => activeRows('product_categories', 'sort_order');

export const getSuppliers = (): Promise<Row[]> => activeRows('suppliers', 'id');

/** A shop that has no units of its own yet gets the usual ones. */
export async function getUnits(): Promise<Row[]> {
  const units = await activeRows('product_units', 'sort_order, id');
  return units.length ? units : defaultUnits.map((unit) => ({ ...unit }));
}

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

type Sources = Readonly<Record<string, { from?: readonly string[]; otherwise: Bindable }>>;

const contact: Sources = { contact_person: { otherwise: '' }, phone: { otherwise: '' }, email: { otherwise: '' }, address: { otherwise: '' } };

const customerColumns: Sources = {
  wholesaler_name: { from: ['customer_name', 'wholesaler_name', 'name'], otherwise: '' },
  wholesaler_code: { from: ['customer_code', 'wholesaler_code'], otherwise: '' },
  ...contact,
  credit_limit: { otherwise: 0 },
  balance: { otherwise: 0 },
  status: { otherwise: 1 },
};

/** Keeps the local copy of a supplier that the server knows. Answers its id; null when it could not be stored. */
export const saveSupplier = (supplier: Values): Promise<number | null> => save('suppliers', supplierFields.sent(), supplier);

export const saveWholesaleCustomer = (customer: Values): Promise<number | null> => save('wholesalers', customerColumns, customer);

async function save(table: string, columns: Sources, record: Values): Promise<number | null> {
  await database().initialize();
  const given: Values = {};
  const whole: Values = {};
  for (const [column, { from = [column], otherwise }] of Object.entries(columns)) {
    const value = from.map((key) => record[key]).find((found) => found !== undefined && found !== null);
    if (value !== undefined) given[column] = value;
    whole[column] = value ?? otherwise;
  }
  const now = localTimeText();
  const id = integer(record.id);
  try {
    if (database().currentMerchantIdStr === null) throw new Error('商户ID为空');
    if (id === null && record.id) throw new TypeError(`no id: ${String(record.id)}`);
    return await database().transaction(`save ${table}`, async (txn) => {
      // A record that is here already keeps what the given one says nothing of: its debt, its credit limit.
      if (id && (await txn.update(table, { ...given, updated_at: now }, 'id = ?', [id]))) return id;
      const row = { ...whole, merchant_id: database().currentMerchantIdInt ?? noNumber, created_at: now, updated_at: now };
      return txn.insert(table, id ? { id, ...row } : row);
    });
  } catch (error) {
    debugLog(`⚠️ 保存 ${table} 失败: ${String(error)}`);
    return null;
  }
}
