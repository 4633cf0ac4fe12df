import type { PrinterConfigModel } from '../../models/printer-config-model';
import { type JsonRecord, real, text } from '../../models/read-json';
import { realText } from '../../utils/real-text';
import { Slip } from './slip';
import { cutName, timeText, yuan } from './slip-text';

export interface RefundReceipt {
  operatorName: string;
  /** Of a refund of today or of a stored one: "productName" or "product_name", "quantity", "amount" or "subtotal". */
  items: readonly JsonRecord[];
  orderNo: string;
  /** Of the refund, which can be printed again days later; now where nobody knows. */
  time: Date | null;
  /** Yuan. */
  amount: number;
  /** How the money went back, way by way, and how much of the order: printed as they are. */
  ways: readonly string[];
  type: string;
}

/** The customer's proof of a refund. */
export function refundReceipt({ operatorName, items, orderNo, time, amount, ways, type }: RefundReceipt, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer).heading('medium', '退款凭证').align('left').rule('=');
  slip.line(`原订单号: ${orderNo}`).line(`退款时间: ${timeText(time ?? undefined)}`);
  if (operatorName) slip.line(`操作员: ${operatorName}`);
  if (type) slip.line(`退款类型: ${type}`);
  ways.forEach((way, index) => slip.line(index ? `          ${way}` : `退款方式: ${way}`));
  slip.rule('=');
  if (items.length > 0) {
    slip.line('退款商品:').rule();
    for (const item of items) writeItem(slip, item);
    slip.rule();
  }
  slip.heading('tall', `退款金额: ${yuan(amount)}`);
  return slip.align('center').line('退款已完成，请妥善保管凭证').align('left').feed().feedOut().bytes;
}

function writeItem(slip: Slip, item: JsonRecord): void {
  const quantity = figureOf(item.quantity);
  slip.line(cutName(text(item.productName ?? item.product_name) ?? '', slip.width - 4));
  slip.line(`  x${quantity === null ? 1 : realText(Math.round(quantity * 1000) / 1000)}  ${yuan(figureOf(item.amount ?? item.subtotal) ?? 0)}`);
}

/** No slip is better than one with a wrong figure. */
export function figureOf(value: unknown): number | null {
  const figure = real(value);
  if (figure === null && value !== null && value !== undefined) throw new TypeError(`not a number: ${JSON.stringify(value)}`);
  return figure;
}
