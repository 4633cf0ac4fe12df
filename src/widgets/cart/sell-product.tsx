import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct, mayBeSold, sellPiece, sellTemporary, sellWeight } from '../../services/cart/add-product';
import type { SaleService } from '../../services/cart/sale-service';
import { labelSoldGoods } from '../../services/labels/label-sold-goods';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import { TillScale } from '../../services/scales/till-scale';
import { PermissionService } from '../../services/session/permission-service';
import { SettingsService } from '../../services/shell/settings-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { WarningIcon } from '../shell/icons';
import { notice } from '../shell/layers/confirm';
import { ask } from '../shell/layers/navigator';
import { attemptChange } from './attempt-change';
import { TemporaryItemDialog } from './dialogs/temporary-item-dialog';
import { ManualWeightInputDialog, NormalWeighDialog } from './dialogs/weigh-dialogs';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

/** Milliseconds in which the same weight is the same load: a second tap does not charge it again. */
const sameLoad = 500;
let lastLoad = { kilograms: 0, at: -Infinity };

/** Sells what lies on the scale, once. Answers whether it was sold now. */
export function sellLoad(kilograms: number, sell: () => boolean): boolean {
  const now = performance.now();
  if ((kilograms === lastLoad.kilograms && now - lastLoad.at < sameLoad) || !sell()) return false;
  lastLoad = { kilograms, at: now };
  return true;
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

  const sellWeighed = (kilograms: number): void => {
    if (!sellLoad(kilograms, () => sellNow(() => sellWeight(service, product, kilograms, traceNo)))) return;
    label(fromKilograms(kilograms, product.unit));
    shared(Placement).choose(product);
  };
  // One that is switched off says nothing, though its line stands: the cashier types the weight.
  const { weight, hasReading } = shared(TillScale);
  if (weight > 0 && (quickWeighMode || isOnScale)) return sellWeighed(weight);
  if (hasReading && quickWeighMode) return notice({ title: S('cashier.confirm_goods'), icon: <WarningIcon size={28} />, content: S('cashier.no_weight') });
  const kilograms = weight > 0 ? await ask(NormalWeighDialog, { product }) : await ask(ManualWeightInputDialog, { product });
  if (kilograms) sellWeighed(kilograms);
}

/** Tells the cashier where goods that must not be oversold are gone. The checkout waits for the answer. */
export async function isInStock(service: SaleService, product: Product): Promise<boolean> {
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
  if (item) attemptChange(() => sellTemporary(service, item));
}
