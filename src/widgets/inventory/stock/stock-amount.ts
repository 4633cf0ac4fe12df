/*
 * Writes stock amounts and signed changes as text, with the decimals chosen by the unit.
 */
import { isWeightUnit } from '../../../utils/weight-units';

/** Weights keep one decimal at least: 2.0, 2.25. */
const weight = (amount: number): string => amount.toFixed(2).replace(/(\.\d)0$/, '$1');

export function stockText(amount: number, unit: string): string {
  if (isWeightUnit(unit)) return weight(amount);
  return Number.isInteger(amount) ? String(amount) : amount.toFixed(2);
}

/**
 * No change counts as a gain: 0 pieces read "+0".
 */
export const changeText = (amount: number, unit: string): string => (amount < 0 ? '-' : '+') + stockText(Math.abs(amount), unit);
