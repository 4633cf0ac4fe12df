import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';

export const greatestPrice = 99_999_999.99;

export const canBePrice = (text: string): boolean => text.trim() !== '' && Number(text) >= 0 && Number(text) <= greatestPrice;

/** What is wrong with a price that was typed. `tooHigh` names what is easily typed into its place. */
export function priceFault(name: TextKey, text: string, tooHigh: 'product.price_too_high' | 'product.price_too_high_code' = 'product.price_too_high'): string | null {
  const price = Number(text);
  const label = S(name);
  if (Number.isNaN(price)) return S('product.price_unreadable', { label, text });
  if (price < 0) return S('product.price_negative', { label });
  return price > greatestPrice ? S(tooHigh, { label, text }) : null;
}

/** A line is rounded to the cent: below that, goods would be given away. */
export const partOfCentFault = (price: string | number): string | null => (Math.abs(Number(price) * 100 - Math.round(Number(price) * 100)) > 1e-6 ? S('product.part_of_cent') : null);

/** What is left of the retail price, in per cent; null without one. */
export function grossProfitRate({ price, costPrice }: { price: string; costPrice: string }): number | null {
  const retail = Number(price) || 0;
  return retail > 0 ? ((retail - (Number(costPrice) || 0)) / retail) * 100 : null;
}
