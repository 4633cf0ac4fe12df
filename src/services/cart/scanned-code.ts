import type { Wallet } from '../../models/payment-record';
import type { Product } from '../../models/product';
import { Money } from '../../utils/money';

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

/** Says what was scanned, in a fixed order of tests. */
export function readCode(code: string, sources: CodeSources): ScannedCode {
  const price = sources.typedPrices ? typedPrice(code) : null;
  if (price) return { kind: 'price', price };
  // A traced label can begin like a wallet's code: what it names decides.
  const traced = /^\d{22}$/.test(code) ? readTracedLabel(code, sources) : null;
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

/** The part of it that finds goods. */
export function readGoods(code: string, sources: CodeSources): ScannedCode {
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
  if (!hasRightCheckDigit(barcode)) return null;
  const label = readScaleLabel(barcode, code, sources);
  if (label) return { kind: 'label', label };
  const product = sources.findByBarcode(barcode);
  return product && { kind: 'product', product, traceNo: code };
}

function readScaleLabel(code: string, traceNo: string | null, { findByPlu, weightMode }: CodeSources): ScaleLabel | null {
  const [, prefix, plu, digits] = /^(2\d)(\d{5})(\d{5})\d$/.exec(code) ?? [];
  const value = Number(digits);
  if (!prefix || !Number(plu) || !value) return null;
  const product = findByPlu(plu!);
  // Under this prefix a label always names an amount.
  return product && { product, isWeight: prefix !== '22' && weightMode, value, traceNo };
}

export function hasRightCheckDigit(barcode: string): boolean {
  const sum = [...barcode].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0);
  return /^\d{13}$/.test(barcode) && sum % 10 === 0;
}
