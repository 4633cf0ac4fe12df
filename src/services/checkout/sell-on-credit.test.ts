/*
 * Follows one wholesale sale on credit from the cart to its late payment, comparing the order at
 * the till, the server's copy, the member's debt and the cash takings at each stage. The steps
 * build on each other: the order must first be owed, then reach the server, and only then be
 * settled.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import { shared } from '../../utils/registry';
import { sellPiece } from '../cart/add-product';
import { chooseMember } from '../cart/choose-member';
import { saleAt } from '../cart/sale-service';
import { OrderService } from '../orders/order-service';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { readTakings } from '../shifts/takings';
import { NetworkManager } from '../sync/network-manager';
import { SyncManager } from '../sync/sync-manager';
import { payFor } from './pay-sale';

/**
 * Cents of cash from sales outside any shift filter; it has to stay 0 while the order is merely
 * owed.
 */
const taken = async (): Promise<number> => (await readTakings(database(), { shiftId: null })).sales.cash;

test('a trader’s sale on credit is owed here and on the server, sent again where it was lost, and taken once it is paid', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const record = members.change(members.all()[0]!, { debt: 5, credit_limit: 0 });
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(ProductCatalogue).load();
  const till = saleAt('wholesale');
  sellPiece(till, shared(ProductCatalogue).products.find(({ price, isWeighed }) => price > 1 && isWeighed !== 1)!);
  expect(await chooseMember(till, Member.fromJson(record))).toBeNull();
  const { due } = till.totals;

  expect(await payFor(till, { method: 'credit', memberCardNo: String(record.member_no) })).toEqual({ state: 'settled' });
  const order = till.lastOrder!;
  expect(order).toMatchObject({ status: 'pending', paidAmount: 0, finalAmount: due / 100, pointsEarned: 0 });
  // The server keeps debt in yuan, so the 5 owed before are 500 cents. Rounding removes the
  // floating-point remainder before the comparison.
  expect(Math.round(Number(members.find({ member_no: record.member_no })!.debt) * 100)).toBe(500 + due);
  expect(await taken()).toBe(0);

  // Losing the queue entry must not make the order count as sent: it is still found as unsynced,
  // and the upload by date range picks it up.
  await database().delete('sync_queue', "table_name = 'orders'");
  expect(await new OrderService().hasUnsyncedOrders()).toBe(true);
  const range = { start: new Date(Date.now() - 60_000), end: new Date(Date.now() + 60_000), onlyUnsynced: true };
  expect(await shared(SyncManager).exclusive('orders', (run) => new OrderService().reuploadOrdersByDateRange(run, range), { wait: 10_000 })).toMatchObject({ result: { total: 1, success: 1 } });
  const sent = control.shop().records('orders');
  expect(sent.all()).toMatchObject([{ order_no: order.orderNo, payment_status: 'pending', paid_amount: 0 }]);

  const [open] = await new OrderService().getMemberCreditOrders(order.memberId!);
  // The last argument rejects when called, so settling in cash must succeed without relying on it.
  expect(await new OrderService().settleCreditOrder(open!.id!, due / 100, 'cash', () => Promise.reject(new Error('asked')))).toBe(true);
  // Whoever sends all sales again before the payment has gone out does not lose it.
  expect(await shared(SyncManager).exclusive('orders', (run) => new OrderService().reuploadOrdersByDateRange(run, { ...range, onlyUnsynced: false }), { wait: 10_000 })).toMatchObject({ result: { duplicate: 1 } });
  // Only this upload carries the payment to the server; the repeated sending before it was
  // answered as a duplicate.
  await upload();
  expect(sent.all()).toMatchObject([{ payment_status: 'paid', paid_amount: due / 100 }]);
  // The debt falls back to the 5 yuan from before the sale, and the sum enters the cash takings
  // now that it is really paid.
  expect([members.find({ member_no: record.member_no })!.debt, await taken()]).toEqual([5, due]);
});
