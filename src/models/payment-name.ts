import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import type { PaymentMethod } from './payment-record';

const names: Readonly<Record<PaymentMethod | 'member' | 'mixed', TextKey>> = {
  cash: 'dialogs.checkout.cash',
  wechat: 'dialogs.checkout.wechat',
  alipay: 'dialogs.checkout.alipay',
  unionpay: 'dialogs.checkout.unionpay',
  dcep: 'dialogs.checkout.dcep',
  scan: 'dialogs.checkout.scan',
  balance: 'dialogs.checkout.member_balance',
  member: 'dialogs.checkout.member_balance',
  points: 'dialogs.checkout.points',
  credit: 'common.on_credit',
  bank: 'dialogs.checkout.bank_card',
  mixed: 'dialogs.checkout.mixed_payment',
};

/** How a payment, or the order that it settled, was paid, as a person says it. Orders from elsewhere may bring other words. */
export const paymentName = (method: string): string => (Object.hasOwn(names, method) ? S(names[method as PaymentMethod]) : method || S('common.unknown'));
