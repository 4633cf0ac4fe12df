/*
 * Sets the rules by which a wholesale order is filled, checked, sent and reported. Scanned and
 * picked goods are priced with `tradePrice`; goods unknown to the shop stay without a `productId`
 * until `prepare` makes them. `body` relies on both earlier steps: on `fault` for a customer, and
 * on `prepare` for the product ids it writes into the lines.
 */
import { S } from '../../../l10n/localization-service';
import { type JsonRecord, text } from '../../../models/read-json';
import type { Product } from '../../../models/product';
import { documentKinds, facts, partyOf } from '../../../services/inventory/document-kinds';
import { makeGoods, productWith } from '../../../services/inventory/make-goods';
import { partOfCentFault } from '../../../services/products/product-prices';
import type { DocumentForm, FormRule } from '../documents/document-form';
import { type FormLine, ownOrMainPrice, pickedLine, productLine, soFar, storedLine } from '../documents/form-line';
import { dayOf } from '../documents/document-head';
import { newGoods } from '../documents/new-goods';
import type { Trader } from '../parties/party-field';
import type { PickedProduct } from '../product-select-dialog';
import { askOrderStatus } from './ask-status';

export interface OrderHead {
  customer: Trader | null;
  date: string;
  remark: string;
  status: 'draft' | 'approved';
}

export interface OrderLine extends FormLine {
  /** What others sell new goods for, in yuan; 0 where nobody knows, and for goods that the shop has. */
  knownPrice: number;
}

export type OrderForm = DocumentForm<OrderHead, OrderLine>;

/**
 * Without a record there is no customer, nor without a party in it. `record!` holds because no id
 * can come from a null record. Returns use this too.
 */
export const customerOf = (record: JsonRecord | null): Trader | null => {
  const id = record && partyOf(record);
  return id === null ? null : { id, name: facts(documentKinds.wholesale_order, record!).party };
};

/** A wholesale price of nothing is none. */
export function tradePrice(goods: Product | PickedProduct): number {
  // A wholesale price of 0 beside a price of 6 gives 6.
  const price = ownOrMainPrice(goods, 'wholesalePrice');
  return price > 0 ? price : goods.price;
}

const ofProduct = (product: Product, code: string): OrderLine => ({ ...productLine(product, code, tradePrice(product)), knownPrice: 0 });

/** Goods that the back office sells to a wholesale customer. */
export const orderRule: FormRule<OrderHead, OrderLine> = {
  type: 'wholesale_order',
  // The status starts as draft even for a stored order, because `askOrderStatus` sets it on
  // saving.
  head: (record) => ({ customer: customerOf(record), date: dayOf(record?.order_date ?? record?.created_at), remark: text(record?.remark) ?? '', status: 'draft' }),
  ofStored: (line) => ({ ...storedLine(line), knownPrice: 0 }),
  ofProduct,
  ofPicked: (product) => ({ ...pickedLine(product, tradePrice(product)), knownPrice: 0 }),
  async ofUnknown(code, isOpen) {
    // Off sale, but no stranger.
    const known = await productWith(code);
    return known ? ofProduct(known, code) : newGoods(code, S('inventory.barcode_found_enter_price'), isOpen);
  },
  get picking() {
    return S('wholesale.select_wholesale_product');
  },
  emptyQuantity: 0,
  // The first fault found is the one told, and null lets the order pass. Names and prices are
  // checked just for lines without a product, as those are about to become goods of the shop.
  fault({ head, lines }) {
    if (!head.customer) return S('wholesale.please_select_customer');
    if (!lines.length) return S('wholesale.please_add_product');
    const made = lines.filter(({ productId }) => productId === null);
    const unnamed = made.find(({ name }) => !name.trim());
    if (unnamed) return `${S('inventory.enter_product_name')}: ${unnamed.barcode}`;
    // A price of 0.004 is above zero and would pass the next check, so parts of a cent are caught
    // here first.
    const tiny = made.find(({ price }) => partOfCentFault(soFar(price)));
    if (tiny) return `${tiny.name}: ${S('product.part_of_cent')}`;
    // Other tills would sell it for nothing.
    const priceless = made.find(({ price, knownPrice }) => !(soFar(price) > 0 || knownPrice > 0));
    return priceless ? S('wholesale.price_missing', { name: priceless.name }) : null;
  },
  ask: askOrderStatus,
  prepare: makeNewGoods,
  // `customer!` rests on `fault` having refused an order without one. A new order is sent with no
  // `id` field at all, and `knownPrice` stays behind, as it serves the making of goods.
  body: ({ id, head: { customer, date, remark, status }, lines, amount }): JsonRecord => ({
    ...(id !== null && { id }),
    customer_id: customer!.id,
    order_date: date,
    audit_status: status,
    remark,
    products: lines.map(({ productId, name, barcode, quantity, price }) => ({
      product_id: productId,
      product_name: name,
      barcode,
      quantity: soFar(quantity),
      unit_price: soFar(price),
      total_price: soFar(quantity) * soFar(price),
    })),
    total_amount: amount,
  }),
  saved({ isNew, head }) {
    if (head.status === 'approved') return S(isNew ? 'wholesale.create_approve_success' : 'wholesale.edit_approve_success');
    return S(isNew ? 'wholesale.create_success' : 'wholesale.edit_success');
  },
};

/** Once a line has its product, another try makes none. Where nobody knows what customers of the shop pay, it is the wholesale price. */
async function makeNewGoods(form: OrderForm): Promise<void> {
  for (const { key, productId, name, barcode, unit, price, knownPrice } of form.lines) {
    if (productId !== null) continue;
    const wholesale = soFar(price);
    // A known price of 15 and a wholesale price of 12.5 make goods with just these; with 0 known,
    // both become 12.5. The id is written to its line before the next goods are made, so a failure
    // there does not lose it.
    form.setLine(key, { productId: await makeGoods({ name: name.trim(), barcode, unit, price: knownPrice || wholesale, wholesale, supplier: null }) });
  }
}
