import { methodOfWallet } from '../../models/payment-methods';
import type { PaymentMethod, PaymentRecord, PendingPayment } from '../../models/payment-record';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import type { SaleService } from '../cart/sale-service';
import { walletOf } from '../cart/scanned-code';
import { OrderNumberGenerator } from '../orders/order-number-generator';
import type { ChargingPlace } from '../payments/channel-times';
import type { Charge } from '../payments/payment-channel';
import { isOpen } from '../payments/open-payments';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { UnifiedPaymentService } from '../payments/unified-payment-service';
import { settleSale } from './settle-sale';
import { whyNotStored } from './trace-settlement';

/** How a payment for a sale ended. */
export type PayOutcome =
  /** The order is stored. */
  | { state: 'settled' }
  /** It counts, and more is due. */
  | { state: 'part'; payment: PendingPayment }
  | { state: 'refused'; message: string }
  /** Nobody knows yet; it is followed on. */
  | { state: 'open'; payment: PendingPayment }
  /** The cashier has given it up. */
  | { state: 'undone' }
  /** All is paid, and the order could not be stored: it can be tried again. */
  | { state: 'notStored'; message: string }
  /** Other money is moving. */
  | { state: 'busy' }
  /** No aggregator is set up. */
  | { state: 'noChannel' };

export interface SalePayment {
  method: PaymentMethod;
  /** What is owed, when absent. */
  cents?: number;
  place?: ChargingPlace;
  charge?: Charge;
  memberCardNo?: string | null;
  pointsUsed?: number | null;
  /** What its number begins with, where that tells where it was taken. */
  prefix?: string;
}

/** Takes one payment for the sale at a till; once its payments cover it, the sale becomes an order. */
export async function payFor(service: SaleService, { method, cents, place = 'checkout', charge, prefix = '', ...rest }: SalePayment): Promise<PayOutcome> {
  if (service.isPaying) return { state: 'busy' };
  if (service.totals.left <= 0) return completeSale(service);
  const { sale } = service;
  service.preparing = true;
  let taking: Promise<PendingPayment>;
  try {
    const channel = charge ? await shared(UnifiedPaymentService).chooseChannel() : null;
    if (charge && !channel) return { state: 'noChannel' };
    // What the customer pays for is on disk before the money moves.
    await service.save();
    // Another merchant can have come.
    if (service.sale.id !== sale.id) return { state: 'undone' };
    // The goods can have become cheaper while the customer was asked.
    const amount = Money.centsToYuan(Math.min(cents ?? Infinity, service.totals.left));
    const payment = { memberCardNo: null, pointsUsed: null, ...rest, method, amount, channel, transactionId: null, sxfUuid: null };
    const numbers = shared(OrderNumberGenerator);
    const payOrderNo = prefix + (charge ? numbers.takePromised(sale.id) : numbers.generate());
    taking = shared(PendingPaymentService).take({ ...payment, payOrderNo, wallet: charge?.wallet, purpose: { kind: 'sale', saleId: sale.id } }, place, charge);
  } catch (error) {
    return untaken(error);
  } finally {
    service.preparing = false;
  }
  return taking.then((payment) => outcomeOf(service, payment), untaken);
}

/** What cannot be stored is not charged. */
function untaken(error: unknown): PayOutcome {
  debugLog(`❌ [支付] 未发起收款: ${errorText(error)}`);
  return { state: 'refused', message: S('checkout.payment_not_stored') };
}

/** Charges what is owed to a code that the customer shows. */
export function payByCode(service: SaleService, code: string, place: ChargingPlace, cents?: number): Promise<PayOutcome> {
  const wallet = walletOf(code) ?? 'WECHAT';
  return payFor(service, { method: methodOfWallet(wallet), cents, place, charge: { code, wallet, subject: S('checkout.scan_payment') } });
}

/** Cash that completes a sale goes straight into its order. */
export async function payInCash(service: SaleService, cents: number): Promise<PayOutcome> {
  if (service.isPaying) return { state: 'busy' };
  if (cents < service.totals.left) return payFor(service, { method: 'cash', cents });
  const cash = { payOrderNo: '', method: 'cash' as const, amount: Money.centsToYuan(cents), channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null };
  return settled(service, [...service.payments, cash]);
}

/** Nothing is due any longer: the payments cover the sale, or it costs nothing. */
export async function completeSale(service: SaleService): Promise<PayOutcome> {
  if (service.isPaying) return { state: 'busy' };
  return settled(service, service.payments);
}

async function settled({ sale }: SaleService, payments: readonly PaymentRecord[]): Promise<PayOutcome> {
  return (await settleSale(sale, payments)) ? { state: 'settled' } : { state: 'notStored', message: whyNotStored(sale) };
}

export function outcomeOf(service: SaleService, payment: PendingPayment): PayOutcome {
  if (payment.status === 'confirmed') return { state: 'settled' };
  if (payment.status === 'failed') return { state: 'refused', message: payment.message };
  if (isOpen(payment)) return { state: 'open', payment };
  if (payment.status !== 'paid') return { state: 'undone' };
  return service.totals.left > 0 ? { state: 'part', payment } : { state: 'notStored', message: whyNotStored(service.sale) };
}
