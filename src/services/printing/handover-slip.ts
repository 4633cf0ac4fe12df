import type { PrinterConfigModel } from '../../models/printer-config-model';
import { Slip } from './slip';
import { timeText } from './slip-text';

/** Goods that a member takes home without paying for them now. */
export interface HandoverSlip {
  title: string;
  items: readonly { name: string; quantity: number; unit: string }[];
  /** What stands for the money. */
  payment: string;
  /** Name and phone. */
  member: string;
  /** Of the document that it belongs to. */
  referenceNo: string;
  /** Further lines below the goods. */
  notes?: readonly string[];
}

export function handoverSlip({ title, items, payment, member, referenceNo, notes = [] }: HandoverSlip, shopName: string, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer).align('center').bold(true).line(shopName).bold(false).feed().heading('medium', title).align('left').rule('=');
  slip.line(`单号: ${referenceNo}`).line(`时间: ${timeText()}`).line(`会员: ${member}`).rule();
  for (const { name, quantity, unit } of items) slip.pair(name, `${quantity}${unit}`);
  for (const note of notes) slip.line(note);
  return slip.rule().pair('支付方式', payment).feed().feedOut().bytes;
}
