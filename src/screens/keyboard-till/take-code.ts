/*
 * Turns a code from the scanner or the keys into a change of the sale or a checkout. A short
 * number is taken as a price before anything else; the rest is sorted by readCode, and each kind
 * goes its own way. Whatever is sold here passes through sell, which attempts the change, plays
 * the sound if it went through and tells the caller whether it did.
 */
import { S } from '../../l10n/localization-service';
import { CartItem } from '../../models/cart-item';
import { Product } from '../../models/product';
import { sellLabel, sellPiece } from '../../services/cart/add-product';
import { codeSources } from '../../services/cart/code-sources';
import { readCode } from '../../services/cart/scanned-code';
import { SoundService } from '../../services/voice/sound-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { sellUnknown } from '../../widgets/cart/sell-unknown';
import { tillMessages } from '../../widgets/cart/till-messages';
import type { KeyboardTillState } from './keyboard-till-state';
import { takeMemberCode } from './member-actions';
import { openCheckout } from './open-checkout';

/** Sends what was scanned or typed down its road: a price, a member, goods, or a customer who pays. */
export async function takeCode(state: KeyboardTillState, code: string): Promise<void> {
  const { service } = state;
  // Tried before readCode, so 1250 sells at 1250 yuan even if a product carries that code. 0 and
  // 0.00 give null and are read as codes instead.
  const price = typedPrice(code);
  if (price) return sellAtPrice(state, price);
  const scanned = readCode(code, codeSources('keyboard'));
  if (scanned.kind === 'memberPayCode') return takeMemberCode(state, code);
  if (scanned.kind === 'payment') return takePaymentCode(state, code);
  if (scanned.kind === 'label') return void sell(() => sellLabel(service, scanned.label));
  // Its boolean is meant for sellUnknown, which is handed this function below; the branch for
  // known goods drops it.
  const sellScanned = (product: Product): boolean => sell(() => sellPiece(service, product, { scanned: true }));
  if (scanned.kind === 'product') return void sellScanned(scanned.product);
  if (await sellUnknown(service, code, sellScanned)) tillMessages.center(S('cashier.product_saved_added'), 'green');
}

/** Up to four digits, with or without a point, are an amount in yuan. */
export function typedPrice(code: string): number | null {
  // The point is not counted: 12.50 has four digits and passes, 123.45 has five and does not. A
  // lone point fails too, since at least one digit is required.
  if (!/^(\d+\.?\d*|\.\d+)$/.test(code) || code.replace('.', '').length > 4) return null;
  return Money.centsToYuan(Money.yuanToCents(Number(code))) || null;
}

function sellAtPrice({ service }: KeyboardTillState, price: number): void {
  // Goods sold by a bare price share id 0 and are closed to discounts and points. Each sale of
  // this kind gets a line of its own, as the change appends without looking for an equal one.
  const product = Product.create({ id: 0, name: '临时商品', price, barcode: '', categoryId: 0, status: 1, allowDiscount: 0, allowPoints: 0 });
  const line = CartItem.create({ product, quantity: 1, price, subtotal: price });
  sell(() => service.change('addTemporaryProduct', (sale) => ({ ...sale, lines: [...sale.lines, line] })));
}

function sell(change: () => void): boolean {
  const isSold = attemptChange(change);
  // Not awaited, so selling does not wait for the sound. A change that was refused plays none.
  if (isSold) void shared(SoundService).playAddToCart();
  return isSold;
}

/** Charged when the cashier has seen the amount. */
async function takePaymentCode(state: KeyboardTillState, code: string): Promise<void> {
  // An empty sale is turned away unless a look-up is still running, since its goods may be in the
  // sale by the time the checkout opens. The code only travels along as pendingCode; nothing is
  // charged here.
  const { service } = state;
  if (service.isEmpty && !lookUpsOf(service).isRunning) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  await openCheckout(state, { method: 'scan', pendingCode: code });
}
