import { database } from '../../database/database-helper';
import type { ScalePluItem } from '../../models/label-scale';
import { Money } from '../../utils/money';
import { fromKilograms } from '../../utils/weight-units';

/** What label scales and shelf labels show of a product. */
export interface ScaleProductRow {
  id: number;
  product_name: string | null;
  barcode: string | null;
  plu_code: string;
  retail_price: number | string | null;
  unit: string | null;
  unit_name: string | null;
  product_type: string | null;
  is_weighed: number | string | null;
  category_id: number | null;
  category_name: string | null;
  brand: string | null;
  origin: string | null;
  specifications: string | null;
  supplier_name: string | null;
}

const columns = 'id product_name barcode plu_code retail_price unit unit_name product_type is_weighed category_id brand origin specifications supplier_name';

/**
 * Every product with a number that label scales can hold. Of those that share one, the product that the till sells by it
 * comes last: the newest on sale.
 */
const numbered = `SELECT ${columns.split(' ').map((column) => `p.${column}`).join(', ')}, c.category_name FROM products p LEFT JOIN product_categories c ON c.id = p.category_id
  WHERE p.plu_code <> '' AND CAST(p.plu_code AS INTEGER) BETWEEN 1 AND 9999 ORDER BY CAST(p.plu_code AS INTEGER), p.status = 1, p.id`;

const weighedUnits = new Set(['kg', '公斤', 'g', '克', '斤', '两', '份']);

const hasUnit = (unit: string | null): boolean => weighedUnits.has(unit?.toLowerCase() ?? '');

/** Whether goods are weighed or portioned at a label scale. */
const isScaleSyncProduct = ({ product_type, is_weighed, unit, unit_name }: ScaleProductRow): boolean =>
  product_type === 'weight' || product_type === 'count' || String(is_weighed) === '1' || hasUnit(unit) || hasUnit(unit_name);

/** Slice by slice: there may be thousands, and a cashier sells meanwhile. */
async function readNumbered(): Promise<ScaleProductRow[]> {
  const connection = await database().database();
  const all: ScaleProductRow[] = [];
  for await (const rows of connection.slices<ScaleProductRow>(numbered)) all.push(...rows);
  return all;
}

/** The products for shelf labels, in the order of their numbers. */
export const readNumberedProducts = async (): Promise<ScaleProductRow[]> => (await readNumbered()).filter(isScaleSyncProduct);

/** The products for label scales, in the order of their numbers: one for each, since a scale holds no more. */
export async function readScaleProducts(): Promise<ScaleProductRow[]> {
  const byNumber = new Map<number, ScaleProductRow>();
  for (const row of await readNumbered()) if (/^\d+$/.test(row.plu_code)) byNumber.set(Number(row.plu_code), row);
  return [...byNumber.values()].filter(isScaleSyncProduct);
}

export const getProductsForSync = async (): Promise<ScalePluItem[]> => (await readScaleProducts()).map(itemOf);

/** A scale prices by the kilogram, whatever unit the till sells by. */
function itemOf({ id, plu_code, barcode, retail_price, product_name, category_id, product_type, ...row }: ScaleProductRow): ScalePluItem {
  const price = Number(retail_price) || 0;
  const unit = row.unit_name || row.unit;
  const isCounted = product_type === 'count' || unit === '份';
  return {
    productId: id,
    plu: Number(plu_code),
    barcode: barcode ?? '',
    price: isCounted ? price : Money.centsToYuan(Money.yuanToCents(price * fromKilograms(1, unit))),
    commodityName: product_name ?? '',
    type: isCounted ? 1 : 0,
    unit: isCounted ? '份' : 'kg',
    categoryCode: category_id === null ? null : String(category_id),
  };
}
