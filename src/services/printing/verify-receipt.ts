/*
 * Builds the bytes of a printed slip from the answer to a coupon redemption: heading, time and
 * operator, one block per coupon, the goods, then the total. All parts write to one Slip, so the
 * order of the calls is the order on the paper. Fields of coupons and goods that read as null get
 * a default instead of stopping the slip.
 */
import type { PrinterConfigModel } from '../../models/printer-config-model';
import { integer, type JsonRecord, text } from '../../models/read-json';
import { Money } from '../../utils/money';
import { Slip } from './slip';
import { cutName, timeText, yuan } from './slip-text';

/** What the platform answered to a redemption of coupons. */
export interface VerifyReceipt {
  /** The goods that the coupons stand for: "product_name", "quantity". */
  products: readonly JsonRecord[];
  operatorName: string;
  /** "success", "sku_title", "origin_code", "pay_amount" in cents, "message". */
  coupons: readonly JsonRecord[];
  store: string | null;
  /** Cents. */
  totalPaid: number;
}

const nameWidth = 14;
const messageWidth = 16;

export function verifyReceipt({ products, operatorName, coupons, store, totalPaid }: VerifyReceipt, printer: PrinterConfigModel): Uint8Array {
  const slip = new Slip(printer).heading('medium', '抖音团购核销').align('left').rule('=');
  slip.line(`核销时间: ${timeText()}`).line(`操作员: ${operatorName}`);
  if (store) slip.line(`门店: ${store}`);
  slip.rule('=').line('核销券明细:').rule();
  for (const coupon of coupons) writeCoupon(slip, coupon);
  if (products.length > 0) {
    slip.rule().line('套餐商品:');
    for (const { product_name: name, quantity } of products) slip.line(`  ${cutName(text(name) ?? '', nameWidth)}  x${text(quantity) ?? ''}`);
  }
  // Failed coupons are listed above but not counted: three coupons with one failure print 核销 2 张.
  // The sum beside it is totalPaid as handed in, not added up from the coupons.
  const redeemed = coupons.filter(isRedeemed).length;
  slip.rule().heading('tall', `核销 ${redeemed} 张`, `实付合计 ${yuan(Money.centsToYuan(totalPaid))}`);
  return slip.align('center').line('本单为抖音团购券核销凭证').line('款项已由抖音平台收取').feed().feedOut().bytes;
}

/**
 * Only the boolean true counts; 1 or "true" would print as failed.
 */
const isRedeemed = ({ success }: JsonRecord): boolean => success === true;

function writeCoupon(slip: Slip, coupon: JsonRecord): void {
  const title = cutName(text(coupon.sku_title) ?? '团购券', nameWidth);
  slip.line(`${isRedeemed(coupon) ? '[已核销]' : '[失败]'} ${title}`);
  const code = text(coupon.origin_code);
  if (code) slip.line(`  券码: ${code}`);
  slip.line(`  实付: ${yuan(Money.centsToYuan(integer(coupon.pay_amount) ?? 0))}`);
  // Only a failed coupon gives its message; an empty one prints no line.
  const message = isRedeemed(coupon) ? '' : cutName(text(coupon.message) ?? '', messageWidth);
  if (message) slip.line(`  说明: ${message}`);
}
