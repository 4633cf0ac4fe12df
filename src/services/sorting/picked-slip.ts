/*
 * Turns a picked order into the printer bytes of a slip: who it is for, each line with the
 * quantity needed and the quantity there, then the totals. The recorded quantities find their
 * lines by place, so `order.items` has to be the list they were recorded against. Where the
 * mini-program knows the customer, its details come before the order's own.
 */
import type { OrderItem } from '../../models/order';
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { Slip } from '../printing/slip';
import { gbkByteLength, minuteText } from '../printing/slip-text';
import { isWeighedLine, unitOf, worthOf } from './order-lines';
import type { OrderToSort } from './orders-to-sort';
import type { Recorded } from './sorting-run';

/** An order whose goods are picked, with how much there is of each. */
export interface PickedOrder extends Pick<OrderToSort, 'order' | 'mall'> {
  recorded: Recorded;
  /** The number of whoever picked it. */
  picker: string;
  /** It can be printed long afterwards. */
  pickedAt: Date;
}

const longestName = 15;
const column = 9;

/**
 * A name of 16 characters becomes its first 14 and a tilde, 15 together.
 */
const shortName = (name: string): string => (name.length > longestName ? `${name.slice(0, longestName - 1)}~` : name);

/**
 * Counts GBK bytes, not characters, because a Chinese character prints two columns wide: 2.00斤 is
 * 6 bytes and gets 3 spaces.
 */
const inColumn = (text: string): string => text + ' '.repeat(Math.max(0, column - gbkByteLength(text)));

const amountText = (line: OrderItem, quantity: number): string => `${isWeighedLine(line) ? quantity.toFixed(2) : shortNumber(quantity)}${unitOf(line)}`;

/** Goes with the goods. It is as wide as narrow paper on every printer. */
export function pickedSlip({ order, mall, recorded, picker, pickedAt }: PickedOrder, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip({ ...printer, paperWidth: 58 }).heading('medium', '分拣完成单');
  if (mall?.pickupCode) slip.heading('medium', `取货码: ${mall.pickupCode}`);
  slip.align('center').line(`分拣员: ${picker}`).feed().align('left').rule().line(`订单号: ${order.orderNo}`);
  slip.bold(true).line(`姓名: ${mall?.contactName || order.memberName || '散客'}`).bold(false);
  const [phone, address] = [mall?.contactPhone || order.memberPhone, mall?.contactAddress ?? mall?.buyerRemark];
  if (phone) slip.line(`电话: ${phone}`);
  if (address) slip.line(`地址: ${address}`);
  slip.line(`分拣时间: ${minuteText(pickedAt)}`).rule().line('商品      需求      实际    状态').rule();

  // A line without a record counts as 0 and prints like a skipped one.
  const picked = order.items.map((line, place) => ({ line, quantity: recorded.get(place) ?? 0 }));
  for (const [place, { line, quantity }] of picked.entries()) {
    slip.line(`${place + 1}.${shortName(line.productName)}`);
    // Ten spaces bring the figures under the second heading, as 商品 takes 4 columns and 6 spaces
    // follow it.
    slip.line(' '.repeat(10) + inColumn(amountText(line, line.quantity)) + inColumn(amountText(line, quantity)) + (quantity > 0 ? 'OK' : '跳过'));
  }
  const there = picked.filter(({ quantity }) => quantity > 0);
  const cents = there.reduce((sum, { line, quantity }) => sum + worthOf(line, quantity), 0);
  slip.rule().bold(true).sized('tall', `完成: ${there.length}种  跳过: ${picked.length - there.length}种`).sized('tall', `金额: ¥${Money.display(cents)}`);
  return slip.bold(false).rule().align('center').line('[ 分拣完成 ]').feed(5).bytes;
}
