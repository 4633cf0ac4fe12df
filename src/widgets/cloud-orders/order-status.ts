/*
 * Turns an order's status number into a translated name and a colour.
 */
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';

/**
 * The position is the status number: 1 is to_collect, so the order of entries matters.
 */
const statuses: readonly { name: TextKey; color: string }[] = [
  { name: 'miniprogram.unpaid', color: '#F59E0B' },
  { name: 'miniprogram.to_collect', color: '#3B82F6' },
  { name: 'miniprogram.collected', color: '#22C55E' },
  { name: 'miniprogram.cancelled', color: '#9E9E9E' },
  { name: 'miniprogram.refunded', color: '#EF4444' },
];

/** How an order of the mini-program stands. */
export const miniprogramStatus = (status: number): { name: string; color: string } => {
  // Numbers outside 0 to 4 become unknown, in grey.
  const { name, color } = statuses[status] ?? { name: 'common.unknown', color: '#9E9E9E' };
  return { name: S(name), color };
};
