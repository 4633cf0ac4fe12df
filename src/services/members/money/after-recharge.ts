import type { Member } from '../../../models/member';
import type { PendingPayment } from '../../../models/payment-record';
import { S } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import { SmsService } from '../../cloud-orders/sms-service';
import { ESCPOSReceiptPrinter } from '../../printing/escpos-receipt-printer';
import { AuthService } from '../../session/auth-service';
import { StorageService } from '../../session/storage-service';
import { TtsService } from '../../voice/tts-service';

interface Credited {
  /** With the new balance. */
  member: Member;
  payment: PendingPayment;
  bonus: number;
  printsReceipt: boolean;
}

/** As the voice says it, which speaks Chinese. */
const spoken: Readonly<Partial<Record<PendingPayment['method'], string>>> = { cash: '现金', wechat: '微信', alipay: '支付宝', unionpay: '云闪付', dcep: '数字人民币' };

/** Tells the customer, by voice, message and paper. Nobody waits for it, and the recharge stands whatever fails here. */
export async function tellOfRecharge({ member, payment, bonus, printsReceipt }: Credited): Promise<void> {
  const { amount, method, payOrderNo } = payment;
  const { name, balance, phone } = member;
  void shared(TtsService).speak(`${spoken[method] ?? '扫码'}充值${amount}元成功`);
  const shopName = await shared(StorageService).getSetting('merchant_name');
  const notice = { phone: phone ?? '', shopName: shopName ?? '门店', amount, balance };
  void (bonus > 0 ? shared(SmsService).sendRechargeGiftNotify({ ...notice, memberName: name, gift: bonus }) : shared(SmsService).sendRechargeNotify(notice));
  if (!printsReceipt) return;
  await shared(ESCPOSReceiptPrinter).printRechargeReceipt({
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
