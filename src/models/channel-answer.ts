import type { PaymentMethod } from './payment-record';

/**
 * What the other side of a payment or a refund said. `refused`: it said no, or the first request never left the till.
 * `open`: the customer has yet to confirm. Everything else is `unknown`: no answer is not a no.
 */
export type ChannelAnswer =
  | { state: 'done'; transactionId?: string; sxfUuid?: string; method?: PaymentMethod }
  | { state: 'refused' | 'open' | 'unknown'; message: string };
