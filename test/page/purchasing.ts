/*
 * Books nine approved inbounds one after another into a large product table, times each
 * transaction, and at the end checks the total stock, so that a fast run that lost goods doesn't
 * pass.
 */
import { database } from '../../src/database/database-helper';
import { goodsIn } from '../../src/services/inventory/goods-in';

/** Milliseconds until an approved inbound of so many lines, each tenth with its dates, is in the books among 50,000 products; in the median. */
export async function receiveGoods(lines: number): Promise<number> {
  await database().switchToMerchant(7);
  await database().execute(`INSERT INTO products (id, merchant_id, product_name, barcode, retail_price, purchase_price, cost_price, current_stock)
    WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 50000) SELECT n, 7, '商品 ' || n, 6900000000000 + n, 12.8, 9.5, 9.5, 100 FROM numbers`);
  const times: number[] = [];
  for (let round = 1; round <= 9; round++) {
    // Round 1 starts at product 1000 and round 2 at 2000, so up to 1,000 lines the rounds share no
    // product. The purchase price differs from round to round, from 10 to 18.
    const products = Array.from({ length: lines }, (_, line) => ({ product_id: round * 1000 + line, product_name: '商品', barcode: '', quantity: 12, unit_price: 9 + round }));
    // In the same order as the products above. Spreading false adds nothing, so the other lines
    // have no batch_data at all.
    const here = { lines: products.map(({ product_id }) => ({ retail_price: 13, ...(product_id % 10 === 0 && { batch_data: { batch_no: `B${product_id}`, production_date: '2026-12-01', shelf_life: 30 } }) })) };
    const body = { supplier_id: 1, supplier_name: '绿源', inbound_date: '2026-12-23', audit_status: 'approved', status: '已审核', products };
    const start = performance.now();
    await database().transaction('inbound', (txn) => goodsIn(txn, { stored: null, body, here }, { id: round, inbound_no: `RK${round}` }));
    times.push(performance.now() - start);
  }
  const [{ stock } = { stock: 0 }] = await database().query<{ stock: number }>('SELECT SUM(current_stock) AS stock FROM products');
  // 50,000 products with 100 each, and 12 for each line of the nine rounds: with 100 lines,
  // 5,010,800.
  if (stock !== 5_000_000 + 9 * lines * 12) throw new Error(`${stock} pieces`);
  return times.sort((one, other) => one - other)[4]!;
}
