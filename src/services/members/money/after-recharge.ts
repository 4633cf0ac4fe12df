/*
 * Sends out the news of a recharge that is already credited, taking the amount and method from the
 * payment and the new balance from the member. Speech and text message are started without
 * waiting; only the shop's name and the optional slip are awaited.
 */
import type { Member } from '../../../models/member';
import { chinesePaymentName } from '../../../models/payment-methods';
import type { PendingPayment } from '../../../models/payment-record';
import { S } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import { SmsService } from '../../cloud-orders/sms-service';
import { printRechargeSlip } from '../../printing/after-sale';
import { AuthService } from '../../session/auth-service';
import { StorageService } from '../../session/storage-service';
import { TtsService } from '../../voice/tts-service';

interface Credited {
  /** With the new balance. */
  member: Member;
  payment: PendingPayment;
  /**
   * Above 0 it selects the message that names the gift, and the slip shows it apart from the
   * amount paid.
   */
  bonus: number;
  printsReceipt: boolean;
}

/** Tells the customer, by voice, message and paper. Nobody waits for it, and the recharge stands whatever fails here. */
export async function tellOfRecharge({ member, payment, bonus, printsReceipt }: Credited): Promise<void> {
  const { amount, method, payOrderNo } = payment;
  const { name, balance, phone } = member;
  // Speech starts before the shop's name is read, so a failed read cannot keep it back.
  void shared(TtsService).speak(`${method === 'scan' ? '扫码' : chinesePaymentName(method)}充值${amount}元成功`);
  const shopName = await shared(StorageService).getSetting('merchant_name');
  const notice = { phone: phone ?? '', shopName: shopName ?? '门店', amount, balance };
  void (bonus > 0 ? shared(SmsService).sendRechargeGiftNotify({ ...notice, memberName: name, gift: bonus }) : shared(SmsService).sendRechargeNotify(notice));
  // The message is already under way here, so a customer without a slip still gets it.
  if (!printsReceipt) return;
  await printRechargeSlip({
    rechargeNo: payOrderNo,
    operatorName: shared(AuthService).currentEmployeeName ?? S('dialogs.checkout.default_cashier'),
    memberName: name,
    memberPhone: phone ?? '',
    paymentMethod: method,
    amount,
    giftAmount: bonus,
    balanceAfter: balance,
    storeName: shopName ?? S('dialogs.checkout.default_store_name'),
  });
}
