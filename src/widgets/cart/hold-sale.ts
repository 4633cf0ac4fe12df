import { S } from '../../l10n/localization-service';
import type { Sale } from '../../models/sale';
import * as sales from '../../services/cart/hold-sale';
import type { SaleService } from '../../services/cart/sale-service';
import type { HeldSale } from '../../services/cart/sale-store';
import { Placement } from '../../services/recognition/placement';
import { tell } from '../../services/shell/notices';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { notice } from '../shell/layers/confirm';
import { attempt } from './attempt-change';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

// Each answers whether it was done; why not has been told by then.

/** A bag that comes to rest is the customer's who stands there now. No member is waited for: a held sale keeps its goods only. */
export const holdSale = (service: SaleService): Promise<boolean> => attempt(async () => (await lookUpsOf(service).whenReady({ forGoods: true })) && sales.holdSale(service, tellReturned));

/** Whoever is being put on the sale buys what comes back. */
export const recallSale = (service: SaleService, held: Sale): Promise<boolean> => attempt(async () => (await lookUpsOf(service).whenReady()) && sales.recallSale(service, held, tellReturned));

/** Its goods can have been named wrongly: what still lies on the scale teaches the camera nothing. */
export async function clearSale(service: SaleService): Promise<boolean> {
  const { lines } = service.sale;
  const isCleared = await attempt(() => sales.clearSale(service, tellReturned));
  if (isCleared) lines.forEach(({ product }) => shared(Placement).takeBack(product));
  return isCleared;
}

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
