/*
 * Checks the order numbers and the daily serials against a clock and random draws that each test
 * sets itself. Only Date is faked, so the timers that the database may wait for keep running.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { DailySerialService } from './daily-serial-service';
import { OrderNumberGenerator } from './order-number-generator';

beforeEach(async () => {
  await startTill();
  return () => vi.restoreAllMocks();
});

test('a number that has been sold under is not given again, after a restart neither', async () => {
  vi.useFakeTimers({ now: new Date(2025, 2, 2, 13, 5, 9), toFake: ['Date'] });
  // 0.0042 draws the digits 0042, which the stored order has taken, and 0.5 draws 5000. After that
  // each draw is 0042 again, so the second call runs out of attempts.
  const draws = [0.0042, 0.0042, 0.5];
  vi.spyOn(Math, 'random').mockImplementation(() => draws.shift() ?? 0.0042);
  await database().insert('orders', { order_no: '202503021305090042' });
  const numbers = new OrderNumberGenerator();
  await numbers.rememberStoredNumbers();
  expect(numbers.generate()).toBe('202503021305095000');
  expect(() => numbers.generate()).toThrow('生成订单号失败');
  vi.useRealTimers();
});

test('a station counts its numbers, and gives none twice: in a rush, over a restart, with a clock set back', async () => {
  vi.useFakeTimers({ now: new Date(2025, 2, 2, 13, 5, 9), toFake: ['Date'] });
  await platform.preferences.setString('loss_prevention_device_seq_given', ' 7');
  const take = (numbers: OrderNumberGenerator, count: number): string[] => Array.from({ length: count }, () => numbers.generate());
  const draws = [0.98, 0.4];
  vi.spyOn(Math, 'random').mockImplementation(() => draws.shift() ?? 0);
  const before = new OrderNumberGenerator();
  vi.setSystemTime(new Date(2025, 2, 2, 13, 5, 20));
  // 0.98 starts the first second at 98, which wraps to 00 after 99. The 101st number moves on to
  // second 21, ahead of the clock, and starts at 40.
  const given = take(before, 150);
  // Another till can pass for this station, and sell in the same second: it begins elsewhere.
  expect([given[0], given[1], given[2], given[100]]).toEqual(['202503021305200798', '202503021305200799', '202503021305200700', '202503021305210740']);
  vi.setSystemTime(new Date(2025, 2, 2, 13, 5, 21, 900));
  given.push(...take(before, 10));
  // A new generator takes the second of its start for used up, so its numbers begin at 13:05:22.
  given.push(...take(new OrderNumberGenerator(), 10));
  vi.setSystemTime(new Date(2025, 2, 2, 12, 5, 20));
  given.push(...take(before, 10));
  vi.setSystemTime(new Date(2025, 2, 2, 13, 5, 20));
  // All hundred of second 20 are remembered and passed over; the count goes on to those of second
  // 21 that are still free.
  given.push(...take(before, 10));
  expect(new Set(given).size).toBe(190);
  vi.useRealTimers();
});

test('sales of a day are counted from one', () => {
  const serials = new DailySerialService();
  vi.useFakeTimers({ now: new Date(2025, 2, 2, 23, 59), toFake: ['Date'] });
  expect([serials.next(), serials.next()]).toEqual([1, 2]);
  // Two minutes later but another date, so the count starts over.
  vi.setSystemTime(new Date(2025, 2, 3, 0, 1));
  expect(serials.format(serials.next())).toBe('0001');
  vi.useRealTimers();
});
