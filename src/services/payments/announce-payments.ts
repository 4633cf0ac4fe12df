import { makeAutoObservable, reaction } from 'mobx';
import { movedBy } from '../../models/payment-methods';
import type { PaymentMethod, PendingPayment } from '../../models/payment-record';
import { shared } from '../../utils/registry';
import { OpenPayments } from './open-payments';

/** Milliseconds that the customer sees what came of it. */
const outcomeShown = 2000;

export interface AnnouncedPayment {
  payOrderNo: string;
  method: PaymentMethod;
  /** Yuan. */
  amount: number;
  status: 'waiting' | 'success' | 'failed';
}

/**
 * What customers are told of a payment by code: that the till waits for them and then, for a moment, the outcome. It goes
 * by the payment's status alone, so that nothing stays on show when the dialog that began it has gone.
 */
export class PaymentAnnouncer {
  /** Null while there is nothing to tell. */
  announced: AnnouncedPayment | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly stop: () => void;

  constructor() {
    makeAutoObservable<this, 'timer' | 'stop'>(this, { timer: false, stop: false }, { deep: false, autoBind: true });
    this.stop = reaction(() => shared(OpenPayments).payments, this.follow, { fireImmediately: true });
  }

  dispose(): void {
    this.stop();
    clearTimeout(this.timer);
  }

  private follow(payments: readonly PendingPayment[]): void {
    const waiting = payments.findLast(({ status, method }) => status === 'querying' && movedBy(method) === 'code');
    if (waiting) return this.tell(waiting, 'waiting');
    if (this.announced?.status !== 'waiting') return;
    const { payOrderNo } = this.announced;
    const ended = payments.find((payment) => payment.payOrderNo === payOrderNo);
    if (ended?.status === 'paid' || ended?.status === 'confirmed') this.tell(ended, 'success');
    else if (ended?.status === 'failed') this.tell(ended, 'failed');
    // Nobody waits any longer, or it was undone.
    else this.announced = null;
  }

  private tell({ payOrderNo, method, amount }: PendingPayment, status: AnnouncedPayment['status']): void {
    clearTimeout(this.timer);
    this.announced = { payOrderNo, method, amount, status };
    if (status !== 'waiting') this.timer = setTimeout(this.forgetOutcome, outcomeShown);
  }

  /** What came of a payment was seen by its customer; one that is waited for stays. */
  forgetOutcome(): void {
    if (this.announced?.status !== 'waiting') this.announced = null;
  }
}
