import { Money } from '../../utils/money';
import { eachMonth } from './each-month';
import type { Period } from './takings';

/** What was sold of a product, of a category, or of what one supplier delivers. Amounts are in cents; what came back counts no more. */
export interface SoldGoods {
  name: string;
  barcode: string;
  quantity: number;
  sales: number;
  cost: number;
  /** Different products. */
  products: number;
  orders: number;
}

export type GoodsGroup = 'product' | 'category' | 'supplier';

/** Of a line, what the customer has kept. */
const kept = '(item.quantity - COALESCE(item.refunded_quantity, 0))';
/** A gift brings nothing, and costs what it costs. */
const sales = `CASE WHEN item.is_gift = 1 THEN 0 WHEN item.refunded_quantity > 0 THEN ROUND(item.subtotal * ${kept} / item.quantity, 2) ELSE item.subtotal END`;
const purchasePrice = 'CASE WHEN product.purchase_price > 0 THEN product.purchase_price ELSE 0 END';
export const costOfLine = `${kept} * CASE WHEN item.cost_price > 0 THEN item.cost_price ELSE ${purchasePrice} END`;

const lines = 'orders sale CROSS JOIN order_items item ON item.order_id = sale.id';
const inPeriod = "sale.created_at >= ? AND sale.created_at < ? AND +sale.payment_status = 'paid'";

/** Of each product's sums only one has to look the product up: there are far more lines than products. */
const productQuery = `
  SELECT sums.*, sums.id AS products, product.barcode, known + uncosted * ${purchasePrice} AS cost
  FROM (
    SELECT item.product_id AS id, item.product_name AS name, TOTAL(${kept}) AS quantity, TOTAL(${sales}) AS sales, COUNT(DISTINCT item.order_id) AS orders,
      TOTAL(CASE WHEN item.cost_price > 0 THEN item.cost_price * ${kept} END) AS known, TOTAL(CASE WHEN item.cost_price > 0 THEN 0 ELSE ${kept} END) AS uncosted
    FROM ${lines} WHERE ${inPeriod} GROUP BY 1, 2
  ) sums LEFT JOIN products product ON product.id = sums.id`;

/** The limit keeps the inner query apart: what is sorted into groups are few, finished figures. */
const groupQuery = (id: string, name: string): string => `
  SELECT id, name, TOTAL(quantity) AS quantity, TOTAL(sales) AS sales, TOTAL(cost) AS cost, COUNT(DISTINCT order_id) AS orders, group_concat(DISTINCT product_id) AS products
  FROM (
    SELECT ${id} AS id, ${name} AS name, item.order_id, item.product_id, ${kept} AS quantity, ${sales} AS sales, ${costOfLine} AS cost
    FROM ${lines} LEFT JOIN products product ON product.id = item.product_id WHERE ${inPeriod} LIMIT -1
  ) GROUP BY 1, 2`;

const queries: Readonly<Record<GoodsGroup, string>> = {
  product: productQuery,
  category: `SELECT sums.id, category.category_name AS name, quantity, sales, cost, orders, products FROM (${groupQuery('CASE WHEN product.category_id IN (SELECT id FROM product_categories) THEN product.category_id END', 'NULL')}) sums
    LEFT JOIN product_categories category ON category.id = sums.id`,
  supplier: groupQuery('product.supplier_id', 'product.supplier_name'),
};

const unnamed: Readonly<Record<GoodsGroup, string>> = { product: '未知商品', category: '未分类', supplier: '无供应商' };

interface Sums extends Pick<SoldGoods, 'quantity' | 'sales' | 'cost' | 'orders'> {
  id: number | null;
  name: string | null;
  barcode?: string | null;
}

interface GoodsOptions {
  /** A part of a product's name or barcode. */
  search?: string;
  signal?: AbortSignal;
}

/** The best sellers first. */
export async function readSoldGoods(period: Period, by: GoodsGroup, { search = '', signal }: GoodsOptions = {}): Promise<SoldGoods[]> {
  const groups = new Map<string, { sums: Sums; products: Set<string> }>();
  const sql = search ? `${productQuery} WHERE sums.name LIKE ? OR product.barcode LIKE ?` : queries[by];
  const args = search ? [`%${search}%`, `%${search}%`] : [];
  await eachMonth<Sums & { products: string | number | null }>({ period, sql, args, signal }, ({ products, ...sums }) => {
    const key = `${sums.id}|${sums.name}`;
    const group = groups.get(key) ?? { sums: { ...sums, quantity: 0, sales: 0, cost: 0, orders: 0 }, products: new Set() };
    groups.set(key, group);
    for (const column of ['quantity', 'sales', 'cost', 'orders'] as const) group.sums[column] += sums[column];
    for (const product of String(products ?? '').split(',')) if (product) group.products.add(product);
  });
  return [...groups.values()]
    .map(({ sums: { name, barcode, quantity, sales, cost, orders }, products }) => ({
      name: name ?? unnamed[by],
      barcode: barcode ?? '',
      quantity: Math.round(quantity * 1000) / 1000,
      sales: Money.yuanToCents(sales),
      cost: Money.yuanToCents(cost),
      products: products.size,
      orders,
    }))
    .sort((one, other) => other.sales - one.sales);
}
