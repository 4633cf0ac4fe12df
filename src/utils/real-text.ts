/** A measured value as it is shown and stored in texts: 12 is 12.0. */
export const realText = (value: number): string => (Number.isInteger(value) ? value.toFixed(1) : String(value));
