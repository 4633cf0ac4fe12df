import type { Wallet } from '../../models/payment-record';
import type { Product } from '../../models/product';
import type { GoodsNames } from '../products/search/product-catalogue';
import { Money } from '../../utils/money';
import { checkDigit } from './in-store-code';

/** Where scanned codes are looked up. */
export interface CodeSources {
  findByBarcode: (code: string) => Product | null;
  findByPlu: (plu: string) => Product | null;
  /** Whether the shop's label scales write weights; else they write amounts. */
  weightMode: boolean;
  /** Whether a short number is a price. */
  typedPrices: boolean;
  /** Whether plain numbers name members. */
  membersByNumber: boolean;
  isCoupon: (code: string) => boolean;
}

/** What a label scale wrote: grams or cents. */
export interface ScaleLabel {
  product: Product;
  isWeight: boolean;
  value: number;
  /** The whole number of a label that is traced between tills. */
  traceNo: string | null;
}

export type ScannedCode =
  | { kind: 'price'; price: number }
  | { kind: 'label'; label: ScaleLabel }
  | { kind: 'payment'; wallet: Wallet }
  | { kind: 'coupon' }
  | { kind: 'memberPayCode' }
  | { kind: 'member'; byPhone: boolean }
  | { kind: 'product'; product: Product; traceNo: string | null }
  | { kind: 'unknown' };

/** A prefix, the number of the goods, grams or cents, and a check digit. */
const scaleLabel = /^(2\d)(\d{5})(\d{5})\d$/;

/** Says what was scanned, in a fixed order of tests. */
export function readCode(code: string, sources: CodeSources): ScannedCode {
  const price = sources.typedPrices ? typedPrice(code) : null;
  if (price) return { kind: 'price', price };
  // A traced label can begin like a wallet's code: what it names decides.
  const traced = readTracedLabel(code, sources);
  if (traced) return traced;
  const wallet = walletOf(code);
  if (wallet) return { kind: 'payment', wallet };
  if (sources.isCoupon(code)) return { kind: 'coupon' };
  if (isMemberPayCode(code)) return { kind: 'memberPayCode' };
  if (sources.membersByNumber && isMemberNumber(code)) return { kind: 'member', byPhone: code.length === 11 };
  return readGoods(code, sources);
}

/** Up to four digits, with or without a point, are an amount in yuan. */
function typedPrice(code: string): number | null {
  if (!/^(\d+\.?\d*|\.\d+)$/.test(code) || code.replace('.', '').length > 4) return null;
  return Money.centsToYuan(Money.yuanToCents(Number(code))) || null;
}

/** What goods a code can name, whatever else it may be. */
export function goodsNamedBy(code: string): GoodsNames {
  // A traced label begins with a barcode or with the label of a scale.
  const start = code.slice(0, 13);
  const [, , plu] = scaleLabel.exec(start) ?? [];
  return { barcodes: [code, start], plu: plu ? Number(plu) : null };
}

/** The part of it that finds goods. */
export function readGoods(code: string, sources: CodeSources): ScannedCode {
  const traced = readTracedLabel(code, sources);
  if (traced) return traced;
  const label = readScaleLabel(code, null, sources);
  if (label) return { kind: 'label', label };
  const product = sources.findByBarcode(code);
  return product ? { kind: 'product', product, traceNo: null } : { kind: 'unknown' };
}

export function walletOf(code: string): Wallet | null {
  if (!/^\d+$/.test(code)) return null;
  const { length } = code;
  if ((length === 18 || length === 19) && code.startsWith('1')) return 'WECHAT';
  if (length >= 16 && length <= 24 && /^(2[5-9]|30)/.test(code)) return 'ALIPAY';
  if (length === 19 && code.startsWith('62')) return 'UNIONPAY';
  return length >= 18 && code.startsWith('01') ? 'DCEP' : null;
}

/** Today's are 18 digits that begin with 66; older phones still show one that begins with "MEMBER_". */
export const isMemberPayCode = (code: string): boolean => code.startsWith('MEMBER_') || /^66\d{16}$/.test(code);

/** A mobile number, or a card's. */
const isMemberNumber = (code: string): boolean => /^(1\d{10}|\d{6,10})$/.test(code);

function readTracedLabel(code: string, sources: CodeSources): ScannedCode | null {
  const barcode = code.slice(0, 13);
  if (!/^\d{22}$/.test(code) || !hasRightCheckDigit(barcode)) return null;
  const label = readScaleLabel(barcode, code, sources);
  if (label) return { kind: 'label', label };
  const product = sources.findByBarcode(barcode);
  return product && { kind: 'product', product, traceNo: code };
}

function readScaleLabel(code: string, traceNo: string | null, { findByPlu, weightMode }: CodeSources): ScaleLabel | null {
  const [, prefix, plu, digits] = scaleLabel.exec(code) ?? [];
  const value = Number(digits);
  if (!prefix || !Number(plu) || !value) return null;
  const product = findByPlu(plu!);
  // Under this prefix a label always names an amount.
  return product && { product, isWeight: prefix !== '22' && weightMode, value, traceNo };
}

export const hasRightCheckDigit = (barcode: string): boolean => /^\d{13}$/.test(barcode) && barcode.endsWith(checkDigit(barcode.slice(0, 12)));
