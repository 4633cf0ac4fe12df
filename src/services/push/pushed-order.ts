/*
 * Turns the loosely typed JSON of an online order into typed values, with defaults for what is
 * missing, and touches no table. `readPushedOrder` hands the entries of `items` to
 * `readPushedLine` and the payment name to `readPayMethod`. The sorting download calls those two
 * directly, so a change to either also alters what it stores.
 */
import { filledText, integer, type JsonRecord, readList, real, text } from '../../models/read-json';
import { Money } from '../../utils/money';

export interface PushedLine {
  productId: number;
  name: string;
  barcode: string;
  quantity: number;
  /** Yuan, like the subtotal. */
  price: number;
  subtotal: number;
  unit: string;
}

/** An order from the merchant's shop on the internet. Amounts are in yuan. */
export interface PushedOrder {
  /** By which the server knows it. */
  id: number | null;
  orderNo: string;
  memberId: number | null;
  memberName: string | null;
  memberPhone: string | null;
  total: number;
  discount: number;
  paid: number;
  payMethod: string | null;
  orderType: string | null;
  /** "miniprogram", "group_buy" and the like. */
  source: string | null;
  remark: string;
  lines: PushedLine[];
}

export function readPushedLine(line: JsonRecord): PushedLine {
  const quantity = real(line.quantity) ?? 1;
  // `unit_price` counts only where `price` is null or absent; with neither the line costs 0.
  const price = real(line.price ?? line.unit_price) ?? 0;
  // A subtotal that did not come is worked out in cents: 2.5 yuan times 3 is 250 × 3 = 750 cents,
  // so 7.5.
  return {
    productId: integer(line.product_id) ?? 0,
    name: text(line.product_name) ?? '',
    barcode: text(line.barcode) ?? '',
    quantity,
    price,
    subtotal: real(line.subtotal ?? line.total_amount) ?? Money.centsToYuan(Money.subtotalCents(Money.yuanToCents(price), quantity)),
    unit: filledText(line.unit) ?? '个',
  };
}

/** Of the till's ways to pay, those that the server names otherwise. */
const otherNames: Readonly<Record<string, string>> = { wxpay: 'wechat', member: 'balance' };

export function readPayMethod(value: unknown): string | null {
  const name = filledText(value)?.toLowerCase() ?? null;
  // `WXPAY` gives `wechat`; a name without an entry stays, in lower case.
  return name && (otherNames[name] ?? name);
}

export function readPushedOrder(data: JsonRecord): PushedOrder {
  // Total and paid stand in for each other: with only `pay_amount` 18 both are 18.
  const total = real(data.total_amount) ?? real(data.amount);
  const paid = real(data.pay_amount) ?? real(data.final_amount);
  return {
    id: integer(data.order_id),
    orderNo: text(data.order_no)?.trim() ?? '',
    memberId: integer(data.member_id),
    memberName: text(data.member_name),
    memberPhone: text(data.member_phone),
    total: total ?? paid ?? 0,
    discount: real(data.discount_amount) ?? 0,
    paid: paid ?? total ?? 0,
    payMethod: readPayMethod(data.pay_method),
    orderType: filledText(data.order_type),
    source: filledText(data.source),
    remark: text(data.remark) ?? '',
    lines: readList(data.items, readPushedLine, '线上订单明细'),
  };
}
