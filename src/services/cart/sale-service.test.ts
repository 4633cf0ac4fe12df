/*
 * Drives real `SaleService` instances through `change`, `save` and `restore` and reads the outcome
 * from the sale, its totals, the stored row and the notices. Prices and payments go in as yuan,
 * while `totals` come out in cents. A fresh merchant's till is started before each test, because
 * services from `shared` keep their cart for as long as they are registered.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { adoptServerId } from '../../database/adopt-server-id';
import { database } from '../../database/database-helper';
import type { PaymentMethod } from '../../models/payment-record';
import { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { OpenPayments } from '../payments/open-payments';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { Notices } from '../shell/notices';
import { addPiece, changeQuantity } from './cart-lines';
import { saleAt, SaleService } from './sale-service';
import { SaleStore } from './sale-store';

const tea = Product.create({ id: 1, name: '茶', price: 10 });
const scan = (service: SaleService): void => service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, tea) }));

// The rows that the tests insert carry the same `merchant_id`, 100001.
beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
});

test('the sale at the till comes back after a restart; one that was cleared does not', async () => {
  const service = shared(SaleService);
  scan(service);
  scan(service);
  // `change` only starts a timer of 300 ms; saving here writes at once and clears that timer, so
  // the second service finds the row.
  await service.save();
  const restarted = new SaleService();
  onTestFinished(restarted.dispose);
  await restarted.restore();
  expect(restarted.sale).toMatchObject({ id: service.sale.id, lines: [{ quantity: 2, subtotal: 20 }] });
  expect(restarted.totals).toMatchObject({ due: 2000, left: 2000 });

  restarted.begin();
  // `begin` merely queues the removal of the stored row. The new sale is empty and writes nothing,
  // but its save waits for that queue, so the row is gone when this ends.
  await restarted.save();
  expect(await shared(SaleStore).current('touch')).toBeNull();
});

// A notice needs either an open checkout (`method` is not null) or the till on screen with
// activities known before. The keyboard till without a method has neither, so its price changes
// silently.
test.each([['touch', null, 1], ['keyboard', null, 0], ['keyboard', 'cash', 1]] as const)('an offer that ends while its goods stand in the cart (%s, %s) ends there too, and the cashier hears of it where that till is on screen, or its checkout open', async (till, method, told) => {
  // Months count from 0, so this is 24 December, a Thursday, ten seconds before midnight. The 15
  // seconds below lead into Friday, which `days_of_week` [4] leaves out: 880 cents become 1000
  // again.
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 23, 59, 50) });
  onTestFinished(() => void vi.useRealTimers());
  const promotion_rule = JSON.stringify({ memberScope: ['all', 'non_member'], discountRate: 8.8 });
  await database().insert('promotions', { merchant_id: 100001, promotion_name: '周四', promotion_type: 'discount', promotion_rule, start_time: '2020-01-01 00:00:00', end_time: '2099-12-31 00:00:00', recurring_config: '{"days_of_week":[4]}' });
  await shared(PromotionCalculatorService).load();
  const service = saleAt(till);
  scan(service);
  expect(service.totals.due).toBe(880);
  service.payWith(method);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(service.totals.due).toBe(1000);
  expect(shared(Notices).current).toHaveLength(told);
});

test('while the sale becomes an order nothing changes it', () => {
  const service = shared(SaleService);
  scan(service);
  service.storing = true;
  // `check` throws before the edit runs, with the message "addProduct: paying"; `toThrow` looks
  // for a part of it.
  expect(() => scan(service)).toThrow('paying');
  expect(service.totals.due).toBe(1000);
});

test('goods that the server has numbered meanwhile are still the same goods', async () => {
  const id = await database().insert('products', { merchant_id: 100001, product_name: '砖茶' });
  const scanAs = (number: number): void => service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, { ...tea, id: number }) }));
  const service = shared(SaleService);
  scanAs(id);
  await database().transaction('accepted', (txn) => adoptServerId(txn, 'products', id, 361));
  // The cart still holds the id from `insert` when this scan brings 361. Both must end up as one
  // line of 2, not two lines of 1.
  scanAs(361);
  expect(service.sale.lines).toMatchObject([{ quantity: 2, product: { id: 361 } }]);
});

test('only cash gives change: goods stay as long as card and codes have paid more than the rest', async () => {
  const service = shared(SaleService);
  scan(service);
  scan(service);
  const pay = (payOrderNo: string, method: PaymentMethod, amount: number) =>
    shared(OpenPayments).add({ payOrderNo, method, amount, status: 'paid', taken: true, purpose: { kind: 'sale', saleId: service.sale.id }, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null, wallet: null, reason: '', message: '' });
  const [line] = service.sale.lines;
  const order = (quantity: number): void => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, line!.id, quantity) }));
  await pay('1', 'cash', 3);
  await pay('2', 'balance', 12);
  await pay('3', 'wechat', 4);
  // 16 from card and code for goods of 10.
  expect(() => order(1)).toThrow(expect.objectContaining({ reason: 'overpaid', payment: expect.objectContaining({ payOrderNo: '2' }) }));
  // The refusal comes before `change` assigns the new sale, so both pieces still stand: 3 + 12 + 4
  // = 19 yuan paid of 20.
  expect(service.totals).toMatchObject({ due: 2000, paid: 1900 });
  // More goods raise what is due, and `change` looks for an overpayment only where the amount
  // falls.
  order(3);
  await shared(OpenPayments).change('2', () => ({ status: 'cancelled' }));
  order(1);
  expect(service.totals).toMatchObject({ due: 1000, paid: 700 });
  await pay('4', 'cash', 10);
  // 0.3 of 10 yuan is 3, less than the 4 paid by code. The 13 in cash do not count here.
  expect(() => order(0.3)).toThrow(expect.objectContaining({ payment: expect.objectContaining({ payOrderNo: '3' }) }));
  // 4 yuan due against 4 by code is just allowed. All the cash is then change: 400 - 1700 = -1300
  // cents.
  order(0.4);
  expect(service.totals.left).toBe(-1300);
});
