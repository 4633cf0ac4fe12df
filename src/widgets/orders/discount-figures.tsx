/*
 * Draws the discounts of an order's price as figures, one for each entry, and adds a sum when
 * there is more than one. The amounts come finished from OrderPrice; only the signs and the look
 * are settled here, while the caller brings the wording.
 */
import type { ComponentType } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Discount, OrderPrice } from '../../services/orders/order-price';
import { Money } from '../../utils/money';
import { lookOf } from '../payments/payment-look';
import { EditIcon, type IconProps, UserIcon } from '../shell/icons';
import { Figure } from './order-figures';
import { GiftIcon, PriceTagIcon, TicketIcon, TrendIcon } from './order-icons';

/**
 * The Record covers each kind of discount, so a new kind won't compile until it has a colour and
 * an icon.
 */
const signs: Readonly<Record<Discount['kind'], { color: string; Icon: ComponentType<IconProps> }>> = {
  member: { color: '#8B5CF6', Icon: UserIcon },
  activity: { color: '#EC4899', Icon: PriceTagIcon },
  coupon: { color: '#F59E0B', Icon: TicketIcon },
  gift: { color: '#EF4444', Icon: GiftIcon },
  points: { color: '#10B981', Icon: lookOf('points').Icon },
  manual: { color: '#6366F1', Icon: EditIcon },
  price: { color: '#0EA5E9', Icon: PriceTagIcon },
  rounding: { color: '#64748B', Icon: TrendIcon },
  total: { color: '#EF4444', Icon: PriceTagIcon },
};

interface DiscountFiguresProps {
  price: OrderPrice;
  names: Readonly<Record<Discount['kind'], TextKey>>;
  sumName: TextKey;
}

/** What was taken off an order, kind by kind. Several are followed by what they come to. */
export function DiscountFigures({ price: { discounts, saved }, names, sumName }: DiscountFiguresProps) {
  // A line takes its sign from isRise, the sum from `saved`: at -0.05 the sum gets a plus before
  // 0.05. As the kind is the key, a kind may occur only once in `discounts`.
  return (
    <>
      {discounts.map(({ kind, amount, note, isRise }) => {
        const { color, Icon } = signs[kind];
        return (
          <Figure key={kind} kind="part" label={S(names[kind]) + note} icon={<span style={{ display: 'inline-flex', color }}><Icon size={16} /></span>} color={isRise ? 'var(--success)' : 'var(--danger)'}>
            {isRise ? '+' : '-'}¥{Money.format(amount)}
          </Figure>
        );
      })}
      {discounts.length > 1 && (
        <Figure kind="sum" label={S(sumName)} color="var(--danger)">
          {saved < 0 ? '+' : '-'}¥{Money.format(Math.abs(saved))}
        </Figure>
      )}
    </>
  );
}
