import type { Member } from '../../models/member';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { setting } from '../shell/stored-settings';
import { SmsService } from './sms-service';
import { WechatNotifyService } from './wechat-notify-service';

/** Tells a member what was bought: in WeChat where the shop wants that, and by text message, which names what the balance has paid. Who pays all at once in cash is told nothing. */
export async function tellOfPurchase(member: Member, order: Order, payments: readonly PaymentRecord[]): Promise<void> {
  // Only what was taken before the sale was complete bears a number.
  if (payments.every(({ payOrderNo }) => !payOrderNo)) return;
  const shopName = (await shared(StorageService).getSetting('merchant_name')) ?? '门店';
  if (setting('send_consume_notify_enabled')) void shared(WechatNotifyService).sendConsumeNotify(member, order, shopName);
  const fromBalance = payments.reduce((cents, { method, amount }) => cents + (method === 'balance' ? Money.yuanToCents(amount) : 0), 0);
  const amount = fromBalance ? Money.centsToYuan(fromBalance) : order.finalAmount;
  void shared(SmsService).sendConsumeNotify({ phone: member.phone ?? '', shopName, amount, balance: order.memberBalanceAfter ?? member.balance });
}
