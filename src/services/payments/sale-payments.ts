import type { PendingPayment } from '../../models/payment-record';

const ended = new Set(['confirmed', 'failed', 'cancelled', 'returning']);

/** The payments of one sale that count for it: taken, or on their way. */
export const paymentsOfSale = (payments: readonly PendingPayment[], saleId: string): PendingPayment[] =>
  payments.filter(({ purpose, status }) => purpose.kind === 'sale' && purpose.saleId === saleId && !ended.has(status));

/** Whether nobody knows yet if the money comes: until then nothing else is taken for its sale, and nothing changes it. */
export const isOpen = ({ status }: PendingPayment): boolean => status === 'querying' || status === 'pending';
