import dayjs from 'dayjs';
import type { Executor } from '../../database/executor';
import { moneyRows } from '../../database/money-rows';
import { type CountedMethod, countedAs, countedMethods, countedTogether, orderColumns, type Tender, tenders } from '../../models/payment-methods';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';

type ByTender = Readonly<Record<Tender, number>>;

/** From its first moment up to the first one after it: what ends one period begins the next. */
export interface Period {
  from: Date;
  until: Date;
}

/** One shift, whose takings its handover has marked; null is the one that is open. */
interface OneShift {
  shiftId: number | null;
}

/** What came in and went out, in cents. */
export interface Takings {
  /** Orders that were paid, those refunded since among them. */
  orders: number;
  /** The same without those that were refunded whole. */
  kept: number;
  /** What the orders came to. */
  ordered: number;
  onlineOrders: number;
  online: number;
  /** What was received for the orders. */
  sales: ByTender;
  /** Paid from members' balances, with points, by bank card: none of it is a tender's. */
  balance: number;
  points: number;
  bankCode: number;
  recharges: ByTender;
  /** By whatever it was paid. */
  recharged: number;
  gifts: number;
  /** Members' debts that were paid back. */
  repayments: ByTender;
  /** Small change that members left on their cards: it is in the drawer. */
  changeKept: number;
  /** What was handed out, by the tender that it was taken from. */
  refunds: ByTender;
  /** All money that went back, to members' balances too. */
  refunded: number;
  /** The part of it that went to members' balances. */
  memberRefund: number;
  /** What the channels keep of payments that came to nothing, and of refunds that they refused after all; the cashier gave it back from the drawer. */
  exchanged: ByTender;
}

/** What a tender has gained: in cash, what the cashier hands over. */
export const incomeOf = ({ sales, recharges, repayments, refunds, exchanged, changeKept }: Takings, tender: Tender): number =>
  sales[tender] + recharges[tender] + repayments[tender] - refunds[tender] + exchanged[tender] + (tender === 'cash' ? changeKept : 0);

export const actualIncome = (takings: Takings): number => tenders.reduce((sum, tender) => sum + incomeOf(takings, tender), 0);

/** The one place that tells what was taken, for handovers and reports alike. Throws where any of it can't be read. */
export async function readTakings(executor: Executor, span: Period | OneShift): Promise<Takings> {
  const read: Read = (table, query) => {
    const { where, args } = isPeriod(span) ? inPeriod(table, span) : { where: inShift(table), args: [span.shiftId] };
    return executor.query(query(`(SELECT * FROM ${table} WHERE ${moneyRows[table].counts} AND ${where})`), args);
  };
  const [sales, recharges, moves, refunds, exchanged] = await Promise.all([readSales(read), readRecharges(read), readMemberMoves(read), readRefunds(read), readExchanged(read)]);
  return { ...sales, ...recharges, ...moves, ...refunds, exchanged };
}

/** The open shift's takings are those of this handover from now on, and of no other. */
export async function markTakings(txn: Executor, { shiftId }: OneShift): Promise<void> {
  await txn.batch(Object.entries(moneyRows).map(([table, { counts }]) => ({ sql: `UPDATE ${table} SET shift_id = ? WHERE shift_id IS NULL AND ${counts}`, args: [shiftId] })));
}

/** Cents in the drawer that are nobody's takings yet: of sales that are not settled, and of what a member's account has not got. Whoever counts the drawer finds them. */
export async function readOpenCash(executor: Executor): Promise<number> {
  const [open] = await executor.query<{ yuan: number }>(
    `SELECT TOTAL(CASE WHEN amount > 0 THEN amount WHEN purpose ->> '$.move.kind' = 'change' THEN purpose ->> '$.move.amount' END) AS yuan
     FROM pending_payments WHERE method = 'cash' AND status NOT IN ('confirmed', 'failed', 'cancelled') AND NOT EXISTS (SELECT 1 FROM member_moves WHERE move_no = order_no AND +state = 'done')`,
  );
  return Money.yuanToCents(open!.yuan);
}

/** Has a query answered that reads from the rows of a table which count. */
type Read = <R extends object>(table: keyof typeof moneyRows, query: (rows: string) => string) => Promise<R[]>;

const isPeriod = (span: Period | OneShift): span is Period => 'from' in span;

/** Orders from the internet lie at every till of the shop: a shift has only those that were settled here. */
const settledHere = "(COALESCE(order_type, '') IN ('', 'pos') OR paid_at IS NOT NULL)";

const countedHere: Partial<Record<keyof typeof moneyRows, string>> = {
  orders: settledHere,
  // Whatever the others were paid with, cash leaves this drawer: also for what a channel has refused since, and holds again.
  refunds: `(refund_method = 'cash' OR instr(refund_steps, '"state":"refused"') > 0 OR NOT EXISTS (SELECT 1 FROM orders WHERE orders.id = order_id AND payment_method IS NOT 'cash' AND NOT ${settledHere}))`,
};

const inShift = (table: keyof typeof moneyRows): string => `shift_id IS ? AND ${countedHere[table] ?? 'TRUE'}`;

function inPeriod(table: keyof typeof moneyRows, { from, until }: Period): { where: string; args: number[] } {
  const { moment } = moneyRows[table];
  // Many orders: an index finds those that come into question.
  const columns = table === 'orders' ? ['created_at', 'paid_at'] : [];
  const within = (time: string): string => `(${time}) >= ? AND (${time}) < ?`;
  const where = [within(moment), ...(columns.length ? [`(${columns.map(within).join(' OR ')})`] : [])].join(' AND ');
  return { where, args: [moment, ...columns].flatMap(() => [dayjs(from).unix(), dayjs(until).unix()]) };
}

const split = `(${countedMethods.filter((method) => method !== 'points').map((method) => `COALESCE(${orderColumns[method].column}, 0)`).join(' + ')})`;
/** Of an order on credit only what was left of it is paid. */
const received = 'MIN(final_amount, COALESCE(NULLIF(paid_amount, 0), final_amount))';

/** What an order brought in one way; where its parts aren't told, all of it belongs to its method. */
function taken(method: CountedMethod, ...olderWords: string[]): string {
  const list = [...countedTogether(method), ...olderWords].map((word) => `'${word}'`).join(', ');
  return `TOTAL(CASE WHEN ${split} > 0 THEN ${orderColumns[method].column} WHEN payment_method IN (${list}) THEN ${received} END)`;
}

const salesQuery = (orders: string): string => `
  SELECT COUNT(*) AS orders, TOTAL(payment_status = 'paid') AS kept, TOTAL(final_amount) AS ordered,
    TOTAL(order_type IN ('miniprogram', 'waimai', 'online')) AS onlineOrders, TOTAL(CASE WHEN order_type IN ('miniprogram', 'waimai', 'online') THEN final_amount END) AS online,
    ${tenders.map((tender) => `${taken(tender)} AS ${tender}`).join(', ')},
    ${taken('balance', 'member_card')} AS balance, TOTAL(points_discount) AS points, TOTAL(bank_code_amount) AS bankCode
  FROM ${orders}`;

type Sales = Pick<Takings, 'orders' | 'kept' | 'ordered' | 'onlineOrders' | 'online' | 'sales' | 'balance' | 'points' | 'bankCode'>;

async function readSales(read: Read): Promise<Sales> {
  const [row] = await read<Record<Exclude<keyof Sales, 'sales'> | Tender, number>>('orders', salesQuery);
  const { orders, kept, onlineOrders, ordered, online, balance, points, bankCode } = row!;
  const cents = Money.yuanToCents;
  return { orders, kept, onlineOrders, ordered: cents(ordered), online: cents(online), sales: byTender((tender) => cents(row![tender])), balance: cents(balance), points: cents(points), bankCode: cents(bankCode) };
}

async function readRecharges(read: Read): Promise<Pick<Takings, 'recharges' | 'recharged' | 'gifts'>> {
  const rows = await read<MethodSum & { gifts: number }>(
    'member_recharge_records',
    (recharges) => `SELECT COALESCE(payment_method, 'cash') AS method, TOTAL(recharge_amount) AS amount, TOTAL(COALESCE(NULLIF(gift_amount, 0), bonus_amount)) AS gifts FROM ${recharges} GROUP BY 1`,
  );
  return { recharges: sumByTender(rows), recharged: sumCents(rows, ({ amount }) => amount), gifts: sumCents(rows, ({ gifts }) => gifts) };
}

/** Debts paid back on their own (those paid with their order are in the sales), and change that was kept: what this till has moved, once each. */
async function readMemberMoves(read: Read): Promise<Pick<Takings, 'repayments' | 'changeKept'>> {
  const rows = await read<MethodSum & { kind: 'repayment' | 'change' }>(
    'member_moves',
    (moves) => `SELECT kind, move ->> 'paidBy' AS method, TOTAL(move ->> 'amount') AS amount FROM ${moves}
     WHERE kind = 'change' OR (kind = 'repayment' AND move ->> 'paidBy' IS NOT NULL AND move ->> 'orderNo' IS NULL)
     GROUP BY 1, 2`,
  );
  const of = (wanted: string): MethodSum[] => rows.filter(({ kind }) => kind === wanted);
  return { repayments: sumByTender(of('repayment')), changeKept: sumCents(of('change'), ({ amount }) => amount) };
}

interface OlderRefund {
  amount: number;
  refund_method: string;
  payment_method: string | null;
  cash_amount: number | null;
  wechat_amount: number | null;
  alipay_amount: number | null;
  scan_amount: number | null;
  bank_code_amount: number | null;
}

/** A refund counts when its money is back. Older ones were stored at that moment, and don't tell what each payment gave back. */
async function readRefunds(read: Read): Promise<Pick<Takings, 'refunds' | 'refunded' | 'memberRefund'>> {
  const [totals, steps, older] = await Promise.all([
    read<{ older: number; toMembers: number }>('refunds', (refunds) => `SELECT TOTAL(CASE WHEN refund_steps IS NULL THEN refund_amount END) AS older, TOTAL(member_card_refund) AS toMembers FROM ${refunds}`),
    read<MethodSum>(
      'refunds',
      // What a channel has refused after all is in `cash_returns`, as of then. Points and debts were no money.
      (refunds) => `SELECT CASE WHEN step.value ->> 'inCash' THEN 'cash' ELSE step.value ->> 'method' END AS method, TOTAL(step.value ->> 'amount') AS amount
       FROM ${refunds} refund, json_each(refund.refund_steps) step WHERE step.value ->> 'inCash' OR step.value ->> 'method' NOT IN ('points', 'credit') GROUP BY 1`,
    ),
    read<OlderRefund>(
      'refunds',
      (refunds) => `SELECT refund.refund_amount - COALESCE(refund.member_card_refund, 0) AS amount, refund.refund_method, sale.payment_method,
         sale.cash_amount, sale.wechat_amount, sale.alipay_amount, sale.scan_amount, sale.bank_code_amount
       FROM ${refunds} refund LEFT JOIN orders sale ON sale.id = refund.order_id WHERE refund.refund_steps IS NULL`,
    ),
  ]);
  const refunds = sumByTender([...steps, ...older.flatMap(shareOut)]);
  return { refunds, refunded: Money.yuanToCents(totals[0]!.older) + sumCents(steps, ({ amount }) => amount), memberRefund: Money.yuanToCents(totals[0]!.toMembers) };
}

async function readExchanged(read: Read): Promise<ByTender> {
  const rows = await read<MethodSum>('cash_returns', (returns) => `SELECT method, TOTAL(amount) AS amount FROM ${returns} GROUP BY 1`);
  return { ...sumByTender(rows), cash: -sumCents(rows, ({ amount }) => amount) };
}

/** "original": the way the order was paid; one that was paid in several ways gives back in the same proportion. */
function shareOut({ amount, refund_method, payment_method, ...sale }: OlderRefund): MethodSum[] {
  if (refund_method !== 'original') return [{ method: refund_method, amount }];
  if (payment_method !== 'mixed') return [{ method: payment_method, amount }];
  const parts = { cash: sale.cash_amount, wechat: sale.wechat_amount, alipay: sale.alipay_amount, scan: sale.scan_amount, bank: sale.bank_code_amount };
  const shares = Money.spread(Money.yuanToCents(amount), Object.values(parts).map((part) => Money.yuanToCents(part ?? 0)));
  return Object.keys(parts).map((method, index) => ({ method, amount: Money.centsToYuan(shares[index]!) }));
}

/** Yuan, as a query adds them up. */
interface MethodSum {
  method: string | null;
  amount: number;
}

const byTender = (cents: (tender: Tender) => number): ByTender => ({ wechat: cents('wechat'), alipay: cents('alipay'), scan: cents('scan'), cash: cents('cash') });

const sumByTender = (rows: readonly MethodSum[]): ByTender => byTender((tender) => sumCents(rows.filter(({ method }) => countedAs(method ?? '') === tender), ({ amount }) => amount));

const sumCents = <Row>(rows: readonly Row[], yuan: (row: Row) => number): number => sum(rows, (row) => Money.yuanToCents(yuan(row)));
