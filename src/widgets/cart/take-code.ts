/*
 * Takes a scanned or typed code and does what its kind demands: sells goods, takes a payment,
 * names a member or redeems a coupon. takeCode reads the code and follow sends it down the
 * matching entry of roads; the member and coupon roads may send it back through follow as
 * something else. Goods pass sellOnce, which keeps a numbered label from being charged twice, and
 * sellNamed decides between piece and weight. Whatever a road throws ends in takeCode, so roads
 * have to return their promises.
 */
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { isWeighedProduct, sellLabel, sellPiece, sellTemporary, sellWeight } from '../../services/cart/add-product';
import { codeSources, fetchGoods } from '../../services/cart/code-sources';
import type { SaleService } from '../../services/cart/sale-service';
import { readCode, readGoods, type ScaleLabel, type ScannedCode } from '../../services/cart/scanned-code';
import { tillRules } from '../../services/cart/till-rules';
import { LossPreventionService } from '../../services/loss-prevention/loss-prevention-service';
import { Placement } from '../../services/recognition/placement';
import { TillScale } from '../../services/scales/till-scale';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { attemptChange } from './attempt-change';
import type { Counter } from './counter';
import { lookUpsOf } from './look-ups';
import { refuse, sellUnknown } from './sell-unknown';
import { sellLoad, tapProduct } from './sell-product';
import { takeMemberCode, takeMemberNumber } from './take-member-code';
import { takePaymentCode } from './take-payment-code';
import { tillMessages } from './till-messages';

/**
 * Each road gets the scanned code narrowed to its own kind, and a kind without a road does not
 * compile.
 */
type Roads = { readonly [Kind in ScannedCode['kind']]: (counter: Counter, code: string, scanned: Extract<ScannedCode, { kind: Kind }>) => unknown };

/** What becomes of a code, at whichever till. */
const roads: Roads = {
  price: ({ service }, _code, { price }) => attemptChange(() => sellTemporary(service, { name: S('cashier.temp_product_name'), price, quantity: 1, unit: null })),
  product: ({ service }, _code, scanned) => sellOnce(service, scanned, () => sellNamed(service, scanned.product, scanned.traceNo)),
  label: ({ service }, _code, { label }) => sellOnce(service, label, () => attemptChange(() => sellLabel(service, label))),
  payment: takePaymentCode,
  memberPayCode: takeMemberCode,
  member: (counter, code, { byPhone }) => takeMemberNumber(counter, code, byPhone, (goods) => follow(counter, code, goods)),
  coupon: async (counter, code) => {
    const { takeCoupon } = await import('../cloud-orders/take-coupon');
    // What turns out to be no coupon is read again as goods; readCode could take it for a coupon
    // once more.
    if (!(await takeCoupon(counter.service, code))) await follow(counter, code, readGoods(code, codeSources(counter.service.sale.till)));
  },
  unknown: async ({ service }, code) => {
    // sellUnknown answers true only for goods that were newly stored and sold. Goods it found
    // already stored are sold too, but without this message.
    if (await sellUnknown(service, code, (product) => sellScanned(service, product))) tillMessages.center(S('cashier.product_saved_added'), 'green');
  },
};

const sellScanned = (service: SaleService, product: Product, traceNo: string | null = null): boolean => attemptChange(() => sellPiece(service, product, { scanned: true, traceNo }));

async function sellNamed(service: SaleService, product: Product, traceNo: string | null): Promise<void> {
  // Counted goods have no use for the scale, whatever the till's rule says.
  const rule = isWeighedProduct(product) ? tillRules[service.sale.till].scannedWeight : 'none';
  if (rule === 'needed') return tapProduct(service, product, { traceNo });
  // Under 'taken' a weight is used if there is one: 2.5 on the scale sells 2.5, an empty scale
  // sells one piece.
  if (rule !== 'taken' || shared(TillScale).weight <= 0) return void sellScanned(service, product, traceNo);
  // sellLoad answers null when nothing was sold, for instance while the weight moves; the camera
  // is told only of goods that went into the cart.
  if (await sellLoad(service, (kilograms) => attemptChange(() => sellWeight(service, product, kilograms, traceNo)))) shared(Placement).choose(product);
}

/** A label with a number of its own can have been read before, or printed here for a line of such goods. All others are sold at once. */
async function sellOnce(service: SaleService, { product, traceNo }: Pick<ScaleLabel, 'product' | 'traceNo'>, sell: () => unknown): Promise<void> {
  if (!traceNo) return void (await sell());
  const { name } = product;
  const { id, lines } = service.sale;
  // Only a line without a number can be the one this label was printed for; lines with a number
  // are compared by it below.
  const unscanned = lines.filter((line) => !line.traceNo && line.product.id === product.id);
  // Without such lines nothing is awaited, so the first of two quick reads is in the cart before
  // the second is looked at.
  const printed = unscanned.length ? await lookUpsOf(service).during(shared(LossPreventionService).printedFor(unscanned)) : [];
  if (service.sale.id !== id) return refuse(S('cashier.came_too_late', { name }));
  // By now: a scanner can read it twice in a row.
  const isInCart = printed.includes(traceNo) || service.sale.lines.some((line) => line.traceNo === traceNo);
  if (isInCart) return refuse(S('cashier.label_in_cart', { name }));
  // Nothing is awaited between the check and this call, so no other read of the label can slip in
  // between.
  await sell();
}

/** Sends a scanned or typed code down its road. One that fails is told, and the next one is taken. */
export async function takeCode(counter: Counter, code: string): Promise<void> {
  const { service } = counter;
  try {
    const fetching = fetchGoods(code);
    // Waited for only if there is something to fetch; otherwise the code is read and followed
    // within the same call.
    if (fetching) await lookUpsOf(service).during(fetching);
    await follow(counter, code, readCode(code, codeSources(service.sale.till)));
  } catch (error) {
    debugLog(`❌ 扫码处理失败: ${errorText(error)}`);
    // The error goes no further: takeCode still resolves, and its caller can go on with the next
    // code.
    refuse(`${S('cashier.query_failed')}: ${errorText(error)}`);
  }
}

/**
 * The cast is needed because the compiler cannot see that the road and its argument share one
 * kind; picking the road by scanned.kind makes sure of it. The await hands a road's failure on to
 * takeCode.
 */
const follow = async (counter: Counter, code: string, scanned: ScannedCode): Promise<void> =>
  void (await (roads[scanned.kind] as (counter: Counter, code: string, scanned: ScannedCode) => unknown)(counter, code, scanned));
