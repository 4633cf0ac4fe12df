/*
 * Times the statistics queries against a generated year of sales, together with the longest wait
 * between two animation frames while they run. openYear switches the database to merchant 7 and
 * fills it; openTradersYear does the same and then gives the orders customers and credit. One of
 * them has to come first if the figures are to speak for a full year. After that, readReport looks
 * up a loader by its name, calls it with a period that ends a day from now, and takes the time
 * until its promise settles.
 */
import { database } from '../../src/database/database-helper';
import { memberOrders } from '../../src/services/statistics/member-orders';
import { refundsAndGifts } from '../../src/services/statistics/refunds-and-gifts';
import { readSoldGoods } from '../../src/services/statistics/sold-goods';
import { countSoldOrders, readOrderProfits, readProfitTotals } from '../../src/services/statistics/sold-orders';
import { readWholesaleReport } from '../../src/services/statistics/wholesale-report';
import { type Period, readTakings } from '../../src/services/shifts/takings';
import { yearOfSales } from './year';

const day = 86_400_000;

/** What each part of the statistics page asks for. */
const reports = {
  business: (period: Period) => readTakings(database(), period),
  product: (period: Period) => readSoldGoods(period, 'product'),
  category: (period: Period) => readSoldGoods(period, 'category', { countsOrders: true }),
  supplier: (period: Period) => readSoldGoods(period, 'supplier', { countsOrders: true }),
  // The three queries start together, so the time taken is that of the slowest and not their sum.
  profit: (period: Period) => Promise.all([readProfitTotals(period), countSoldOrders(period), readOrderProfits(period, 0, 100)]),
  members: (period: Period) => list(memberOrders(period, '')),
  wholesale: (period: Period) => readWholesaleReport(period),
  refunds: (period: Period) => list(refundsAndGifts({ period, kind: 'all', search: '' })),
};

export type ReportName = keyof typeof reports;

/**
 * Asks for the total and for the first 100 rows at the same time. It may stand below the table
 * that uses it, because the loaders there run only when they are called.
 */
const list = ({ count, load }: { count: () => Promise<number>; load: (offset: number, limit: number) => Promise<unknown> }) => Promise.all([count(), load(0, 100)]);

export async function openYear(): Promise<void> {
  await database().switchToMerchant(7);
  // One statement after another: the order lines and refunds are selected from the orders that an
  // earlier statement inserted.
  for (const sql of yearOfSales(7, 200_000)) await database().execute(sql);
}

/** The same year of a trader: 500 customers have names, and buy every fifth time on credit. */
export async function openTradersYear(): Promise<void> {
  await openYear();
  const owed = "payment_method = 'credit'";
  for (const sql of [
    "INSERT INTO members (id, merchant_id, member_no, member_name, phone, debt) SELECT DISTINCT id % 500 + 1000, 7, 'T' || (id % 500), '客户 ' || (id % 500), 13900000000 + id % 500, id % 500 FROM orders LIMIT 500",
    "UPDATE orders SET member_id = id % 500 + 1000, payment_method = CASE id % 5 WHEN 0 THEN 'credit' WHEN 1 THEN 'mixed' ELSE payment_method END, payment_status = CASE WHEN id % 10 = 0 THEN 'pending' ELSE payment_status END",
    `INSERT INTO member_transactions (merchant_id, member_id, type, amount, created_at) SELECT merchant_id, member_id, 'credit', final_amount, strftime('%Y-%m-%dT%H:%M:%S', created_at, 'unixepoch', 'localtime') FROM orders WHERE ${owed}`,
  ]) {
    // The order counts here too: the credit transactions are chosen by the payment method that the
    // update before them has set. Order 10, for example, goes to member 1010 on credit and is
    // pending, while order 11 goes to member 1011 as mixed and keeps its status.
    await database().execute(sql);
  }
}

/** Milliseconds until a report over so many days is there, and the longest that a frame had to wait meanwhile. */
export async function readReport(name: ReportName, days: number): Promise<{ time: number; longestFrame: number }> {
  let longestFrame = 0;
  let last = performance.now();
  let isReading = true;
  requestAnimationFrame(function frame(now) {
    longestFrame = Math.max(longestFrame, now - last);
    last = now;
    if (isReading) requestAnimationFrame(frame);
  });
  const start = performance.now();
  // The time origin plus the start is the present on the wall clock. With 7 days the period runs
  // from 7 days ago until a day from now, so sales made today lie inside it.
  await reports[name]({ from: new Date(start + performance.timeOrigin - days * day), until: new Date(Date.now() + day) });
  const time = performance.now() - start;
  // A frame that was already asked for still runs, but it asks for no other.
  isReading = false;
  return { time, longestFrame };
}
