/*
 * Checks how `joinMovements` pairs server and till records, and their order.
 */
import { expect, test } from 'vitest';
import { joinMovements, type StockMovement } from './product-movements';

const movement = (time: string, change = -1, more: Partial<StockMovement> = {}): StockMovement => ({ time, type: 'sale', typeName: null, change, before: 5, after: 4, operator: '', remark: '', documentNo: null, ...more });

// Fractions of a second are dropped, so `here[0]` pairs with `there[0]` and `here[1]` with
// `there[1]`; `here[2]` finds no partner left and stays. G1 pairs by document number despite
// differing type and time.
test('a movement that both sides know stands once; two of one second are two', () => {
  const there = [movement('2026-12-23 10:00:00'), movement('2026-12-23 10:00:00'), movement('2026-12-23 10:07:00', -2, { type: 'gift_claim', documentNo: 'G1' })];
  const here = [movement('2026-12-23T10:00:00.120'), movement('2026-12-23T10:00:00'), movement('2026-12-23T10:00:00'), movement('2026-12-23T10:05:00', -2, { type: 'out', documentNo: 'G1' }), movement('2026-12-23T11:00:00', 3)];
  expect(joinMovements(there, here)).toEqual([here[4], there[2], there[0], there[1], here[2]]);
});
