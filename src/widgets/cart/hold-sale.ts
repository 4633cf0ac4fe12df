import { S } from '../../l10n/localization-service';
import type { Sale } from '../../models/sale';
import * as sales from '../../services/cart/hold-sale';
import type { SaleService } from '../../services/cart/sale-service';
import type { HeldSale } from '../../services/cart/sale-store';
import { tell } from '../../services/shell/notices';
import { Money } from '../../utils/money';
import { notice } from '../shell/layers/confirm';
import { attempt } from './attempt-change';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

// Each answers whether it was done; why not has been told by then.

export const holdSale = (service: SaleService): Promise<boolean> => onceFound(service, () => sales.holdSale(service, tellReturned));

export const recallSale = (service: SaleService, held: Sale): Promise<boolean> => onceFound(service, () => sales.recallSale(service, held, tellReturned));

export const clearSale = (service: SaleService): Promise<boolean> => attempt(() => sales.clearSale(service, tellReturned));

/** A bag that comes to rest, or a member whose terms are asked for, is the customer's who stands there now. */
const onceFound = (service: SaleService, change: () => Promise<boolean>): Promise<boolean> => attempt(async () => (await lookUpsOf(service).whenReady()) && change());

export const forgetHeld = (gone: readonly HeldSale[]): Promise<HeldSale[]> => sales.forgetHeld(gone, tellReturned);

/** Cents. It stands beside what is told of the member or the cart in the same moment. */
export function tellRepaid(cents: number): void {
  if (cents > 0) tell(S('cashier.card_repaid', { amount: Money.display(cents) }), { kind: 'warning', topic: 'card repaid' });
}

export const tellReturned: sales.TellReleased = async ({ cash, toCard, kept }) => {
  if (cash > 0) await notice({ title: S('cashier.hand_back_cash', { amount: Money.display(cash) }) });
  if (kept.length) tillMessages.error(S('cashier.payments_kept'));
  tellRepaid(toCard);
};
