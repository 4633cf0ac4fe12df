import { database } from '../../database/database-helper';
import { localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { PermissionService } from '../session/permission-service';
import type { Period } from '../shifts/takings';
import { eachMonth } from './each-month';
import { type BestSellers, isSoldOrOwed, readBestSellers } from './sold-goods';
import { phoneOf, readDebtTotals } from './wholesale-customers';

export interface CustomerSales {
  /** Without one the customer is no longer known. */
  name: string | null;
  phone: string;
  orders: number;
  amount: number;
}

export interface Debtor {
  id: number;
  name: string;
  phone: string;
  debt: number;
}

/** The ways to pay as a trader adds them up. */
export type TradePayment = 'cash' | 'scan' | 'credit' | 'balance';

/** What a trader sold and is owed. Amounts are in cents; goods that came back count no more. */
export interface WholesaleReport {
  period: Period;
  sales: number;
  orders: number;
  /** Null for whoever may not see it. */
  profit: number | null;
  /** Different ones, among those who have a name. */
  customers: number;
  /** Different ones that were sold. */
  products: number;
  paid: Readonly<Record<TradePayment, number>>;
  /** Owed by now, whatever the period. */
  debt: number;
  newDebt: number;
  repaid: number;
  /** The best ones first. */
  bestCustomers: readonly CustomerSales[];
  bestGoods: BestSellers['best'];
  /** All who owe, the largest debt first. */
  debtors: readonly Debtor[];
}

const ranked = 10;

/** All figures together, or none. */
export async function readWholesaleReport(period: Period, signal?: AbortSignal): Promise<WholesaleReport> {
  const [sold, goods, debts, debtors, moved] = await Promise.all([
    readSales(period, signal),
    readBestSellers(period, ranked),
    readDebtTotals(),
    readDebtors(),
    readDebtChanges(period),
  ]);
  const { customers, ...sales } = sold;
  const bestCustomers = await nameBest(customers);
  const profit = shared(PermissionService).hasPosPermission('statistics', 'profit') ? sales.sales - goods.cost : null;
  return { ...sales, ...moved, period, profit, customers: customers.size, products: goods.products, debt: debts.debt, bestCustomers, bestGoods: goods.best, debtors };
}

type Bought = Pick<CustomerSales, 'orders' | 'amount'>;

/** Of a way to pay, or of a customer. */
interface SalesRow extends Bought {
  customer: number | null;
  method: string | null;
  byCode: number;
  fromBalance: number;
}

const cents = (yuan: string): string => `CAST(ROUND((${yuan}) * 100) AS INTEGER)`;
const kept = 'sale.final_amount - COALESCE(sale.refund_amount, 0)';
/** Of an order that was paid in several ways: what came back is taken off each of them alike. */
const share = (...columns: string[]): string =>
  `TOTAL(CASE WHEN sale.payment_method = 'mixed' AND sale.final_amount > 0 THEN ${cents(`(${kept}) * (${columns.map((column) => `COALESCE(sale.${column}, 0)`).join(' + ')}) / sale.final_amount`)} END)`;

const salesQuery = `
  WITH sold AS MATERIALIZED (
    SELECT sale.member_id AS customer, COALESCE(sale.payment_method, '') AS method, COUNT(*) AS orders, TOTAL(${cents(kept)}) AS amount,
      ${share('wechat_amount', 'alipay_amount', 'scan_amount', 'bank_code_amount')} AS byCode, ${share('member_card_amount')} AS fromBalance
    FROM orders sale WHERE ${isSoldOrOwed} GROUP BY 1, 2
  )
  SELECT NULL AS customer, method, SUM(orders) AS orders, SUM(amount) AS amount, SUM(byCode) AS byCode, SUM(fromBalance) AS fromBalance FROM sold GROUP BY method
  UNION ALL SELECT customer, NULL, SUM(orders), SUM(amount), 0, 0 FROM sold WHERE customer IS NOT NULL GROUP BY customer`;

/** The words that orders of any age name their payment by. Cash takes the rest. */
const words: readonly [RegExp, TradePayment][] = [
  [/cash|现金/, 'cash'],
  [/wechat|alipay|scan|unionpay|dcep|bank|微信|支付宝|银行卡/, 'scan'],
  [/credit|挂账/, 'credit'],
  [/balance|member|余额/, 'balance'],
];

async function readSales(period: Period, signal?: AbortSignal) {
  const paid: Record<TradePayment, number> = { cash: 0, scan: 0, credit: 0, balance: 0 };
  const customers = new Map<number, Bought>();
  const totals = { sales: 0, orders: 0 };
  await eachMonth<SalesRow>({ period, sql: salesQuery, signal }, ({ customer, method, orders, amount, byCode, fromBalance }) => {
    if (customer !== null) {
      const before = customers.get(customer);
      return void customers.set(customer, { orders: orders + (before?.orders ?? 0), amount: amount + (before?.amount ?? 0) });
    }
    totals.sales += amount;
    totals.orders += orders;
    paid.scan += byCode;
    paid.balance += fromBalance;
    paid[words.find(([word]) => word.test(method ?? ''))?.[1] ?? 'cash'] += amount - byCode - fromBalance;
  });
  return { ...totals, paid, customers };
}

interface Named {
  id: number;
  name: string;
  phone: string | null;
  memberNo: string | null;
}

const named = "id, COALESCE(member_name, '') AS name, phone, member_no AS memberNo";

async function nameBest(customers: ReadonlyMap<number, Bought>): Promise<CustomerSales[]> {
  const best = [...customers].sort(([, one], [, other]) => other.amount - one.amount).slice(0, ranked);
  const rows = await database().query<Named>(`SELECT ${named} FROM members WHERE id IN (${best.map(([id]) => id).join()})`);
  return best.map(([id, bought]) => {
    const known = rows.find((row) => row.id === id);
    return { ...bought, name: known?.name ?? null, phone: known ? phoneOf(known) : '' };
  });
}

async function readDebtors(): Promise<Debtor[]> {
  const rows = await database().query<Named & { debt: number }>(`SELECT ${named}, ${cents('debt')} AS debt FROM members WHERE status = 1 AND debt > 0 ORDER BY debt DESC, id`);
  return rows.map((row) => ({ id: row.id, name: row.name, phone: phoneOf(row), debt: row.debt }));
}

/**
 * What was sold on credit, and what was paid for it: a debt that fell because goods came back names no payment. What was
 * taken back before it had happened stands there twice, the second time with an R.
 */
async function readDebtChanges({ from, until }: Period): Promise<Pick<WholesaleReport, 'newDebt' | 'repaid'>> {
  const [row] = await database().query<Pick<WholesaleReport, 'newDebt' | 'repaid'>>(
    `SELECT TOTAL(CASE WHEN type = 'credit' THEN ${cents('amount')} END) AS newDebt, TOTAL(CASE WHEN type = 'repayment' AND payment_method <> '' THEN ${cents('amount')} END) AS repaid
     FROM member_transactions WHERE substr(created_at, 1, 10) >= ? AND substr(created_at, 1, 10) < ?
       AND COALESCE(order_no, '') NOT LIKE 'R%' AND COALESCE(order_no, '') NOT IN (SELECT substr(order_no, 2) FROM member_transactions WHERE order_no LIKE 'R%')`,
    [localDateText(from), localDateText(until)],
  );
  return row!;
}
