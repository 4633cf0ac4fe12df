import type { PaymentChannel } from '../payment-channel';

/** Cash, and cards at the bank's own terminal: the cashier has seen the money, and hands it back. */
export const byHand: PaymentChannel = {
  charge: async () => ({ state: 'done' }),
  query: async () => ({ state: 'done' }),
  refund: async () => ({ state: 'done' }),
};
