import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { shopName } from '../printing/shop-name';
import { tell } from '../shell/notices';
import { setting } from '../shell/stored-settings';
import { goodsKind, packFields } from './label-data';
import { LabelPrintHelper } from './label-print-helper';
import { printTraced } from './print-traced';

/** Whether goods of this kind get a label as soon as they are in the cart: some shops pack at the counter. */
const isLabelled = (product: Product): boolean => setting('auto_print_label') && setting(goodsKind(product) === 'normal' ? 'auto_print_normal_label' : 'auto_print_weight_label');

/** Labels what was just put into the cart, in that line, each portion for itself. `quantity` is in the product's own unit. No sale waits for it. */
export async function labelSoldGoods(product: Product, quantity: number, lineId: string | null = null): Promise<void> {
  if (!isLabelled(product)) return;
  const time = new Date();
  const fields = packFields({ product, quantity }, await shopName(), time);
  const isPortion = goodsKind(product) === 'portion';
  const copies = isPortion ? Math.trunc(quantity) : 1;
  const amount = Number(isPortion ? fields?.price : fields?.subtotal);
  const result = fields ? await printTraced(copies, fields, { product, quantity: isPortion ? 1 : quantity, amount, lineId }) : { success: false as const, message: S('label_printing.unfit_code') };
  if (!result.success) tell(S('label_printing.not_printed', { name: product.name, reason: result.message }), { kind: 'warning', topic: 'label printer' });
}

export const prepareLabels = async (): Promise<void> => {
  if (setting('auto_print_label')) await shared(LabelPrintHelper).prepare();
};
