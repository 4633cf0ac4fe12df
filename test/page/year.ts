/** Statements that fill a merchant's file with a year of a busy shop: four lines an order, paid in all ways, some refunded. */
export function yearOfSales(merchant: number, orders: number): string[] {
  // Counts from 1 up to the given number inside SQLite, so one statement makes all its rows
  // without sending them one by one. The first row is there before the limit is tested, so even a
  // limit of 0 yields the row 1.
  const numbers = (most: number): string => `WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${most})`;
  // Depends on n alone, so each column of a row that repeats it gets the same sum. It lies between
  // 8.00 and 97.99: n = 1 gives 8 + 79.19 = 87.19.
  const amount = 'ROUND(8 + (n * 7919 % 9000) / 100.0, 2)';
  // Spreads the orders evenly over the past 364 days, the newest first. With 200,000 orders the
  // step is 157.248 seconds, so order 1 is 157 seconds old and the last one 364 days.
  const time = `strftime('%s', 'now') - CAST(n * ${(364 * 86_400) / orders} AS INTEGER)`;
  // Run these in this order, as the last two read the orders' ids.
  return [
    `INSERT INTO products (id, merchant_id, product_name, barcode, category_id, supplier_id, supplier_name, retail_price, purchase_price)
     ${numbers(5000)} SELECT 900000 + n, ${merchant}, '商品 ' || n, 6900000000000 + n, n % 40, n % 25, '供应商 ' || (n % 25), 12.8, 9.5 FROM numbers`,
    `INSERT INTO orders (merchant_id, order_no, member_id, member_name, original_amount, final_amount, paid_amount, payment_method, payment_status, cash_amount, wechat_amount, refund_amount, sync_status, paid_at, created_at)
     ${numbers(orders)} SELECT ${merchant}, 'Y' || n, iif(n % 4, NULL, 1 + n % 20), iif(n % 4, NULL, '张晓明'), ${amount}, ${amount}, ${amount}, iif(n % 3, 'wechat', 'cash'), iif(n % 97, 'paid', 'refunded'),
       iif(n % 3, 0, ${amount}), iif(n % 3, ${amount}, 0), iif(n % 97, 0, ${amount}), 1, ${time}, ${time} FROM numbers`,
    `INSERT INTO order_items (merchant_id, order_id, product_id, product_name, unit_price, quantity, subtotal, cost_price, is_gift)
     SELECT ${merchant}, o.id, 900001 + (o.id * 7919 + line * 104729) % 5000, '商品 ' || (1 + (o.id * 7919 + line * 104729) % 5000), 12.8, 1, 12.8, 9.5, o.id % 50 = line
     FROM orders o, (SELECT 0 AS line UNION SELECT 1 UNION SELECT 2 UNION SELECT 3) WHERE o.order_no LIKE 'Y%'`,
    `INSERT INTO refunds (merchant_id, order_id, order_no, refund_no, refund_amount, refund_items, refund_status, operator_id, created_at)
     SELECT ${merchant}, id, order_no, 'R' || id, final_amount, '[{"product_name":"商品","quantity":1}]', 'completed', 1, datetime(created_at + 60, 'unixepoch', 'localtime') FROM orders WHERE payment_status = 'refunded'`,
  ];
}
