import { S } from '../../l10n/localization-service';
import { methodOfWallet } from '../../models/payment-methods';
import type { SaleService } from '../../services/cart/sale-service';
import { walletOf } from '../../services/cart/scanned-code';
import { tillRules } from '../../services/cart/till-rules';
import { payByCode, payFor, type PayOutcome } from '../../services/checkout/pay-sale';
import { balanceBehindCode } from '../../services/checkout/quick-pay';
import { releasePayments } from '../../services/checkout/release-payments';
import { setting } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';
import { conclude } from '../checkout/conclude';
import { tellPaymentRefused } from '../checkout/payment-refused-dialog';
import { readyToPay } from '../checkout/ready-to-pay';
import { showPaymentSuccess } from '../payments/payment-success';
import { showPaying, showPreparing } from '../payments/show-paying';
import { speakToTrader } from '../wholesale/voice';
import type { Counter } from './counter';
import { tellReturned } from './hold-sale';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

/** One code is not charged twice in passing, whatever came of the first time. */
const repeatSeconds = 10;
let last = { code: '', at: -Infinity };

/** A customer's payment code that is scanned while the cart is on screen: it pays, or waits for the cashier to say so. */
export async function takePaymentCode(counter: Counter, code: string): Promise<void> {
  const { service, openCheckout } = counter;
  if (tillRules[service.sale.till].paysByCode) {
    // Who pays is known first: a member's code can still be on its way. Where nobody comes, nothing is charged at other prices.
    if (await readyToPay(service)) await payAtOnce(counter, code);
  } else if (service.isEmpty && !lookUpsOf(service).isRunning) tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  else await openCheckout({ method: 'scan', pendingCode: code });
}

async function payAtOnce(counter: Counter, code: string): Promise<void> {
  const { service, openCheckout } = counter;
  if (!setting('quick_pay_enabled')) {
    speakToTrader(service, '快捷支付未开启');
    return tillMessages.center(S('cashier.quick_pay_disabled'), 'orange');
  }
  if (service.isEmpty) return tillMessages.center(S('cashier.cart_empty_add_first'), 'orange');
  if (!service.isAllowed('pay')) return tillMessages.noPermission('rights.sell');
  if (service.isPaying) return tillMessages.center(S('cashier.paying_wait'), 'orange');
  // What was paid before counts: it has to be seen.
  if (service.payments.length) return openCheckout({ method: 'scan', pendingCode: code });

  const seeksGroup = tillRules[service.sale.till].memberPrices && setting('group_price_enabled') && !setting('scan_as_member_enabled');
  if (seeksGroup && !service.sale.member && walletOf(code) === 'WECHAT') return openCheckout({ method: 'scan', pendingCode: code, findsPayer: true });

  // The checkout only keeps a code until the cashier says so: it may have been closed unpaid.
  if (code === last.code && performance.now() - last.at < repeatSeconds * 1000) return tillMessages.center(S('cashier.code_repeated'), 'orange');
  last = { code, at: performance.now() };
  const outcome = await pay(service, code);
  if (outcome.state !== 'refused') return void (await conclude(service, outcome));
  const next = await tellPaymentRefused(outcome.message);
  if (next) await takePaymentCode(counter, next);
}

/** The member's balance first, where such a code stands for its owner's card; the code pays the rest. */
async function pay(service: SaleService, code: string): Promise<PayOutcome> {
  const balance = tillRules[service.sale.till].membersByNumber && setting('scan_as_member_enabled') ? await askForBalance(service, code) : 0;
  const { member } = service.sale;
  if (balance <= 0 || !member) return payAllByCode(service, code);

  const payment = { method: 'balance' as const, cents: balance, memberCardNo: member.memberNo, prefix: 'POS' };
  const first = await showPaying(service, { method: 'balance', place: 'till', cents: balance }, () => payFor(service, payment));
  if (first.state === 'refused') return payAllByCode(service, code);
  if (first.state === 'settled') tillMessages.success(S('cashier.balance_pay_success', { amount: Money.display(balance), balance: Money.format(service.lastOrder?.memberBalanceAfter ?? 0) }));
  if (first.state !== 'part') return first;
  const cents = service.totals.left;
  const rest = await charge(service, code);
  if (rest.state === 'settled') tillMessages.success(S('cashier.paid_both_ways', { balance: Money.display(balance), code: Money.display(cents) }));
  else if (rest.state === 'refused' || rest.state === 'undone' || rest.state === 'noChannel') await tellReturned(await releasePayments(service));
  return rest;
}

const charge = (service: SaleService, code: string): Promise<PayOutcome> => showPaying(service, { method: methodOfWallet(walletOf(code)), place: 'till' }, () => payByCode(service, code, 'till'));

async function payAllByCode(service: SaleService, code: string): Promise<PayOutcome> {
  const cents = service.totals.left;
  const outcome = await charge(service, code);
  if (outcome.state === 'settled' && cents > 0) showPaymentSuccess(service, methodOfWallet(walletOf(code)), cents);
  return outcome;
}

/** What the customer's card can pay. Nothing is added to the cart while the server looks for it. */
const askForBalance = (service: SaleService, code: string): Promise<number> =>
  showPreparing({ method: methodOfWallet(walletOf(code)), place: 'till', cents: service.totals.left }, () => balanceBehindCode(service, code));
