import { S } from '../../l10n/localization-service';
import type { NamedRight } from '../../models/pos-rights';
import { filledText, integer, type JsonRecord, real, text } from '../../models/read-json';
import { objectOf, parseJson } from '../../utils/json';
import type { InventoryDetail, InventoryList } from './inventory-service';

export type DocumentType = 'inventory_check' | 'inventory_loss' | 'purchase_inbound' | 'purchase_return' | 'wholesale_order' | 'wholesale_return';

/** "waiting": it can still be changed; "other": the server's own word stands in `said`. */
export type DocumentStatus = 'waiting' | 'approved' | 'rejected' | 'other';

/** A line as the list, the details, the form and the sheet read it. */
export interface DocumentLine {
  productId: number | null;
  name: string;
  barcode: string;
  /** As the scales know it, or the shop's own number. */
  code: string;
  unit: string;
  quantity: number;
  /** Of one unit, in yuan. */
  price: number;
  amount: number;
  /** Of a stocktake: what the books said; of a return: what was once bought. */
  formerQuantity: number;
}

export interface DocumentKind {
  type: DocumentType;
  /** As the paper calls it. */
  name: string;
  /** What it takes to write, approve and delete one. */
  right: NamedRight;
  list: InventoryList;
  detail: InventoryDetail;
  /** By which the server finds one. */
  key: 'id' | 'loss_no';
  add: string;
  update: string;
  /** An inbound and an order are approved by saving them. */
  approve?: string;
  remove: string;
  /** The keys of a record and its lines; the first that is there counts. */
  keys: Readonly<Record<'number' | 'party' | 'date' | 'status' | 'total', readonly string[]>>;
  line: Readonly<Record<'quantity' | 'price' | 'amount' | 'formerQuantity', readonly string[]>>;
}

const prices = ['unit_price', 'cost_price', 'price', 'retail_price'];
/** What the shop itself paid is no customer's price. */
const customerPrices = ['unit_price', 'price', 'retail_price'];
const customer = ['wholesaler_name', 'customer_name'];

export const documentKinds: Readonly<Record<DocumentType, DocumentKind>> = {
  inventory_check: {
    type: 'inventory_check', name: '库存盘点单', list: 'getInventoryChecks', detail: 'getInventoryCheckDetail', key: 'id',
    right: { right: ['inventory', 'stocktake'], name: 'documents.check.add' },
    add: 'addInventoryCheck', update: 'updateInventoryCheck', approve: 'auditInventoryCheck', remove: 'deleteInventoryCheck',
    keys: { number: ['check_no'], party: [], date: ['check_date', 'created_at'], status: ['check_status', 'audit_status', 'status'], total: ['total_diff_amount', 'diff_amount'] },
    line: { quantity: ['actual_quantity'], price: ['price', 'retail_price'], amount: ['diff_amount'], formerQuantity: ['book_quantity', 'system_quantity', 'stock_quantity'] },
  },
  inventory_loss: {
    type: 'inventory_loss', name: '库存报损单', list: 'getInventoryLosses', detail: 'getInventoryLossDetail', key: 'loss_no',
    right: { right: ['inventory', 'loss'], name: 'inventory.rights.loss' },
    add: 'addInventoryLoss', update: 'updateInventoryLoss', approve: 'auditInventoryLoss', remove: 'deleteInventoryLoss',
    keys: { number: ['loss_no'], party: [], date: ['loss_date', 'created_at'], status: ['audit_status', 'status'], total: ['total_amount', 'loss_amount'] },
    line: { quantity: ['loss_quantity', 'quantity'], price: prices, amount: ['loss_amount', 'total_price'], formerQuantity: ['stock_quantity'] },
  },
  purchase_inbound: {
    type: 'purchase_inbound', name: '采购入库单', list: 'getPurchaseInbound', detail: 'getPurchaseInboundDetail', key: 'id',
    right: { right: ['purchase', 'inbound'], name: 'inventory.tabs.purchase_inbound' },
    add: 'addPurchaseInbound', update: 'updatePurchaseInbound', remove: 'deletePurchaseInbound',
    keys: { number: ['inbound_no'], party: ['supplier_name'], date: ['inbound_date', 'created_at'], status: ['status', 'audit_status'], total: ['total_amount'] },
    line: { quantity: ['quantity', 'inbound_quantity'], price: ['cost_price', 'unit_price', 'price'], amount: ['total_price', 'subtotal'], formerQuantity: [] },
  },
  purchase_return: {
    type: 'purchase_return', name: '采购退货单', list: 'getPurchaseReturns', detail: 'getPurchaseReturnDetail', key: 'id',
    right: { right: ['purchase', 'return'], name: 'inventory.rights.purchase_return' },
    add: 'addPurchaseReturn', update: 'updatePurchaseReturn', approve: 'approvePurchaseReturn', remove: 'deletePurchaseReturn',
    keys: { number: ['return_no'], party: ['supplier_name'], date: ['return_date', 'created_at'], status: ['status', 'audit_status'], total: ['total_amount', 'return_amount'] },
    line: { quantity: ['return_quantity', 'quantity'], price: prices, amount: ['return_amount', 'total_price', 'subtotal'], formerQuantity: ['original_quantity'] },
  },
  wholesale_order: {
    type: 'wholesale_order', name: '批发订单', list: 'getWholesaleOrders', detail: 'getWholesaleOrder', key: 'id',
    right: { right: ['wholesale', 'order'], name: 'wholesale.add_order' },
    add: 'addWholesaleOrder', update: 'updateWholesaleOrder', remove: 'deleteWholesaleOrder',
    keys: { number: ['wholesale_no', 'order_no'], party: customer, date: ['order_date', 'created_at'], status: ['audit_status', 'payment_status'], total: ['total_amount', 'final_amount'] },
    line: { quantity: ['quantity'], price: customerPrices, amount: ['total_price', 'subtotal'], formerQuantity: [] },
  },
  wholesale_return: {
    type: 'wholesale_return', name: '批发退货单', list: 'getWholesaleReturns', detail: 'getWholesaleReturn', key: 'id',
    right: { right: ['wholesale', 'return'], name: 'wholesale.add_return' },
    add: 'addWholesaleReturn', update: 'updateWholesaleReturn', approve: 'approveWholesaleReturn', remove: 'deleteWholesaleReturn',
    keys: { number: ['return_no'], party: customer, date: ['return_date', 'created_at'], status: ['status', 'audit_status'], total: ['return_amount', 'total_amount'] },
    line: { quantity: ['return_quantity', 'quantity'], price: customerPrices, amount: ['return_amount', 'total_price', 'subtotal'], formerQuantity: ['original_quantity', 'quantity'] },
  },
};

/** As messages call it. */
export const calledOf = (type: DocumentType): string => S(`inventory.called.${type}`);

const first = (record: JsonRecord, keys: readonly string[]): unknown => keys.map((key) => record[key]).find((value) => value !== undefined && value !== null);

/** What of a document stands in every list, whatever it is called there; empty where it is missing. */
export const facts = ({ keys }: DocumentKind, record: JsonRecord): { number: string; party: string; date: string; total: number } => ({
  number: text(first(record, keys.number)) ?? '',
  party: text(first(record, keys.party)) ?? '',
  date: (text(first(record, keys.date)) ?? '').split(/[ T]/)[0]!,
  total: real(first(record, keys.total)) ?? 0,
});

/** An own id of the server's; returns may bear it under another name. */
export const idOf = ({ id, return_id }: JsonRecord): number | null => integer(id ?? return_id);

/** Whom it names, by the server's id. Orders may tell a member's besides that of the wholesale customer; 0 is nobody. */
export const partyOf = ({ supplier_id, wholesaler_id, customer_id }: JsonRecord): number | null => integer(supplier_id) || integer(wholesaler_id) || integer(customer_id) || null;

export const said = ({ keys }: DocumentKind, record: JsonRecord): string => text(first(record, keys.status)) || 'pending';

const statuses: Readonly<Record<string, DocumentStatus>> = {
  draft: 'waiting', pending: 'waiting', 待审核: 'waiting', approved: 'approved', completed: 'approved', 已审核: 'approved', rejected: 'rejected',
};

export function statusOf(kind: DocumentKind, record: JsonRecord): DocumentStatus {
  const word = said(kind, record);
  // An order that has been paid for says so in the same place.
  if (kind.type === 'wholesale_order' && word === 'completed') return 'other';
  return statuses[word] ?? 'other';
}

/** Stock has moved by it: nobody changes it any more. */
export function approvedText({ type }: DocumentKind, what: 'edit' | 'delete'): string {
  if (type === 'wholesale_order') return S(`wholesale.order_approved_no_${what}`);
  if (type === 'wholesale_return') return S(`wholesale.return_approved_no_${what}`);
  return S(`inventory.approved_no_${what}`, { name: calledOf(type) });
}

const listsIn = ({ details, products, items }: JsonRecord): unknown[][] => [details, products, items].map((list) => (typeof list === 'string' ? parseJson(list) : list)).filter(Array.isArray);

/** Whether the server tells its lines at all, be there none. */
export const hasLines = (record: JsonRecord): boolean => listsIn(record).length > 0;

/** From whichever list the server fills, in the words that were sent to it or in its own. */
export function linesOf(kind: DocumentKind, record: JsonRecord): DocumentLine[] {
  const lines = listsIn(record).find((list) => list.length > 0);
  return (lines ?? []).map(objectOf).filter((line) => line !== null).map((line) => lineOf(kind, line));
}

function lineOf({ type, line }: DocumentKind, record: JsonRecord): DocumentLine {
  const number = (keys: readonly string[]): number | null => real(first(record, keys));
  const quantity = number(line.quantity) ?? 0;
  const price = number(line.price) ?? 0;
  const formerQuantity = number(line.formerQuantity) ?? 0;
  return {
    // A line that was sent names its product by "id", one that was stored has an id of its own: its product may be null.
    productId: integer(record.product_id === undefined ? record.id : record.product_id),
    name: text(record.product_name) ?? '',
    barcode: text(record.barcode) ?? '',
    code: text(record.product_code) ?? '',
    unit: filledText(record.unit) ?? filledText(record.unit_name) ?? '件',
    quantity,
    price,
    amount: number(line.amount) ?? (type === 'inventory_check' ? quantity - formerQuantity : quantity) * price,
    formerQuantity,
  };
}
