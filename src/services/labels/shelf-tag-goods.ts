import { database } from '../../database/database-helper';
import { Product } from '../../models/product';
import { localDateText } from '../../utils/local-time';
import { searchAndRankProducts } from '../products/search/product-search-ranker';

/** Where the goods come from whose shelf tags are wanted: all on sale, new ones, or those of a document. */
export type TagSource = 'all' | 'stock_in' | 'purchase' | 'created';
export type DocumentSource = Extract<TagSource, 'stock_in' | 'purchase'>;

export interface GoodsFilter {
  text: string;
  category: number | null;
  /** By name. */
  supplier: string | null;
  /** A local day; nothing older is wanted. */
  since: string | null;
}

/** A document with goods that came in, or are to come. */
export interface GoodsDocument {
  id: number;
  no: string;
  supplier: string;
  day: string;
  lineCount: number;
}

const documents: Readonly<Record<DocumentSource, { table: string; no: string; lines: string; owner: string }>> = {
  stock_in: { table: 'purchase_inbounds', no: 'inbound_no', lines: 'purchase_inbound_items', owner: 'inbound_id' },
  purchase: { table: 'purchase_orders', no: 'purchase_no', lines: 'purchase_order_items', owner: 'order_id' },
};

const mostDocuments = 50;

const alike = (): number => 0;

/** The local day as many days ago. */
export function dayBefore(days: number, now = new Date()): string {
  return localDateText(new Date(now.getFullYear(), now.getMonth(), now.getDate() - days));
}

/** In the order in which they are given. */
export function findGoods(products: readonly Product[], { text, category, supplier, since }: GoodsFilter): readonly Product[] {
  const searched = text.trim();
  const found = searched ? new Set(searchAndRankProducts(products, searched, alike)) : null;
  if (!found && category === null && supplier === null && since === null) return products;
  return products.filter(
    (product) =>
      (!found || found.has(product)) && (category === null || product.categoryId === category) && (supplier === null || product.supplierName === supplier) && (since === null || (product.createdAt ?? '').slice(0, 10) >= since),
  );
}

export async function readDocuments(source: DocumentSource, since: string): Promise<readonly GoodsDocument[]> {
  const { table, no, lines, owner } = documents[source];
  const rows = await database().query(
    `SELECT d.id, d.${no} AS no, d.supplier_name, d.created_at, (SELECT COUNT(*) FROM ${lines} WHERE ${owner} = d.id) AS line_count FROM ${table} d
     WHERE d.merchant_id = ? AND substr(d.created_at, 1, 10) >= ? ORDER BY d.created_at DESC LIMIT ${mostDocuments}`,
    [database().currentMerchantIdStr, since],
  );
  return rows.map((row) => ({ id: Number(row.id), no: String(row.no ?? ''), supplier: String(row.supplier_name ?? ''), day: String(row.created_at ?? '').slice(0, 10), lineCount: Number(row.line_count) }));
}

/** The goods of its lines, in their order, also those that are no longer on sale. */
export async function readDocumentGoods(source: DocumentSource, id: number): Promise<readonly Product[]> {
  const { lines, owner } = documents[source];
  return Product.fromRows(await database().query(`SELECT p.* FROM ${lines} l JOIN products p ON p.id = l.product_id WHERE l.${owner} = ? ORDER BY l.id`, [id]));
}
