import { S } from '../../l10n/localization-service';
import { CartItem } from '../../models/cart-item';
import { Product } from '../../models/product';
import { sellLabel, sellPiece } from '../../services/cart/add-product';
import { readGoods, walletOf } from '../../services/cart/scanned-code';
import { CentralBarcodeService, type LibraryRecord } from '../../services/catalogue/codes/central-barcode-service';
import { ProductService } from '../../services/catalogue/product-service';
import { ProductCatalogue } from '../../services/catalogue/search/product-catalogue';
import { isMemberPayCode } from '../../services/members/pay-codes';
import { ScaleBarcodeModeService } from '../../services/scales/scale-barcode-mode-service';
import { SoundService } from '../../services/voice/sound-service';
import { debugLog } from '../../utils/debug-logger';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { tillMessages } from '../../widgets/cart/till-messages';
import { CentralBarcodeDialog } from '../../widgets/catalogue/central-barcode-dialog';
import type { KeyboardTillState } from './keyboard-till-state';
import { takeMemberCode } from './member-actions';
import { openCheckout } from './open-checkout';

/** What the shop fills in where nobody knows the code. */
const blank: LibraryRecord = { product_name: '', retail_price: 0, unit_name: '件', category_name: '' };

/** Sends what was scanned or typed down its road: a member, a price, goods, or a customer who pays. */
export async function takeCode(state: KeyboardTillState, code: string): Promise<void> {
  if (isMemberPayCode(code)) return takeMemberCode(state, code);
  const price = typedPrice(code);
  if (price) return sellAtPrice(state, price);

  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  const goods = readGoods(code, { findByBarcode, findByPlu, weightMode: shared(ScaleBarcodeModeService).isWeightMode, membersByNumber: false, isCoupon: () => false });
  if (goods.kind === 'product') return void sell(() => sellPiece(state.service, goods.product, { scanned: true }));
  if (goods.kind === 'label') return void sell(() => sellLabel(state.service, goods.label));
  // It could be charged: it must not end as the barcode of a new product.
  if (walletOf(code)) return openCheckout(state, { method: 'scan', pendingCode: code });
  await lookUp(state, code);
}

/** Up to four digits, with or without a point, are an amount in yuan. */
export function typedPrice(code: string): number | null {
  if (!/^(\d+\.?\d*|\.\d+)$/.test(code) || code.replace('.', '').length > 4) return null;
  return Money.centsToYuan(Money.yuanToCents(Number(code))) || null;
}

function sellAtPrice({ service }: KeyboardTillState, price: number): void {
  const product = Product.create({ id: 0, name: '临时商品', price, barcode: '', categoryId: 0, status: 1, allowDiscount: 0, allowPoints: 0 });
  const line = CartItem.create({ product, quantity: 1, price, subtotal: price });
  sell(() => service.change('addTemporaryProduct', (sale) => ({ ...sale, lines: [...sale.lines, line] })));
}

function sell(change: () => void): boolean {
  const isSold = attemptChange(change);
  if (isSold) void shared(SoundService).playAddToCart();
  return isSold;
}

/** Goods that are not in the catalogue: the till's own file may know them, else all merchants' library, else the cashier. */
async function lookUp(state: KeyboardTillState, code: string): Promise<void> {
  const { id } = state.service.sale;
  const known = await state.lookUps.during(findStored(code));
  if (known && state.service.sale.id !== id) return tillMessages.error(S('keyboard.came_too_late', { name: known.name }));
  if (known) return void sell(() => sellPiece(state.service, known, { scanned: true }));

  const found = /^\d{13}$/.test(code) ? await state.lookUps.during(askLibrary(code)) : null;
  const product = await state.lookUps.whenFree(() => CentralBarcodeDialog.show(code, found ?? blank));
  if (product && sell(() => sellPiece(state.service, product, { scanned: true }))) tillMessages.center(S('keyboard.product_saved'), 'green');
}

const findStored = (code: string): Promise<Product | null> =>
  shared(ProductService)
    .getProductByBarcode(code)
    .catch((error: unknown) => (debugLog(`❌ 键盘模式数据库兜底查询失败: ${String(error)}`), null));

function askLibrary(code: string): Promise<LibraryRecord | null> {
  tillMessages.info(S('keyboard.asking_library'));
  return shared(CentralBarcodeService).queryByBarcode(code);
}
