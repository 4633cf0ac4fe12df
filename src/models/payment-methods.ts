import { S } from '../l10n/localization-service';
import type { TextKey } from '../l10n/text-keys';
import type { Order } from './order';
import type { PaymentMethod, Wallet } from './payment-record';

interface WayToPay {
  /** On screens. */
  name: TextKey;
  /** For paper and the voice, which know Chinese only. */
  chinese: string;
  /** Who moves the money: an aggregator, by the customer's code; a person, from hand to hand; or the member's account. */
  movedBy: 'code' | 'hand' | 'account';
  /** The way under which orders, handovers and reports add it up. On credit nothing was paid yet, and other ways have no column. */
  countedAs: CountedMethod | null;
}

const waysToPay = {
  balance: { name: 'dialogs.checkout.member_balance', chinese: '会员余额', movedBy: 'account', countedAs: 'balance' },
  cash: { name: 'dialogs.checkout.cash', chinese: '现金', movedBy: 'hand', countedAs: 'cash' },
  wechat: { name: 'dialogs.checkout.wechat', chinese: '微信', movedBy: 'code', countedAs: 'wechat' },
  alipay: { name: 'dialogs.checkout.alipay', chinese: '支付宝', movedBy: 'code', countedAs: 'alipay' },
  scan: { name: 'dialogs.checkout.scan', chinese: '扫码支付', movedBy: 'code', countedAs: 'scan' },
  unionpay: { name: 'dialogs.checkout.unionpay', chinese: '云闪付', movedBy: 'code', countedAs: 'scan' },
  dcep: { name: 'dialogs.checkout.dcep', chinese: '数字人民币', movedBy: 'code', countedAs: 'scan' },
  bank: { name: 'dialogs.checkout.bank_card', chinese: '银行卡', movedBy: 'hand', countedAs: 'bank' },
  other: { name: 'times_cards.pay_other', chinese: '其他', movedBy: 'hand', countedAs: null },
  points: { name: 'dialogs.checkout.points', chinese: '积分', movedBy: 'account', countedAs: 'points' },
  credit: { name: 'common.on_credit', chinese: '挂账', movedBy: 'account', countedAs: null },
} as const satisfies Readonly<Record<PaymentMethod, WayToPay>>;

/** Those that no aggregator moves. */
export type MethodWithoutCode = { [Method in PaymentMethod]: (typeof waysToPay)[Method]['movedBy'] extends 'code' ? never : Method }[PaymentMethod];

/** Where an order keeps what was paid each way: its field, and the column of `orders`. */
export const orderColumns = {
  balance: { field: 'memberCardAmount', column: 'member_card_amount' },
  cash: { field: 'cashAmount', column: 'cash_amount' },
  wechat: { field: 'wechatAmount', column: 'wechat_amount' },
  alipay: { field: 'alipayAmount', column: 'alipay_amount' },
  scan: { field: 'scanAmount', column: 'scan_amount' },
  bank: { field: 'bankCodeAmount', column: 'bank_code_amount' },
  points: { field: 'pointsDiscount', column: 'points_discount' },
} as const satisfies Partial<Record<PaymentMethod, { field: keyof Order; column: string }>>;

export type CountedMethod = keyof typeof orderColumns;
export const countedMethods = Object.keys(orderColumns) as readonly CountedMethod[];

/** What an order says it was paid with, in yuan. */
export const paidWith = (order: Order): [CountedMethod, number][] =>
  countedMethods.flatMap((method) => {
    const amount = order[orderColumns[method].field] ?? 0;
    return amount > 0 ? [[method, amount]] : [];
  });

/** Where money lies when the day is over: in the drawer, or with whoever took it from the customers. */
export const tenders = ['wechat', 'alipay', 'scan', 'cash'] as const satisfies readonly CountedMethod[];
export type Tender = (typeof tenders)[number];

const walletMethods: Readonly<Record<Wallet, PaymentMethod>> = { WECHAT: 'wechat', ALIPAY: 'alipay', UNIONPAY: 'unionpay', DCEP: 'dcep' };

/** What a code is charged as; the channel may say better. */
export const methodOfWallet = (wallet: Wallet | null): PaymentMethod => (wallet ? walletMethods[wallet] : 'scan');

/** A stored wallet; null where it was not known. */
export const readWallet = (word: string | null): Wallet | null => (word && Object.hasOwn(walletMethods, word) ? (word as Wallet) : null);

/** Nothing for the words that records from elsewhere may bring. */
const wayToPay = (method: string): WayToPay | null => (Object.hasOwn(waysToPay, method) ? waysToPay[method as PaymentMethod] : null);

export const movedBy = (method: string): WayToPay['movedBy'] | null => wayToPay(method)?.movedBy ?? null;
export const countedAs = (method: string): CountedMethod | null => wayToPay(method)?.countedAs ?? null;

/** The words of the records that are added up as one. */
export const countedTogether = (counted: CountedMethod): string[] => Object.keys(waysToPay).filter((method) => countedAs(method) === counted);

/** What an order says instead of one way to pay. */
const otherNames: Readonly<Record<string, Pick<WayToPay, 'name' | 'chinese'>>> = {
  member: waysToPay.balance,
  mixed: { name: 'dialogs.checkout.mixed_payment', chinese: '组合支付' },
};

const namesOf = (method: string): Pick<WayToPay, 'name' | 'chinese'> | null => wayToPay(method) ?? (Object.hasOwn(otherNames, method) ? otherNames[method]! : null);

/** How a payment, or the order that it settled, was paid, as a person says it. `own` are the words of one place only. */
export function paymentName(method: string, own: Readonly<Record<string, TextKey>> = {}, unknown = method || S('common.unknown')): string {
  const key = Object.hasOwn(own, method) ? own[method] : namesOf(method)?.name;
  return key ? S(key) : unknown;
}

/** The same for paper and the voice. */
export const chinesePaymentName = (method: string): string => namesOf(method)?.chinese ?? method;
