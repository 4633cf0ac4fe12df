const awayFromZero = (value: number): number => Math.sign(value) * Math.round(Math.abs(value)) || 0;

/** Down to the whole cent. The product is taken to six decimals first: in binary, 1500 × 0.57 is a hair under 855. */
const wholeCents = (product: number): number => Math.floor(awayFromZero(product * 1e6) / 1e6);

/** Amounts are stored in yuan and computed in cents; nothing else rounds them. */
export const Money = {
  yuanToCents: (yuan: number): number => awayFromZero(yuan * 100),
  centsToYuan: (cents: number): number => cents / 100,
  subtotalCents: (unitCents: number, quantity: number): number => wholeCents(unitCents * quantity),
  discountCents: (cents: number, factor: number): number => wholeCents(cents * factor),

  /** What a weight costs; price and weight are in the same unit. A scale's noise beyond the sixth decimal is no weight. */
  weightSubtotalCents: (unitYuan: number, weight: number): number => Math.floor((Money.yuanToCents(unitYuan) * awayFromZero(weight * 1e6)) / 1e6),

  display: (cents: number): string => Money.format(cents / 100),
  format: (yuan: number): string => yuan.toFixed(2).replace(/^-(?=0\.00$)/, ''),
};
