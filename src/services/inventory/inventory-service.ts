import { S } from '../../l10n/localization-service';
import { integer, type JsonRecord, real, text } from '../../models/read-json';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { callServer, saidIn, type ServerAnswer } from '../sync/server-client';

const path = '/backend/merchant-backend/api/inventory-api.php';

/** What the server lists page by page. */
export type InventoryList =
  | 'getInventoryChecks'
  | 'getInventoryLosses'
  | 'getStockRecords'
  | 'getPurchaseInbound'
  | 'getPurchaseReturns'
  | 'getSupplierBills'
  | 'getSuppliers'
  | 'getWholesaleOrders'
  | 'getWholesaleReturns'
  | 'getWholesaleCustomers'
  | 'getCustomerReceivables';

export interface InventoryQuestion {
  page: number;
  size?: number;
  /** As it was typed, without the blanks around it. */
  keyword?: string;
}

export interface InventoryPage {
  rows: readonly JsonRecord[];
  total: number;
}

/** What the server tells of one document or one party: by its action, what is asked for, and the name under which lists of it come. */
const readings = {
  getInventoryCheckDetail: { by: 'id' },
  getInventoryLossDetail: { by: 'loss_no' },
  getPurchaseInboundDetail: { by: 'id' },
  getPurchaseReturnDetail: { by: 'id' },
  getWholesaleOrder: { by: 'id' },
  getWholesaleReturn: { by: 'id' },
  getSupplierPurchaseInbounds: { by: 'supplier_id', list: 'inbounds' },
  getCustomerWholesaleOrders: { by: 'customer_id', list: 'orders' },
  getProductStockDetails: { by: 'product_id', list: 'records' },
  getCustomerReceivableDetails: { by: 'customer_id', list: 'records' },
  getSupplierBillDetails: { by: 'supplier_id', list: 'records' },
} as const satisfies Record<string, { by: string; list?: string }>;

export type InventoryReading = keyof typeof readings;
export type InventoryDetail = { [Action in InventoryReading]: (typeof readings)[Action] extends { list: string } ? never : Action }[InventoryReading];
export type InventoryRows = Exclude<InventoryReading, InventoryDetail>;

/** What the server sent in the place of a list. */
export const unreadable = '服务器返回的数据无法识别';

/** Of a list whose server does not say how long it is: behind a full page there may be another. */
export const countedSoFar = (before: number, count: number, size: number): number => before + count + (count >= size ? 1 : 0);

/** This server says why it refuses, whatever the status. Whoever has to log in is told so. */
const inItsWords = (answer: ServerAnswer): ServerAnswer => (answer.status === 401 ? answer : { ...answer, message: saidIn(answer.body) || answer.message });

/** The server has answered, and has no such thing. */
export class RefusedReading extends Error {}

const missing = (by: string): string => (by === 'loss_no' ? '报损单号不能为空' : 'ID不能为空');

/**
 * Stocktakes, losses, purchases, suppliers and the back office's wholesale documents lie on the server alone. Whoever
 * reads them gets rows, or an error whose text is for people; whoever changes them goes through `sendChange`, whose
 * rules call `post`.
 */
export class InventoryService {
  async list(action: InventoryList, { page, size = 20, keyword = '' }: InventoryQuestion): Promise<InventoryPage> {
    const { data } = (await this.get(action, { page: String(page), pageSize: String(size), ...(keyword && { keyword }) })).body;
    const { records, list, total } = objectOf(data) ?? { records: data };
    const rows = rowsOf(records ?? list);
    const before = (page - 1) * size;
    if (!rows.length && (integer(total) ?? 0) > before) throw new Error(unreadable);
    return { rows, total: integer(total) ?? countedSoFar(before, rows.length, size) };
  }

  /** All pages of a list in which a party is chosen. */
  async all(action: 'getSuppliers' | 'getWholesaleCustomers'): Promise<JsonRecord[]> {
    const size = 1000;
    const rows: JsonRecord[] = [];
    for (let page = 1; ; page++) {
      const answer = await this.list(action, { page, size });
      rows.push(...answer.rows);
      // A server may give fewer at once than it is asked for.
      if (!answer.rows.length || (answer.rows.length < size && rows.length >= answer.total)) return rows;
    }
  }

  async detail(action: InventoryDetail, key: unknown): Promise<JsonRecord> {
    return dataOf(await this.read(action, key));
  }

  /** What belongs to a supplier, a customer or a product. */
  async rows(action: InventoryRows, key: unknown): Promise<JsonRecord[]> {
    const answer = await this.read(action, key);
    return rowsOf(Array.isArray(answer.body.data) ? answer.body.data : dataOf(answer)[readings[action].list]);
  }

  /** What a supplier last took for each product. */
  async supplierHistoryPrices(supplierId: number): Promise<Map<number, number>> {
    const { data } = (await this.get('getSupplierHistoryPrices', { supplier_id: String(supplierId) })).body;
    const prices = new Map<number, number>();
    for (const { product_id, last_price } of rowsOf(data)) {
      const [id, price] = [integer(product_id), real(last_price)];
      if (id !== null && price !== null && price > 0) prices.set(id, price);
    }
    return prices;
  }

  /** Of no use but to the rules of `sendChange`: they know what became of a change that nobody answered. */
  async post(action: string, body: object, idempotencyKey: string): Promise<ServerAnswer> {
    return inItsWords(await callServer({ method: 'POST', path, query: await queryOf(action), body, idempotencyKey }));
  }

  private async read(action: InventoryReading, key: unknown): Promise<ServerAnswer> {
    const { by } = readings[action];
    const value = text(key);
    if (!value) throw new Error(missing(by));
    return this.get(action, { [by]: value });
  }

  private async get(action: string, query: Record<string, string>): Promise<ServerAnswer> {
    const answer = inItsWords(await callServer({ path, query: { ...(await queryOf(action)), ...query } }));
    if (answer.verdict !== 'accepted') throw new (answer.verdict === 'refused' ? RefusedReading : Error)(answer.message || S('common.load_failed'));
    return answer;
  }
}

const queryOf = async (action: string): Promise<Record<string, string>> => ({ action, merchant_id: (await shared(StorageService).getMerchantId()) ?? '' });

const dataOf = ({ body }: ServerAnswer): JsonRecord => objectOf(body.data) ?? {};

const rowsOf = (value: unknown): JsonRecord[] => (Array.isArray(value) ? value.map(objectOf).filter((row) => row !== null) : []);
