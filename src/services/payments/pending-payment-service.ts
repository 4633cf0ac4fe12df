import { makeAutoObservable, observable } from 'mobx';
import { database } from '../../database/database-helper';
import type { ChannelAnswer } from '../../models/channel-answer';
import type { PaymentRecord, PendingPayment, Purpose, Wallet } from '../../models/payment-record';
import type { RefundStep } from '../../models/refund';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { saleInHand } from '../cart/sale-service';
import { Interruption } from '../shell/interruption';
import { book, bookNothing, holdForgotten, withdrawBooking } from './bookings';
import type { ChannelKey } from './channel-configs';
import { type ChargingPlace, laterWaits, paymentWaits, type Waits } from './channel-times';
import { follow, pause } from './follow';
import { isEnded, isOpen, OpenPayments } from './open-payments';
import type { Charge } from './payment-channel';
import { UnifiedPaymentService } from './unified-payment-service';

/** What is to be taken, and what for. */
export interface Taking extends PaymentRecord {
  purpose: Purpose;
  wallet?: Wallet | null;
}

/** Seconds that the end of a session leaves to answers that are on their way. */
const answerWithin = 2;

interface Step {
  /** Ends its waits; a question that is under way is still heard out. */
  stop: AbortController;
  ended: Promise<void>;
}

/**
 * Takes, follows, books and undoes payments. Screens start them here and watch `OpenPayments`; closing a screen ends
 * nothing. Steps on one payment run one after another, and each goes by how the payment stands when its turn comes.
 */
export class PendingPaymentService {
  /** How often each payment has been asked about, while somebody waits for it. */
  readonly questions = observable.map<string, number>();
  private readonly steps = new Map<string, Step>();
  /** Refunds that may have worked: a refusal of one of them is not believed at once. */
  private readonly unanswered = new Set<string>();
  private readonly withdraw: () => void;

  constructor() {
    makeAutoObservable<this, 'steps' | 'unanswered' | 'withdraw'>(this, { questions: false, steps: false, unanswered: false, withdraw: false }, { autoBind: true });
    this.withdraw = shared(Interruption).register(() => (shared(OpenPayments).payments.some(({ status }) => status === 'querying') ? 'paying' : null));
  }

  /**
   * Takes a payment, and answers how it stands once it is booked, refused, undone, or was asked about in vain: then it is
   * "pending" and followed on. Throws only where it could not be stored, and then nothing was sent.
   */
  async take({ purpose, wallet = null, ...payment }: Taking, place: ChargingPlace, charge?: Charge): Promise<PendingPayment> {
    const taken = await shared(OpenPayments).add({ ...payment, purpose, wallet, status: 'querying', reason: '', taken: false, message: '' });
    const { payOrderNo } = payment;
    await this.step(payOrderNo, async (signal) => {
      const answer = await shared(UnifiedPaymentService).channelOf(taken).charge(taken, charge);
      const decided = await this.hear(payOrderNo, answer, 'querying');
      if (!decided) await this.ask(payOrderNo, paymentWaits(payment.channel as ChannelKey, place), signal);
    });
    // A sale waits for the rest of its money; everything else is booked until it succeeds, or goes back.
    if (purpose.kind !== 'sale') this.followOn(payOrderNo);
    return this.standing(taken);
  }

  /** Books what was stored together with something else, and nobody pays for. Answers how it stands after the first attempt. */
  async carryOut(payment: PendingPayment): Promise<PendingPayment> {
    shared(OpenPayments).takeUp(payment);
    await this.step(payment.payOrderNo, () => this.book(payment.payOrderNo));
    this.followOn(payment.payOrderNo);
    return this.standing(payment);
  }

  /** Waits for the customer once more, as patiently as the first time. */
  async waitOn(payOrderNo: string, place: ChargingPlace): Promise<PendingPayment | null> {
    const payment = await shared(OpenPayments).change(payOrderNo, (before) => (isOpen(before) ? { status: 'querying' } : null));
    if (!payment) return null;
    await this.step(payOrderNo, (signal) => this.ask(payOrderNo, paymentWaits(payment.channel as ChannelKey, place), signal));
    return this.standing(payment);
  }

  /** Asks at once, and once. */
  async query(payOrderNo: string): Promise<ChannelAnswer> {
    let answer: ChannelAnswer = { state: 'unknown', message: '' };
    await this.step(payOrderNo, async () => {
      const payment = shared(OpenPayments).find(payOrderNo);
      if (!payment || isEnded(payment)) return;
      answer = payment.taken ? { state: 'done' } : await shared(UnifiedPaymentService).channelOf(payment).query(payment);
      await this.hear(payOrderNo, answer, 'pending');
    });
    this.followOn(payOrderNo);
    return answer;
  }

  /**
   * Frees what the payment was for: the customer pays otherwise, and whatever this payment still brings goes back. Money
   * that is already ours is given back first; false when that was refused, and the payment stands as before, or when it
   * has been booked meanwhile.
   */
  async undo(payOrderNo: string): Promise<boolean> {
    const payment = await shared(OpenPayments).change(payOrderNo, ({ status }) => (status === 'returning' ? null : { status: 'returning' }));
    if (!payment) return isFreeOf(shared(OpenPayments).find(payOrderNo));
    await bookNothing(payment);
    let isFree = true;
    const tried = this.step(payOrderNo, async (signal) => {
      if (!payment.taken) return this.giveBack(payOrderNo, signal);
      const answer = await this.refund(payment);
      if (answer.state !== 'refused') return;
      isFree = false;
      await shared(OpenPayments).change(payOrderNo, () => ({ status: 'paid', message: answer.message }));
    });
    if (!payment.taken) return true;
    await tried;
    this.followOn(payOrderNo);
    return isFree;
  }

  /** Nobody waits for it any longer: it is on the list, and followed on. */
  async setAside(payOrderNo: string, reason = 'timeout'): Promise<void> {
    await shared(OpenPayments).change(payOrderNo, (payment) => ({ reason: payment.reason || reason, status: payment.status === 'querying' ? 'pending' : payment.status }));
    const payment = shared(OpenPayments).find(payOrderNo);
    // It was refused or undone in this very moment.
    if (isFreeOf(payment)) await bookNothing(payment);
    this.followOn(payOrderNo);
  }

  /** Somebody has seen the money. Answers whether it is booked. */
  async confirmByHand(payOrderNo: string): Promise<boolean> {
    const payment = await shared(OpenPayments).change(payOrderNo, (before) => (isOpen(before) ? { status: 'paid', taken: true, message: '手动确认收款' } : null));
    return !!payment && this.bookAgain(payOrderNo);
  }

  /** What was paid and could not be booked. */
  async bookAgain(payOrderNo: string): Promise<boolean> {
    await this.step(payOrderNo, () => this.book(payOrderNo));
    const payment = shared(OpenPayments).find(payOrderNo);
    return !payment || payment.status === 'confirmed';
  }

  /** The cashier has handed the money back in cash, or has seen that none ever came. */
  async returnedByHand(payOrderNo: string): Promise<void> {
    const ended = await shared(OpenPayments).change(payOrderNo, ({ taken }) => ({ status: 'cancelled', message: taken ? '已退现金' : '已核实未付款' }));
    if (!ended?.taken || ended.method === 'cash') return;
    // The drawer lacks what the channel has too much. Dated within the transaction: a handover must not pass in between.
    await database().transaction('cash returned', (txn) => txn.insert('cash_returns', { pay_order_no: payOrderNo, method: ended.method, amount: ended.amount, created_at: epochSeconds() }));
  }

  /** Only what has ended leaves the list. */
  async remove(payOrderNo: string): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (payment && isEnded(payment)) await shared(OpenPayments).remove(payOrderNo);
  }

  /** After a login: what was under way goes on. */
  async resume(): Promise<void> {
    await shared(OpenPayments).load();
    for (const { payOrderNo, status, taken } of shared(OpenPayments).payments) {
      if (status === 'returning' && taken) this.unanswered.add(payOrderNo);
      if (status === 'querying') await shared(OpenPayments).change(payOrderNo, ({ reason }) => ({ status: 'pending', reason: reason || 'timeout' }));
      this.followOn(payOrderNo);
    }
    await holdForgotten();
  }

  /** Answers when nothing is being done about a payment at the moment. */
  async atRest(payOrderNo: string): Promise<void> {
    await this.steps.get(payOrderNo)?.ended;
  }

  /**
   * The payments stay in the merchant's file, and go on with the next login there. An answer that does not come soon is
   * asked for again then: it must find nothing here that it could write into another merchant's file.
   */
  async pause(): Promise<void> {
    for (const { stop } of this.steps.values()) stop.abort();
    await Promise.race([Promise.all([...this.steps.values()].map(({ ended }) => ended)), pause(answerWithin)]);
    shared(OpenPayments).leave();
  }

  dispose(): void {
    this.withdraw();
    for (const { stop } of this.steps.values()) stop.abort();
  }

  /** Carries on by itself, with nobody waiting. */
  private followOn(payOrderNo: string, waits?: Waits): void {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (!payment || isEnded(payment)) return;
    if (isOpen(payment)) void this.step(payOrderNo, (signal) => this.ask(payOrderNo, laterWaits, signal));
    if (payment.status === 'returning') void this.step(payOrderNo, (signal) => this.giveBack(payOrderNo, signal, waits));
    if (payment.status === 'paid') void this.step(payOrderNo, (signal) => this.bookOn(payOrderNo, signal, waits));
  }

  private async bookOn(payOrderNo: string, signal: AbortSignal, waits: Waits = [0, ...laterWaits]): Promise<void> {
    for (const seconds of waits) {
      // A minute in vain: it goes on the list, where a person can decide about it.
      if (seconds > 60) await shared(OpenPayments).change(payOrderNo, ({ status, reason }) => (status === 'paid' && !reason ? { reason: 'unknown' } : null));
      await pause(seconds, signal);
      const payment = shared(OpenPayments).find(payOrderNo);
      if (signal.aborted || payment?.status !== 'paid') return;
      await this.book(payOrderNo);
      // Whether a sale at the till is complete is for its cashier to say.
      if (payment.purpose.kind === 'sale' && saleInHand(payment.purpose.saleId)) return;
    }
  }

  private async ask(payOrderNo: string, waits: Waits, signal: AbortSignal): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (!payment || !isOpen(payment)) return;
    const channel = shared(UnifiedPaymentService).channelOf(payment);
    const onQuestion = (number: number): void => void this.questions.set(payOrderNo, number);
    const answer = await follow(() => channel.query(payment), { waits, signal, onQuestion });
    this.questions.delete(payOrderNo);
    if (!answer || (await this.hear(payOrderNo, answer, 'pending'))) return;
    if (waits !== laterWaits) this.followOn(payOrderNo);
  }

  /** Writes down what the channel said, and books what is paid. Answers whether that was final. */
  private async hear(payOrderNo: string, answer: ChannelAnswer, undecided: 'querying' | 'pending'): Promise<boolean> {
    const heard = await shared(OpenPayments).change(payOrderNo, (payment) => {
      if (answer.state === 'done') return heardOfMoney(payment, answer);
      // What must go back is asked about until it is certain, by `giveBack`.
      if (!isOpen(payment)) return null;
      if (answer.state === 'refused') return { status: answer.givenBack ? 'cancelled' : 'failed', message: answer.message };
      const status = payment.status === 'pending' ? 'pending' : undecided;
      return { status, message: answer.message, reason: payment.reason || (status === 'pending' ? 'timeout' : '') };
    });
    if (answer.state === 'done') await this.book(payOrderNo);
    else if (heard && isEnded(heard)) await bookNothing(heard);
    return answer.state === 'done' || answer.state === 'refused';
  }

  private async book(payOrderNo: string): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (payment?.status !== 'paid') return;
    await book(payment);
    if (shared(OpenPayments).find(payOrderNo)?.status === 'returning') this.followOn(payOrderNo);
  }

  /** Until the channel says that nothing is left, or has said for a day that the customer has not paid. */
  private async giveBack(payOrderNo: string, signal: AbortSignal, waits: Waits = [0, ...laterWaits]): Promise<void> {
    const open = shared(OpenPayments);
    let answer: ChannelAnswer | null = null;
    for (const seconds of waits) {
      await pause(seconds, signal);
      const payment = open.find(payOrderNo);
      if (signal.aborted || payment?.status !== 'returning') return;
      answer = payment.taken ? await this.refund(payment) : await this.close(payment);
      if (open.find(payOrderNo)?.status === 'paid') return this.followOn(payOrderNo);
      if (answer.state === 'done' || isRefusal(answer)) return;
    }
    // After a day a person has to say what nobody else does.
    await open.change(payOrderNo, ({ reason }) => (answer?.state === 'open' ? { status: 'cancelled' } : { reason: reason || 'unknown' }));
  }

  /** A payment that the customer can still confirm. */
  private async close(payment: PendingPayment): Promise<ChannelAnswer> {
    const open = shared(OpenPayments);
    const channel = shared(UnifiedPaymentService).channelOf(payment);
    const closed = await channel.cancel?.(payment);
    if (closed?.state === 'done') {
      await open.change(payment.payOrderNo, () => ({ status: 'cancelled', message: '已撤销' }));
      return closed;
    }
    const answer = await channel.query(payment);
    if (answer.state === 'refused') await open.change(payment.payOrderNo, () => ({ status: 'cancelled', message: answer.message }));
    if (answer.state !== 'done') return answer;
    const taken = await open.change(payment.payOrderNo, (before) => heardOfMoney(before, answer));
    return taken ? this.refund(taken) : answer;
  }

  /** Under one number, however often it is tried. What is refused for good is handed back by a person. */
  private async refund(payment: PendingPayment): Promise<ChannelAnswer> {
    const { payOrderNo } = payment;
    const booked = await withdrawBooking(payment);
    if (booked) {
      await shared(OpenPayments).change(payOrderNo, () => ({ status: 'paid', message: booked }));
      return { state: 'refused', message: booked };
    }
    const step: RefundStep = {
      no: `R${payOrderNo}`,
      payOrderNo,
      amount: payment.amount,
      points: payment.pointsUsed ?? 0,
      inCash: false,
      answer: this.unanswered.has(payOrderNo) ? { state: 'unknown', message: '' } : null,
    };
    const answer = await shared(UnifiedPaymentService).channelOf(payment).refund(payment, step);
    if (answer.state === 'done' || answer.state === 'refused') this.unanswered.delete(payOrderNo);
    else this.unanswered.add(payOrderNo);
    await shared(OpenPayments).change(payOrderNo, ({ reason }) => {
      if (answer.state === 'done') return { status: 'cancelled', message: '已撤销' };
      return { message: answer.message, reason: reason || (isRefusal(answer) ? `退款失败: ${answer.message}` : '') };
    });
    return answer;
  }

  private step(payOrderNo: string, work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const before = this.steps.get(payOrderNo);
    before?.stop.abort();
    const stop = new AbortController();
    const ended = Promise.resolve(before?.ended)
      .then(() => work(stop.signal))
      .catch((error: unknown) => {
        debugLog(`❌ [支付] ${payOrderNo}: ${errorText(error)}`);
        // What could not be written down is found out anew.
        if (!stop.signal.aborted) this.followOn(payOrderNo, laterWaits);
      })
      .finally(() => {
        if (this.steps.get(payOrderNo)?.stop === stop) this.steps.delete(payOrderNo);
      });
    this.steps.set(payOrderNo, { stop, ended });
    return ended;
  }

  /** What is booked and was never on the list has left it. */
  private standing(payment: PendingPayment): PendingPayment {
    return shared(OpenPayments).find(payment.payOrderNo) ?? { ...payment, status: 'confirmed', taken: true };
  }
}

/** Whether a payment that can no longer be undone has left free what it was for: one that is in the books has not. */
const isFreeOf = (payment: PendingPayment | undefined): payment is PendingPayment => payment?.status === 'returning' || payment?.status === 'failed' || payment?.status === 'cancelled';

/** Without a network nobody could refuse. */
const isRefusal = (answer: ChannelAnswer): boolean => answer.state === 'refused' && !answer.notAsked;

/** The money is ours, whatever becomes of it. */
function heardOfMoney(payment: PendingPayment, { transactionId, sxfUuid, method }: Extract<ChannelAnswer, { state: 'done' }>): Partial<PendingPayment> {
  return {
    taken: true,
    transactionId: transactionId ?? payment.transactionId,
    sxfUuid: sxfUuid ?? payment.sxfUuid,
    method: method ?? payment.method,
    status: isOpen(payment) ? 'paid' : payment.status,
  };
}
