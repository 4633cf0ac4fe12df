import type { DatabaseConnection } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import type { Order } from '../../../models/order';
import type { PaymentRecord } from '../../../models/payment-record';
import type { OrderRefundStep, Refund } from '../../../models/refund';
import { S } from '../../../l10n/localization-service';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { localTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { OperationGuard } from '../../../utils/operation-guard';
import { pause } from '../../../utils/pause';
import { shared } from '../../../utils/registry';
import { OperationLogService } from '../../logs/operation-log-service';
import { figuresOf } from '../../members/money/member-figures';
import { decideMove } from '../../members/money/member-money';
import { memberOnServer } from '../../members/server-member';
import { laterWaits, type Waits } from '../../payments/channel-times';
import { OpenPayments } from '../../payments/open-payments';
import { UnifiedPaymentService } from '../../payments/unified-payment-service';
import { PermissionService } from '../../session/permission-service';
import { Interruption } from '../../shell/interruption';
import { tell } from '../../shell/notices';
import { endSettlement } from '../credit-orders';
import { beginRefund, type RefundImpossible } from './begin-refund';
import { bookRefund } from './refund-books';
import { canBeCash, handedOut, isByHand, type RefundWish, toHandOut } from './refund-plan';
import { findRefund, pendingRefunds, refundBasis, refundsUnderWay, saveLastAnswer, saveStep } from './refund-store';

export type RefundOutcome =
  /** Done, and in the books. What the cashier hands out, in yuan. */
  | { state: 'completed'; refund: Refund; cash: number }
  /** The other side does not give this part back. A person decides: cash instead, later, or not at all. */
  | { state: 'refused'; refund: Refund; step: OrderRefundStep; message: string }
  /** Nobody knows yet whether this part went back. It is asked for again under its number; cash on top could pay twice. */
  | { state: 'open'; refund: Refund; step: OrderRefundStep; message: string }
  /** What is left has to be handed out, and nobody stands there to do it. */
  | { state: 'waiting'; refund: Refund }
  /** All money is back, and the books could not be written yet: it is tried again. */
  | { state: 'not stored'; refund: Refund; message: string }
  /** Nothing has moved. */
  | { state: 'impossible'; reason: RefundImpossible | 'no right' | 'failed'; message: string }
  /** This order is being refunded at the moment. */
  | { state: 'busy' };

/**
 * Gives money back, by steps that were stored before the first of them began: whatever fails meanwhile, each is done once.
 * An order has one refund under way at most, and whoever asks for another goes on with that one.
 */
export class RefundService {
  /** Ends what goes on with nobody waiting, by the order. */
  private readonly following = new Map<number, AbortController>();
  private readonly running = new Set<Promise<unknown>>();
  private session = new AbortController();

  /** The cashier must be there: cash is to be handed out. */
  refund(order: Order, wish: RefundWish): Promise<RefundOutcome> {
    return this.attended(order.id!, async (connection) => {
      // A debt that was to be paid, and wasn't, falls with the goods.
      await endSettlement(connection, order);
      const begun = await connection.transaction('begin refund', (txn) => beginRefund(txn, order.id!, wish));
      return typeof begun === 'string' ? { state: 'impossible', reason: begun, message: '' } : this.carryOut(connection, begun, true);
    });
  }

  /** Goes on with one that is under way. */
  resume({ id, orderId }: Refund): Promise<RefundOutcome> {
    return this.attended(orderId, (connection) => this.goOn(connection, id, true));
  }

  /**
   * A person has decided about a part that was refused, or has asked the channel about one that is open: it has gone back
   * there, or is handed out in cash, unless the channel can tell better.
   */
  decide({ id, orderId }: Refund, decided: OrderRefundStep, how: 'returned' | 'cash'): Promise<RefundOutcome> {
    const { no, method } = decided;
    return this.attended(orderId, async (connection) => {
      const payment = (await refundBasis(connection, orderId)).payments.find(({ payOrderNo }) => payOrderNo === decided.payOrderNo);
      if (how === 'cash' && payment && (await isGoingBack(payment, decided))) return this.goOn(connection, id, true);
      const debt = how === 'cash' && method === 'credit' ? await debtOf(payment) : 0;
      await saveStep(connection, id, no, (step) => {
        if (step.answer?.state === 'done' || (how === 'cash' && !canBeCash(step))) return step;
        return how === 'returned' ? { ...step, answer: { state: 'done' } } : handedOut(step, debt);
      });
      await decideMove(no, how === 'returned');
      return this.goOn(connection, id, true);
    });
  }

  /** Only while no money has moved. Answers whether it is given up; the order can then be refunded anew. */
  async giveUp({ id, orderId }: Refund): Promise<boolean> {
    const isGivenUp = await database().transaction('give up refund', async (txn) => {
      const refund = await findRefund(txn, id);
      if (refund?.status !== 'pending' || !refund.steps?.every(({ answer }) => !answer || answer.state === 'refused')) return false;
      await txn.update('refunds', { refund_status: 'failed', updated_at: localTimeText() }, 'id = ?', [id]);
      return true;
    });
    if (isGivenUp) this.following.get(orderId)?.abort();
    return isGivenUp;
  }

  /** After a login: what was under way goes on. */
  async resumeAll(): Promise<void> {
    const connection = await database().database();
    const underWay = await refundsUnderWay(connection);
    // What these send from here on they listen to themselves.
    for (const refund of await pendingRefunds(connection)) void this.follow(refund, [0, ...laterWaits]);
    for (const refund of underWay) {
      const { payments } = await refundBasis(connection, refund.orderId);
      for (const step of refund.steps ?? []) this.watch(connection, refund, step, payments);
    }
  }

  /** Refunds stay in the merchant's file, and go on with the next login there. */
  async pause(): Promise<void> {
    this.dispose();
    this.session = new AbortController();
    await Promise.allSettled(this.running);
  }

  dispose(): void {
    this.session.abort();
    for (const stop of this.following.values()) stop.abort();
    this.following.clear();
  }

  private async attended(orderId: number, work: (connection: DatabaseConnection) => Promise<RefundOutcome>): Promise<RefundOutcome> {
    if (!shared(PermissionService).canRefund) return { state: 'impossible', reason: 'no right', message: '' };
    const { signal } = this.session;
    const outcome = await this.alone(orderId, (connection) => {
      this.following.get(orderId)?.abort();
      return work(connection);
    });
    // After the end of the session the refund goes on with the merchant's next one.
    if (!signal.aborted && (outcome.state === 'open' || outcome.state === 'not stored')) void this.follow(outcome.refund);
    return outcome;
  }

  private async alone(orderId: number, work: (connection: DatabaseConnection) => Promise<RefundOutcome>): Promise<RefundOutcome> {
    const guard = shared(OperationGuard);
    const key = OperationGuard.refundKey(orderId);
    if (!guard.tryAcquire(key)) return { state: 'busy' };
    // All of it on the file of the merchant whose order it is: after a change of merchant it fails, and goes on there later.
    const run = shared(Interruption).during('paying', async () => work(await database().database()));
    this.running.add(run);
    try {
      return await run;
    } catch (error) {
      debugLog(`❌ 退款失败: ${errorText(error)}`);
      return { state: 'impossible', reason: 'failed', message: errorText(error) };
    } finally {
      this.running.delete(run);
      guard.release(key);
    }
  }

  private async goOn(connection: DatabaseConnection, id: number, isAttended: boolean): Promise<RefundOutcome> {
    const refund = await findRefund(connection, id);
    if (!refund || refund.status === 'failed') throw new Error('退款记录已变更');
    return refund.status === 'pending' ? this.carryOut(connection, refund, isAttended) : { state: 'completed', refund, cash: toHandOut(refund.steps ?? []) };
  }

  private async carryOut(connection: DatabaseConnection, refund: Refund, isAttended: boolean): Promise<RefundOutcome> {
    try {
      const stopped = await this.takeSteps(connection, refund);
      if (stopped) return stopped;
      // Cash comes last, and only when somebody is there to hand it out.
      if (!isAttended && refund.steps?.some(isByHand)) return { state: 'waiting', refund };
      const completed = await connection.transaction('book refund', (txn) => bookRefund(txn, refund.id));
      void shared(OperationLogService).logRefund({ orderNo: refund.orderNo, reason: refund.type === 'full' ? '全额退款' : '部分退款', amount: refund.amount });
      return { state: 'completed', refund: completed, cash: toHandOut(completed.steps ?? []) };
    } catch (error) {
      debugLog(`❌ 创建退款记录失败: ${refund.orderNo} ${errorText(error)}`);
      return { state: 'not stored', refund, message: errorText(error) };
    }
  }

  /** Answers what stands in the way of the rest; null once all money is back that does not go from hand to hand. */
  private async takeSteps(connection: DatabaseConnection, { id, orderId, steps }: Refund): Promise<RefundOutcome | null> {
    const { payments } = await refundBasis(connection, orderId);
    for (const step of steps ?? []) {
      if (isByHand(step) || step.answer?.state === 'done') continue;
      const payment = payments.find(({ payOrderNo }) => payOrderNo === step.payOrderNo);
      if (!payment) throw new Error(`支付记录不存在: ${step.payOrderNo}`);
      // From here on it may have worked, whatever becomes of the answer.
      await saveStep(connection, id, step.no, (stored) => ({ ...stored, answer: { state: 'unknown', message: '' } }));
      const answer = await shared(UnifiedPaymentService).channelOf(payment).refund(payment, step);
      const tried = { ...step, answer };
      const refund = await saveStep(connection, id, step.no, () => tried);
      if (answer.state !== 'done') return { state: answer.state === 'refused' ? 'refused' : 'open', refund, step: tried, message: answer.message };
      this.watch(connection, refund, tried, payments);
    }
    return null;
  }

  /** Tries on with nobody waiting, until it is done or a person is needed. */
  private async follow({ id, orderId, orderNo }: Refund, waits: Waits = laterWaits): Promise<void> {
    this.following.get(orderId)?.abort();
    const stop = new AbortController();
    this.following.set(orderId, stop);
    for (const seconds of waits) {
      await pause(seconds * 1000, stop.signal);
      if (stop.signal.aborted) return;
      const outcome = await this.alone(orderId, (connection) => this.goOn(connection, id, false));
      if (stop.signal.aborted) return;
      const { state } = outcome;
      const isTriedAgain = state === 'open' || state === 'not stored' || state === 'busy' || (state === 'refused' && hasNotBeenAsked(outcome.step));
      if (isTriedAgain) continue;
      if (state === 'completed') tell(S('order_management.refund_finished', { order_no: orderNo }), { kind: 'success', topic: `refund ${id}` });
      else tell(S('order_management.refund_needs_cashier', { order_no: orderNo }), { kind: 'warning', topic: `refund ${id}` });
      break;
    }
    if (this.following.get(orderId) === stop) this.following.delete(orderId);
  }

  /** A refund that the channel is still carrying out counts as done; should it be refused after all, it is on the list of payments. */
  private watch(connection: DatabaseConnection, { id, orderNo }: Refund, step: OrderRefundStep, payments: readonly PaymentRecord[]): void {
    const payment = payments.find(({ payOrderNo }) => payOrderNo === step.payOrderNo);
    if (step.answer?.state !== 'done' || !step.answer.underWay || !payment) return;
    const hear = async (): Promise<void> => {
      const answer = await shared(UnifiedPaymentService).followRefund(payment, step, this.session.signal);
      const isFinal = answer?.state === 'refused' || (answer?.state === 'done' && !answer.underWay);
      if (!isFinal) return;
      const toHandBack = await saveLastAnswer(connection, id, step.no, answer);
      if (answer.state !== 'refused' || !toHandBack) return;
      if (connection.isOpen) shared(OpenPayments).takeUp(toHandBack);
      debugLog(`❌ 原路退款失败: ${orderNo} ${answer.message}`);
      tell(S('order_management.refund_taken_back', { order_no: orderNo, amount: Money.format(step.amount) }), { kind: 'error', seconds: 15, topic: `refund ${id}` });
    };
    hear().catch((error: unknown) => debugLog(`⚠️ 退款查询失败: ${errorText(error)}`));
  }
}

/** Whether the channel has by now what nobody had answered for: cash on top of it would be too much. */
async function isGoingBack(payment: PaymentRecord, step: OrderRefundStep): Promise<boolean> {
  if (step.answer?.state === 'refused') return false;
  const answer = await shared(UnifiedPaymentService).channelOf(payment).queryRefund?.(payment, step);
  return answer?.state === 'done';
}

/** What the customer of a payment owes by now, in yuan. Throws where nobody can say. */
async function debtOf(payment: PaymentRecord | undefined): Promise<number> {
  const member = await memberOnServer(payment?.memberCardNo?.trim() ?? '');
  return member ? figuresOf(member).debt : 0;
}

/** Without a network nobody could refuse. */
const hasNotBeenAsked = ({ answer }: OrderRefundStep): boolean => answer?.state === 'refused' && !!answer.notAsked;
