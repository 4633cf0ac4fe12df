import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Bindable } from '../../database/executor';
import { Money } from '../../utils/money';
import { eachMonth } from './each-month';
import type { Period } from '../shifts/takings';

/** What was sold of a product, of a category, or of what one supplier delivers. Amounts are in cents; what came back counts no more. */
export interface SoldGoods {
  name: string;
  barcode: string;
  quantity: number;
  sales: number;
  cost: number;
  /** Different products. */
  products: number;
  /** Of categories and suppliers only where it was asked for. */
  orders: number;
}

export type GoodsGroup = 'product' | 'category' | 'supplier';

/** Of a line, what the customer has kept. */
const kept = '(item.quantity - COALESCE(item.refunded_quantity, 0))';
/** A gift brings nothing, and costs what it costs. */
const sales = `CASE WHEN item.is_gift = 1 THEN 0 WHEN item.refunded_quantity > 0 THEN ROUND(item.subtotal * ${kept} / item.quantity, 2) ELSE item.subtotal END`;
const purchasePrice = 'CASE WHEN product.purchase_price > 0 THEN product.purchase_price ELSE 0 END';
export const costOfLine = `${kept} * CASE WHEN item.cost_price > 0 THEN item.cost_price ELSE ${purchasePrice} END`;

const inPeriod = 'sale.created_at >= ? AND sale.created_at < ?';
/** Which orders count: those that were paid, or those too that are still to be paid for. Both take the bounds of the time. */
const isSold = `${inPeriod} AND +sale.payment_status = 'paid'`;
export const isSoldOrOwed = `${inPeriod} AND (+sale.payment_status IN ('paid', 'completed') OR sale.payment_status = 'pending' AND sale.payment_method IS 'credit')`;

type Counted = 'orders' | 'lines';

/** One row for each product and name. Nobody but a report of products asks for their orders, which take their time to tell apart. */
const sumsOf = (lines: string, counted: Counted, sign = ''): string => `
  SELECT item.product_id, item.product_name, ${sign}TOTAL(${kept}) AS quantity, ${sign}TOTAL(${sales}) AS sales, ${sign}COUNT(${counted === 'orders' ? 'DISTINCT item.order_id' : '*'}) AS orders,
    ${sign}TOTAL(CASE WHEN item.cost_price > 0 THEN item.cost_price * ${kept} END) AS known, ${sign}TOTAL(CASE WHEN item.cost_price > 0 THEN 0 ELSE ${kept} END) AS uncosted
  FROM ${lines} GROUP BY 1, 2`;

const sumsByOrder = (counted: Counted, counts: string): string => sumsOf(`orders sale CROSS JOIN order_items item ON item.order_id = sale.id WHERE ${counts}`, counted);

/**
 * The index has the lines of each product together, so that a year's need no sorting. The plus sign keeps to it. What
 * belongs to no sale is taken off again: it is little, and to ask of each line whether it does takes as long as to add them all up.
 * Rounded, because half a cent must not come out as a little less.
 */
const sumsByProduct = (counted: Counted, counts: string): string => `
  SELECT product_id, product_name, ${['quantity', 'sales', 'orders', 'known', 'uncosted'].map((column) => `ROUND(SUM(${column}), 6) AS ${column}`).join(', ')}
  FROM (
    ${sumsOf('order_items item WHERE +item.order_id BETWEEN ? AND ?', counted)}
    UNION ALL ${sumsOf(`(SELECT id FROM orders sale WHERE id BETWEEN ? AND ? AND (${counts}) IS NOT TRUE) other CROSS JOIN order_items item ON item.order_id = other.id`, counted, '-')}
  ) GROUP BY 1, 2 HAVING SUM(orders) > 0`;

/** Only these rows, and not every line, have to look the product up. */
const productQuery = (sums: string, condition: string): string => `
  SELECT sums.*, known + uncosted * ${purchasePrice} AS cost, product.barcode, product.unit, product.supplier_id, product.supplier_name, category.id AS category_id, category.category_name
  FROM (${sums}) sums LEFT JOIN products product ON product.id = sums.product_id LEFT JOIN product_categories category ON category.id = product.category_id ${condition}`;

interface ProductSums extends Pick<SoldGoods, 'quantity' | 'sales' | 'cost' | 'orders'> {
  product_id: number | null;
  product_name: string | null;
  barcode: string | null;
  unit: string | null;
  category_id: number | null;
  category_name: string | null;
  supplier_id: number | null;
  supplier_name: string | null;
}

const keyColumns = { product: ['product_id', 'product_name'], category: ['category_id', 'category_name'], supplier: ['supplier_id', 'supplier_name'] } as const;
const unnamed: Readonly<Record<GoodsGroup, string>> = { product: '未知商品', category: '未分类', supplier: '无供应商' };

interface GoodsOptions {
  /** A part of a product's name or barcode. */
  search?: string;
  countsOrders?: boolean;
  signal?: AbortSignal;
}

/** The best sellers first. */
export async function readSoldGoods(period: Period, by: GoodsGroup, { search = '', countsOrders = false, signal }: GoodsOptions = {}): Promise<SoldGoods[]> {
  const groups = new Map<string, SoldGoods>();
  const groupOf = new Map<number, SoldGoods>();
  for (const product of await readProducts<ProductSums>(period, { search, counted: by === 'product' ? 'orders' : 'lines' })) {
    const [id, name] = keyColumns[by].map((column) => product[column]);
    const key = `${id}|${name}`;
    const group = groups.get(key) ?? { name: String(name ?? unnamed[by]), barcode: (by === 'product' && product.barcode) || '', quantity: 0, sales: 0, cost: 0, products: 0, orders: 0 };
    groups.set(key, group);
    for (const column of ['quantity', 'sales', 'cost'] as const) group[column] += product[column];
    if (by === 'product') group.orders = product.orders;
    // One that was renamed has two rows.
    const number = product.product_id ?? 0;
    if (!groupOf.has(number)) group.products++;
    groupOf.set(number, group);
  }
  if (by !== 'product' && countsOrders) await countOrders(period, groupOf, signal);
  return [...groups.values()]
    .map((group) => ({ ...group, quantity: Math.round(group.quantity * 1000) / 1000, sales: Money.yuanToCents(group.sales), cost: Money.yuanToCents(group.cost) }))
    .sort((one, other) => other.sales - one.sales);
}

export interface BestSellers {
  /** Of all that was sold, in cents. */
  cost: number;
  /** Different products. */
  products: number;
  best: readonly (Pick<SoldGoods, 'name' | 'quantity' | 'sales'> & { unit: string })[];
}

/** So many of a trader's best sellers, who is still owed for some of them. The others stay in the database. */
export async function readBestSellers(period: Period, most: number): Promise<BestSellers> {
  // Goods that all came back are none of them. Their rows come last, since the first one tells what all of them cost.
  const isLeft = 'ROUND(quantity, 3) <> 0 OR ROUND(sales, 2) <> 0';
  const ranked = (products: string): string => `
    SELECT *, TOTAL(cost) OVER () AS allCost, SUM(isLeft) OVER () AS products FROM (SELECT *, ${isLeft} AS isLeft FROM (${products}))
    ORDER BY isLeft DESC, sales DESC LIMIT ${most}`;
  const rows = await readProducts<ProductSums & { allCost: number; products: number; isLeft: number }>(period, { counted: 'lines', counts: isSoldOrOwed, ranked });
  const best = rows.filter(({ isLeft }) => isLeft).map(({ product_name: name, unit, quantity, sales }) => ({ name: name ?? '', unit: unit ?? '', quantity: Math.round(quantity * 1000) / 1000, sales: Money.yuanToCents(sales) }));
  return { cost: Money.yuanToCents(rows[0]?.allCost ?? 0), products: rows[0]?.products ?? 0, best };
}

interface ProductsQuestion {
  search?: string;
  counted: Counted;
  /** Which orders count. */
  counts?: string;
  /** What is done to the query of all products. */
  ranked?: (products: string) => string;
}

async function readProducts<Row extends ProductSums>({ from, until }: Period, { search = '', counted, counts = isSold, ranked = (products) => products }: ProductsQuestion): Promise<Row[]> {
  const bounds = [dayjs(from).unix(), dayjs(until).unix()];
  const condition = search ? 'WHERE sums.product_name LIKE ? OR product.barcode LIKE ?' : '';
  const args = search ? [`%${search}%`, `%${search}%`] : [];
  const read = (sums: string, bounds: readonly Bindable[]): Promise<Row[]> => database().query<Row>(ranked(productQuery(sums, condition)), [...bounds, ...args]);
  if (dayjs(until).diff(from, 'day') <= 31) return read(sumsByOrder(counted, counts), bounds);
  const [ids] = await database().query<{ first: number | null; last: number | null }>('SELECT MIN(id) AS first, MAX(id) AS last FROM orders WHERE created_at >= ? AND created_at < ?', bounds);
  return read(sumsByProduct(counted, counts), [ids!.first, ids!.last, ids!.first, ids!.last, ...bounds]);
}

/**
 * An order counts once for each group that it has something of. To sort the lines of a year for that takes SQLite longer
 * than all sums: it only tells which products went together.
 */
async function countOrders(period: Period, groupOf: ReadonlyMap<number, SoldGoods>, signal?: AbortSignal): Promise<void> {
  const products = '(SELECT group_concat(COALESCE(product_id, 0)) FROM order_items WHERE order_id = sale.id)';
  const sql = `SELECT group_concat(${products}, ';') AS orders FROM orders sale WHERE ${isSold}`;
  const countedIn = new Map<SoldGoods, number>();
  let order = 0;
  await eachMonth<{ orders: string | null }>({ period, sql, signal }, ({ orders }) => {
    if (!orders) return;
    // Read sign by sign: to take such a text apart takes ten times as long.
    let product = 0;
    for (let place = 0; place <= orders.length; place++) {
      const digit = orders.charCodeAt(place) - 48;
      if (digit >= 0 && digit <= 9) {
        product = product * 10 + digit;
        continue;
      }
      const group = groupOf.get(product);
      if (group && countedIn.get(group) !== order) {
        countedIn.set(group, order);
        group.orders++;
      }
      product = 0;
      if (orders[place] !== ',') order++;
    }
  });
}
