import { makeAutoObservable } from 'mobx';
import { database } from '../../database/database-helper';
import { type Executor, places, type Row, type Values } from '../../database/executor';
import { methodOfWallet, movedBy, readWallet } from '../../models/payment-methods';
import type { PaymentMethod, PaymentStatus, PendingPayment, Purpose } from '../../models/payment-record';
import { integer, real, text } from '../../models/read-json';
import { objectOf, parseJson } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { Turns } from '../../utils/turns';

const ended = new Set<PaymentStatus>(['confirmed', 'failed', 'cancelled']);
const hasEnded = "status IN ('confirmed', 'failed', 'cancelled')";

/** So many of those that have ended are shown. */
const listed = 300;

/** Whether nothing is left to be done about it. */
export const isEnded = ({ status }: PendingPayment): boolean => ended.has(status);

/** Whether nobody knows yet if the money comes: until then nothing else is taken for its sale, and nothing changes it. */
export const isOpen = ({ status }: PendingPayment): boolean => status === 'querying' || status === 'pending';

/** Notes, and cards at the bank's own terminal: the cashier has taken them, and gives them back; also what a channel keeps for good. */
export const isByHand = ({ method, purpose }: PendingPayment): boolean => movedBy(method) === 'hand' || purpose.kind === 'refund';

/** Yuan that the cashier owes from the drawer for a payment that must go back, and cannot go the way it came. */
export function cashOwed({ purpose, method, amount, taken }: PendingPayment): number {
  if (purpose.kind === 'member' && purpose.move.kind === 'change') return purpose.move.amount;
  // Nobody has paid money with points, or on credit.
  return taken && method !== 'points' && method !== 'credit' ? amount : 0;
}

type Edit = (payment: PendingPayment) => Partial<PendingPayment> | null;
type Along = (txn: Executor, payment: PendingPayment) => Promise<unknown>;

/**
 * The payments that no order holds yet, as they stand in the merchant's file. They are written before money moves,
 * and shown from here.
 */
export class OpenPayments {
  /** The oldest first. Replaced with every change. */
  payments: readonly PendingPayment[] = [];
  private readonly turns = new Turns();
  private loaded: Promise<void> | null = null;
  /** The session has ended: what still comes belongs to nobody here. */
  private isLeft = false;

  constructor() {
    makeAutoObservable<this, 'turns' | 'loaded' | 'isLeft'>(this, { turns: false, loaded: false, isLeft: false }, { deep: false, autoBind: true });
  }

  /** Those that count for a sale: taken, or on their way. */
  ofSale(saleId: string): PendingPayment[] {
    return this.payments.filter((payment) => payment.purpose.kind === 'sale' && payment.purpose.saleId === saleId && !isEnded(payment) && payment.status !== 'returning');
  }

  find(payOrderNo: string): PendingPayment | undefined {
    return this.payments.find((payment) => payment.payOrderNo === payOrderNo);
  }

  /** Once for each merchant: whoever needs to know them first has them read. */
  load(): Promise<void> {
    this.loaded ??= this.read().catch((error: unknown) => {
      this.loaded = null;
      throw error;
    });
    return this.loaded;
  }

  private async read(): Promise<void> {
    this.isLeft = false;
    const rows = await database().query(`SELECT * FROM pending_payments WHERE NOT COALESCE(${hasEnded}, FALSE) ORDER BY id`);
    this.payments = rows.flatMap((row) => readPayment(row) ?? []).map(withNobodyWaiting);
  }

  /** They are another merchant's from now on: nothing that is still heard of them is written anywhere. */
  leave(): void {
    this.payments = [];
    this.loaded = null;
    this.isLeft = true;
  }

  /** It counts at once, so that nothing else is taken meanwhile, and is stored for good when this ends. */
  async add(payment: Omit<PendingPayment, 'id' | 'createdAt'>): Promise<PendingPayment> {
    if (this.isLeft) throw new Error('登录已变更');
    const added = { ...payment, createdAt: localTimeText(), id: 0 };
    this.payments = [...this.payments, added];
    try {
      const stored = await this.addWithin(database(), payment);
      this.payments = this.payments.map((other) => (other === added ? stored : other));
      return stored;
    } catch (error) {
      this.payments = this.payments.filter((other) => other !== added);
      throw error;
    }
  }

  /** In the transaction of what it belongs to; to be followed by `takeUp` once that has ended. */
  async addWithin(executor: Executor, payment: Omit<PendingPayment, 'id' | 'createdAt'>): Promise<PendingPayment> {
    const createdAt = localTimeText();
    const id = await executor.insert('pending_payments', { ...rowOf(payment), merchant_id: database().currentMerchantIdInt, created_at: createdAt });
    return { ...payment, id, createdAt };
  }

  /** What was stored so with an order, and nobody has taken up: the answer to that was lost. */
  async broughtBy(orderNo: string): Promise<PendingPayment[]> {
    const rows = await database().query("SELECT * FROM pending_payments WHERE amount = 0 AND status = 'paid' AND purpose ->> '$.move.orderNo' = ? ORDER BY id", [orderNo]);
    return rows.flatMap((row) => readPayment(row) ?? []);
  }

  /** Once the session has ended, the next one finds it in the file. */
  takeUp(payment: PendingPayment): void {
    if (!this.isLeft) this.payments = [...this.payments, payment];
  }

  /**
   * One change after another, each made of the payment as it stands by then. Answers the changed payment; null when
   * there was nothing to change: it has ended meanwhile, or `edit` would rather leave it. What `along` writes is stored
   * with the change, or neither is.
   */
  change(payOrderNo: string, edit: Edit, along?: Along): Promise<PendingPayment | null> {
    return this.turns.take(() => this.changeNow(payOrderNo, edit, along));
  }

  private async changeNow(payOrderNo: string, edit: Edit, along?: Along): Promise<PendingPayment | null> {
    const before = this.find(payOrderNo);
    const changes = before && !isEnded(before) ? edit(before) : null;
    if (!before || !changes) return null;
    const next = { ...before, ...changes };
    const write = async (executor: Executor): Promise<boolean> => {
      const stood = await executor.update('pending_payments', { ...rowOf(next), updated_at: localTimeText() }, "id = ? AND status <> 'confirmed'", [before.id]);
      if (stood > 0) await along?.(executor, next);
      return stood > 0;
    };
    if (!(await (along ? database().transaction('change payment', write) : write(database())))) return null;
    this.payments = this.payments.map((payment) => (payment.id === next.id ? next : payment));
    return next;
  }

  /** Only what has ended leaves the list. */
  async remove(payOrderNo: string): Promise<void> {
    await database().delete('pending_payments', `order_no = ? AND ${hasEnded}`, [payOrderNo]);
    this.payments = this.payments.filter((payment) => payment.payOrderNo !== payOrderNo || !isEnded(payment));
  }

  /**
   * In the transaction that books them, which fails where one of them is no longer the till's. What somebody has seen on
   * the list of open payments stays there, as done. To be followed by `forgetBooked` once that transaction has ended.
   */
  async confirm(txn: Executor, payOrderNos: readonly string[]): Promise<void> {
    if (!payOrderNos.length) return;
    const these = `order_no IN (${places(payOrderNos)}) AND status = 'paid'`;
    const dropped = await txn.delete('pending_payments', `${these} AND COALESCE(reason, '') = ''`, payOrderNos);
    const kept = await txn.update('pending_payments', { status: 'confirmed', updated_at: localTimeText() }, these, payOrderNos);
    if (dropped + kept < payOrderNos.length) throw new Error(`支付记录已变更: ${payOrderNos.join(', ')}`);
  }

  forgetBooked(payOrderNos: readonly string[]): void {
    const booked = new Set(payOrderNos);
    this.payments = this.payments.flatMap((payment) => {
      if (!booked.has(payment.payOrderNo)) return payment;
      return payment.reason ? { ...payment, status: 'confirmed' as const } : [];
    });
  }
}

/** What was paid, refused or given back, for whoever asks later: the newest first. Nobody asks what became of points. */
export async function endedPayments(days: { from?: string; until?: string }): Promise<PendingPayment[]> {
  const within = 'substr(created_at, 1, 10) BETWEEN ? AND ?';
  const rows = await database().query(`SELECT * FROM pending_payments WHERE ${hasEnded} AND amount > 0 AND ${within} ORDER BY created_at DESC, id DESC LIMIT ${listed}`, [days.from ?? '', days.until ?? '9']);
  return rows.flatMap((row) => readPayment(row) ?? []);
}

const rowOf = (payment: Omit<PendingPayment, 'id' | 'createdAt'>): Values => ({
  order_no: payment.payOrderNo,
  amount: payment.amount,
  method: payment.method,
  pay_type: payment.wallet ?? 'UNKNOWN',
  pay_channel: payment.channel,
  status: payment.status,
  reason: payment.reason,
  transaction_id: payment.transactionId,
  sxf_uuid: payment.sxfUuid,
  member_card_no: payment.memberCardNo,
  points_used: payment.pointsUsed,
  taken: payment.taken ? 1 : 0,
  order_remark: payment.remark ?? null,
  purpose: JSON.stringify(payment.purpose),
  remark: payment.message,
});

/** Whoever waited for it when the till stopped has to begin anew. */
const withNobodyWaiting = (payment: PendingPayment): PendingPayment => (payment.status === 'querying' ? { ...payment, status: 'pending', reason: payment.reason || 'timeout' } : payment);

/** Rows from before payments knew what they were for hold their goods instead. */
function readPayment(row: Row): PendingPayment | null {
  const payOrderNo = text(row.order_no);
  if (!payOrderNo) return null;
  const wallet = readWallet(text(row.pay_type));
  const purpose = objectOf(parseJson(text(row.purpose) ?? '')) as unknown as Purpose | null;
  return {
    id: integer(row.id)!,
    payOrderNo,
    amount: real(row.amount) ?? 0,
    method: (text(row.method) as PaymentMethod | null) ?? methodOfWallet(wallet),
    wallet,
    channel: text(row.pay_channel),
    status: (text(row.status) ?? 'pending') as PaymentStatus,
    reason: text(row.reason) ?? '',
    transactionId: text(row.transaction_id),
    sxfUuid: text(row.sxf_uuid),
    memberCardNo: text(row.member_card_no),
    pointsUsed: real(row.points_used),
    taken: row.taken === 1,
    remark: text(row.order_remark),
    purpose: purpose ?? { kind: 'goods', cartItems: text(row.cart_items_json) ?? '[]' },
    message: text(row.remark) ?? '',
    createdAt: text(row.created_at) ?? '',
  };
}
