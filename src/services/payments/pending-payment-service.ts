import { makeAutoObservable, observable, reaction, runInAction } from 'mobx';
import type { ChannelAnswer } from '../../models/channel-answer';
import type { PaymentRecord, PendingPayment, Purpose, Wallet } from '../../models/payment-record';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { saleInHand } from '../cart/sale-service';
import { Interruption } from '../shell/interruption';
import { NetworkManager } from '../sync/network-manager';
import { book, bookNothing, decideBooking, decideRefund, holdForgotten, tellUndecided, withdrawBooking } from './bookings';
import { endByHand, noteGivenTwice } from './cash-returns';
import { type ChannelKey, channelNames } from './channel-configs';
import { type ChargingPlace, laterWaits, paymentWaits, type Waits } from './channel-times';
import { follow } from './follow';
import { GivenBack } from './given-back';
import { isByHand, isEnded, isOpen, OpenPayments } from './open-payments';
import type { Charge, PaymentChannel } from './payment-channel';
import { newsOf, type PaymentNews } from './payment-news';
import { UnifiedPaymentService } from './unified-payment-service';

/** What is to be taken, and what for. */
export interface Taking extends PaymentRecord {
  purpose: Purpose;
  wallet?: Wallet | null;
}

/** Milliseconds that the end of a session leaves to answers that are on their way. */
const answerWithin = 2000;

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
  /** Those whose customers have to confirm on their phones, as the channel said last. */
  readonly unconfirmed = observable.set<string>();
  /** How often the till has begun to carry out what waited for the server, and has not come to the end. */
  private catchingUp = 0;
  private readonly turns = new Turns();
  private readonly steps = new Map<string, Step>();
  private readonly givenBack = new GivenBack();
  /** Why charges were declined that the channel has not been asked about since. */
  private readonly declined = new Map<string, string>();
  /** Payments that began here since the start: whoever pays from a card may still stand at the till. */
  private readonly begun = new Set<string>();
  /** Another one with each login. */
  private session = {};
  private readonly withdraw: () => void;
  private readonly stopListening: () => void;

  constructor() {
    type Own = 'turns' | 'session' | 'steps' | 'givenBack' | 'declined' | 'begun' | 'withdraw' | 'stopListening';
    makeAutoObservable<this, Own>(this, { questions: false, turns: false, session: false, steps: false, givenBack: false, declined: false, begun: false, withdraw: false, stopListening: false }, { autoBind: true });
    this.withdraw = shared(Interruption).register(() => (shared(OpenPayments).payments.some(({ status }) => status === 'querying') ? 'paying' : null));
    this.stopListening = reaction(() => shared(NetworkManager).isOnline, (isOnline) => isOnline && this.goOn(shared(OpenPayments).payments.filter(({ purpose, status }) => purpose.kind === 'member' || purpose.kind === 'timesCard' || status === 'returning')));
  }

  /**
   * Takes a payment, and answers how it stands once it is booked, refused, undone, or was asked about in vain: then it is
   * "pending" and followed on. Throws only where it could not be stored, and then nothing was sent.
   */
  async take({ purpose, wallet = null, ...payment }: Taking, place: ChargingPlace, charge?: Charge): Promise<PendingPayment> {
    const taken = await shared(OpenPayments).add({ ...payment, purpose, wallet, status: 'querying', reason: '', taken: false, message: '' });
    const { payOrderNo } = payment;
    const { session } = this;
    this.begun.add(payOrderNo);
    await this.step(payOrderNo, async (signal) => {
      const answer = this.believed(payOrderNo, await this.channelOf(taken).charge(taken, charge));
      const decided = await this.hear(payOrderNo, answer, () => 'querying', true);
      if (!decided) await this.ask(payOrderNo, paymentWaits(payment.channel as ChannelKey, place), signal);
    });
    // A sale waits for the rest of its money; everything else is booked until it succeeds, or goes back.
    if (purpose.kind !== 'sale') this.followOn(payOrderNo, atOnce());
    return this.standing(taken, session);
  }

  /** Books what was stored together with something else, and nobody pays for. Answers how it stands after the first attempt. */
  async carryOut(payment: PendingPayment): Promise<PendingPayment> {
    const { session } = this;
    shared(OpenPayments).takeUp(payment);
    await this.step(payment.payOrderNo, () => this.book(payment.payOrderNo, true));
    this.followOn(payment.payOrderNo, atOnce());
    return this.standing(payment, session);
  }

  /** Waits for the customer once more, as patiently as the first time. */
  async waitOn(payOrderNo: string, place: ChargingPlace): Promise<PendingPayment | null> {
    const { session } = this;
    const payment = await shared(OpenPayments).change(payOrderNo, (before) => (isOpen(before) ? { status: 'querying' } : null));
    if (!payment) return null;
    await this.step(payOrderNo, (signal) => this.ask(payOrderNo, paymentWaits(payment.channel as ChannelKey, place), signal));
    return this.standing(payment, session);
  }

  /** Asks at once, and once, and tries what has to be done next. Answers how the payment stands by then. */
  async query(payOrderNo: string): Promise<PaymentNews> {
    let isForPerson = false;
    await this.step(payOrderNo, async (signal) => void (isForPerson = await this.advance(payOrderNo, signal)));
    if (!isForPerson) this.followOn(payOrderNo);
    return newsOf(payOrderNo);
  }

  /**
   * Frees what the payment was for: the customer pays otherwise, and whatever this payment still brings goes back. Money
   * that is already ours is given back first; false when that was refused, and the payment stands as before, or when it
   * has been booked meanwhile. Cash whose customer has gone stays on the list until somebody has handed it back.
   */
  async undo(payOrderNo: string, { isCustomerHere = true } = {}): Promise<boolean> {
    const freed = await shared(OpenPayments).change(payOrderNo, (before) => (before.status === 'returning' || isForAccount(before) ? null : { status: 'returning' }));
    const payment = freed ?? (await this.takeOffAccount(payOrderNo));
    if (!payment) return isFreeOf(shared(OpenPayments).find(payOrderNo));
    await bookNothing(payment);
    let isFree = true;
    const tried = this.step(payOrderNo, async () => {
      if (!payment.taken) return void (await this.close(payment));
      const answer = await this.refund(payment, isCustomerHere);
      // What cannot go back to a customer who has gone is handed out, or has been booked.
      if (!isRefusal(answer) || (!isCustomerHere && shared(OpenPayments).find(payOrderNo)?.status === 'returning')) return;
      isFree = false;
      await shared(OpenPayments).change(payOrderNo, () => ({ status: 'paid', message: answer.message }));
    });
    if (payment.taken) await tried;
    this.followOn(payOrderNo);
    return isFree;
  }

  /**
   * What was paid for a member's account begins to go back once nothing stands there for it, nor will: should the till stop
   * before, nobody hands out what was credited. Null where it has to stay.
   */
  private async takeOffAccount(payOrderNo: string): Promise<PendingPayment | null> {
    let returning: PendingPayment | null = null;
    await this.step(payOrderNo, async () => {
      const payment = shared(OpenPayments).find(payOrderNo);
      if (!payment || !isForAccount(payment)) return;
      const booked = await withdrawBooking(payment);
      if (booked === null) returning = await shared(OpenPayments).change(payOrderNo, () => ({ status: 'returning' }));
      else await shared(OpenPayments).change(payOrderNo, () => ({ message: booked }));
    });
    if (!returning) this.followOn(payOrderNo);
    return returning;
  }

  /** Nobody waits for it any longer: it is on the list, and followed on. */
  async setAside(payOrderNo: string, reason = 'timeout'): Promise<void> {
    await shared(OpenPayments).change(payOrderNo, (payment) => ({ reason: payment.reason || reason, status: payment.status === 'querying' ? 'pending' : payment.status }));
    const payment = shared(OpenPayments).find(payOrderNo);
    // It was refused or undone in this very moment.
    if (isFreeOf(payment)) await bookNothing(payment);
    this.followOn(payOrderNo, atOnce());
  }

  /** Somebody has seen the money: whatever it was for bears a remark of that. Answers whether it is booked. */
  async confirmByHand(payOrderNo: string): Promise<boolean> {
    const payment = await shared(OpenPayments).change(payOrderNo, (before) => (isOpen(before) ? { status: 'paid', taken: true, message: '手动确认收款', remark: `异常订单确认(${channelNameOf(before)})` } : null));
    if (payment) await decideBooking(payment, true);
    return this.bookAgain(payOrderNo);
  }

  /** What was paid and could not be booked. */
  async bookAgain(payOrderNo: string): Promise<boolean> {
    await this.step(payOrderNo, () => this.book(payOrderNo));
    this.followOn(payOrderNo);
    const payment = shared(OpenPayments).find(payOrderNo);
    return !payment || payment.status === 'confirmed';
  }

  /** Whether a refund was sent that the customer may yet receive: cash on top of it would be too much. */
  isGivingBack(payOrderNo: string): boolean {
    return this.givenBack.isUnderWay(payOrderNo);
  }

  /**
   * The cashier has handed the money back in cash, or has seen that none ever came. Where `inCash`, and the channel has given
   * it back meanwhile, this answers the entry of the cash that the customer has got on top: see `noteTakenBack`. `wasTaken`:
   * whether the money had come when that was said; where it has only come since, nothing is settled.
   */
  async returnedByHand(payOrderNo: string, { inCash = true, wasTaken }: { inCash?: boolean; wasTaken?: boolean } = {}): Promise<number | null> {
    let settled: Promise<number | null> = Promise.resolve(null);
    // A refund that is on its way is heard out first.
    await this.step(payOrderNo, async () => void (await (settled = this.settleByHand(payOrderNo, inCash, wasTaken))));
    this.followOn(payOrderNo);
    return settled;
  }

  /** Somebody has seen that the customer has the money: a channel can refuse to repeat a refund whose answer was lost, and then never says that it is done. */
  async refundSeen(payOrderNo: string): Promise<void> {
    await this.step(payOrderNo, async () => {
      const ended = await shared(OpenPayments).change(payOrderNo, ({ status }) => (status === 'returning' ? { status: 'cancelled', message: '已撤销' } : null));
      if (ended) await decideRefund(ended, true);
    });
  }

  private async settleByHand(payOrderNo: string, inCash: boolean, wasTaken?: boolean): Promise<number | null> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (payment && wasTaken !== undefined && payment.taken !== wasTaken) return null;
    const hasArrived = inCash && payment?.status === 'returning' && !isByHand(payment) && (await this.givenBack.hasArrived(this.channelOf(payment), payment));
    if (hasArrived) await shared(OpenPayments).change(payOrderNo, () => ({ status: 'cancelled', message: '已撤销' }));
    const ended = await endByHand(payOrderNo);
    if (ended) await (ended.taken ? decideRefund(ended, false) : decideBooking(ended, false));
    return ended || !inCash ? null : noteGivenTwice(payOrderNo);
  }

  /** After a login: what was under way goes on. */
  async resume(): Promise<void> {
    const open = shared(OpenPayments);
    await open.load();
    for (const payment of open.payments) if (payment.status === 'returning' && payment.taken && !isByHand(payment)) this.givenBack.expect(payment);
    this.goOn(open.payments);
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
    this.begun.clear();
    this.unconfirmed.clear();
    this.session = {};
    shared(OpenPayments).leave();
  }

  /** Answers, whenever it is asked, whether the login of this moment is still on. */
  rememberLogin(): () => boolean {
    const { session } = this;
    return () => session === this.session;
  }

  dispose(): void {
    this.withdraw();
    this.stopListening();
    for (const { stop } of this.steps.values()) stop.abort();
  }

  /** Whether what waited for the server is still being carried out. */
  get isCatchingUp(): boolean {
    return this.catchingUp > 0;
  }

  /**
   * After a login, and when the server answers again. What nobody pays for goes one after another: after a day without the
   * server there are hundreds.
   */
  private goOn(payments: readonly PendingPayment[]): void {
    for (const { payOrderNo, amount, status } of payments) if (amount > 0 && status !== 'querying') this.followOn(payOrderNo, atOnce());
    this.catchingUp++;
    void this.turns.take(async () => {
      for (const { payOrderNo } of payments.filter(({ amount }) => amount === 0)) {
        await this.step(payOrderNo, async (signal) => void (await this.advance(payOrderNo, signal)));
        this.followOn(payOrderNo);
      }
      runInAction(() => this.catchingUp--);
    });
  }

  /** Carries on by itself, with nobody waiting: for a minute, then for a day. */
  private followOn(payOrderNo: string, waits: Waits = laterWaits): void {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (!payment || isEnded(payment)) return;
    void this.step(payOrderNo, async (signal) => {
      for (const [index, seconds] of waits.entries()) {
        await pause(seconds * 1000, signal);
        if (signal.aborted || (await this.advance(payOrderNo, signal))) return;
        if (index === endOfMinute(waits)) tellUndecided(shared(OpenPayments).find(payOrderNo));
      }
      await this.stopAsking(payOrderNo);
    });
  }

  /** One attempt at what has to be done next. Answers whether nothing is left that could be done by itself. */
  private async advance(payOrderNo: string, signal: AbortSignal): Promise<boolean> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (!payment || isEnded(payment)) return true;
    if (isOpen(payment)) await this.hear(payOrderNo, await this.inquire(payment), unlessAwaited(signal));
    else if (payment.status === 'paid') {
      await this.book(payOrderNo);
      // Whether a sale at the till is complete is for its cashier to say.
      if (payment.purpose.kind === 'sale' && saleInHand(payment.purpose.saleId)) return true;
    } else if (payment.taken && isByHand(payment)) return true;
    const isRefused = payment.status === 'returning' && isRefusal(payment.taken ? await this.refund(payment) : await this.close(payment));
    const now = shared(OpenPayments).find(payOrderNo);
    // What is refused for good is for a person.
    return !now || isEnded(now) || (isRefused && now.status === 'returning');
  }

  /** A day has passed. What the customer could still have paid, or nobody has ever heard of, is over; all else is for a person. */
  private async stopAsking(payOrderNo: string): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (payment?.status !== 'returning' || payment.taken) return;
    const answer = await this.close(payment);
    if (answer.state === 'open' || (answer.state === 'unknown' && answer.unheardOf)) await shared(OpenPayments).change(payOrderNo, () => ({ status: 'cancelled' }));
  }

  /** Asks at the channel's pace, while somebody waits. A card is charged again only where its owner has been here all the time. */
  private async ask(payOrderNo: string, waits: Waits, signal: AbortSignal): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (!payment || !isOpen(payment)) return;
    const question = this.channelOf(payment).repeatsCharge && this.begun.has(payOrderNo) ? () => this.channelOf(payment).charge(payment) : () => this.inquire(payment);
    const answer = await follow(question, { waits, signal, onQuestion: (number) => void this.questions.set(payOrderNo, number) });
    this.questions.delete(payOrderNo);
    if (answer && !(await this.hear(payOrderNo, answer, () => 'pending', true))) this.followOn(payOrderNo);
  }

  private async inquire(payment: PendingPayment): Promise<ChannelAnswer> {
    return this.believed(payment.payOrderNo, await this.channelOf(payment).query(payment));
  }

  private channelOf(payment: PendingPayment): PaymentChannel {
    this.mustBeHere(payment);
    return shared(UnifiedPaymentService).channelOf(payment);
  }

  /** Throws once another merchant works here: in their shop the same card is a stranger's. */
  private mustBeHere({ payOrderNo }: PendingPayment): void {
    if (!shared(OpenPayments).find(payOrderNo)) throw new Error('登录已变更');
  }

  /** A charge that was declined has failed once the channel has answered the question after it, and knows of no payment. */
  private believed(payOrderNo: string, answer: ChannelAnswer): ChannelAnswer {
    if (answer.state === 'open') this.unconfirmed.add(payOrderNo);
    else this.unconfirmed.delete(payOrderNo);
    if (answer.state !== 'unknown') return answer;
    if (answer.declined) this.declined.set(payOrderNo, answer.message);
    const message = this.declined.get(payOrderNo);
    return answer.unheardOf && message !== undefined ? { state: 'refused', message } : answer;
  }

  /** Writes down what the channel said, and books what is paid. Answers whether that was final. */
  private async hear(payOrderNo: string, answer: ChannelAnswer, undecided: () => 'querying' | 'pending', isAwaited = false): Promise<boolean> {
    const heard = await shared(OpenPayments).change(payOrderNo, (payment) => {
      if (answer.state === 'done') return heardOfMoney(payment, answer);
      // What must go back is asked about until it is certain.
      if (!isOpen(payment)) return null;
      if (answer.state === 'refused') return { status: answer.givenBack ? 'cancelled' : 'failed', message: answer.message };
      const status = payment.status === 'pending' ? 'pending' : undecided();
      return { status, message: answer.message, reason: payment.reason || (status === 'pending' ? 'timeout' : '') };
    });
    if (answer.state === 'done') await this.book(payOrderNo, isAwaited);
    else if (heard && isEnded(heard)) await bookNothing(heard);
    return answer.state === 'done' || answer.state === 'refused';
  }

  /** Where its customer still waits, cash that cannot be booked goes back from hand to hand. */
  private async book(payOrderNo: string, isAwaited = false): Promise<void> {
    const payment = shared(OpenPayments).find(payOrderNo);
    if (payment?.status === 'paid') await book(payment, isAwaited);
  }

  /** A payment that the customer can still confirm. */
  private async close(payment: PendingPayment): Promise<ChannelAnswer> {
    const open = shared(OpenPayments);
    const closed = await this.channelOf(payment).cancel?.(payment);
    if (closed?.state === 'done') {
      await open.change(payment.payOrderNo, () => ({ status: 'cancelled', message: '已撤销' }));
      return closed;
    }
    const answer = await this.inquire(payment);
    if (answer.state === 'refused') await open.change(payment.payOrderNo, () => ({ status: 'cancelled', message: answer.message }));
    if (answer.state !== 'done') return answer;
    const taken = await open.change(payment.payOrderNo, (before) => heardOfMoney(before, answer));
    return taken ? this.refund(taken) : answer;
  }

  /** What is refused for good is handed back by a person. */
  private async refund(payment: PendingPayment, isCustomerHere = false): Promise<ChannelAnswer> {
    const { payOrderNo } = payment;
    this.mustBeHere(payment);
    if (isByHand(payment) && !isCustomerHere) return { state: 'open', message: payment.message };
    const answer = await this.givenBack.try(this.channelOf(payment), payment);
    await shared(OpenPayments).change(payOrderNo, ({ reason }) => {
      if (answer.state === 'done') return answer.underWay ? { message: '退款处理中' } : { status: 'cancelled', message: '已撤销' };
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
        if (!stop.signal.aborted) this.followOn(payOrderNo);
      })
      .finally(() => {
        if (this.steps.get(payOrderNo)?.stop === stop) this.steps.delete(payOrderNo);
      });
    this.steps.set(payOrderNo, { stop, ended });
    return ended;
  }

  /** What is booked and was never on the list has left it. Of what a session has left undecided, the next one hears. */
  private standing(payment: PendingPayment, session: object): PendingPayment {
    if (session !== this.session) return payment;
    return shared(OpenPayments).find(payment.payOrderNo) ?? { ...payment, status: 'confirmed', taken: true };
  }
}

const atOnce = (): Waits => [0, ...laterWaits];

const channelNameOf = ({ channel }: PendingPayment): string => channelNames[channel as ChannelKey] ?? channel ?? '未知';

/** Where the quick questions end. */
const endOfMinute = (waits: Waits): number => waits.lastIndexOf(laterWaits[0]!);

/** Whoever has begun to wait since a question was asked waits on when it brings nothing. */
const unlessAwaited = (signal: AbortSignal) => (): 'querying' | 'pending' => (signal.aborted ? 'querying' : 'pending');

/** Whether a payment that can no longer be undone has left free what it was for: one that is in the books has not. */
const isFreeOf = (payment: PendingPayment | undefined): payment is PendingPayment => payment?.status === 'returning' || payment?.status === 'failed' || payment?.status === 'cancelled';

/** Whether it may stand on a member's account already, as money or as a times card, or be on its way there. */
const isForAccount = ({ purpose, status }: PendingPayment): boolean => (purpose.kind === 'member' || purpose.kind === 'timesCard') && status === 'paid';

/** Without a network nobody could refuse. */
const isRefusal = (answer: ChannelAnswer): answer is ChannelAnswer & { message: string } => answer.state === 'refused' && !answer.notAsked;

/** The money is ours, whatever becomes of it. */
function heardOfMoney(payment: PendingPayment, { transactionId, sxfUuid, method }: Extract<ChannelAnswer, { state: 'done' }>): Partial<PendingPayment> {
  return {
    taken: true,
    transactionId: transactionId ?? payment.transactionId,
    sxfUuid: sxfUuid ?? payment.sxfUuid,
    method: method ?? payment.method,
    ...(isOpen(payment) && { status: 'paid', message: '' }),
  };
}
