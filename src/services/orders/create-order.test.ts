/*
 * Checks what OrderService.createOrder leaves behind at a started till. The first test works on
 * local products and reads their stock and the queued stock changes. The second opens a demo shop,
 * downloads it, sells to a member, uploads and downloads again, and expects the same member
 * figures on both sides. Both build their sales with orderOf.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { Order, OrderItem } from '../../models/order';
import { OrderService } from './order-service';

const service = new OrderService();

/**
 * Builds a paid cash order whose totals follow from its lines: [1, 3, 2] is three of product 1 at
 * 2 each, 6 in all. The changes are spread last and so override any default.
 */
function orderOf(orderNo: string, lines: readonly [productId: number, quantity: number, price: number][], changes: Partial<Order> = {}): Order {
  const items = lines.map(([productId, quantity, price]) => OrderItem.create({ productId, productName: '商品', price, quantity, subtotal: price * quantity }));
  const total = items.reduce((sum, { subtotal }) => sum + subtotal, 0);
  return Order.create({ orderNo, totalAmount: total, finalAmount: total, paidAmount: total, paymentMethod: 'cash', status: 'paid', items, employeeId: 1, ...changes });
}

test('missing pieces come out of opened packages, level by level, and no sale fails for want of stock', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  // The barcode doubles as the product name; values in more are spread last and win over the
  // defaults.
  const add = (id: number, barcode: string, stock: number, more: Values = {}) => database().insert('products', { id, barcode, current_stock: stock, merchant_id: 100001, product_name: barcode, ...more });
  await add(1, 'bottle', 1);
  await add(2, 'case', 0, { small_package_barcode: 'bottle', packaging_quantity: 12 });
  await add(3, 'pallet', 2, { small_package_barcode: 'case', packaging_quantity: 40 });
  await add(4, 'apples', 0.2, { unit_type: 'weight' });
  // Each is the other's package.
  await add(5, 'ring', 0, { small_package_barcode: 'round', packaging_quantity: 2 });
  await add(6, 'round', 0, { small_package_barcode: 'ring', packaging_quantity: 2 });
  // Goods that are no longer sold have left their code to others.
  await add(7, 'jam', 5, { status: 0 });
  await add(8, 'jam', 5);
  await add(9, 'jam, old label', 0, { master_product_barcode: 'jam' });
  // Three bottles are wanted and one is there. No case is in stock, so a pallet is opened into 40
  // cases and one of these into 12 bottles. Product 99 does not exist, and the sale is still
  // stored.
  expect(await service.createOrder(orderOf('A1', [[1, 3, 2], [4, 0.5, 9], [5, 1, 1], [9, 2, 1], [99, 1, 1]]), [])).toBe(true);
  // Bottles end at 1 + 12 - 3 = 10, cases at 40 - 1 = 39, pallets at 2 - 1 = 1. Apples fall below
  // zero to -0.3, and the ring to -1, since neither of the two packages that contain each other
  // has stock to open. The old label takes its 2 from product 8, not from product 7 with status 0.
  expect((await database().query('SELECT current_stock FROM products ORDER BY id')).map((row) => row.current_stock)).toEqual([10, 39, 1, -0.3, -1, 0, 5, 3, 0]);
  const moves = await database().query("SELECT barcode AS code, data ->> 'stock_change_type' AS type, data ->> 'stock_change_quantity' AS change FROM sync_queue JOIN products ON products.id = record_id WHERE table_name = 'products' ORDER BY sync_queue.id");
  // Packages are opened from the top down, so the pallet comes before the case. The plain sale of
  // bottles, apples and the ring queues no entry of its own for products.
  expect(moves.map(({ code, type, change }) => `${code} ${type} ${change}`)).toEqual(['pallet auto_unpack -1', 'case auto_unpack_in 40', 'case auto_unpack -1', 'bottle auto_unpack_in 12', 'jam sale_multi_code -2']);
});

test('a member’s sale uses the coupon, counts, and pays cashback: the same here and on the server', async () => {
  const control = await openShop();
  const shop = control.shop();
  const cashback = { principal_cashback_enabled: 1, principal_cashback_type: 'percentage', principal_cashback_value: 2, gift_cashback_enabled: 1, gift_cashback_type: 'fixed', gift_cashback_value: 1 };
  const level = shop.records('member_levels').add({ level_name: '返现', level_code: 'back', status: 1, ...cashback });
  const members = shop.records('members');
  const member = members.change(members.all()[0]!, { level_id: level.id, principal_balance: 50, gift_balance: 10, total_balance: 60, total_amount: 100, total_times: 3 });
  const [coupon] = shop.records('coupons').all();
  await download();
  const here = async () => (await database().query('SELECT principal_balance, gift_balance, total_balance, total_amount, total_times FROM members WHERE id = ?', [member.id]))[0]!;

  // The till has another password, debt and level by now than the server: they stay there.
  await database().update('members', { debt: 999 }, 'id = ?', [member.id]);
  const sale = orderOf('B1', [[1, 1, 88]], { memberId: member.id, couponId: coupon!.id });
  expect(await service.createOrder(sale, [])).toBe(true);
  // Two percent of 88 is 1.76 on the principal and the fixed gift is 1, so the total goes from 60
  // to 62.76. The sale itself was paid in cash and takes nothing off the balance.
  const expected = { principal_balance: 51.76, gift_balance: 11, total_balance: 62.76, total_amount: 188, total_times: 4 };
  expect(await here()).toEqual(expected);
  const details = await database().query("SELECT amount_type, amount_change, balance_before, balance_after FROM balance_details WHERE change_type = 'cashback' ORDER BY id");
  expect(details.map((row) => Object.values(row))).toEqual([['principal', 1.76, 60, 62.76], ['gift', 1, 61.76, 62.76]]);
  expect(await database().query('SELECT status, order_id FROM coupons WHERE id = ?', [coupon!.id])).toEqual([{ status: 'used', order_id: 1 }]);
  await upload();
  expect(members.get(member.id)).toMatchObject({ ...expected, debt: member.debt });
  expect([shop.records('coupons').get(coupon!.id), shop.records('member_coupons').find({ coupon_id: coupon!.id })]).toMatchObject([{ status: 'used' }, { status: 'used' }]);
  await download();
  // Downloading after the upload must change nothing: a cashback counted by both sides would show
  // up here as a second 1.76.
  expect(await here()).toEqual(expected);
});
