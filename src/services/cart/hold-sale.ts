import { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { type Released, releasePayments, returnPayments } from '../checkout/release-payments';
import { OperationLogService } from '../logs/operation-log-service';
import { OpenPayments } from '../payments/open-payments';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { priceLines } from './price-lines';
import type { SaleService } from './sale-service';
import { type HeldSale, SaleStore } from './sale-store';
import { tillRules } from './till-rules';
import { totalsOf } from './totals';

// What was paid for a cart goes back before the cart goes; where some of it was kept, the cart stays. Each of these answers
// whether it was done, and throws `SaleRefused` where the cashier may not.

/** Tells the cashier what the customer gets from the drawer, and what could not be given back; whatever follows waits for it. */
export type TellReleased = (released: Released) => Promise<void>;

/** A held sale keeps its goods; members come back with their card. */
export async function holdSale(service: SaleService, tell: TellReleased): Promise<boolean> {
  service.check('hold');
  if (!(await giveBack(service, tell))) return false;
  // What was agreed for the whole order was meant for the payment that has gone back.
  service.leaveCheckout();
  const { id } = service.sale;
  let sale: Sale;
  do {
    ({ sale } = service);
    // What waits to be written as the sale at the till must not come after it.
    await service.save();
    // Cash may be taken for it by now: an order must not be sold again.
    if (service.sale.id !== id) return false;
    service.check('hold');
    await shared(SaleStore).save(priceLines({ ...sale, member: null, level: null, coupon: null }, shared(PromotionCalculatorService)), 'held');
    if (service.sale.id !== id) return false;
  } while (service.sale !== sale);
  service.begin();
  void shared(OperationLogService).logSuspend(sale.lines.length, amountOf(sale));
  return true;
}

/** Goes on with a held sale. What is in the cart meanwhile is held in its turn. */
export async function recallSale(service: SaleService, held: Sale, tell: TellReleased): Promise<boolean> {
  service.check('recall');
  if (!(await (service.isEmpty ? giveBack(service, tell) : holdSale(service, tell)))) return false;
  // It may have been sold since, or lie in another merchant's file.
  if (!(await shared(SaleStore).find(held.id))) return false;
  // Whoever has shown the card before buys these goods, unless they are a member's already, whose payment has failed.
  const { member, level } = service.sale;
  service.begin(member && service.isEmpty && !held.member ? { ...held, member, level } : held);
  await service.save();
  void shared(OperationLogService).logResume(held.lines.length, amountOf(held));
  return true;
}

export async function clearSale(service: SaleService, tell: TellReleased): Promise<boolean> {
  service.check('clear');
  if (!(await giveBack(service, tell))) return false;
  const { sale } = service;
  if (!service.isEmpty) void shared(OperationLogService).logCartClear(sale.lines.length, amountOf(sale));
  const { till, member, level } = sale;
  service.begin({ ...Sale.begin(till), ...(tillRules[till].keepsCustomer && { member, level }) });
  return true;
}

/** Held sales that nobody comes back for. Answers those that stay: a part may have been paid, and cannot be given back yet. */
export async function forgetHeld(gone: readonly HeldSale[], tell: TellReleased): Promise<HeldSale[]> {
  const kept: HeldSale[] = [];
  for (const held of gone) {
    const { id } = held.sale;
    const released = await returnPayments(shared(OpenPayments).ofSale(id));
    await tell(released);
    if (released.kept.length) kept.push(held);
    else await shared(SaleStore).removeAll([id]);
  }
  return kept;
}

async function giveBack(service: SaleService, tell: TellReleased): Promise<boolean> {
  const released = await releasePayments(service);
  await tell(released);
  return released.kept.length === 0;
}

const amountOf = (sale: Sale): number => Money.centsToYuan(totalsOf(sale, []).goods);
