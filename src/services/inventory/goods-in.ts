import { currentId, database } from '../../database/database-helper';
import { type Executor, insertRows, insertStatement, places, type Values } from '../../database/executor';
import { storeEach } from '../../database/store-change';
import { type Product, productFields } from '../../models/product';
import { filledText, integer, type JsonRecord, real, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { objectOf, parseJson } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { Shelves, type StockedProduct } from '../orders/sell-stock';
import { type NewBatch, ProductBatchService } from '../products/shelf/product-batch-service';
import { roundStock } from '../sync/unsent-stock';
import { type DocumentLine, documentKinds, facts, idOf, linesOf, statusOf } from './document-kinds';

/** What only this till knows of a line of an inbound: the server keeps neither. */
export interface LineHere {
  /** In yuan, where somebody has changed it in the document. */
  retail_price?: number;
  /** As the batch dialog gives it. */
  batch_data?: JsonRecord;
}

/** An inbound as it was sent; `stored` where the server had it before. */
interface SavedInbound {
  stored: { id: number; number: string } | null;
  body: JsonRecord;
  /** `lines`: a `LineHere` for each that was sent. */
  here: JsonRecord;
}

interface InboundLine extends DocumentLine, LineHere {
  productId: number;
}

const kind = documentKinds.purchase_inbound;

/**
 * What a saved inbound does here, in the transaction that ends its sending, however it was found out that the server has
 * it: prices, and where it is approved also stock, its records and batches. The stock is what lies there by now and what
 * came; the server is told the new figure, which is right whether or not it has added the goods by itself.
 */
export async function goodsIn(txn: Executor, { stored, body, here }: SavedInbound, now: JsonRecord): Promise<void> {
  const known = Array.isArray(here.lines) ? (here.lines as LineHere[]) : [];
  const lines = linesOf(kind, body).map((line, index) => ({ ...line, ...known[index], productId: currentId('products', line.productId) }));
  const id = idOf(now) ?? stored?.id ?? null;
  const number = facts(kind, now).number || stored?.number || '';
  const coming = lines.filter((line): line is InboundLine => line.productId !== null);
  const changes = new Map<number, Partial<Product>>();
  const change = (productId: number, values: Partial<Product>): unknown => changes.set(productId, { ...changes.get(productId), ...values });
  for (const { productId, price, retail_price = 0 } of coming) change(productId, { ...(price > 0 && { costPrice: price }), ...(retail_price > 0 && { price: retail_price }) });
  if (statusOf(kind, body) === 'approved') {
    const records: Values[] = [];
    const batches: NewBatch[] = [];
    const newest = { number, id, body };
    const shelves = await Shelves.load(txn, database().currentMerchantIdInt ?? 0, coming.map(({ productId }) => productId));
    for (const line of coming) {
      const product = shelves.byId.get(line.productId);
      if (!product) {
        debugLog(`⚠️ 商品不存在, 跳过入库: ${line.name}`);
        continue;
      }
      const holder = shelves.holderOf(product);
      const came = shelves.move(product, line.quantity);
      change(holder.id, { stock: holder.stock });
      records.push(recordOf(newest, holder, came));
      if (line.batch_data && came > 0) batches.push(batchOf(newest, line, holder, came));
    }
    if (records.length) await txn.batch([insertRows('stock_records', records)]);
    await shared(ProductBatchService).createBatches(txn, await withOwnNumbers(txn, batches));
  }
  const updated_at = localTimeText();
  await storeEach(txn, 'products', [...changes].map(([id, values]) => ({ id, ...productFields.columnsFor(values), updated_at })));
  if (id !== null) await keepCopy(txn, id, number, body, lines);
}

interface Newest {
  id: number | null;
  number: string;
  body: JsonRecord;
}

const recordOf = ({ number, body }: Newest, { id, name, stock }: StockedProduct, quantity: number): Values => ({
  merchant_id: database().currentMerchantIdInt ?? 0,
  product_id: id,
  product_name: name,
  change_type: 'purchase_in',
  record_type: 'in',
  business_type: 'purchase_inbound',
  quantity_change: quantity,
  stock_before: roundStock(stock - quantity),
  stock_after: stock,
  reference_no: number,
  operator_id: integer(body.operator_id) ?? 0,
  operator_name: text(body.operator_name),
  remark: `采购入库: ${number}`,
  created_at: localTimeText(),
});

const usualShelfLife = 365;

/** Bought from whom the document names, as much as it says, and at its price: all may have changed since the batch was written down. */
function batchOf({ id, body }: Newest, { quantity: bought, price, batch_data: batch = {} }: InboundLine, holder: StockedProduct, quantity: number): NewBatch {
  return {
    productId: holder.id,
    barcode: holder.barcode ?? undefined,
    productionDate: text(batch.production_date) ?? '',
    shelfLife: integer(batch.shelf_life) ?? usualShelfLife,
    quantity,
    purchasePrice: price * (bought / quantity),
    supplierId: integer(body.supplier_id) ?? undefined,
    supplierName: text(body.supplier_name) ?? undefined,
    inboundId: id ?? undefined,
    remark: text(batch.remark) ?? undefined,
    batchNo: filledText(batch.batch_no) ?? undefined,
  };
}

/** Each batch has a number of its own; one that is taken must not keep the goods out. */
async function withOwnNumbers(txn: Executor, batches: readonly NewBatch[]): Promise<NewBatch[]> {
  if (!batches.length) return [];
  const numbers = batches.map(({ batchNo = '' }) => batchNo);
  const taken = new Set((await txn.query<{ no: string }>(`SELECT batch_no AS no FROM product_batches WHERE batch_no IN (${places(numbers)})`, numbers)).map(({ no }) => no));
  return batches.map((batch, index) => {
    const no = batch.batchNo ?? shared(ProductBatchService).generateBatchNo();
    const batchNo = taken.has(no) ? `${no}-${Date.now()}-${index}` : no;
    taken.add(batchNo);
    return { ...batch, batchNo };
  });
}

/** For the shelf labels, and for a draft that is opened again: the server forgets what is in `LineHere`. */
async function keepCopy(txn: Executor, id: number, number: string, body: JsonRecord, lines: readonly (DocumentLine & LineHere)[]): Promise<void> {
  const now = localTimeText();
  const document = {
    id,
    merchant_id: database().currentMerchantIdInt ?? 0,
    inbound_no: number || String(id),
    supplier_id: integer(body.supplier_id) ?? 0,
    supplier_name: text(body.supplier_name) ?? '',
    total_quantity: real(body.total_quantity) ?? 0,
    total_amount: real(body.total_amount) ?? 0,
    inbound_date: text(body.inbound_date) ?? '',
    operator_id: integer(body.operator_id) ?? 0,
    operator_name: text(body.operator_name),
    remark: text(body.remark),
    products: JSON.stringify(lines.map(({ productId, name, barcode, unit, quantity, price, retail_price, batch_data }) => ({ product_id: productId, product_name: name, barcode, unit, quantity, cost_price: price, retail_price, batch_data }))),
    audit_status: text(body.audit_status),
    created_at: now,
    updated_at: now,
  };
  await forgetInbound(txn, id);
  const items = lines.flatMap(({ productId }) => (productId === null ? [] : { inbound_id: id, product_id: productId }));
  await txn.batch([insertStatement('purchase_inbounds', document, 'replace'), ...(items.length ? [insertRows('purchase_inbound_items', items)] : [])]);
}

/** The server has deleted it, or has another one in its place. */
export async function forgetInbound(txn: Executor, id: number): Promise<void> {
  await txn.delete('purchase_inbound_items', 'inbound_id = ?', [id]);
  await txn.delete('purchase_inbounds', 'id = ?', [id]);
}

/** The lines of an inbound as this till has sent them last; none where another one has. */
export async function linesHere(id: number): Promise<readonly JsonRecord[]> {
  const [copy] = await database().query<{ products: string | null }>('SELECT products FROM purchase_inbounds WHERE id = ?', [id]);
  const lines = parseJson(copy?.products ?? '[]');
  return Array.isArray(lines) ? lines.map(objectOf).filter((line) => line !== null) : [];
}
