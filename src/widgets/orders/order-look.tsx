/*
 * Gives payment methods and order states their names, colours and icons. Names of methods come
 * from `paymentName`, helped by a few texts of its own, and many icons are taken from the payment
 * look, so that a method is drawn alike in both places. Codes are plain strings, so each lookup
 * has a grey or "unknown" fallback for one it does not list.
 */
import type { ComponentType } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { paymentName } from '../../models/payment-methods';
import { lookOf, ScanIcon } from '../payments/payment-look';
import { ClockIcon, type IconProps, SwapIcon } from '../shell/icons';
import { LayersIcon } from './order-icons';

const ownNames: Readonly<Record<string, TextKey>> = {
  wechat: 'order_management.pay_wechat',
  member: 'order_management.pay_member_card',
  mixed: 'order_management.pay_mixed',
  transfer: 'order_management.pay_transfer',
};

/** How an order was paid, as the orders page says it. */
export const methodName = (method: string): string => paymentName(method, ownNames, S('common.unknown'));

interface Sign {
  color: string;
  Icon: ComponentType<IconProps>;
}

/**
 * Read once, when the module loads. The card also serves as the fallback in `MethodSign`. The bank
 * sign borrows the icon that the payment look has for `balance`, while `balance` itself gets the
 * card here.
 */
const [CardIcon, BankIcon] = [lookOf('').Icon, lookOf('balance').Icon];

const signs: Readonly<Record<string, Sign>> = {
  cash: { color: '#F59E0B', Icon: lookOf('cash').Icon },
  wechat: { color: '#22C55E', Icon: lookOf('wechat').Icon },
  alipay: { color: '#3B82F6', Icon: lookOf('alipay').Icon },
  unionpay: { color: '#EF4444', Icon: CardIcon },
  dcep: { color: '#EF4444', Icon: lookOf('dcep').Icon },
  scan: { color: '#6366F1', Icon: ScanIcon },
  balance: { color: '#8B5CF6', Icon: CardIcon },
  member: { color: '#8B5CF6', Icon: CardIcon },
  bank: { color: '#0EA5E9', Icon: BankIcon },
  mixed: { color: '#EC4899', Icon: LayersIcon },
  points: { color: '#EAB308', Icon: lookOf('points').Icon },
  credit: { color: '#EF4444', Icon: ClockIcon },
  transfer: { color: '#0EA5E9', Icon: SwapIcon },
};

export function MethodSign({ method, size = 18 }: { method: string; size?: number }) {
  const { color, Icon } = signs[method] ?? { color: '#6B7280', Icon: CardIcon };
  return (
    <span style={{ display: 'inline-flex', color }}>
      <Icon size={size} />
    </span>
  );
}

/**
 * `name` is finished text, not a key: whoever keeps the result keeps the wording of that call.
 */
interface StatusLook {
  name: string;
  color: string;
}

/** How an order stands, as the orders page says it. */
export function statusLook(status: string): StatusLook {
  // The cases compare whole strings and exclude each other, so their order does not matter.
  if (status === 'paid' || status === 'completed') return { name: S('order_management.status_paid'), color: '#3B82F6' };
  if (status === 'unpaid') return { name: S('order_management.status_unpaid'), color: '#F59E0B' };
  if (status === 'pending') return { name: S('order_facts.unpaid'), color: '#EF4444' };
  if (status === 'refunded') return { name: S('order_management.status_refunded'), color: '#EF4444' };
  if (status === 'sorting_pending') return { name: S('sorting.waiting'), color: '#F59E0B' };
  if (status === 'sorting_completed') return { name: S('sorting.picked'), color: '#3B82F6' };
  // Also reached by a `sorting_` status other than the two above, although `isOwed` would judge
  // that one by its amounts.
  return { name: S('common.unknown'), color: '#9E9E9E' };
}
