/*
 * Takes a scanned group-buying code through redeeming to goods in the cart. take first makes sure
 * that the sale accepts goods, then redeems, and where the server wants a choice it opens the
 * choosing window. finish reports the outcome, has sell put the goods into the sale, and starts
 * the receipt and the result window without waiting for them. The id of the sale is noted at the
 * start, because each wait may end with another customer's sale open. Goods that cannot be added
 * are named for the cashier.
 */
import { S } from '../../l10n/localization-service';
import { integer, real, text } from '../../models/read-json';
import type { SaleService } from '../../services/cart/sale-service';
import { SaleRefused } from '../../services/cart/sale-service';
import { type CouponGoods, sellCouponGoods } from '../../services/cart/sell-coupon-goods';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { packagesByHand, redeemCoupon } from '../../services/cloud-orders/redeem-coupon';
import { ESCPOSReceiptPrinter } from '../../services/printing/escpos-receipt-printer';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { AuthService } from '../../services/session/auth-service';
import { tell } from '../../services/shell/notices';
import type { ChangeOutcome } from '../../services/sync/send-change';
import { TtsService } from '../../services/voice/tts-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectsOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { attemptChange } from '../cart/attempt-change';
import { lookUpsOf } from '../cart/look-ups';
import { tillMessages } from '../cart/till-messages';
import { isOpening } from '../checkout/check-out';
import { isMoneyWaiting } from '../checkout/ready-to-pay';
import { DouyinVerifyDialogs, isAllWell } from './douyin-verify-dialogs';

/** By their codes. */
const running = new Map<string, Promise<boolean>>();

/** Redeems a group-buying coupon and sells what it stands for. The checkout waits for it. Answers false where the code is none. One that is read twice is taken once. */
export function takeCoupon(service: SaleService, code: string): Promise<boolean> {
  // A second reading gets the promise of the first, and with it the same answer. The entry goes
  // once that settles, also on a failure, so a later scan asks the server again.
  const taking = running.get(code) ?? take(service, code).finally(() => running.delete(code));
  running.set(code, taking);
  return taking;
}

async function take(service: SaleService, code: string): Promise<boolean> {
  // Kept to tell later whether the sale is still the one the coupon was scanned for.
  const { id } = service.sale;
  const { during, whenFree } = lookUpsOf(service);
  // A coupon is gone for good: first the sale has to take its goods.
  const takesGoods = (): boolean => attemptChange(() => service.check('addProduct'));
  // Answers true though nothing was redeemed: false is kept for a code that is no coupon.
  if (!takesGoods()) return true;

  tillMessages.info(S('coupons.redeeming'));
  const redeemed = await during(redeemCoupon(code));
  if (redeemed.state === 'done' && redeemed.data.result === 'not_douyin') return false;
  // Failures go to finish too, which reports them. need_confirm alone goes on to the choice.
  if (redeemed.state !== 'done' || redeemed.data.result !== 'need_confirm') return await during(finish(service, id, redeemed)), true;

  const { certificates, verify_token, order_id } = redeemed.data;
  // whenFree may run this later, so the sale and its readiness are checked again just before the
  // window opens. In each case of undefined nothing is redeemed.
  const choose = async (): Promise<ChangeOutcome | undefined> => {
    if (service.sale.id !== id) return tillMessages.error(S('cashier.came_too_late', { name: S('coupons.coupon') })), undefined;
    if (!takesGoods()) return undefined;
    return DouyinVerifyDialogs.showMultiSelect({ code, certificates: objectsOf(certificates), orderId: text(order_id), verifyToken: text(verify_token) ?? '' });
  };
  const chosen = await during(whenFree(choose));
  // undefined means that the cashier left or the choice could not be offered, and there is nothing
  // to report.
  if (chosen) await during(finish(service, id, chosen));
  return true;
}

/** Nobody waits for what is shown, said and printed. */
async function finish(service: SaleService, saleId: string, outcome: ChangeOutcome): Promise<void> {
  const say = (words: string): void => void shared(TtsService).speak(words);
  if (outcome.state !== 'done') {
    tillMessages.error(outcome.message || S('coupons.failed'));
    // Without an answer it may have been redeemed all the same.
    if (outcome.state === 'refused') say('核销失败');
    return;
  }
  const { data } = outcome;
  say('核销成功');
  // Right after a start the goods are still being read.
  await shared(ProductCatalogue).load().catch(() => undefined);
  // Comes after the catalogue is loaded, since products are looked up by id. If loading failed the
  // redeeming still stands, and goods not found are named for adding by hand.
  const { added, byHand } = sell(service, saleId, data);
  const [coupons, totalPaid] = [objectsOf(data.details), integer(data.total_pay_amount) ?? 0];
  // The receipt is left out where the server says false outright; a missing field prints it.
  // Without coupon details there is nothing to print.
  if (data.print_verify_receipt !== false && coupons.length) void print(data, coupons, totalPaid);
  const message = data.result === 'found' ? S('coupons.found_late') : S('coupons.redeemed');
  // The customer pays meanwhile.
  if (isAllWell({ coupons, byHand }) && (isOpening(service) || isMoneyWaiting(service))) return void tell(message, { kind: 'success' });
  // Reached where something is left to do, or where no checkout is opening and no money is
  // waiting. The window then waits its turn, and finish does not wait for it.
  void lookUpsOf(service).whenFree(() => DouyinVerifyDialogs.showResult({ message, coupons, totalPaid, added, byHand }));
}

/** What cannot go into the cart of the customer who brought the coupon is named, for the cashier to add. */
function sell(service: SaleService, saleId: string, data: JsonObject): { added: number; byHand: string[] } {
  // Starts with the packages that have to be added by hand anyway; goods that are not on sale join
  // them below.
  const byHand = packagesByHand(data);
  const goods: CouponGoods[] = [];
  for (const item of objectsOf(data.cart_items)) {
    // A missing id becomes 0, and the item is passed over.
    const productId = integer(item.product_id) ?? 0;
    if (productId <= 0) continue;
    const product = shared(ProductCatalogue).findById(productId);
    const quantity = real(item.quantity) ?? 1;
    // A missing quantity counts as 1. Price mode 1 means the goods are not paid by the coupon; any
    // other value, or none, means they are. An unknown product or a quantity of 0 goes to the list
    // for the cashier.
    if (product && quantity > 0) goods.push({ product, quantity, isPaid: integer(item.price_mode) !== 1, packageName: text(item.from_sku_title) ?? '' });
    else byHand.push(S('coupons.not_on_sale', { name: text(item.product_name) || String(productId) }));
  }
  try {
    // Thrown into the catch below, so that a sale that has changed ends like one that refuses the
    // goods.
    if (service.sale.id !== saleId) throw new SaleRefused('paid', 'addProduct');
    sellCouponGoods(service, goods);
    // Counts entries, not pieces: one product with quantity 3 adds 1.
    return { added: goods.length, byHand };
  } catch (error) {
    debugLog(`⚠️ [抖音] 商品未加入购物车: ${errorText(error)}`);
    // The coupon is already redeemed, so its goods must not get lost: each is named with its
    // quantity, ahead of the names gathered before.
    return { added: 0, byHand: [...goods.map(({ product, quantity }) => `${product.name} × ${quantity}`), ...byHand] };
  }
}

async function print(data: JsonObject, coupons: readonly JsonObject[], totalPaid: number): Promise<void> {
  const store = text(shared(DouyinVerifyService).bindInfo?.poi_id);
  const operatorName = shared(AuthService).currentUser?.userName ?? '收银员';
  // The caller does not await this, so a failed print is caught here and logged; it changes
  // nothing about the redeeming.
  await shared(ESCPOSReceiptPrinter)
    .printDouyinVerifyReceipt({ products: objectsOf(data.cart_items), operatorName, coupons, store, totalPaid })
    .catch((error: unknown) => debugLog(`⚠️ [抖音] 打印核销凭证异常（不影响核销）: ${errorText(error)}`));
}
