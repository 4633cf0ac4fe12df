import { setTimeout as wait } from 'node:timers/promises';
import type { Control } from '../../demo/control';
import type { Trade } from '../../demo/payment-channels/customers';
import { demoMerchant } from '../../demo/logins';
import { between, pick, type Random } from '../../demo/shop/random';
import type { Machine } from '../../host/machine';
import { database } from '../../src/database/database-helper';
import type { Row } from '../../src/database/executor';
import type { Member } from '../../src/models/member';
import type { PendingPayment } from '../../src/models/payment-record';
import type { Refund } from '../../src/models/refund';
import { installPlatform, platform } from '../../src/platform';
import { handOverParts } from '../../src/services/hand-over-parts';
import { addPiece } from '../../src/services/cart/cart-lines';
import { chooseMember, removeMember } from '../../src/services/cart/choose-member';
import { applyEdit, giveLine, stepQuantity, takeLineOut } from '../../src/services/cart/edit-line';
import { holdSale, recallSale } from '../../src/services/cart/hold-sale';
import { changeOrderAmount } from '../../src/services/cart/order-amount';
import { SaleRefused, SaleService } from '../../src/services/cart/sale-service';
import { SaleStore } from '../../src/services/cart/sale-store';
import { ProductCatalogue } from '../../src/services/products/search/product-catalogue';
import { PromotionCalculatorService } from '../../src/services/promotions/promotion-calculator-service';
import { completeSale, outcomeOf, payByCode, payFor, payInCash, type PayOutcome } from '../../src/services/checkout/pay-sale';
import { ofMember, type Released, releasePayments, returnPayments } from '../../src/services/checkout/release-payments';
import { newMoveNo } from '../../src/services/members/money/member-figures';
import { getMembers } from '../../src/services/members/member-lookups';
import { decideMove, isUndecided } from '../../src/services/members/money/member-money';
import { recharge } from '../../src/services/members/money/recharge';
import { recordRepaymentByNo } from '../../src/services/members/money/repayment';
import { getOrderByNo } from '../../src/services/orders/order-queries';
import { canBeCash, isOnlyWhole } from '../../src/services/orders/refunds/refund-plan';
import { pendingRefunds } from '../../src/services/orders/refunds/refund-store';
import { type RefundOutcome, RefundService } from '../../src/services/orders/refunds/refunds';
import { cashOwed, isByHand, isEnded, isOpen, OpenPayments } from '../../src/services/payments/open-payments';
import { actionsFor, type PaymentAction, paymentsToSee } from '../../src/services/payments/payment-list';
import { PaymentConfigService } from '../../src/services/payments/payment-config-service';
import { PendingPaymentService } from '../../src/services/payments/pending-payment-service';
import { AuthService } from '../../src/services/session/auth-service';
import { StorageService } from '../../src/services/session/storage-service';
import { closeShift, openShift } from '../../src/services/shifts/shift';
import { actualIncome, incomeOf, readOpenCash } from '../../src/services/shifts/takings';
import { DataSyncService } from '../../src/services/sync/data-sync-service';
import { NetworkManager } from '../../src/services/sync/network-manager';
import { SyncManager } from '../../src/services/sync/sync-manager';
import { clearShared, shared } from '../../src/utils/registry';
import { cents } from './books';

// A till from its start to its end, and somebody who works at it. Each start of the till loads all of this anew.

export { clearShared, database };

export interface Account {
  phone: string;
  password: string;
}

/** What outlives the till. */
export interface Shop {
  /** Cents in the drawer, as the cashier counts them: what goes in and out by hand. */
  drawer: number;
  /** What customers' phones show, and the merchant's office. */
  control: Control;
}

let shop: Shop;

/** Starts the till; the first time the shop's data is fetched. */
export async function start(machine: Machine, counted: Shop, { isNew = false } = {}): Promise<void> {
  shop = counted;
  await installPlatform(machine);
  handOverParts();
  if (isNew) {
    await logIn(demoMerchant);
    await shared(SyncManager).exclusive('full', (run) => new DataSyncService().downloadAllData(run), { wait: 10_000 });
    await shared(PaymentConfigService).refreshConfig();
    await platform.preferences.setBool('change_to_balance_enabled', true);
  } else {
    await database().openLastMerchant();
    await freeDisk();
    await passTime();
    if (!(await shared(AuthService).checkLoginStatus())) await logIn(demoMerchant);
  }
  await openTill();
}

/** One login at a time: a second one waits. */
async function logIn({ phone, password }: Account): Promise<void> {
  while (!(await shared(AuthService).loginWithPhone(phone, password)).success) await wait(20);
}

/** Where the server no longer takes the login, the till asks for another. */
async function logInAgain(): Promise<void> {
  if (shared(StorageService).needsLogin) await logIn(demoMerchant);
}

async function openTill(): Promise<void> {
  await shared(NetworkManager).checkConnection();
  await shared(ProductCatalogue).load();
  await shared(PromotionCalculatorService).load();
  await shared(SaleService).restore();
}

/** What was asked before is longer ago than most requests take. */
export const passTime = (): Promise<unknown> => database().execute('UPDATE member_moves SET sent_at = sent_at - 60000');

const written = ['orders', 'payment_records', 'open_sales', 'pending_payments', 'member_moves', 'member_recharge_records', 'balance_details', 'members', 'refunds', 'cash_returns', 'sync_queue'];

/** From now on something cannot be written any more. */
export const fillDisk = (random: Random): Promise<unknown> =>
  database().execute(`CREATE TRIGGER IF NOT EXISTS disk_full BEFORE ${pick(random, ['INSERT', 'UPDATE'])} ON ${pick(random, written)} BEGIN SELECT RAISE(ABORT, 'disk full'); END`);

export const freeDisk = (): Promise<unknown> => database().execute('DROP TRIGGER IF EXISTS disk_full');

/** Somebody works for another merchant for a moment, while all that was begun here goes on. Answers what reached their file. */
export async function visit(neighbour: Account): Promise<Row[]> {
  await logIn(neighbour);
  const tables = ['orders', 'open_sales', 'pending_payments', 'member_moves', 'refunds', 'balance_details'];
  const strays = await Promise.all(tables.map((table) => database().query(`SELECT * FROM ${table}`)));
  await logIn(demoMerchant);
  await openTill();
  return strays.flat();
}

/** Cents that the till knows to lie in the drawer, booked or not. After a stop, cashier and customer go by it. */
export async function knownCash(): Promise<number> {
  for (;;) {
    const open = await readOpenCash(database());
    const { drawer } = await readShifts();
    // Nothing was booked in between.
    if ((await readOpenCash(database())) === open) return drawer + open;
  }
}

let codes = 0;

/** Most pay at once, some hesitate, a few decline, or can get nothing back. */
const codeOf = (random: Random): string => `13${String(++codes).padStart(5, '0')}${String(between(random, 0, 9_999_999_999)).padStart(10, '0')}${pick(random, [1, 1, 1, 6, 6, 7, 8, 8, 9])}`;

/** Few customers, so that their cards are used again while something is still undecided. */
const customers = async (): Promise<readonly Member[]> => (await getMembers(1, 12)).members;

/** One thing that a day brings. */
export async function work(random: Random): Promise<void> {
  await logInAgain();
  const chance = random();
  if (chance < 0.6) return sell(random);
  if (chance < 0.75) return topUp(random);
  if (chance < 0.82) return takeRepayment(random);
  if (chance < 0.84) return void (await closeShift('normal'));
  return chance < 0.95 ? refund(random) : lookAtList();
}

function scan(random: Random, till: SaleService): void {
  const products = shared(ProductCatalogue).products.filter(({ isWeighed, price, stock }) => isWeighed !== 1 && price > 1 && stock > 0);
  for (let count = between(random, 1, 4); count > 0; count--) {
    const product = pick(random, products);
    for (let piece = between(random, 1, 3); piece > 0; piece--) till.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, product) }));
  }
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

/** The customer gives notes, and gets what the till shows. */
export async function takeCash(given = shared(SaleService).totals.left): Promise<PayOutcome> {
  const till = shared(SaleService);
  const outcome = await payInCash(till, given);
  if (outcome.state === 'settled') shop.drawer += given - till.lastChange;
  if (outcome.state === 'part' || outcome.state === 'open') shop.drawer += given;
  return outcome;
}

/** Whoever has paid in cash for goods that were left here gets the rest back. */
async function complete(till: SaleService): Promise<PayOutcome> {
  const outcome = await completeSale(till);
  if (outcome.state === 'settled') shop.drawer -= till.lastChange;
  return outcome;
}

/** Prices by hand, a gift, a coupon, an amount for the whole: what is agreed before anything is paid. */
function haggle(random: Random, till: SaleService): void {
  const line = pick(random, till.sale.lines);
  const { goods, due } = till.totals;
  const coupons = till.sale.member?.coupons?.filter(({ minAmount }) => cents(minAmount) <= due) ?? [];
  const ways = [
    () => applyEdit(till, line, { kind: 'price', value: between(random, 100, 2000) / 100 }),
    () => applyEdit(till, line, { kind: 'discount', value: between(random, 50, 95) }),
    () => applyEdit(till, line, { kind: 'subtotal', value: between(random, 100, 5000) / 100 }),
    () => till.sale.lines.length > 1 && giveLine(till, line, 1),
    () => changeOrderAmount(till, between(random, Math.ceil(goods / 2), goods)),
    () => till.change('round', (sale) => ({ ...sale, rounding: { mode: 'jiao', by: 'cashier' } })),
    ...coupons.map((coupon) => () => till.change('coupon', (sale) => ({ ...sale, coupon }))),
  ];
  pick(random, ways)();
}

async function sell(random: Random): Promise<void> {
  const till = shared(SaleService);
  if (!till.isPaying) {
    scan(random, till);
    if (!till.sale.member && random() < 0.6) await chooseMember(till, pick(random, await customers()));
    for (let count = between(random, 0, 2); count > 0 && !till.payments.length && !till.isEmpty; count--) haggle(random, till);
  }
  for (let attempt = 0; attempt < 8 && !till.isEmpty; attempt++) {
    const open = till.payments.find(isOpen);
    const outcome = open ? await decide(random, till, open) : await pay(random, till);
    if (outcome?.state === 'open') await decide(random, till, outcome.payment);
    if (random() < 0.08) await release(till);
    if (random() < 0.1 && !till.isEmpty) reconsider(random, till);
    if (random() < 0.05 && !till.isEmpty) await comeBackLater(random, till);
    if (random() < 0.04 && !till.isPaying && (await release(till, ofMember(till)))) removeMember(till);
    if (random() < 0.04 && (await release(till))) till.begin();
  }
  if (!till.isEmpty && !till.isPaying && till.totals.left > 0) await takeCash();
}

/** The customer wants more or less, whatever was paid by then. */
function reconsider(random: Random, till: SaleService): void {
  const line = pick(random, till.sale.lines);
  try {
    pick(random, [() => scan(random, till), () => stepQuantity(till, line, -1), () => takeLineOut(till, line)])();
  } catch (error) {
    if (!(error instanceof SaleRefused)) throw error;
  }
}

/** A sale is held, or goes on in the place of the one at the till. */
async function comeBackLater(random: Random, till: SaleService): Promise<void> {
  const handBack = async ({ cash }: Released): Promise<void> => void (shop.drawer -= cash);
  const held = await shared(SaleStore).held('touch');
  if (held.length && random() < 0.6) await recallSale(till, pick(random, held).sale, handBack);
  else await holdSale(till, handBack);
}

async function release(till: SaleService, payments = till.payments): Promise<boolean> {
  const { cash, kept } = await releasePayments(till, payments);
  shop.drawer -= cash;
  return !kept.length;
}

function pay(random: Random, till: SaleService): Promise<PayOutcome> {
  const { left } = till.totals;
  if (left <= 0) return complete(till);
  const { member } = till.sale;
  const part = random() < 0.5 ? left : between(random, 1, left);
  const ways: (() => Promise<PayOutcome>)[] = [
    () => takeCash(random() < 0.5 ? part : left + between(random, 0, 500)),
    () => payByCode(till, codeOf(random), 'checkout', part),
    () => payByCode(till, codeOf(random), 'checkout', part),
  ];
  if (member) {
    const memberCardNo = member.memberNo;
    const pointsUsed = Math.min(part, Math.floor(member.points));
    ways.push(() => payFor(till, { method: 'balance', cents: part, memberCardNo }));
    if (pointsUsed > 0) ways.push(() => payFor(till, { method: 'points', cents: pointsUsed, pointsUsed, memberCardNo }));
    if (part === left && !till.payments.length) ways.push(() => payFor(till, { method: 'credit', cents: part, memberCardNo }));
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
  if (chance < 0.7 || till.totals.left > 0) await undo(payOrderNo);
  else {
    await till.setAside();
    await shared(PendingPaymentService).setAside(payOrderNo);
  }
  return null;
}

/** The customer stands here, and gets cash from hand to hand. */
async function undo(payOrderNo: string): Promise<void> {
  const before = shared(OpenPayments).find(payOrderNo);
  await shared(PendingPaymentService).undo(payOrderNo);
  if (before && isByHand(before) && before.taken && !isEnded(before) && shared(OpenPayments).find(payOrderNo)?.status === 'cancelled') shop.drawer -= cents(before.amount);
}

async function topUp(random: Random): Promise<void> {
  const wanted = { member: pick(random, await customers()), amount: between(random, 10, 200), bonus: between(random, 0, 10), packageId: null };
  const payOrderNo = newMoveNo('RC');
  const code = random() < 0.6 ? codeOf(random) : undefined;
  const { state } = await recharge(wanted, payOrderNo, code);
  if (!code && state !== 'refused') shop.drawer += cents(wanted.amount);
  if (state === 'open' && random() < 0.4) await undo(payOrderNo);
}

async function takeRepayment(random: Random): Promise<void> {
  // Whose sale on credit may yet come to nothing has no debt to repay.
  const undecided = await database().query("SELECT card_no FROM member_moves WHERE figure = 'debt' AND state IN ('sent', 'unwanted', 'owed')");
  const open = shared(OpenPayments).payments.filter((payment) => payment.method === 'credit' && !isEnded(payment));
  const cards = new Set([...undecided.map(({ card_no }) => card_no), ...open.map(({ memberCardNo }) => memberCardNo)]);
  const debtors = (await customers()).filter(({ debt, memberNo }) => debt > 0 && !cards.has(memberNo));
  if (!debtors.length) return;
  const { debt, memberNo } = pick(random, debtors);
  const amount = between(random, 1, Math.round(debt * 100)) / 100;
  const { success, isUndecided } = await recordRepaymentByNo(amount, memberNo!, 'cash', '');
  if (success || isUndecided) shop.drawer += cents(amount);
}

async function refund(random: Random): Promise<void> {
  // Where a debt was paid back already, only a person can tell what the customer gets for the goods.
  const repaid = "SELECT card_no FROM member_moves WHERE move_no LIKE 'HK%'";
  const onCredit = `SELECT order_id FROM payment_records WHERE payment_method = 'credit' AND member_card_no IN (${repaid})`;
  const rows = await database().query<{ order_no: string }>(`SELECT order_no FROM orders WHERE id NOT IN (${onCredit}) ORDER BY id DESC LIMIT 20`);
  const order = rows.length ? await getOrderByNo(pick(random, rows).order_no) : null;
  if (!order) return;
  const lines = order.items.map(({ id, quantity }) => ({ orderItemId: id!, quantity: between(random, 1, quantity), toStock: true }));
  const isWhole = isOnlyWhole(order) || random() < 0.3;
  await finish(await shared(RefundService).refund(order, { type: isWhole ? 'full' : 'partial', lines: random() < 0.6 ? [pick(random, lines)] : lines, inCash: random() < 0.2 }));
}

/** What cannot go back is handed out; what is still open is left to the till. */
async function finish(outcome: RefundOutcome): Promise<void> {
  const refunds = shared(RefundService);
  for (let attempt = 0; attempt < 4 && outcome.state !== 'completed'; attempt++) {
    if (!('refund' in outcome)) return;
    const step = outcome.state === 'refused' || outcome.state === 'open' ? outcome.step : null;
    outcome = step && canBeCash(step) && (step.method === 'credit' || isClosed(step.payOrderNo)) ? await refunds.decide(outcome.refund, step, 'cash') : await refunds.resume(outcome.refund);
  }
  if (outcome.state === 'completed') shop.drawer -= cents(outcome.cash);
}

/** The channel says on the phone that nothing can go back there, nor has. */
const isClosed = (payOrderNo: string): boolean => {
  const { code, channel } = tradeOf(payOrderNo) ?? {};
  return !!code?.endsWith('7') || (!!code?.endsWith('6') && channel === 'zhangyin');
};

const tradeOf = (payOrderNo: string): Trade | undefined => shop.control.trades().find(({ order_no }) => order_no === payOrderNo);

/** Sees to all that the list of payments shows, and to nothing else. */
export async function lookAtList({ isLate = false } = {}): Promise<void> {
  for (const { payOrderNo } of paymentsToSee()) await seeTo(payOrderNo, isLate);
}

/** `isLate`: no request can be on its way any more, so that the customer's phone shows for good whether money was taken. */
async function seeTo(payOrderNo: string, isLate: boolean): Promise<void> {
  const payments = shared(PendingPaymentService);
  const standing = (): PendingPayment | undefined => shared(OpenPayments).find(payOrderNo);
  const can = (action: PaymentAction): boolean => !!standing() && actionsFor(standing()!).includes(action);
  // The customer's phone shows it, while the channel does not answer.
  if (can('confirm') && tradeOf(payOrderNo)?.state === 'paid') await payments.confirmByHand(payOrderNo);
  if (can('ask')) await payments.query(payOrderNo);
  if (can('book') && !(await payments.bookAgain(payOrderNo)) && (await isUndecided(payOrderNo)) && isLate) {
    await decideMove(payOrderNo, stands(payOrderNo));
    if (stands(payOrderNo)) await payments.bookAgain(payOrderNo);
  }
  // Nobody cancels points.
  if (can('undo') && standing()!.amount > 0) await payments.undo(payOrderNo, { isCustomerHere: false });
  if (can('ask')) await payments.query(payOrderNo);
  const payment = standing();
  if (!payment || !can('settle')) return;
  const hasPaid = payment.channel ? ['paid', 'asked'].includes(tradeOf(payOrderNo)?.state ?? '') : stands(payOrderNo);
  const mustSettle = isByHand(payment) || (payment.taken ? isClosed(payOrderNo) : isLate && !hasPaid);
  if (!mustSettle) return;
  // What could not be written down is still on the list, and is not handed out again.
  await payments.returnedByHand(payOrderNo);
  shop.drawer -= cents(cashOwed(payment));
}

/** Whether the office finds a number on the member's account. */
const stands = (no: string): boolean => ['balance_details', 'member_points_records'].some((kind) => !!shop.control.shop().records(kind as 'balance_details').find({ source_no: no }));

/** What the day's shifts tell of the channels together, and of the drawer, in cents. */
export async function readShifts(): Promise<{ channels: number; drawer: number }> {
  const { takings } = await openShift();
  const closed = await database().query<{ total_amount: number; cash_amount: number }>('SELECT total_amount, cash_amount FROM shift_records');
  const all = closed.reduce((sum, { total_amount }) => sum + cents(total_amount), actualIncome(takings));
  const drawer = closed.reduce((sum, { cash_amount }) => sum + cents(cash_amount), incomeOf(takings, 'cash'));
  return { channels: all - drawer, drawer };
}

/** Ends what a day has left, as a person does: payments on the list, refunds, sales that nobody comes back for. Answers what is still open. */
export async function closeDay(): Promise<Row[]> {
  const till = shared(SaleService);
  await logInAgain();
  await passTime();
  for (const { payOrderNo } of till.payments.filter(isOpen)) await undo(payOrderNo);
  if (!till.isEmpty && !till.isPaying) await (till.totals.left > 0 ? takeCash() : complete(till));
  for (const { sale } of await shared(SaleStore).held('touch')) {
    if (!(await returnPayments(shared(OpenPayments).ofSale(sale.id))).kept.length) await shared(SaleStore).removeAll([sale.id]);
  }
  await lookAtList({ isLate: true });
  for (const refund of (await pendingRefunds(database())) as Refund[]) await finish(await shared(RefundService).resume(refund));
  // Of the channels here, only this one says how a refund ends that it has accepted.
  const ofZhangyin = "SELECT order_id FROM payment_records WHERE payment_channel = 'zhangyin'";
  return database().query(`SELECT order_no AS number, pay_channel AS channel, status FROM pending_payments WHERE status NOT IN ('confirmed', 'failed', 'cancelled')
    UNION ALL SELECT id, NULL, state FROM open_sales UNION ALL SELECT refund_no, NULL, refund_steps FROM refunds WHERE refund_status = 'pending' OR (order_id IN (${ofZhangyin}) AND instr(refund_steps, '"underWay":true'))
    UNION ALL SELECT move_no, kind, state FROM member_moves WHERE state IN ('sent', 'owed')`);
}
