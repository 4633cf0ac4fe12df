import { CartItem } from '../../../models/cart-item';
import { Product } from '../../../models/product';
import { isWeighedProduct, mayBeSold, sellPiece, sellWeight } from '../../../services/cart/add-product';
import { SaleService } from '../../../services/cart/sale-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { TillScale } from '../../../services/scales/till-scale';
import { PermissionService } from '../../../services/session/permission-service';
import { SettingsService } from '../../../services/shell/settings-service';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { attemptChange } from '../../../widgets/cart/attempt-change';
import { lookUpsOf } from '../../../widgets/cart/look-ups';
import { TemporaryItemDialog } from '../../../widgets/cart/dialogs/temporary-item-dialog';
import { tillMessages } from '../../../widgets/cart/till-messages';
import { ManualWeightInputDialog, NormalWeighDialog } from '../../../widgets/cart/dialogs/weigh-dialogs';
import { notice } from '../../../widgets/shell/layers/confirm';
import { WarningIcon } from '../../../widgets/shell/icons';
import { ask } from '../../../widgets/shell/layers/navigator';

/** Counted goods go into the cart at once; weighed ones with what lies on the scale, or with a weight that is asked for. */
export async function tapProduct(product: Product): Promise<void> {
  const service = shared(SaleService);
  const { id } = service.sale;
  if (!(await isInStock(product))) return;
  const { isScaleMode, quickWeighMode } = shared(SettingsService);
  if (!isWeighedProduct(product) || !isScaleMode) return sellNow(id, product, () => sellPiece(service, product));

  const { weight, isConnected } = shared(TillScale);
  if (weight > 0 && quickWeighMode) return sellNow(id, product, () => sellWeight(service, product, weight));
  if (isConnected && quickWeighMode) return notice({ title: '确认放入商品', icon: <WarningIcon size={28} />, content: '称重商品重量为零，无法加入购物车' });
  const kilograms = isConnected && weight > 0 ? await ask(NormalWeighDialog, { product }) : await ask(ManualWeightInputDialog, { product });
  if (kilograms) sellNow(id, product, () => sellWeight(service, product, kilograms));
}

/** Tells the cashier where goods that must not be oversold are gone. The checkout waits for the answer. */
export async function isInStock(product: Product): Promise<boolean> {
  const current = (product.id && shared(ProductCatalogue).findById(product.id)) || product;
  const isThere = await lookUpsOf(shared(SaleService)).during(mayBeSold(current));
  if (!isThere) tillMessages.error(`${product.name} 库存不足，无法销售`);
  return isThere;
}

/** Tells whoever may not change the goods themselves. */
export function mayEditProducts(): boolean {
  const { canEditProduct } = shared(PermissionService);
  if (!canEditProduct) tillMessages.noPermission('编辑商品');
  return canEditProduct;
}

/** Whatever took its time must not land in the next customer's cart. */
function sellNow(saleId: string, product: Product, sell: () => void): void {
  if (shared(SaleService).sale.id === saleId) attemptChange(sell);
  else debugLog(`⚠️ 商品查询结束时已是下一单: ${product.name}`);
}

/** Goods without a card: they take no discount, and belong to no product. */
export async function sellTemporaryItem(): Promise<void> {
  const service = shared(SaleService);
  const item = await ask(TemporaryItemDialog, {});
  if (!item) return;
  const { name, price, quantity, unit } = item;
  const product = Product.create({ id: 0, name, price, barcode: '', categoryId: 0, unit, isWeighed: unit ? 1 : 0, allowDiscount: 0, allowPoints: 1 });
  const line = CartItem.create({ product, quantity, price, subtotal: CartItem.subtotalOf(price, quantity, 1), isWeighed: unit !== null });
  attemptChange(() => service.change('addTemporaryProduct', (sale) => ({ ...sale, lines: [...sale.lines, line] })));
}

