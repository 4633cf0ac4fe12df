/*
 * Runs the checkout for the keyboard till and follows it up only if it led to a new order. The
 * same function is wrapped into a Counter, through which a scanned code can start the checkout.
 */
import { S } from '../../l10n/localization-service';
import type { Counter } from '../../widgets/cart/counter';
import { tillMessages } from '../../widgets/cart/till-messages';
import { checkOut, type Opening } from '../../widgets/checkout/check-out';
import type { KeyboardTillState } from './keyboard-till-state';

export async function openCheckout(state: KeyboardTillState, opening?: Opening): Promise<void> {
  const { service } = state;
  // Kept from before the checkout, because a sale counts as settled when lastOrder is another
  // object afterwards. If it is the same one, the order number stays and nothing is announced.
  const { lastOrder } = service;
  await checkOut(service, opening);
  if (service.lastOrder === lastOrder) return;
  state.renewOrderNo();
  tillMessages.center(S('keyboard.settled'), 'green');
}

/** For the codes that are scanned here. */
export const counterOf = (state: KeyboardTillState): Counter => ({ service: state.service, openCheckout: (opening) => openCheckout(state, opening), showPayer: state.showPayer });
