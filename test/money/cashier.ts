import { between, pick, type Random } from '../../demo/shop/random';
import type { Machine } from '../../host/machine';
import { database } from '../../src/database/database-helper';
import type { Row } from '../../src/database/executor';
import type { Member } from '../../src/models/member';
import type { PendingPayment } from '../../src/models/payment-record';
import { installPlatform, platform } from '../../src/platform';
import { handOverParts } from '../../src/services/hand-over-parts';
import { addPiece } from '../../src/services/cart/cart-lines';
import { chooseMember, removeMember } from '../../src/services/cart/choose-member';
import { SaleService } from '../../src/services/cart/sale-service';
import { SaleStore } from '../../src/services/cart/sale-store';
import { ProductCatalogue } from '../../src/services/products/search/product-catalogue';
import { completeSale, outcomeOf, payByCode, payFor, payInCash, type PayOutcome } from '../../src/services/checkout/pay-sale';
import { ofMember, releasePayments, returnPayments } from '../../src/services/checkout/release-payments';
import { newMoveNo } from '../../src/services/members/money/member-figures';
import { getMembers } from '../../src/services/members/member-lookups';
import { recharge } from '../../src/services/members/money/recharge';
import { recordRepaymentByNo } from '../../src/services/members/money/repayment';
import { getOrderByNo } from '../../src/services/orders/order-queries';
import { type RefundOutcome, RefundService } from '../../src/services/orders/refunds/refunds';
import { isOpen, OpenPayments } from '../../src/services/payments/open-payments';
import { PaymentConfigService } from '../../src/services/payments/payment-config-service';
import { PendingPaymentService } from '../../src/services/payments/pending-payment-service';
import { AuthService } from '../../src/services/session/auth-service';
import { closeShift, openShift } from '../../src/services/shifts/shift';
import { actualIncome, incomeOf } from '../../src/services/shifts/takings';
import { DataSyncService } from '../../src/services/sync/data-sync-service';
import { NetworkManager } from '../../src/services/sync/network-manager';
import { SyncManager } from '../../src/services/sync/sync-manager';
import { clearShared, shared } from '../../src/utils/registry';

// A till from its start to its end, and somebody who works at it. Each start of the till loads all of this anew.

export { clearShared, database };

/** Starts the till; the first time somebody logs in and the shop's data is fetched. */
export async function start(machine: Machine, login?: { phone: string; password: string }): Promise<void> {
  await installPlatform(machine);
  handOverParts();
  if (login) {
    await shared(AuthService).loginWithPhone(login.phone, login.password);
    await shared(SyncManager).exclusive('full', (run) => new DataSyncService().downloadAllData(run), { wait: 10_000 });
    await shared(PaymentConfigService).refreshConfig();
    await platform.preferences.setBool('change_to_balance_enabled', true);
  } else {
    await database().openLastMerchant();
    await passTime();
    await shared(AuthService).checkLoginStatus();
  }
  await shared(NetworkManager).checkConnection();
  await shared(ProductCatalogue).load();
  await shared(SaleService).restore();
}

/** What was asked before is longer ago than any request takes. */
const passTime = (): Promise<unknown> => database().execute('UPDATE member_moves SET sent_at = sent_at - 60000');

let codes = 0;

/** Most pay at once, some hesitate, a few decline. */
const codeOf = (random: Random): string => `13${String(++codes).padStart(5, '0')}${String(between(random, 0, 9_999_999_999)).padStart(10, '0')}${pick(random, [1, 1, 1, 1, 8, 8, 9])}`;

/** Few customers, so that their cards are used again while something is still undecided. */
const customers = async (): Promise<readonly Member[]> => (await getMembers(1, 12)).members;

/** One thing that a day brings. */
export async function work(random: Random): Promise<void> {
  const chance = random();
  if (chance < 0.62) return sell(random);
  if (chance < 0.77) return topUp(random);
  if (chance < 0.85) return takeRepayment(random);
  if (chance < 0.88) return void (await closeShift('normal'));
  return refund(random);
}

function scan(random: Random, till: SaleService): void {
  const products = shared(ProductCatalogue).products.filter(({ isWeighed, price, stock }) => isWeighed !== 1 && price > 1 && stock > 0);
  for (let count = between(random, 1, 4); count > 0; count--) till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, pick(random, products)) }));
}

/** The sale that stands at the till, or else a new one, stored and ready to be paid. Answers whether it is a new one. */
export async function bringGoods(random: Random): Promise<boolean> {
  const till = shared(SaleService);
  const isNew = till.isEmpty;
  if (isNew) scan(random, till);
  await till.save();
  return isNew;
}

export const isSelling = (): boolean => !shared(SaleService).isEmpty;

export function takeCash(): Promise<PayOutcome> {
  const till = shared(SaleService);
  return payInCash(till, till.totals.left);
}

async function sell(random: Random): Promise<void> {
  const till = shared(SaleService);
  if (!till.isPaying) {
    scan(random, till);
    if (!till.sale.member && random() < 0.6) await chooseMember(till, pick(random, await customers()));
  }
  for (let attempt = 0; attempt < 8 && !till.isEmpty; attempt++) {
    const open = till.payments.find(isOpen);
    const outcome = open ? await decide(random, till, open) : await pay(random, till);
    if (outcome?.state === 'open') await decide(random, till, outcome.payment);
    if (random() < 0.08) await releasePayments(till);
    if (random() < 0.04 && !till.isPaying && !(await releasePayments(till, ofMember(till))).kept.length) removeMember(till);
    if (random() < 0.04 && !(await releasePayments(till)).kept.length) till.begin();
  }
  if (!till.isEmpty && !till.isPaying && till.totals.left > 0) await payInCash(till, till.totals.left);
}

function pay(random: Random, till: SaleService): Promise<PayOutcome> {
  const { left } = till.totals;
  if (left <= 0) return completeSale(till);
  const { member } = till.sale;
  const cents = random() < 0.5 ? left : between(random, 1, left);
  const ways: (() => Promise<PayOutcome>)[] = [
    () => payInCash(till, random() < 0.5 ? cents : left + between(random, 0, 500)),
    () => payByCode(till, codeOf(random), 'checkout', cents),
    () => payByCode(till, codeOf(random), 'checkout', cents),
  ];
  if (member) {
    const memberCardNo = member.memberNo;
    const pointsUsed = Math.min(cents, Math.floor(member.points));
    ways.push(() => payFor(till, { method: 'balance', cents, memberCardNo }));
    if (pointsUsed > 0) ways.push(() => payFor(till, { method: 'points', cents: pointsUsed, pointsUsed, memberCardNo }));
    if (cents === left && !till.payments.length) ways.push(() => payFor(till, { method: 'credit', cents, memberCardNo }));
  }
  return pick(random, ways)();
}

/** Nobody knows yet whether the customer has paid. */
async function decide(random: Random, till: SaleService, { payOrderNo }: PendingPayment): Promise<PayOutcome | null> {
  const chance = random();
  if (chance < 0.4) {
    const standing = await shared(PendingPaymentService).waitOn(payOrderNo, 'checkout');
    return standing && outcomeOf(till, standing);
  }
  if (chance < 0.7 || till.totals.left > 0) await shared(PendingPaymentService).undo(payOrderNo);
  else {
    await till.setAside();
    await shared(PendingPaymentService).setAside(payOrderNo);
  }
  return null;
}

async function topUp(random: Random): Promise<void> {
  const wanted = { member: pick(random, await customers()), amount: between(random, 10, 200), bonus: between(random, 0, 10), packageId: null };
  const payOrderNo = newMoveNo('RC');
  const outcome = await recharge(wanted, payOrderNo, random() < 0.6 ? codeOf(random) : undefined);
  if (outcome.state === 'open' && random() < 0.4) await shared(PendingPaymentService).undo(payOrderNo);
}

async function takeRepayment(random: Random): Promise<void> {
  const debtors = (await customers()).filter(({ debt }) => debt > 0);
  if (!debtors.length) return;
  const { debt, memberNo } = pick(random, debtors);
  await recordRepaymentByNo(between(random, 1, Math.round(debt * 100)) / 100, memberNo!, 'cash', '');
}

async function refund(random: Random): Promise<void> {
  // Where a debt was paid back already, only a person can tell what the customer gets for the goods.
  const repaid = "SELECT card_no FROM member_moves WHERE move_no LIKE 'HK%'";
  const rows = await database().query<{ order_no: string }>(`SELECT order_no FROM orders WHERE payment_method <> 'credit' OR member_no NOT IN (${repaid}) ORDER BY id DESC LIMIT 20`);
  const order = rows.length ? await getOrderByNo(pick(random, rows).order_no) : null;
  if (!order) return;
  const lines = order.items.map(({ id, quantity }) => ({ orderItemId: id!, quantity: between(random, 1, quantity), toStock: true }));
  let outcome: RefundOutcome = await shared(RefundService).refund(order, { type: random() < 0.4 ? 'full' : 'partial', lines, inCash: random() < 0.2 });
  for (let attempt = 0; attempt < 3 && 'refund' in outcome && outcome.state !== 'completed'; attempt++) outcome = await shared(RefundService).resume(outcome.refund);
}

/** What the day's shifts tell of the channels together, and of the drawer, in cents. */
export async function readShifts(): Promise<{ channels: number; drawer: number }> {
  const { takings } = await openShift();
  const closed = await database().query<{ total_amount: number; cash_amount: number }>('SELECT total_amount, cash_amount FROM shift_records');
  const all = closed.reduce((sum, { total_amount }) => sum + Math.round(total_amount * 100), actualIncome(takings));
  const drawer = closed.reduce((sum, { cash_amount }) => sum + Math.round(cash_amount * 100), incomeOf(takings, 'cash'));
  return { channels: all - drawer, drawer };
}

/** Ends what a day has left, as a person does: payments on the list, refunds, sales that nobody comes back for. Answers what is still open. */
export async function closeDay(): Promise<Row[]> {
  const till = shared(SaleService);
  await passTime();
  for (const payment of shared(OpenPayments).payments) {
    if (isOpen(payment)) await shared(PendingPaymentService).undo(payment.payOrderNo);
    else if (payment.status === 'paid') await shared(PendingPaymentService).bookAgain(payment.payOrderNo);
  }
  for (const { id, order_id } of await database().query<{ id: number; order_id: number }>("SELECT id, order_id FROM refunds WHERE refund_status = 'pending'")) {
    await shared(RefundService).resume({ id, orderId: order_id } as Parameters<RefundService['resume']>[0]);
  }
  if (!till.isEmpty && till.totals.left > 0) await payInCash(till, till.totals.left);
  else if (!till.isEmpty) await completeSale(till);
  for (const { sale } of await shared(SaleStore).held('touch')) {
    const { kept } = await returnPayments(shared(OpenPayments).ofSale(sale.id));
    if (!kept.length) await shared(SaleStore).removeAll([sale.id]);
  }
  return database().query(`SELECT order_no AS number, pay_channel AS channel, status FROM pending_payments WHERE status NOT IN ('confirmed', 'failed', 'cancelled')
    UNION ALL SELECT id, NULL, state FROM open_sales UNION ALL SELECT refund_no, NULL, refund_steps FROM refunds WHERE refund_status = 'pending'`);
}
