/*
 * Keeps a shop's stock documents, moves stock when they are approved and works out who owes what.
 * A table describes the six kinds of document, and documentRoutes turns each entry into routes of
 * the same shape. What is sent passes through storedOf, which rebuilds lines and totals, and then
 * through settle, which moves stock if the document is saved as approved; a separate approval ends
 * in the same approve function. Once approved, a document can no longer be changed, approved or
 * removed through these routes, so its stock moves once. Debts are summed from approved documents
 * at each request and not stored.
 */
import type { Shop } from '../backend';
import type { Call, Route, Routes } from '../call';
import { localTime } from '../clock';
import type { Fields, Row, ShopRecords } from '../records';
import { findProduct } from './products';
import { present, rowsOf } from './resource';

const api = '/backend/merchant-backend/api/inventory-api.php';

/** A document as this server keeps it; it heeds no keys, so whoever sends one twice has two. */
interface Document {
  records: ShopRecords;
  /**
   * Appears in the messages and names the kind of movement in stock_changes.
   */
  what: string;
  /** The field of its number, and how that begins. */
  number: readonly [field: string, prefix: string];
  /**
   * A kind without approve gets no approval route. Purchase inbounds and wholesale orders are such
   * kinds and become approved when audit_status 'approved' is sent with add or update.
   */
  actions: { list: string; detail: string; add: string; update: string; approve?: string; remove: string };
  /** A line in the server's own words. */
  line(sent: Fields, product: Row | undefined): Fields;
  /** What its approval puts on the shelves. */
  moves(line: Fields): number;
  /**
   * Names the field of a line that storedOf adds up to total_amount. It must be one that line()
   * returns, since a missing field counts as 0.
   */
  amount: string;
}

/**
 * Three decimals suit goods sold by weight and clear away binary residue: 0.3 - 0.1 becomes 0.2
 * and not 0.19999999999999998.
 */
const round = (value: number): number => Math.round(value * 1000) / 1000;
/**
 * Rounds to three decimals first, so that a tiny error from adding up does not tip a half cent
 * downwards: 0.12499999999 becomes 0.125 and then 0.13, where rounding directly would give 0.12.
 */
const toTheCent = (value: number): number => Math.round(round(value) * 100) / 100;
/**
 * Missing or unreadable values count as 0, so that one bad field does not turn a whole sum into
 * NaN. Where a Document is destructured, its field of the same name is taken apart and does not
 * hide this function.
 */
const number = (value: unknown): number => Number(value) || 0;

const documents: readonly Document[] = [
  {
    records: 'inventory_checks', what: '盘点单', number: ['check_no', 'PD'], amount: 'diff_amount',
    actions: { list: 'getInventoryChecks', detail: 'getInventoryCheckDetail', add: 'addInventoryCheck', update: 'updateInventoryCheck', approve: 'auditInventoryCheck', remove: 'deleteInventoryCheck' },
    // The book quantity is the one sent with the count, not the stock at the time of saving. Book
    // 10, counted 8.5 and price 4 give a difference of -1.5 and an amount of -6.
    line({ stock_quantity, actual_quantity, retail_price }) {
      const diff_quantity = round(number(actual_quantity) - number(stock_quantity));
      return { book_quantity: stock_quantity, actual_quantity, diff_quantity, price: retail_price, diff_amount: round(diff_quantity * number(retail_price)) };
    },
    // Adds the difference instead of setting the counted figure, which keeps what was sold in
    // between. With book 10, counted 8 and a stock of 9 by the time of approval, 7 remain.
    moves: ({ diff_quantity }) => number(diff_quantity),
  },
  {
    records: 'inventory_losses', what: '报损单', number: ['loss_no', 'BS'], amount: 'loss_amount',
    actions: { list: 'getInventoryLosses', detail: 'getInventoryLossDetail', add: 'addInventoryLoss', update: 'updateInventoryLoss', approve: 'auditInventoryLoss', remove: 'deleteInventoryLoss' },
    // stock_quantity records the stock at the time of saving and takes no part in the amount.
    line: ({ loss_quantity, retail_price }, product) => ({ stock_quantity: product?.current_stock, loss_quantity, unit_price: retail_price, loss_amount: round(number(loss_quantity) * number(retail_price)) }),
    // Losses are entered as positive quantities, so the sign turns here.
    moves: ({ loss_quantity }) => -number(loss_quantity),
  },
  {
    records: 'purchase_inbounds', what: '入库单', number: ['inbound_no', 'RK'], amount: 'total_price',
    actions: { list: 'getPurchaseInbound', detail: 'getPurchaseInboundDetail', add: 'addPurchaseInbound', update: 'updatePurchaseInbound', remove: 'deletePurchaseInbound' },
    // The total is kept as sent and not multiplied out, so it may differ from quantity times unit
    // price.
    line: ({ quantity, unit_price, total_price }) => ({ quantity, unit_price, total_price }),
    // The till that receives the goods reports the new stock itself.
    moves: () => 0,
  },
  {
    records: 'purchase_returns', what: '退货单', number: ['return_no', 'CT'], amount: 'return_amount',
    actions: { list: 'getPurchaseReturns', detail: 'getPurchaseReturnDetail', add: 'addPurchaseReturn', update: 'updatePurchaseReturn', approve: 'approvePurchaseReturn', remove: 'deletePurchaseReturn' },
    line: ({ return_quantity, unit_price }) => ({ return_quantity, unit_price, return_amount: round(number(return_quantity) * number(unit_price)) }),
    moves: ({ return_quantity }) => -number(return_quantity),
  },
  {
    records: 'wholesale_orders', what: '批发订单', number: ['wholesale_no', 'PF'], amount: 'total_price',
    actions: { list: 'getWholesaleOrders', detail: 'getWholesaleOrder', add: 'addWholesaleOrder', update: 'updateWholesaleOrder', remove: 'deleteWholesaleOrder' },
    line: ({ quantity, unit_price, total_price }) => ({ quantity, unit_price, total_price }),
    moves: ({ quantity }) => -number(quantity),
  },
  {
    records: 'wholesale_returns', what: '批发退货单', number: ['return_no', 'PT'], amount: 'return_amount',
    actions: { list: 'getWholesaleReturns', detail: 'getWholesaleReturn', add: 'addWholesaleReturn', update: 'updateWholesaleReturn', approve: 'approveWholesaleReturn', remove: 'deleteWholesaleReturn' },
    line: ({ original_quantity, return_quantity, unit_price, return_amount }) => ({ original_quantity, return_quantity, unit_price, return_amount }),
    // The goods come back from the customer, so the sign is the opposite of a wholesale order's: a
    // return of 3 raises the stock by 3.
    moves: ({ return_quantity }) => number(return_quantity),
  },
];

const isApproved = ({ audit_status }: Fields): boolean => audit_status === 'approved';

/**
 * Builds the fields of a document without saving them; the caller passes them to add or change. On
 * an update former is the row as it stands, from which number, creation time and payments carry
 * over.
 */
function storedOf({ records, number: [field, prefix], line, amount }: Document, { shop, body }: Call, former?: Row): Fields {
  // The sent id is left out so that it cannot replace the row's own, and products because they are
  // stored as details.
  const { id: _id, products, ...rest } = body;
  const details = rowsOf(products).map((sent) => {
    // A line whose product is not found is kept with the product_id that was sent, or null.
    // approve later passes over it if there is still no such product.
    const product = findProduct(shop, sent.product_id ?? sent.id, sent.barcode);
    const { product_name, barcode, product_code } = sent;
    return { product_id: product?.id ?? sent.product_id ?? null, product_name, barcode: barcode ?? product?.barcode ?? '', product_code, unit: product?.unit ?? '件', ...line(sent, product) };
  });
  // Differences of a stocktake carry their sign, so surplus and shortage offset each other: -6 and
  // 4 total -2.
  const total_amount = toTheCent(details.reduce((sum, entry) => sum + number((entry as Fields)[amount]), 0));
  const customer = present(body.customer_id) ? shop.records('wholesalers').get(body.customer_id) : undefined;
  const operator = present(body.operator_id) ? shop.records('employees').get(body.operator_id) : undefined;
  // Its first ten characters, without the dashes, go into a new document's number, so localTime
  // must begin with year, month and day. A stocktake saved while nextId is 7 gets PD, eight digits
  // and 0007; a longer id is not cut.
  const made = localTime(new Date());
  // Later entries win: defaults, then the former row, then what was sent, then the names and
  // totals worked out here. So an update keeps paid_amount unless the request names it, while a
  // sent total_amount has no effect.
  return {
    paid_amount: 0,
    created_at: made,
    audit_status: 'pending',
    [field]: former?.[field] ?? `${prefix}${made.slice(0, 10).replaceAll('-', '')}${String(shop.records(records).nextId).padStart(4, '0')}`,
    ...former,
    ...rest,
    ...(operator && { operator_name: operator.employee_name }),
    ...(customer && { customer_name: customer.customer_name }),
    total_amount,
    item_count: details.length,
    ...(records === 'inventory_checks' && { total_diff_amount: total_amount }),
    ...(records === 'wholesale_returns' && { return_quantity: round(details.reduce((sum, entry) => sum + number((entry as Fields).return_quantity), 0)) }),
    details,
  };
}

/**
 * Has no guard of its own against a second call, which would move the stock again. The routes
 * reach it for rows that were not approved before, or that were just added. A row's status is
 * changed along with audit_status where it has one.
 */
function approve(shop: Shop, document: Document, row: Row): void {
  shop.records(document.records).change(row, { audit_status: 'approved', ...(present(row.status) && { status: 'approved' }) });
  for (const line of rowsOf(row.details)) {
    const change = document.moves(line);
    const product = findProduct(shop, line.product_id, undefined);
    // A zero movement leaves no entry in stock_changes. That is how purchase inbounds, whose
    // moves() returns 0, pass through without any effect on stock.
    if (!product || !change) continue;
    // The product is read anew for each line, so two lines of the same product add up: from 10,
    // lines of -2 and -3 give 8 and then 5, and both steps are logged.
    const stock = round(number(product.current_stock) + change);
    shop.records('products').change(product, { current_stock: stock });
    shop.records('stock_changes').add({ product_id: product.id, change_type_name: document.what, quantity: change, stock_after: stock, reference_no: row[document.number[0]], change_time: localTime(new Date()) });
  }
}

const rowOf = ({ records, number: [field] }: Document, { shop, body, query }: Call): Row | undefined => {
  // Serves reading and writing routes alike; where both carry a field, the body wins.
  const asked = { ...query, ...body };
  return present(asked.loss_no) ? shop.records(records).find({ [field]: asked.loss_no }) : shop.records(records).get(asked.id);
};

/** Changes a document that nobody has approved yet. */
const unapproved = (document: Document, work: (call: Call, row: Row) => Fields): Route => ({
  answer(call) {
    // Looks the row up and checks it before work runs, so update, approve and remove need no
    // checks of their own.
    const row = rowOf(document, call);
    if (!row) return { success: false, message: `${document.what}不存在` };
    return isApproved(row) ? { success: false, message: `${document.what}已审核通过` } : work(call, row);
  },
});

function documentRoutes(document: Document): Routes {
  const { records, what, actions, number: [field] } = document;
  const done = (row: Row): Fields => ({ success: true, message: `${what}已保存`, data: { id: row.id, [field]: row[field] } });
  // Runs after the row has been saved. storedOf lets a sent audit_status through, so a document
  // may arrive already approved, and then its stock has to move here because no approval can
  // follow.
  const settle = (shop: Shop, row: Row): Fields => {
    if (!isApproved(row)) return done(row);
    approve(shop, document, row);
    return done(row);
  };
  return {
    [`GET ${api} ${actions.list}`]: { answer: ({ shop, query }) => listed(newestFirst(shop.records(records).all()), query, [field, 'supplier_name', 'customer_name']) },
    [`GET ${api} ${actions.detail}`]: {
      answer(call) {
        const row = rowOf(document, call);
        return row ? { success: true, data: row } : { success: false, message: `${what}不存在` };
      },
    },
    [`POST ${api} ${actions.add}`]: { answer: (call) => settle(call.shop, call.shop.records(records).add(storedOf(document, call))) },
    [`POST ${api} ${actions.update}`]: unapproved(document, (call, row) => settle(call.shop, call.shop.records(records).change(row, storedOf(document, call, row)))),
    ...(actions.approve && {
      [`POST ${api} ${actions.approve}`]: unapproved(document, ({ shop }, row) => {
        approve(shop, document, row);
        return done(row);
      }),
    }),
    [`POST ${api} ${actions.remove}`]: unapproved(document, ({ shop }, row) => {
      // The stock needs no correction, since an unapproved document has not moved any.
      shop.records(records).remove(row);
      return { success: true, message: `${what}已删除` };
    }),
  };
}

/**
 * Sorts a copy and leaves the stored order alone, with the higher id taken as the newer. The
 * handlers above may use it before its definition because they run after the module has loaded.
 */
const newestFirst = (rows: Row[]): Row[] => rows.toSorted((one, other) => other.id - one.id);

/** A page of what has the word in one of these fields. */
function listed(rows: Fields[], { page, pageSize, keyword }: Fields, fields: readonly string[]): Fields {
  const found = present(keyword) ? rows.filter((row) => fields.some((field) => String(row[field] ?? '').includes(String(keyword)))) : rows;
  // A missing or zero page or size falls back to page 1 and 20 rows; page 3 then starts at index
  // 40. The total counts all matches, not just those on the page.
  const size = Number(pageSize) || 20;
  const start = ((Number(page) || 1) - 1) * size;
  return { success: true, data: { records: found.slice(start, start + size), total: found.length } };
}

/** Who owes what: one row a party, over its approved documents. */
function bills(shop: Shop, records: ShopRecords, party: 'supplier_id' | 'customer_id'): Fields[] {
  const byParty = new Map<unknown, Fields[]>();
  // Pending documents are left out, so a payment made in advance shows up in the sums once its
  // document is approved.
  for (const row of shop.records(records).all().filter(isApproved)) byParty.set(row[party], [...(byParty.get(row[party]) ?? []), row]);
  return [...byParty].map(([id, rows]) => {
    const sum = (field: string): number => toTheCent(rows.reduce((total, row) => total + number(row[field]), 0));
    const known = shop.records(party === 'supplier_id' ? 'suppliers' : 'wholesalers').get(id);
    // A party that has been deleted still has its bills, with the names taken from its first
    // document.
    const { supplier_name, customer_name, contact_person, phone } = known ?? rows[0]!;
    return { [party]: id, supplier_name, customer_name, contact_person, phone, total_amount: sum('total_amount'), paid_amount: sum('paid_amount'), unpaid_amount: toTheCent(sum('total_amount') - sum('paid_amount')), bill_count: rows.length };
  });
}

/** All suppliers or customers, each with what is still to be paid. */
function parties(shop: Shop, side: 'suppliers' | 'wholesalers'): Fields[] {
  const [documents, party, owed] = side === 'suppliers' ? (['purchase_inbounds', 'supplier_id', 'total_payable'] as const) : (['wholesale_orders', 'customer_id', 'total_receivable'] as const);
  // Ids are compared as text, because a document keeps the party's id as it was sent. A party
  // without approved documents owes 0.
  const debts = new Map(bills(shop, documents, party).map((bill) => [String(bill[party]), bill.unpaid_amount]));
  return shop.records(side).all().map((row) => ({ ...row, [owed]: debts.get(String(row.id)) ?? 0 }));
}

const billsOf = (records: ShopRecords, party: 'supplier_id' | 'customer_id'): Route => ({
  answer: ({ shop, query }) => ({ success: true, data: { records: shop.records(records).all().filter((row) => isApproved(row) && String(row[party]) === String(query[party])) } }),
});

const pay = (records: ShopRecords, field: 'inbound_id' | 'order_id'): Route => ({
  answer({ shop, body }) {
    const bill = shop.records(records).get(body[field]);
    // Suppliers are paid in advance too, customers pay what was delivered.
    if (!bill || (field === 'order_id' && !isApproved(bill))) return { success: false, message: '单据不存在或未审核' };
    // Payments add up on the document: of 100, a payment of 60 leaves it partial and a further 40
    // makes it paid. Paying more than the total counts as paid too.
    const paid_amount = toTheCent(number(bill.paid_amount) + number(body.payment_amount));
    shop.records(records).change(bill, { paid_amount, payment_status: paid_amount >= number(bill.total_amount) ? 'paid' : 'partial' });
    return { success: true, message: '付款已登记', data: { id: bill.id } };
  },
});

const saveSupplier: Route = {
  answer({ shop, body: { id, ...fields } }) {
    const known = present(id) ? shop.records('suppliers').get(id) : undefined;
    // An id that is sent but unknown is refused, not taken as a new supplier. Without an id a
    // supplier is added, with status 1 unless the request says otherwise.
    if (present(id) && !known) return { success: false, message: '供应商不存在' };
    if (known) shop.records('suppliers').change(known, fields);
    return { success: true, message: '供应商已保存', data: { id: (known ?? shop.records('suppliers').add({ status: 1, ...fields })).id } };
  },
};

const deleteSupplier: Route = {
  answer({ shop, body }) {
    const known = shop.records('suppliers').get(body.id);
    if (!known) return { success: false, message: '供应商不存在' };
    shop.records('suppliers').remove(known);
    return { success: true, message: '供应商已删除' };
  },
};

/** Stocktakes, losses, purchases and the back office's wholesale: documents that only this server keeps. */
export const inventoryRoutes: Routes = {
  ...Object.assign({}, ...documents.map(documentRoutes)),

  [`GET ${api} getSuppliers`]: { answer: ({ shop, query }) => listed(parties(shop, 'suppliers'), query, ['supplier_name', 'contact_person', 'phone']) },
  [`POST ${api} saveSupplier`]: saveSupplier,
  [`POST ${api} deleteSupplier`]: deleteSupplier,
  [`GET ${api} getSupplierHistoryPrices`]: {
    answer({ shop, query }) {
      const prices = new Map<unknown, unknown>();
      const inbounds = shop.records('purchase_inbounds').all().filter((row) => isApproved(row) && String(row.supplier_id) === String(query.supplier_id));
      // Later lines overwrite earlier ones, so this relies on all() giving older documents first.
      // Prices of 5 and then 4.5 leave 4.5; sorting newest first would return the oldest price.
      for (const line of inbounds.flatMap(({ details }) => rowsOf(details))) prices.set(line.product_id, line.unit_price);
      return { success: true, data: [...prices].map(([product_id, last_price]) => ({ product_id, last_price })) };
    },
  },
  [`GET ${api} getSupplierPurchaseInbounds`]: {
    answer({ shop, query }) {
      const rows = newestFirst(shop.records('purchase_inbounds').all()).filter((row) => isApproved(row) && String(row.supplier_id) === String(query.supplier_id));
      return { success: true, data: { inbounds: rows.map(({ details, ...row }) => ({ ...row, products: details })) } };
    },
  },
  [`GET ${api} getSupplierBills`]: { answer: ({ shop, query }) => listed(bills(shop, 'purchase_inbounds', 'supplier_id'), query, ['supplier_name']) },
  [`GET ${api} getSupplierBillDetails`]: billsOf('purchase_inbounds', 'supplier_id'),
  [`POST ${api} addInboundPayment`]: pay('purchase_inbounds', 'inbound_id'),

  [`GET ${api} getWholesaleCustomers`]: { answer: ({ shop, query }) => listed(parties(shop, 'wholesalers'), query, ['customer_name', 'contact_person', 'phone']) },
  [`GET ${api} getCustomerWholesaleOrders`]: {
    answer({ shop, query }) {
      // Pending orders are listed as well, unlike the supplier's inbounds above, which must be
      // approved.
      const rows = newestFirst(shop.records('wholesale_orders').all()).filter((row) => String(row.customer_id) === String(query.customer_id));
      return { success: true, data: { orders: rows.map(({ details, ...row }) => ({ ...row, products: details })) } };
    },
  },
  [`GET ${api} getCustomerReceivables`]: { answer: ({ shop, query }) => listed(bills(shop, 'wholesale_orders', 'customer_id'), query, ['customer_name']) },
  [`GET ${api} getCustomerReceivableDetails`]: billsOf('wholesale_orders', 'customer_id'),
  [`POST ${api} updatePayment`]: pay('wholesale_orders', 'order_id'),

  [`GET ${api} getStockRecords`]: {
    answer({ shop, query }) {
      // The name is settled before the search, so that a product which has just a name is found by
      // the keyword too.
      const rows = shop.records('products').all().map(({ id, product_name, name, barcode, current_stock, unit }) => ({ id, product_name: product_name ?? name, barcode, current_stock, unit_name: unit }));
      return listed(rows, query, ['product_name', 'barcode']);
    },
  },
  [`GET ${api} getProductStockDetails`]: {
    answer({ shop, query }) {
      const rows = newestFirst(shop.records('stock_changes').all()).filter((row) => String(row.product_id) === String(query.product_id));
      // Entries written by approve carry change_time; for one without it, created_at stands in.
      return { success: true, data: { records: rows.map(({ quantity, created_at, change_time, ...row }) => ({ ...row, change_quantity: quantity, change_time: change_time ?? created_at })) } };
    },
  },
};
