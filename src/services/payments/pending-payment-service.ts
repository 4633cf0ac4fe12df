import { makeAutoObservable } from 'mobx';
import type { PendingPayment } from '../../models/payment-record';

/** The payments that are under way, from before their request leaves until they are booked or given back. */
export class PendingPaymentService {
  /** Replaced with every change. */
  payments: readonly PendingPayment[] = [];

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }
}
