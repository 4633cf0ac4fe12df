import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import type { Order } from '../../models/order';
import { movedBy } from '../../models/payment-methods';
import type { PaymentRecord, PendingPayment } from '../../models/payment-record';
import type { Sale } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { saleAt } from '../cart/sale-service';
import { SaleStore } from '../cart/sale-store';
import { tillRules } from '../cart/till-rules';
import { totalsOf } from '../cart/totals';
import { MemberService } from '../members/member-service';
import { earnedPoints, getPointsConfig } from '../members/terms/points-rules';
import { depositIn, movesOfSale } from '../members/money/sale-moves';
import { DailySerialService } from '../orders/daily-serial-service';
import { OrderNumberGenerator } from '../orders/order-number-generator';
import { OrderService } from '../orders/order-service';
import { OpenPayments } from '../payments/open-payments';
import { AuthService } from '../session/auth-service';
import { StorageService } from '../session/storage-service';
import { later } from '../shell/later';
import { orderOfSale } from './order-of-sale';
import { traced } from './trace-settlement';

const settling = new Map<string, Promise<Order | null>>();
/** Under which number each sale was to be stored: it keeps it over all tries. */
const numbers = new Map<string, string>();

/**
 * Makes an order of a sale that its payments cover, once: a second call joins the first. Null when it could not be
 * stored; then sale and payments stay as they are, and it can be tried again.
 */
export function settleSale(sale: Sale, payments: readonly PaymentRecord[]): Promise<Order | null> {
  const running = settling.get(sale.id);
  if (running) return running;
  const settled = traced(sale, payments, () => settle(sale, payments)).finally(() => settling.delete(sale.id));
  settling.set(sale.id, settled);
  return settled;
}

async function settle(sale: Sale, payments: readonly PaymentRecord[]): Promise<Order | null> {
  const service = saleAt(sale.till);
  const isAtTill = (): boolean => service.sale.id === sale.id;
  if (totalsOf(sale, payments).left > 0) return null;
  const books = await database().database();
  // After a start, its till must not take it up again while it is stored.
  if (!isAtTill()) await shared(SaleStore).setAside(sale.id);
  const locks = isAtTill();
  if (locks) service.storing = true;
  // Its code is there before the order is.
  const following = later.afterSale().catch((error: unknown) => (debugLog(`❌ [结算] ${String(error)}`), null));
  try {
    // What waits to be written must not bring the sale back after it has become an order.
    if (locks) await service.saveChanges();
    const { order, moves } = (await storedBefore(sale)) ?? (await store(sale, payments));
    numbers.delete(sale.id);
    shared(OpenPayments).forgetBooked(numbersOf(payments));
    const atTill = locks && isAtTill();
    if (atTill) {
      service.lastChange = Money.yuanToCents(order.changeAmount) - depositIn(moves);
      service.lastOrder = order;
      service.lastSettled = performance.now();
      service.begin();
    }
    void following.then((steps) => steps?.takeAfterSaleSteps({ sale, order, payments, moves, atTill, books }));
    return order;
  } finally {
    if (locks) service.storing = false;
  }
}

interface Stored {
  order: Order;
  moves: readonly PendingPayment[];
}

/** What was taken beforehand bears a number. */
const numbersOf = (payments: readonly PaymentRecord[]): string[] => payments.flatMap(({ payOrderNo }) => payOrderNo || []);

/** The number of the first payment that a code or an account has moved: the payment company, or that account, knows the sale by it. */
const chargedUnder = (payments: readonly PaymentRecord[]): string | undefined => numbersOf(payments.filter(({ method }) => movedBy(method) !== 'hand'))[0];

/** An earlier try has stored it, and the answer was lost. */
async function storedBefore({ id }: Sale): Promise<Stored | null> {
  const number = numbers.get(id);
  const order = number && !(await shared(SaleStore).find(id)) ? await shared(OrderService).getOrderByNo(number) : null;
  return order && { order, moves: await shared(OpenPayments).broughtBy(order.orderNo) };
}

async function store(sale: Sale, payments: readonly PaymentRecord[]): Promise<Stored> {
  const [sold, points, facts] = await Promise.all([withCurrentFigures(sale), sale.member && tillRules[sale.till].points ? getPointsConfig() : null, factsOf(sale, payments)]);
  const pointsEarned = earnedPoints(sold, totalsOf(sold, payments).due, points);
  const order = orderOfSale(sold, payments, { ...facts, pointsEarned });
  numbers.set(sale.id, order.orderNo);
  const wanted = movesOfSale(order, payments, tillRules[sale.till]);
  let moves: readonly PendingPayment[] = [];
  await shared(OrderService).addOrder(order, payments, async (txn, id) => {
    // Sent together: a cheap terminal takes long for each answer.
    const [isOpen, balance, added] = await Promise.all([
      shared(SaleStore).remove(sale.id, txn),
      noteBalance(txn, id, order, depositIn(wanted)),
      Promise.all(wanted.map((move) => shared(OpenPayments).addWithin(txn, move))),
    ]);
    // Only where it is still open: not twice, and not in another merchant's file.
    if (!isOpen) throw new Error(`待结算的单据不存在: ${sale.id}`);
    await shared(OpenPayments).confirm(txn, numbersOf(payments));
    order.memberBalanceAfter = balance;
    moves = added;
  });
  return { order, moves };
}

/** What the member's card holds after this sale: its cashback is on it by now, the change that stays there (in cents) is on its way. */
async function noteBalance(txn: Executor, orderId: number, { memberNo, memberBalanceAfter }: Order, deposit: number): Promise<number | null> {
  if (!memberNo) return memberBalanceAfter;
  const [noted] = await txn.query<{ balance: number | null }>(
    'UPDATE orders SET member_balance_after = ROUND(COALESCE((SELECT total_balance FROM members WHERE member_no = ? AND status = 1), member_balance_after) + ?, 2) WHERE id = ? RETURNING member_balance_after AS balance',
    [memberNo, Money.centsToYuan(deposit), orderId],
  );
  return noted!.balance;
}

/** What the card holds by now: it may have paid a part of this sale. */
async function withCurrentFigures(sale: Sale): Promise<Sale> {
  const current = sale.member?.memberNo ? await shared(MemberService).getMemberByCardNo(sale.member.memberNo) : null;
  return sale.member && current ? { ...sale, member: { ...sale.member, balance: current.balance, points: current.points } } : sale;
}

async function factsOf({ id }: Sale, payments: readonly PaymentRecord[]): Promise<Omit<Parameters<typeof orderOfSale>[2], 'pointsEarned'>> {
  const auth = shared(AuthService);
  const merchantId = auth.currentMerchantId;
  if (merchantId === null) throw new Error('无法获取当前用户信息，请重新登录');
  return {
    orderNo: chargedUnder(payments) ?? numbers.get(id) ?? shared(OrderNumberGenerator).takePromised(id),
    merchantId,
    cashierId: auth.operatorNumber,
    cashierName: auth.currentUser?.userName ?? '收银员',
    storeName: (await shared(StorageService).getSetting('merchant_name')) ?? '',
    dailySerial: shared(DailySerialService).next(),
  };
}
