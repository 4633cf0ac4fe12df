import type { PaymentMethod } from './payment-record';

/**
 * What the other side of a payment or a refund said. `refused`: it said no, or the first request never left the till.
 * `open`: the customer has yet to confirm. Everything else is `unknown`: no answer is not a no.
 */
export type ChannelAnswer =
  | {
      state: 'done';
      transactionId?: string;
      sxfUuid?: string;
      method?: PaymentMethod;
      /** A refund that was accepted and is still being carried out. */
      underWay?: true;
    }
  | {
      state: 'refused' | 'open' | 'unknown';
      message: string;
      /** Only beside `refused`: the payment had been taken, and all of it went back. */
      givenBack?: true;
      /** Only beside `refused`: the other side has not even been asked, and may agree another time. */
      notAsked?: true;
      /** Only beside `refused`: the member's own figures do not allow it. */
      byFigures?: true;
      /** Only beside `unknown`: it has said no, and the question after that, on which the no depends, was not answered. */
      declined?: true;
      /** Only beside `unknown`: it has answered, and knows of no such payment; a request could still be on its way. */
      unheardOf?: true;
    };
