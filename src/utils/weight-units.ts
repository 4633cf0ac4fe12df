const kilograms = new Map([
  ['kg', 1],
  ['千克', 1],
  ['公斤', 1],
  ['斤', 0.5],
  ['500g', 0.5],
  ['两', 0.05],
  ['g', 0.001],
  ['克', 0.001],
  ['lb', 0.45359237],
  ['oz', 0.028349523125],
]);

/** Whether goods are sold by weight under this unit; a packet of 500g is sold by the piece. */
export const isWeightUnit = (unit: string): boolean => kilograms.has(unit.toLowerCase()) && unit.toLowerCase() !== '500g';

/** What one of a unit weighs. Goods sold by weight under any other unit, such as 件, are sold by the kilogram. */
const kilogramsIn = (unit: string | null | undefined): number => kilograms.get(unit?.trim().toLowerCase() ?? '') ?? 1;

/** Scales measure to the gram and better; a millionth is finer than any of them. */
const rounded = (value: number): number => Math.round(value * 1e6) / 1e6;

export const toKilograms = (weight: number, unit: string | null | undefined): number => rounded(weight * kilogramsIn(unit));

export const fromKilograms = (weight: number, unit: string | null | undefined): number => rounded(weight / kilogramsIn(unit));

/** In what goods are sold, counted and kept. */
export interface SoldIn {
  unit: string | null | undefined;
  isWeighed: boolean;
}

const isWeight = ({ unit, isWeighed }: SoldIn): boolean => isWeighed || isWeightUnit(unit?.trim() ?? '');

/** As many of one unit in another, where both are weights: 10 斤 are 5 kg. All else is the same number of either. */
export const inOtherUnit = (quantity: number, from: SoldIn, to: SoldIn): number =>
  isWeight(from) && isWeight(to) ? rounded((quantity * kilogramsIn(from.unit)) / kilogramsIn(to.unit)) : quantity;
