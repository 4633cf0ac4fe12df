/*
 * Turns a paid or owed order into the bytes of its customer receipt. With a template, the head,
 * products, amounts, remarks, member and foot are written in turn to one `TemplateSlip`, which
 * drops what the template switches off and picks the sizes. Without a template a short fixed
 * layout is printed. The sections share the slip's alignment and boldness, so each one sets them
 * back before the next begins. Figures such as the balance and the deposit are printed as the
 * caller gives them.
 */
import type { Order, OrderItem } from '../../models/order';
import { paidWith } from '../../models/payment-methods';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import type { ReceiptElement, ReceiptTemplateModel } from '../../models/receipt-template-model';
import { Money } from '../../utils/money';
import { realText, shortNumber } from '../../utils/real-text';
import { shared } from '../../utils/registry';
import { isWeightUnit } from '../../utils/weight-units';
import { DailySerialService } from '../orders/daily-serial-service';
import { fullUnitPrice, priceOf } from '../orders/order-price';
import { Slip } from './slip';
import { buildProductRow, gbkByteLength, getPaymentMethodName, maskPhoneNumber, minuteText, timeText, yuan } from './slip-text';

/** What a receipt says of the member besides the order. */
export interface MemberFigures {
  /**
   * Null or left out keeps the line off the paper; a balance of 0 is printed.
   */
  memberBalance?: number | null;
  /** The level's name. */
  memberLevel?: string | null;
  memberPoints?: number | null;
  /**
   * Printed only above zero, unlike the balance and the points.
   */
  memberPointsEarned?: number | null;
}

/**
 * The caller settles the figures beforehand: `printOrder` takes a refused deposit off the balance
 * and looks up `shopName` only for an order without a `storeName`.
 */
export interface CheckoutReceipt extends MemberFigures {
  order: Order;
  cashierName: string | null;
  printer: PrinterConfigModel;
  /** Without one a plain layout is printed. */
  template: ReceiptTemplateModel | null;
  /** For an order that names none. */
  shopName: string | null;
  /** Yuan of the change that stayed on the member's card. */
  deposit?: number;
}

export const defaultShopName = 'tamsu收银系统';

/** Orders that come over the internet: what the customer wrote there must reach the shop. */
const onlineOrders = new Set(['miniprogram', 'group_buy', 'waimai']);

export function checkoutReceipt(receipt: CheckoutReceipt): Uint8Array {
  const { printer, template } = receipt;
  if (!template) return plainReceipt(receipt);
  const slip = new TemplateSlip(printer, template);
  writeHead(slip, receipt);
  slip.rule();
  writeProducts(slip, receipt.order);
  slip.rule();
  writeAmounts(slip, receipt);
  writeRemarks(slip, receipt.order);
  // An order without a member gets no member block. `writeMember` relies on this when it falls
  // back to the id.
  if (receipt.order.memberId !== null) writeMember(slip, receipt);
  slip.rule();
  writeFoot(slip, receipt.order);
  return slip.feed(2).feedOut().bytes;
}

/** Prints what the shop's template lets through, in the sizes that it gives. */
class TemplateSlip extends Slip {
  constructor(
    printer: PrinterConfigModel,
    private readonly template: ReceiptTemplateModel,
  ) {
    super(printer);
  }

  /**
   * True as soon as one of the names is switched on. Lines written with `line`, `row` or `pair` do
   * not pass through here, so the template rules them only where the caller asks first.
   */
  prints(...names: ReceiptElement[]): boolean {
    return names.some((name) => this.template[name].enabled);
  }

  /** The shop's own words for it. */
  wordsOf(name: ReceiptElement): string | null {
    return this.template[name].customValue;
  }

  /** A line of the receipt; null where there is nothing to tell. */
  element(name: ReceiptElement, text: string | null): this {
    // Only null leaves the line out; an empty text would still be printed. That is why callers
    // turn empty values into null.
    return text === null || !this.prints(name) ? this : this.sized(this.template[name].fontSize, text);
  }

  elementPair(name: ReceiptElement, label: string, value: string | null): this {
    return value === null || !this.prints(name) ? this : this.sizedPair(this.template[name].fontSize, label, value);
  }

  /** Figures and columns, which must not break: on one line, in the largest size that has room there. */
  whole(name: ReceiptElement, text: string): this {
    // In GBK a Chinese character takes two bytes and on paper two columns, so the byte length is
    // the width: `找零` counts 4.
    return this.prints(name) ? this.sized(this.fitting(this.template[name].fontSize, gbkByteLength(text)), text) : this;
  }

  centered(name: ReceiptElement, text: string | null): this {
    // Leaves the slip centred after printing and untouched otherwise, so callers set it back to
    // the left once their centred lines are done.
    return text === null || !this.prints(name) ? this : this.align('center').element(name, text);
  }
}

function writeHead(slip: TemplateSlip, { order, cashierName, shopName }: CheckoutReceipt): void {
  // The outer question is for the blank line: without it, `feed` would leave a gap even where the
  // title is switched off.
  if (slip.prints('ticketName')) slip.centered('ticketName', slip.wordsOf('ticketName') ?? '销售小票').feed();
  // The template's own words win, then the name on the order, then the shop's.
  slip.centered('storeName', slip.wordsOf('storeName') ?? (order.storeName || shopName || defaultShopName));
  slip.align('left').rule();
  slip.whole('orderNumber', `订单号: ${order.orderNo}`);
  // The table's name goes before its number. This and the next four lines depend on the order
  // alone, not on the template.
  const table = order.tableName || order.tableNumber;
  if (table) slip.line(`桌台: ${order.areaName ? `${order.areaName} ` : ''}${table}`);
  if (order.pickupNo) slip.line(`取餐号: ${order.pickupNo}`);
  if (order.queueNo) slip.line(`排队号: ${order.queueNo}`);
  if ((order.guestCount ?? 0) > 0) slip.line(`就餐人数: ${order.guestCount}人`);
  if (order.waiterName) slip.line(`服务员: ${order.waiterName}`);
  slip.whole('orderTime', `时间: ${timeText(order.createdAt ?? undefined)}`);
  slip.element('cashierName', `收银员: ${cashierName ?? '收银员'}`);
  // An order without a daily serial shows the end of its number: `20250101000123` gives `000123`.
  slip.element('serialNumber', `流水号: ${shared(DailySerialService).format(order.dailySerial) || order.orderNo.slice(-6)}`);
}

function writeProducts(slip: TemplateSlip, { items }: Order): void {
  if (slip.prints('productList') && items.length > 0) {
    // The heading is built at the slip's full width and must stay on one line, or its columns
    // would no longer stand above the figures.
    slip.whole('productList', buildProductRow('商品名称/数量/单位', '单价', '小计', slip.width));
    for (const item of items) {
      // The name has a line to itself, so a long one takes no room from the columns below it.
      slip.line(item.productName).row(`${markOf(item)}${quantityText(item)}`, Money.format(item.price), Money.format(item.subtotal));
      slip.element('productSpec', buildSpecText(item.remarks) || null);
    }
  }
  slip.element('productCount', `商品总数: ${items.length}件`);
}

/** A stored line tells a lower price only by what it was before: its slip looks the same once more. */
const markOf = (line: OrderItem): string => {
  // One mark at most, and the first that fits wins: a gift at a member price is `[赠]`. Without any
  // flag, a price of 8 against a full unit price of 10 still gives `[优]`.
  const { isGift, isMemberPrice, hasDiscount, discount, price } = line;
  return isGift ? '[赠]' : isMemberPrice ? '[会员]' : hasDiscount || (discount ?? 0) > 0 || fullUnitPrice(line) > price ? '[优]' : '';
};

/**
 * Weights keep three decimals, so half a unit reads `0.500`; other quantities are printed in their
 * short form.
 */
const quantityText = ({ quantity, unit }: OrderItem): string => `${unit && isWeightUnit(unit) ? quantity.toFixed(3) : shortNumber(quantity)}${unit ?? ''}`;

/**
 * Any run of separators becomes one plus sign: `少冰, 半糖` gives `少冰+半糖`. Remarks that are empty give
 * an empty text, which the caller turns into null.
 */
const buildSpecText = (remarks: string | null): string => (remarks ?? '').split(/[\s,，+＋、|]+/).filter(Boolean).join('+');

function writeAmounts(slip: TemplateSlip, { order, deposit = 0 }: CheckoutReceipt): void {
  const { changeAmount, priceAdjustment, paymentMethod } = order;
  // `saved` also holds a change to the price of the whole order, which is taken out below. With 5
  // yuan saved and an adjustment of -2, 500 - 200 = 300 cents: 3 yuan stand as the discount and
  // the other 2 in the line for the changed price. Adding in cents avoids the rounding errors of
  // fractions.
  const { full, saved } = priceOf(order);
  // A changed price of the whole order has a line of its own.
  const discount = Money.yuanToCents(saved) + Money.yuanToCents(priceAdjustment ?? 0);
  slip.elementPair('totalAmount', '原价', yuan(full));
  slip.elementPair('discount', '优惠', discount > 0 ? `-¥${Money.display(discount)}` : null);
  // Whoever takes goods on credit is told what is owed.
  const isOwed = paymentMethod === 'credit' && order.paidAmount === 0;
  // Boldness and alignment are set back in the same chain, also where the template leaves the
  // amount out; otherwise the following lines would inherit them.
  slip.align('right').bold(true).whole('paidAmount', isOwed ? `挂账: ${yuan(order.finalAmount)}` : `实收: ${yuan(order.paidAmount)}`).bold(false).align('left');
  slip.elementPair('changeAmount', '找零', changeAmount > 0 ? yuan(changeAmount) : null);
  // Part of the change above, not an addition to it, and switched on and off together with it.
  slip.elementPair('changeAmount', '  其中存入会员卡', deposit > 0 ? yuan(deposit) : null);
  slip.elementPair('paymentMethod', '支付方式', getPaymentMethodName(paymentMethod));
  // `pair` does not ask the template, so the question is put here; otherwise the parts would stand
  // without their heading.
  if (slip.prints('paymentMethod') && paymentMethod === 'mixed') {
    for (const [method, amount] of paidWith(order)) slip.pair(`  ${method === 'scan' ? '扫码' : getPaymentMethodName(method)}`, yuan(amount));
  }
  // Null and 0 print nothing. Only a rise gets its sign here.
  slip.elementPair('priceAdjustment', '改价', priceAdjustment ? `${priceAdjustment > 0 ? '+' : ''}${yuan(priceAdjustment)}` : null);
}

function writeRemarks(slip: TemplateSlip, { remarks, orderType }: Order): void {
  if (!remarks) return;
  // With the element switched on, every order shows its remarks. Switched off, they still appear
  // for online orders, line by line and without the blank ones.
  if (slip.prints('orderRemark')) slip.element('orderRemark', `备注: ${remarks}`);
  else if (onlineOrders.has(orderType ?? '')) {
    slip.rule();
    for (const line of remarks.split('\n')) if (line.trim()) slip.line(line.trim());
  }
}

function writeMember(slip: TemplateSlip, { order, memberBalance = null, memberLevel, memberPoints = null, memberPointsEarned }: CheckoutReceipt): void {
  // Keeps the heading and its rule from standing alone when the template shows nothing about
  // members.
  if (!slip.prints('memberName', 'memberCard', 'memberPhone', 'memberLevel', 'memberPoints', 'memberPointsEarned', 'memberBalance')) return;
  const { memberName, memberPhone, memberNo, memberId } = order;
  slip.rule().align('center').line('会员信息').align('left');
  slip.elementPair('memberName', '会员', memberName || null);
  slip.elementPair('memberPhone', '手机号', memberPhone ? maskPhoneNumber(memberPhone) : null);
  // The card number identifies a member only where the order has neither name nor phone; without a
  // number, the id does.
  slip.elementPair('memberCard', '卡号', memberName || memberPhone ? null : (memberNo ?? String(memberId)));
  slip.elementPair('memberLevel', '等级', memberLevel || null);
  // Tests for null rather than for truth, so that 0 points are printed. The defaults in the
  // signature turn a missing figure into null.
  slip.elementPair('memberPoints', '积分', memberPoints === null ? null : pointsText(memberPoints));
  slip.elementPair('memberPointsEarned', '本次积分', memberPointsEarned && memberPointsEarned > 0 ? `+${pointsText(memberPointsEarned)}` : null);
  slip.elementPair('memberBalance', '余额', memberBalance === null ? null : yuan(memberBalance));
}

/**
 * Whole points stay whole, others get two decimals: 12 gives `12分`, 12.5 gives `12.50分`.
 */
const pointsText = (points: number): string => `${Number.isInteger(points) ? points : points.toFixed(2)}分`;

function writeFoot(slip: TemplateSlip, { storeName, orderNo }: Order): void {
  slip.centered('storeAddress', slip.wordsOf('storeAddress') || (storeName ?? defaultShopName));
  // Without words of the shop's own, the phone and the free text are left out, while the invoice
  // line further down has a standard sentence.
  slip.centered('contactPhone', slip.wordsOf('contactPhone') || null);
  slip.centered('customText', slip.wordsOf('customText') || null);
  slip.centered('electronicInvoice', slip.wordsOf('electronicInvoice') ?? '扫码开具电子发票');
  slip.align('left');
  // The barcode has no text to pass through `element`, so the template is asked here, and an order
  // without a number gets none.
  if (slip.prints('orderBarcode') && orderNo) slip.feed().align('center').barcode(orderNo).align('left');
}

/**
 * Uses the plain `Slip`, so no line can be switched off. Discounts, remarks and member figures do
 * not appear; the total is the order's final amount.
 */
function plainReceipt({ order, cashierName, printer }: CheckoutReceipt): Uint8Array {
  const slip = new Slip(printer).align('center').sized('medium', '销售小票').feed().align('left').rule();
  slip.line(`订单号: ${order.orderNo}`).line(`时间: ${minuteText(order.createdAt ?? undefined)}`);
  if (cashierName) slip.line(`收银员: ${cashierName}`);
  slip.rule();
  for (const { productName, quantity, price, subtotal } of order.items) {
    slip.line(productName).line(`  ${realText(quantity)} x ${Money.format(price)}  ${Money.format(subtotal)}`);
  }
  return slip.rule().line(`合计: ${Money.format(order.finalAmount)}`).feed(3).bytes;
}
