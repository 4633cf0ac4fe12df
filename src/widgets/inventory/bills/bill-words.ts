import { S } from '../../../l10n/localization-service';
import { Money } from '../../../utils/money';

/** From cents. */
export const yuan = (cents: number): string => `¥${Money.display(cents)}`;

/** How a bill is paid, where it matters to the shop. */
export const payMethods = () => [
  { value: 'cash', label: S('dialogs.checkout.cash') },
  { value: 'wechat', label: S('order_detail.pay_wechat') },
  { value: 'alipay', label: S('dialogs.checkout.alipay') },
  { value: 'bank_transfer', label: S('bills.bank') },
  { value: 'other', label: S('times_cards.pay_other') },
];
