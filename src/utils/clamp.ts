/** The value, or the end of the span that it lies beyond. */
export const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));
