import { randomInt } from 'node:crypto';
import type { Backend } from '../backend';
import type { Fields, Row } from '../records';
import type { Account, DemoChannel } from './accounts';

export interface Trade extends Row {
  merchant_id: string;
  channel: DemoChannel;
  /** The till's number of it. */
  order_no: string;
  /** The channel's. */
  transaction_id: string;
  code: string;
  /** Cents, as all amounts here. */
  amount: number;
  state: 'paid' | 'asked' | 'declined' | 'closed';
  /** When a customer who hesitates will have entered the password, in epoch milliseconds. */
  pays_at: number;
  refunded: number;
}

export interface Refund extends Row {
  refund_no: string;
  trade: number;
  amount: number;
  /** Until then it is being carried out. */
  done_at: number;
  /** Accepted, and refused once it should have been done. */
  fails: boolean;
}

/** The wallet that a code belongs to. */
export type DemoWallet = 'WECHAT' | 'ALIPAY' | 'UNIONPAY' | 'DCEP';

export function walletOf(code: string): DemoWallet {
  if (/^(2[5-9]|30)/.test(code)) return 'ALIPAY';
  if (code.startsWith('62')) return 'UNIONPAY';
  return code.startsWith('01') ? 'DCEP' : 'WECHAT';
}

/** Why money did not move, as the channel tells the till. */
export class Declined extends Error {}

/** What the work answers, or the channel's own form of a refusal. */
export function orRefuse(work: () => Fields, refuse: (message: string) => Fields): Fields {
  try {
    return work();
  } catch (error) {
    if (error instanceof Declined) return refuse(error.message);
    throw error;
  }
}

/**
 * The people who pay one merchant through one channel, and their wallets. The last digit of a code tells how its owner
 * is: 6 has an account that refunds come back from, where the channel can be asked about them; 7 has closed it by then; 8
 * hesitates, and pays some seconds later; 9 declines; all others pay at once. Refunds to one who hesitates take as long.
 */
export class Customers {
  constructor(
    private readonly backend: Backend,
    private readonly account: Account,
  ) {}

  charge(orderNo: unknown, code: unknown, amount: unknown): Trade {
    const cents = Number(amount);
    if (!orderNo || !/^\d{16,24}$/.test(String(code)) || !Number.isInteger(cents) || cents <= 0) throw new Declined('参数错误');
    if (this.find(orderNo)) throw new Declined('订单号重复');
    const { merchant_id, channel } = this.account;
    const state = String(code).endsWith('8') ? 'asked' : String(code).endsWith('9') ? 'declined' : 'paid';
    const transaction_id = `${Date.now()}${randomInt(1e6, 1e7)}`;
    const trade = this.trades.add({ merchant_id, channel, order_no: String(orderNo), transaction_id, code, amount: cents, state, pays_at: Date.now() + this.backend.hesitation, refunded: 0 }) as Trade;
    if (state === 'declined') throw new Declined('顾客余额不足');
    return trade;
  }

  /** As it stands now. */
  find(orderNo: unknown): Trade | undefined {
    const { merchant_id, channel } = this.account;
    return standing(this.backend, this.trades.find({ order_no: orderNo, merchant_id, channel }) as Trade | undefined);
  }

  get(orderNo: unknown): Trade {
    const trade = this.find(orderNo);
    if (!trade) throw new Declined('订单不存在');
    return trade;
  }

  byTransaction(transactionId: unknown): Trade {
    const trade = standing(this.backend, this.trades.find({ transaction_id: transactionId, merchant_id: this.account.merchant_id }) as Trade | undefined);
    if (!trade) throw new Declined('订单不存在');
    return trade;
  }

  /** Nobody can pay it any more; what was paid goes back. */
  cancel(orderNo: unknown): Trade {
    const trade = this.get(orderNo);
    return this.trades.change(trade, { state: 'closed', refunded: trade.state === 'paid' ? trade.amount : trade.refunded }) as Trade;
  }

  /** One number gives back once. */
  refund(trade: Trade, refundNo: unknown, amount: unknown): Refund {
    const known = this.findRefund(refundNo);
    if (known) return known;
    const cents = Number(amount);
    if (!refundNo || !Number.isInteger(cents) || cents <= 0) throw new Declined('参数错误');
    if (trade.state !== 'paid') throw new Declined('订单未支付');
    if (trade.code.endsWith('7')) throw new Declined('顾客账户已注销，无法退款');
    if (trade.refunded + cents > trade.amount) throw new Declined('退款金额超过可退金额');
    const fails = trade.code.endsWith('6') && tellsOfRefunds.has(this.account.channel);
    if (!fails) this.trades.change(trade, { refunded: trade.refunded + cents });
    const delay = fails || trade.code.endsWith('8') ? this.backend.hesitation : 0;
    return this.refunds.add({ refund_no: String(refundNo), trade: trade.id, amount: cents, done_at: Date.now() + delay, fails }) as Refund;
  }

  findRefund(refundNo: unknown): Refund | undefined {
    const refund = this.refunds.find({ refund_no: refundNo }) as Refund | undefined;
    return refund && this.trades.get(refund.trade)?.merchant_id === this.account.merchant_id ? refund : undefined;
  }

  getRefund(refundNo: unknown): Refund {
    const refund = this.findRefund(refundNo);
    if (!refund) throw new Declined('退款单不存在');
    return refund;
  }

  private get trades() {
    return this.backend.records('payment_trades');
  }

  private get refunds() {
    return this.backend.records('payment_refunds');
  }
}

/** One who hesitated may have paid meanwhile. */
function standing<T extends Trade | undefined>(backend: Backend, trade: T): T {
  return trade?.state === 'asked' && Date.now() >= trade.pays_at ? (backend.records('payment_trades').change(trade, { state: 'paid' }) as T) : trade;
}

export const tradesOf = (backend: Backend, merchantId: string): Trade[] =>
  (backend.records('payment_trades').all() as Trade[]).filter((trade) => trade.merchant_id === merchantId).map((trade) => standing(backend, trade));

const tellsOfRefunds = new Set<DemoChannel>(['bichengfu', 'zhangyin']);

export const isUnderWay = ({ done_at }: Refund): boolean => Date.now() < done_at;

export const hasFailed = (refund: Refund): boolean => refund.fails && !isUnderWay(refund);
