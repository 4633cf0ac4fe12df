/*
 * Tells the shared document form how a return to a supplier works. The rule turns a stored record
 * into a head and lines, makes lines from scanned or picked products, says what is still missing
 * and builds the body that is sent. Lines of every origin pass through returned(), so they share
 * one shape. Next to the rule stand the helpers of the dialog, which fill the lines from an
 * inbound and change the supplier. A return has to pass the check for faults before its body is
 * built, as the body takes the supplier for granted.
 */
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { type JsonRecord, real, text } from '../../../models/read-json';
import { documentKinds, linesOf, partyOf } from '../../../services/inventory/document-kinds';
import { productWith } from '../../../services/inventory/make-goods';
import { objectOf } from '../../../utils/json';
import { Money } from '../../../utils/money';
import { dayOf } from '../documents/document-head';
import type { DocumentForm, FormRule } from '../documents/document-form';
import { inStock, ownOrMainPrice, pickedLine, productLine, soFar, storedLine } from '../documents/form-line';
import { newGoods } from '../documents/new-goods';
import { returned, type ReturnLine } from '../documents/return-lines';
import type { Trader } from '../parties/party-field';

/**
 * Texts are empty rather than null when nothing is known; only the supplier can be null, which
 * means that none has been chosen.
 */
export interface ReturnHead {
  supplier: Trader | null;
  inboundNo: string;
  date: string;
  reason: string;
  remark: string;
  status: string;
}

export type ReturnForm = DocumentForm<ReturnHead, ReturnLine>;

/** What one of its inbounds brought, to go back as it came. */
export const linesOfInbound = (inbound: JsonRecord): ReturnLine[] =>
  linesOf(documentKinds.purchase_inbound, inbound).map((line) => {
    const goods = inStock(storedLine(line));
    // Remembers how much the inbound brought, next to the quantity that can be changed.
    const formerQuantity = soFar(goods.quantity);
    // A line that brought 6 goes in with 6 in both places. One whose quantity reads as 0 starts
    // with "1" to be returned, while formerQuantity stays 0.
    return returned({ ...goods, writtenBy: 'scan', formerQuantity, ...(formerQuantity ? {} : { quantity: '1' }) });
  });

export const supplierOf = (record: JsonRecord | null): Trader | null => {
  // A missing record gives null here just as a record without a party does, so one check covers a
  // new return and one with no supplier. That is also why the record is there when its name is
  // read.
  const id = record && partyOf(record);
  return id === null ? null : { id, name: text(record!.supplier_name) ?? '' };
};

/**
 * Used for a product that was scanned and for one found by its code later on; both begin with the
 * cost price.
 */
const ofProduct = (product: Product, code: string): ReturnLine => returned(productLine(product, code, ownOrMainPrice(product, 'costPrice')));

/** Goods that go back to a supplier. */
export const returnRule: FormRule<ReturnHead, ReturnLine> = {
  type: 'purchase_return',
  // Serves new returns too: with a null record the texts are empty, there is no supplier and the
  // status is draft. The status is looked for under the record's "here", not among the fields of
  // the server.
  head: (record) => ({
    supplier: supplierOf(record),
    inboundNo: text(record?.inbound_no) ?? '',
    date: dayOf(record?.return_date),
    reason: text(record?.return_reason) ?? '',
    remark: text(record?.remark) ?? '',
    status: text(objectOf(record?.here)?.status) ?? 'draft',
  }),
  ofStored: (line) => returned(storedLine(line)),
  ofProduct,
  ofPicked: (product) => returned(pickedLine(product, ownOrMainPrice(product, 'costPrice'))),
  // Looks for a product with this code first and asks for new goods only when there is none.
  // Turned round, goods that exist already would be entered a second time.
  async ofUnknown(code, isOpen) {
    // What goes back is often off sale by then: the stock is still that product's.
    const known = await productWith(code);
    if (known) return ofProduct(known, code);
    const goods = await newGoods(code, S('documents.return.found'), isOpen);
    // When no goods came of it, that empty answer is passed on and no line is made.
    return goods && returned(goods);
  },
  // A getter, so that the text is looked up when it is needed and not when the module loads.
  get picking() {
    return S('wholesale.select_return_product');
  },
  emptyQuantity: 0,
  // The first thing missing is told, the supplier before the lines; null means that nothing stands
  // in the way.
  fault({ head, lines }) {
    if (!head.supplier) return S('documents.supplier_missing');
    return lines.length ? null : S('wholesale.please_add_return_product');
  },
  // The id is sent only for a return that has one, and a new one goes without the field. The
  // supplier is read unchecked, which rests on fault having turned away a head without one. Prices
  // and quantities become numbers only here.
  body: (form): JsonRecord => ({
    ...(form.id !== null && { id: form.id }),
    supplier_id: form.head.supplier!.id,
    supplier_name: form.head.supplier!.name,
    inbound_no: form.head.inboundNo,
    return_date: form.head.date,
    return_reason: form.head.reason,
    remark: form.head.remark,
    products: form.lines.map(({ productId, name, barcode, price, quantity }) => ({ product_id: productId, product_name: name, barcode, unit_price: soFar(price), return_quantity: soFar(quantity) })),
    total_amount: form.amount,
    total_quantity: form.lines.reduce((sum, { quantity }) => sum + Math.trunc(soFar(quantity)), 0),
  }),
  // The server is not told with it: who writes it once more has chosen already.
  here: ({ head }) => ({ status: head.status }),
  isApprovedAfterwards: ({ head }) => head.status === 'approved',
};

/** Goods go back to one supplier, with another one the lines begin anew. What was scanned before anybody was chosen stays. */
export function chooseSupplier({ head, set, replaceLines }: ReturnForm, supplier: Trader): void {
  // Choosing the same supplier again changes nothing, so the inbound and the lines survive it.
  if (supplier.id === head.supplier?.id) return;
  // The inbound belongs to the former supplier, so its number is cleared in the same step.
  set({ supplier, inboundNo: '' });
  if (head.supplier) replaceLines([]);
}

export const amountOf = (inbound: JsonRecord): string => Money.format(real(inbound.total_amount) ?? 0);
