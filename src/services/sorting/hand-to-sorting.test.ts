/*
 * Checks how a wholesale sale turns into an order waiting to be sorted. Each test starts from the
 * same two lines, calls `handToSorting`, then compares its answer with three things: the order
 * rows, their lines and the sale kept for the till. Together they show that order and sale change
 * places as one step, or not at all.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { rememberNumber } from '../../database/renumbered';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { sellPiece, sellWeight } from '../cart/add-product';
import { applyEdit, giveLine } from '../cart/edit-line';
import { changeOrderAmount } from '../cart/order-amount';
import { saleAt, type SaleService } from '../cart/sale-service';
import { payInCash } from '../checkout/pay-sale';
import { SaleStore } from '../cart/sale-store';
import { handToSorting } from './hand-to-sorting';

/**
 * At 2.5 kg this comes to 15.00 wholesale or 17.50 retail, so a stored 13.33 can have come from
 * the agreed subtotal alone.
 */
const rice = Product.create({ id: 1, name: '米', price: 7, wholesalePrice: 6, unit: 'kg', isWeighed: 1 });
const soap = Product.create({ id: 2, name: '皂', price: 6 });
const trader = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: '139' });

let till: SaleService;
const returned: number[] = [];
const tell = async ({ cash }: { cash: number }): Promise<void> => void returned.push(cash);

/**
 * `atTill` is read from the store, not from the service in memory, so it shows what a restarted
 * till would find.
 */
const stored = async () => ({
  orders: await database().query('SELECT member_id, member_name, final_amount, paid_amount, payment_status FROM orders'),
  lines: await database().query('SELECT product_name, subtotal FROM order_items ORDER BY id'),
  atTill: await shared(SaleStore).current('wholesale'),
});

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
  // The array is shared by all tests and has to be emptied for each.
  returned.length = 0;
  till = saleAt('wholesale');
  sellWeight(till, rice, 2.5);
  applyEdit(till, till.sale.lines[0]!, { kind: 'subtotal', value: 13.33 });
  sellPiece(till, soap);
  giveLine(till, till.sale.lines[1]!);
});

test('a sale is handed over once, as it was agreed, what was paid for it goes back first, and the next is nobody’s yet', async () => {
  till.change('member', (sale) => ({ ...sale, member: trader }));
  // 500 cents of 1333 leave the sale part paid, so there is money to give back before the
  // handover.
  expect(await payInCash(till, 500)).toMatchObject({ state: 'part' });
  // The server has numbered the customer since.
  await database().transaction('number', (txn) => rememberNumber(txn, 'members', 7, 70));
  const answers = await Promise.all([handToSorting(till, trader, tell), handToSorting(till, trader, tell)]);
  // Sorted, because it doesn't matter which of the two calls wins.
  expect(answers.map(({ state }) => state).toSorted()).toEqual(['busy', 'stored']);
  expect(returned).toContain(500);
  expect([till.isEmpty, till.sale.member]).toEqual([true, null]);
  // The customer was passed with number 7, but the row must carry 70. Nothing counts as paid,
  // since the 5.00 went back.
  expect(await stored()).toEqual({
    orders: [{ member_id: 70, member_name: '王', final_amount: 13.33, paid_amount: 0, payment_status: 'sorting_pending' }],
    lines: [{ product_name: '米', subtotal: 13.33 }, { product_name: '皂', subtotal: 0 }],
    atTill: null,
  });
});

test('an amount that was agreed for the whole order is what its customer pays for it', async () => {
  sellPiece(till, Product.create({ id: 3, name: '盐', price: 10 }));
  changeOrderAmount(till, 2000);
  expect(await handToSorting(till, trader, tell)).toMatchObject({ state: 'stored', goods: { total: 2000 } });
  // 2000 cents are spread over 1333, 0 and 1000: 2000 × 1333 / 2333 gives 1143 and 2000 × 1000 /
  // 2333 gives 857, which add up to 2000 again. The gift takes no share.
  expect(await stored()).toMatchObject({ orders: [{ final_amount: 20 }], lines: [{ subtotal: 11.43 }, { subtotal: 0 }, { subtotal: 8.57 }] });
});

test('where it can’t leave the till, it is no order either', async () => {
  // A `remove` that answers false makes the `within` callback throw inside the transaction, which
  // takes the order and its lines back with it.
  vi.spyOn(shared(SaleStore), 'remove').mockResolvedValueOnce(false);
  expect(await handToSorting(till, trader, tell)).toEqual({ state: 'failed' });
  expect(till.sale.lines).toHaveLength(2);
  expect(await stored()).toMatchObject({ orders: [], lines: [], atTill: { id: till.sale.id } });
});
