/** A half goes away from zero. What is no number must stop a sale: it would be given away for nothing. */
function nearest(value: number): number {
  if (!Number.isFinite(value)) throw new RangeError(`not an amount: ${value}`);
  return Math.sign(value) * Math.round(Math.abs(value)) || 0;
}

/** Down to the whole cent, of the product to six decimals: in binary, 1500 × 0.57 is a hair under 855. */
function wholeCents(product: number): number {
  const cents = nearest(product);
  return Math.abs(product - cents) < 5e-7 ? cents : Math.floor(product);
}

/** Amounts are stored in yuan and computed in cents; nothing else rounds them. */
export const Money = {
  yuanToCents: (yuan: number): number => nearest(yuan * 100),
  centsToYuan: (cents: number): number => cents / 100,
  subtotalCents: (unitCents: number, quantity: number): number => wholeCents(unitCents * quantity),
  discountCents: (cents: number, factor: number): number => wholeCents(cents * factor),

  /** What a weight costs; price and weight are in the same unit. A scale's noise beyond the sixth decimal is no weight. */
  weightSubtotalCents: (unitYuan: number, weight: number): number => Math.floor((Money.yuanToCents(unitYuan) * nearest(weight * 1e6)) / 1e6),

  /** Divides whole cents by weights; they add up, and none exceeds its weight where all of them together do not. */
  spread(cents: number, weights: readonly number[]): number[] {
    const all = weights.reduce((sum, weight) => sum + weight, 0);
    if (all <= 0 || cents <= 0) return weights.map(() => 0);
    let [weight, given] = [0, 0];
    return weights.map((own) => {
      weight += own;
      const part = nearest((cents * weight) / all) - given;
      given += part;
      return part;
    });
  },

  /** Whole yuan without decimals: "20", "19.90". */
  short: (yuan: number): string => Money.format(yuan).replace(/\.00$/, ''),
  display: (cents: number): string => Money.format(cents / 100),
  /** To the cent that would be charged: by itself `toFixed` writes 37.885 as 37.88. */
  format: (yuan: number): string => (Number.isFinite(yuan * 100) ? nearest(yuan * 100) / 100 : yuan).toFixed(2).replace(/^-(?=0\.00$)/, ''),
};
