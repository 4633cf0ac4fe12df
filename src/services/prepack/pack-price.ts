import type { Product } from '../../models/product';
import { Money } from '../../utils/money';
import { fromKilograms } from '../../utils/weight-units';
import { inStoreCode } from '../cart/in-store-code';
import { goodsKind, type Pack, totalOf } from '../labels/label-data';
import type { AiScaleSettings } from '../shell/settings-service';

export type PackRounding = Pick<AiScaleSettings, 'roundingMode' | 'tailMode'>;

/** Cents. */
const steps = { none: 1, jiao: 10, yuan: 100 };

/** Cents, as the shop wants them on its packs. Goods for 0.45 are not free. */
function roundPack(cents: number, { roundingMode, tailMode }: PackRounding): number {
  const step = steps[roundingMode];
  const rest = cents % step;
  const down = cents - rest;
  const isNearer = rest * 2 < step;
  const rounded = { round: isNearer ? down : down + step, floor: down, actual: isNearer ? down : cents }[tailMode];
  return rest ? rounded || cents : cents;
}

/** What was typed at the station in the place of a product's own price; yuan. */
export interface OwnPrices {
  price?: number;
  total?: number;
}

/** Whether a code of this shop can name the goods, and with them an amount. Tills charge all others as the product itself says. */
export const isNumbered = ({ pluCode }: Product): boolean => inStoreCode(pluCode ?? '', 1) !== null;

/** One pack: what lies on the scale, or a piece. */
export function packOf(product: Product, kilograms: number, { price = product.price, total }: OwnPrices, rounding: PackRounding): Required<Pack> {
  const isWeighed = goodsKind(product) === 'weighed';
  const quantity = isWeighed ? fromKilograms(kilograms, product.unit) : 1;
  const cents = total === undefined ? totalOf(price, isWeighed, Math.max(0, quantity)) : Money.yuanToCents(total);
  return { product, quantity, price, total: Money.centsToYuan(isNumbered(product) ? roundPack(cents, rounding) : cents) };
}
