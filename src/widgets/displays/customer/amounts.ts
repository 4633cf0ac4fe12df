import { shortNumber } from '../../../utils/real-text';

export const yuan = (amount: number): string => `¥${amount.toFixed(2)}`;

/** Weights with all that the scale says; half a pack is no whole one. */
export const pieces = ({ quantity, is_weighed: isWeighed }: { quantity: number; is_weighed: boolean }): string => `x${isWeighed ? quantity.toFixed(3) : shortNumber(quantity)}`;

/** Fills the places of a text, as the till does with its own. */
export const filled = (text: string, values: Readonly<Record<string, string | number>>): string => text.replace(/\{(\w+)\}/g, (place, name: string) => String(values[name] ?? place));
