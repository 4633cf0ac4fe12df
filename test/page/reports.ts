import { database } from '../../src/database/database-helper';
import { memberOrders } from '../../src/services/statistics/member-orders';
import { refundsAndGifts } from '../../src/services/statistics/refunds-and-gifts';
import { readSoldGoods } from '../../src/services/statistics/sold-goods';
import { countSoldOrders, readOrderProfits, readProfitTotals } from '../../src/services/statistics/sold-orders';
import { type Period, readTakings } from '../../src/services/shifts/takings';
import { yearOfSales } from './year';

const day = 86_400_000;

/** What each part of the statistics page asks for. */
const reports = {
  business: (period: Period) => readTakings(database(), period),
  product: (period: Period) => readSoldGoods(period, 'product'),
  category: (period: Period) => readSoldGoods(period, 'category', { countsOrders: true }),
  supplier: (period: Period) => readSoldGoods(period, 'supplier', { countsOrders: true }),
  profit: (period: Period) => Promise.all([readProfitTotals(period), countSoldOrders(period), readOrderProfits(period, 0, 100)]),
  members: (period: Period) => list(memberOrders(period, '')),
  refunds: (period: Period) => list(refundsAndGifts({ period, kind: 'all', search: '' })),
};

export type ReportName = keyof typeof reports;

const list = ({ count, load }: { count: () => Promise<number>; load: (offset: number, limit: number) => Promise<unknown> }) => Promise.all([count(), load(0, 100)]);

export async function openYear(): Promise<void> {
  await database().switchToMerchant(7);
  for (const sql of yearOfSales(7, 200_000)) await database().execute(sql);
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
  await reports[name]({ from: new Date(start + performance.timeOrigin - days * day), until: new Date(Date.now() + day) });
  const time = performance.now() - start;
  isReading = false;
  return { time, longestFrame };
}
