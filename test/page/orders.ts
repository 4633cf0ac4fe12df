/*
 * Measures how long orders take to store and to read in books that are already full. openBooks
 * writes products, orders and their lines straight into the tables by SQL; storeOrders and
 * readOrders then go through the order service. Run openBooks first, with enough orders for the
 * days to be read.
 */
import { database } from '../../src/database/database-helper';
import { Order, OrderItem } from '../../src/models/order';
import { OrderService } from '../../src/services/orders/order-service';

const service = new OrderService();

/** Products, and the orders of some years: 200 a day. */
export async function openBooks(orders: number): Promise<void> {
  await database().switchToMerchant(7);
  const numbers = (most: number): string => `WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${most})`;
  await database().execute(`INSERT INTO products (id, merchant_id, product_name, barcode, retail_price, purchase_price, current_stock) ${numbers(5000)} SELECT n, 7, '商品 ' || n, 6900000000000 + n, 12.8, 9.5, 100 FROM numbers`);
  // A day's 86,400 seconds divided by 200 orders is 432, so order n lies n × 432 seconds back.
  await database().execute(
    `INSERT INTO orders (merchant_id, order_no, final_amount, paid_amount, payment_method, payment_status, sync_status, created_at)
     ${numbers(orders)} SELECT 7, 'B' || n, 25.6, 25.6, 'cash', 'paid', 1, strftime('%s', 'now') - n * 432 FROM numbers`,
  );
  // Two lines for each order, of 12.8 each, which add up to its 25.6. Order 7 gets products 7 and
  // 8.
  await database().execute(`INSERT INTO order_items (merchant_id, order_id, product_id, product_name, unit_price, quantity, subtotal) SELECT 7, o.id, o.id % 5000 + line, '商品', 12.8, 1, 12.8 FROM orders o, (SELECT 0 AS line UNION SELECT 1)`);
}

/** Milliseconds until an order of so many lines is on the disk, in the median. */
export async function storeOrders(lines: number): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < 31; round++) {
    // Each round sells products that no earlier round has touched: with 2 lines, round 3 takes 7
    // and 8. All are among the 5,000 of openBooks as long as 31 × lines is no more than that.
    const items = Array.from({ length: lines }, (_, line) => OrderItem.create({ productId: round * lines + line + 1, productName: '商品', price: 12.8, quantity: 1, subtotal: 12.8 }));
    const amount = 12.8 * lines;
    const order = Order.create({ orderNo: `N${round}`, totalAmount: amount, finalAmount: amount, paidAmount: amount, paymentMethod: 'cash', status: 'paid', employeeId: 1, items });
    const payment = { payOrderNo: '', method: 'cash', amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
    const start = performance.now();
    // An order that isn't stored ends the measurement instead of passing as a fast one.
    if (!(await service.createOrder(order, [payment]))) throw new Error('not stored');
    times.push(performance.now() - start);
  }
  // The middle one of 31.
  return times.sort((one, other) => one - other)[15]!;
}

/** Milliseconds until the orders of the last days are there. */
export async function readOrders(days: number): Promise<number> {
  const start = performance.now();
  const orders = await service.getOrders({ startDate: new Date(Date.now() - days * 86_400_000) });
  // One order a day may be missing, since the oldest slip out of the range while time passes after
  // the filling. For 7 days, 1,393 of 1,400 are enough.
  if (orders.length < days * 199) throw new Error(`${orders.length} orders were read`);
  return performance.now() - start;
}
