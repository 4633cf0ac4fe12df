import type { Member } from '../../models/member';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { setting } from '../shell/stored-settings';
import { SmsService } from './sms-service';
import { WechatNotifyService } from './wechat-notify-service';

/** Tells a member what was bought: in WeChat where the shop wants that, by text message unless the balance has paid. */
export async function tellOfPurchase(member: Member, order: Order, payments: readonly PaymentRecord[]): Promise<void> {
  const shopName = (await shared(StorageService).getSetting('merchant_name')) ?? '门店';
  if (setting('send_consume_notify_enabled')) void shared(WechatNotifyService).sendConsumeNotify(member, order, shopName);
  if (payments.some(({ method }) => method === 'balance')) return;
  void shared(SmsService).sendConsumeNotify({ phone: member.phone ?? '', shopName, amount: order.finalAmount, balance: order.memberBalanceAfter ?? member.balance });
}
