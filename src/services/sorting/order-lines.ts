import type { OrderItem } from '../../models/order';
import type { Product } from '../../models/product';
import { Money } from '../../utils/money';
import { shortNumber } from '../../utils/real-text';
import { fromKilograms, isWeightUnit } from '../../utils/weight-units';

export const unitOf = ({ unit }: Pick<OrderItem, 'unit'>): string => unit || '个';

/** Other lines are counted. */
export const isWeighedLine = ({ unit }: Pick<OrderItem, 'unit'>): boolean => !!unit && (isWeightUnit(unit) || unit.toLowerCase() === '500g');

export const quantityText = (line: Pick<OrderItem, 'unit'>, quantity: number): string => `${shortNumber(quantity)}${unitOf(line)}`;

/** By the barcode where both have one: orders from elsewhere can know goods by other numbers. */
export function isProductOf({ barcode, productId, productName }: OrderItem, product: Product): boolean {
  return barcode && product.barcode ? barcode === product.barcode : productId === product.id || productName === product.name;
}

/** Lines from elsewhere often lack the number of their product. */
export const isSameLine = (one: OrderItem, other: OrderItem): boolean => one.productName === other.productName && one.price === other.price && one.quantity === other.quantity;

/** What a quantity of a line costs, in cents: by its price, or by what was agreed for all of it. */
export function worthOf({ price, quantity, subtotal, isGift }: OrderItem, picked: number): number {
  if (quantity <= 0 || isGift) return 0;
  const [unit, agreed] = [Money.yuanToCents(price), Money.yuanToCents(subtotal)];
  return Money.subtotalCents(Money.subtotalCents(unit, quantity) === agreed ? unit : agreed / quantity, picked);
}

/** Weights in 斤 keep to the same figures as those in kg. */
const kilogramOf = (unit: string | null): number => (['斤', '500g'].includes(unit?.toLowerCase() ?? '') ? 1 : fromKilograms(1, unit));

const toTheMillionth = (value: number): number => Math.round(value * 1e6) / 1e6;

export interface Judgement {
  state: 'none' | 'short' | 'met' | 'over';
  /** What lies there less what is needed, in the unit of the line. */
  difference: number;
}

/** Whether enough of weighed goods lies there: a tenth more or less will do, within limits. */
export function judgeWeight({ unit, quantity: needed }: Pick<OrderItem, 'unit' | 'quantity'>, quantity: number): Judgement {
  const kilogram = kilogramOf(unit);
  const difference = toTheMillionth(quantity - needed);
  const tolerance = toTheMillionth(Math.min(0.5 * kilogram, Math.max(0.02 * kilogram, needed / 10)));
  if (quantity < 0.01 * kilogram) return { state: 'none', difference };
  return { state: difference < -tolerance ? 'short' : difference > tolerance ? 'over' : 'met', difference };
}
