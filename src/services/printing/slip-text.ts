import dayjs from 'dayjs';
import { chinesePaymentName } from '../../models/payment-methods';
import { Money } from '../../utils/money';

/** Columns on paper: a GBK character takes two. */
export function gbkByteLength(text: string): number {
  let columns = 0;
  for (let index = 0; index < text.length; index++) columns += text.charCodeAt(index) > 0x7f ? 2 : 1;
  return columns;
}

const gbkPadLeft = (text: string, width: number): string => ' '.repeat(Math.max(0, width - gbkByteLength(text))) + text;

/** A label and its value at the two ends of a line. Where they have no room the printer wraps them. */
export const formatLine = (left: string, right: string, width: number): string =>
  `${left}${' '.repeat(Math.max(1, width - gbkByteLength(left) - gbkByteLength(right)))}${right}`;

/** Quantity, price and subtotal, always with a blank between them. Amounts that have no room beside the quantity stand below it. */
export function buildProductRow(left: string, middle: string, right: string, width: number): string {
  const isWide = width >= 48;
  const room = width - gbkByteLength(left) - 1;
  const columns = gbkPadLeft(middle, isWide ? 8 : 6) + gbkPadLeft(` ${right}`, isWide ? 9 : 7);
  const amounts = gbkByteLength(columns) <= room ? columns : `${middle} ${right}`;
  return gbkByteLength(amounts) <= room ? formatLine(left, amounts, width) : `${left}\n${gbkPadLeft(amounts, width)}`;
}

/** As much of a name as a line has room for. Signs and full-width letters count like plain letters here. */
export function cutName(name: string, width: number): string {
  let columns = 0;
  for (let index = 0; index < name.length; index++) {
    columns += name.charCodeAt(index) > 0x4e00 ? 2 : 1;
    if (columns > width) return name.slice(0, index);
  }
  return name;
}

/** Three digits, four stars, four digits. */
export const maskPhoneNumber = (phone: string): string => (phone.length < 7 ? phone : `${phone.slice(0, 3)}****${phone.slice(-4)}`);

/** Paper speaks Chinese, whatever the language of the till. */
export const getPaymentMethodName = (method: string): string => chinesePaymentName(method || 'cash');

export const yuan = (amount: number): string => `¥${Money.format(amount)}`;

export const timeText = (time = new Date()): string => dayjs(time).format('YYYY-MM-DD HH:mm:ss');

export const minuteText = (time = new Date()): string => dayjs(time).format('YYYY-MM-DD HH:mm');
