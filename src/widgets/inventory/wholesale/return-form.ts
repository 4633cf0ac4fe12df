/*
 * Sets the rules for goods that a wholesale customer gives back, sharing the customer lookup and
 * the trade price with the order form. Lines come from scans, from picking, from a stored return
 * or, through `linesOfOrder`, from an earlier order; all pass through `lineOf`, which keeps the
 * original quantity beside the one coming back.
 */
import { S } from '../../../l10n/localization-service';
import { type JsonRecord, text } from '../../../models/read-json';
import type { Product } from '../../../models/product';
import { documentKinds, facts, linesOf } from '../../../services/inventory/document-kinds';
import { productWith } from '../../../services/inventory/make-goods';
import type { DocumentForm, FormRule } from '../documents/document-form';
import { type FormLine, pickedLine, productLine, soFar, storedLine } from '../documents/form-line';
import { dayOf } from '../documents/document-head';
import { newGoods } from '../documents/new-goods';
import { returned, type ReturnLine } from '../documents/return-lines';
import type { Trader } from '../parties/party-field';
import { askReturnStatus } from './ask-status';
import { customerOf, tradePrice } from './order-form';

export interface ReturnHead {
  customer: Trader | null;
  /** Of a stored return that tells no more of its customer. */
  customerName: string;
  orderNo: string;
  date: string;
  reason: string;
  remark: string;
  status: 'draft' | 'approved';
}

export type ReturnForm = DocumentForm<ReturnHead, ReturnLine>;

/** `formerQuantity` is what the order said. */
const lineOf = (line: FormLine, formerQuantity: number): ReturnLine => returned({ ...line, formerQuantity });

/**
 * No order stands behind goods added by their code, so their original quantity is 0.
 */
const ofProduct = (product: Product, code: string): ReturnLine => lineOf(productLine(product, code, tradePrice(product)), 0);

/** What a customer once took, for somebody to say how much of it comes back. */
export const linesOfOrder = (order: JsonRecord): ReturnLine[] => linesOf(documentKinds.wholesale_order, order).map((line) => lineOf({ ...storedLine(line), quantity: '0', writtenBy: 'scan' }, line.quantity));

/** Goods that a wholesale customer gives back. */
export const returnRule: FormRule<ReturnHead, ReturnLine> = {
  type: 'wholesale_return',
  // The order number and the date may each stand in either of two fields, and the one named first
  // wins. The status starts as draft whatever is stored, since the question on saving decides it.
  head: (record) => ({
    customer: customerOf(record),
    customerName: record ? facts(documentKinds.wholesale_return, record).party : '',
    orderNo: text(record?.original_order_no ?? record?.order_no) ?? '',
    date: dayOf(record?.return_date ?? record?.created_at),
    reason: text(record?.return_reason) ?? '',
    remark: text(record?.remark) ?? '',
    status: 'draft',
  }),
  ofStored: (line) => lineOf(storedLine(line), line.formerQuantity),
  ofProduct,
  ofPicked: (product) => lineOf(pickedLine(product, tradePrice(product)), 1),
  async ofUnknown(code, isOpen) {
    // Off sale, but no stranger.
    const known = await productWith(code);
    if (known) return ofProduct(known, code);
    const goods = await newGoods(code, S('inventory.barcode_found_enter_price'), isOpen);
    // `newGoods` may give nothing, and that is handed on in place of a line.
    return goods && lineOf(goods, 0);
  },
  get picking() {
    return S('wholesale.select_return_product');
  },
  emptyQuantity: 0,
  // A line with quantity 0 is no fault: what `linesOfOrder` brings in starts that way, and goods
  // that do not come back may stay at 0.
  fault({ head, lines }) {
    if (!head.customer) return S('wholesale.please_select_customer');
    return lines.length ? null : S('wholesale.please_add_return_product');
  },
  ask: askReturnStatus,
  // Both quantities are sent: of 3 ordered at 5, with 1.5 coming back, the original is 3 and the
  // amount 7.5. `customer!` rests on `fault` having refused a return without one.
  body: ({ id, head, lines }): JsonRecord => ({
    ...(id !== null && { id }),
    customer_id: head.customer!.id,
    original_order_no: head.orderNo,
    return_date: head.date,
    return_reason: head.reason,
    remark: head.remark,
    audit_status: head.status,
    products: lines.map(({ productId, name, barcode, formerQuantity, quantity, price }) => ({
      product_id: productId,
      product_name: name,
      barcode,
      original_quantity: formerQuantity,
      return_quantity: soFar(quantity),
      unit_price: soFar(price),
      return_amount: soFar(quantity) * soFar(price),
    })),
  }),
  saved: ({ head }) => S(head.status === 'approved' ? 'wholesale.return_approve_success' : 'wholesale.return_save_success'),
};
