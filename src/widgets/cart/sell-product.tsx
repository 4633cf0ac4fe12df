import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct, mayBeSold, sellPiece, sellTemporary, sellWeight } from '../../services/cart/add-product';
import type { SaleService } from '../../services/cart/sale-service';
import { tillRules } from '../../services/cart/till-rules';
import { labelSoldGoods } from '../../services/labels/label-sold-goods';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import { isSameWeight, TillScale, tremor, widestStep } from '../../services/scales/till-scale';
import { PermissionService } from '../../services/session/permission-service';
import { SettingsService } from '../../services/shell/settings-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { fromKilograms, toKilograms } from '../../utils/weight-units';
import { WarningIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';
import { attemptChange } from './attempt-change';
import { TemporaryItemDialog } from './dialogs/temporary-item-dialog';
import { ManualWeightInputDialog, NormalWeighDialog } from './dialogs/weigh-dialogs';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

/** Milliseconds after a sale in which the same weight is the same load: a second tap does not charge it again. */
const sameLoad = 500;
let lastLoad = { kilograms: 0, at: -Infinity };

/**
 * Sells what lies on the scale, once, as soon as it lies still; the checkout waits for that. Answers the kilograms that
 * were sold now, or null.
 */
export async function sellLoad(service: SaleService, sell: (kilograms: number) => boolean): Promise<number | null> {
  const { id } = service.sale;
  const tappedAt = performance.now();
  // Somebody has named it: until it lies still, nobody else does.
  shared(Placement).takeNothing();
  const kilograms = await lookUpsOf(service).during(shared(TillScale).weightAtRest());
  // It must not land in the next customer's cart.
  if (service.sale.id !== id || kilograms === undefined) return null;
  if (!kilograms || kilograms < 0) {
    tillMessages.error(S(kilograms === null ? 'cashier.weight_moves' : 'cashier.no_weight'));
    return null;
  }
  const isSold = isSameWeight(kilograms, lastLoad.kilograms, widestStep) && tappedAt - lastLoad.at < sameLoad;
  if (isSold || !sell(kilograms)) return null;
  lastLoad = { kilograms, at: performance.now() };
  return kilograms;
}

/**
 * The same for a weight that a dialog has read from the scale: what lies there is dealt with then, and offered to nobody. A
 * weight that was typed is sold as it is.
 */
export async function sellReading(service: SaleService, { quantity, unit }: { quantity: number; unit: string | null }, sell: (quantity: number) => boolean): Promise<void> {
  const { weight } = shared(TillScale);
  const isRead = (kilograms: number): boolean => isSameWeight(kilograms, toKilograms(quantity, unit), tremor);
  if (weight <= 0 || !isRead(weight)) return void sell(quantity);
  if (await sellLoad(service, (kilograms) => sell(isRead(kilograms) ? quantity : fromKilograms(kilograms, unit)))) shared(Placement).dismiss();
}

interface TapOptions {
  traceNo?: string | null;
  /** Somebody has said that they are what lies on the scale: nothing more is to be asked. */
  isOnScale?: boolean;
}

/** Counted goods go into the cart at once; weighed ones with what lies on the scale, or with a weight that is asked for. */
export async function tapProduct(service: SaleService, product: Product, { traceNo = null, isOnScale = false }: TapOptions = {}): Promise<void> {
  const { id } = service.sale;
  if (!(await isInStock(service, product))) return;
  const { isScaleMode, quickWeighMode } = shared(SettingsService);
  // Whatever took its time must not land in the next customer's cart.
  const sellNow = (sell: () => void): boolean => {
    if (service.sale.id === id) return attemptChange(sell);
    debugLog(`⚠️ 商品查询结束时已是下一单: ${product.name}`);
    return false;
  };
  // What bears a number of its own has its label.
  const label = (quantity: number): void => {
    const line = service.sale.lines.findLast(({ product: sold }) => sold.id === product.id);
    if (service.sale.till === 'touch' && traceNo === null) void labelSoldGoods(product, quantity, line?.id);
  };
  if (!isWeighedProduct(product) || !(isScaleMode || isOnScale)) {
    if (sellNow(() => sellPiece(service, product, { traceNo }))) label(1);
    return;
  }

  const sellWeighed = (kilograms: number): boolean => sellNow(() => sellWeight(service, product, kilograms, traceNo));
  const conclude = (kilograms: number | null): void => {
    if (!kilograms) return;
    label(fromKilograms(kilograms, product.unit));
    shared(Placement).choose(product);
  };
  // One that is switched off says nothing, though its line stands: the cashier types the weight.
  const { weight, hasReading } = shared(TillScale);
  if (weight > 0 && (quickWeighMode || isOnScale)) return conclude(await sellLoad(service, sellWeighed));
  if (hasReading && quickWeighMode) return notice({ title: S('cashier.confirm_goods'), icon: <WarningIcon size={28} />, content: S('cashier.no_weight') });
  if (weight > 0) {
    if (await ask(NormalWeighDialog, { product })) conclude(await sellLoad(service, sellWeighed));
    return;
  }
  const typed = await ask(ManualWeightInputDialog, { product });
  if (typed && sellWeighed(typed)) conclude(typed);
}

/** Tells the cashier where goods that must not be oversold are gone. The checkout waits for the answer. */
export async function isInStock(service: SaleService, product: Product): Promise<boolean> {
  if (!tillRules[service.sale.till].asksStock) return true;
  const current = (product.id && shared(ProductCatalogue).findById(product.id)) || product;
  const isThere = await lookUpsOf(service).during(mayBeSold(current));
  if (!isThere) tillMessages.error(S('cashier.out_of_stock', { name: product.name }));
  return isThere;
}

/** Tells whoever may not change the goods themselves. */
export function mayEditProducts(): boolean {
  const { canEditProduct } = shared(PermissionService);
  if (!canEditProduct) tillMessages.noPermission('rights.edit_product');
  return canEditProduct;
}

export async function sellTemporaryItem(service: SaleService): Promise<void> {
  const item = await ask(TemporaryItemDialog, {});
  if (!item) return;
  const sell = (quantity: number): boolean => attemptChange(() => sellTemporary(service, { ...item, quantity }));
  if (item.unit) await sellReading(service, item, sell);
  else sell(item.quantity);
}
