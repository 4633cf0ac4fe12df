/*
 * Lays out the slip for money added to a member's account, from top to bottom through one Slip.
 * Its chained calls append bytes, and alignment and weight stay in force for what follows. Empty
 * optional facts and a gift of zero leave no line behind.
 */
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { Money } from '../../utils/money';
import { Slip } from './slip';
import { getPaymentMethodName, maskPhoneNumber, timeText, yuan } from './slip-text';

/** Amounts are in yuan. */
export interface RechargeReceipt {
  rechargeNo: string;
  operatorName: string;
  memberName: string;
  memberPhone: string;
  paymentMethod: string;
  amount: number;
  /** Put on top by the shop. */
  giftAmount: number;
  balanceAfter: number;
  storeName?: string | null;
}

export function rechargeReceipt(recharge: RechargeReceipt, printer: PrinterConfigModel): Uint8Array {
  const { rechargeNo, operatorName, memberName, memberPhone, paymentMethod, amount, giftAmount, balanceAfter, storeName } = recharge;
  const slip = new Slip(printer);
  if (storeName) slip.align('center').bold(true).line(storeName).bold(false).feed();
  // heading leaves the slip centred, so left is set again before the details.
  slip.heading('medium', '会员充值').align('left').rule('=');
  slip.line(`充值单号: ${rechargeNo}`).line(`充值时间: ${timeText()}`);
  if (operatorName) slip.line(`操作员: ${operatorName}`);
  slip.rule().line(`会员姓名: ${memberName}`);
  if (memberPhone) slip.line(`手机号码: ${maskPhoneNumber(memberPhone)}`);
  slip.rule();
  if (paymentMethod) slip.pair('支付方式', getPaymentMethodName(paymentMethod));
  slip.pair('充值金额', yuan(amount));
  if (giftAmount > 0) slip.pair('赠送金额', yuan(giftAmount));
  // Added in cents to keep float error out: 100.10 paid and 20.20 given are 10010 + 2020 = 12030
  // cents, or 120.30 yuan. The lines below stay centred after this heading.
  slip.rule('=').heading('medium', `到账: ${yuan(Money.centsToYuan(Money.yuanToCents(amount) + Money.yuanToCents(giftAmount)))}`);
  return slip.line(`当前余额: ${yuan(balanceAfter)}`).feed().line('感谢您的充值！').align('left').feed().feedOut().bytes;
}
