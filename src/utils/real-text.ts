/** A measured value as it is shown and stored in texts: 12 is 12.0. */
export const realText = (value: number): string => (Number.isInteger(value) ? value.toFixed(1) : String(value));

/** A weight as scales show it: the one that an amount on a label comes to has endless decimals. */
export const toThousandths = (weight: number): number => Math.round(weight * 1000) / 1000;

/** At most to the gram, without empty decimals: half a box is 0.5. */
export const shortNumber = (value: number): string => String(toThousandths(value));
