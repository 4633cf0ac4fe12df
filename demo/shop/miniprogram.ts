/*
 * Adds six orders, one for each of the first six members, so at least that many must exist, and
 * the products too. Times are counted back from now, so the orders look recent when the shop is
 * created.
 */
import type { Shop } from '../backend';
import { localTime } from '../clock';

/** Orders that wait to be collected, and some that were. */
export function addMiniprogramOrders(shop: Shop): void {
  const members = shop.records('members').all();
  const products = shop.records('products').all();
  for (let index = 0; index < 6; index++) {
    // Fruit first, which has to be weighed.
    const ordered = [products[index]!, ...products.slice(index * 20 + 100, index * 20 + 100 + (index % 3))];
    const items = ordered.map(({ id, product_name, retail_price }, line) => ({
      id: index * 10 + line + 1, product_id: id, product_name, price: retail_price, quantity: 1 + line, total_amount: Number(retail_price) * (1 + line),
    }));
    // Rounded to cents, as adding decimal fractions leaves tiny remainders.
    const pay_amount = Math.round(items.reduce((sum, { total_amount }) => sum + total_amount, 0) * 100) / 100;
    const { id: member_id, member_name, phone: member_phone } = members[index]!;
    // The first order is paid 8 hours ago and the last 3, so a collection 1 hour ago always comes
    // later.
    const at = (hours: number): string => localTime(new Date(Date.now() - hours * 3_600_000));
    const isCollected = index < 2;
    shop.records('miniprogram_orders').add({
      order_no: `MP${String(20_260_000 + index)}`, member_id, member_name, member_phone, contact_name: member_name, contact_phone: member_phone, items, total_amount: pay_amount, discount_amount: 0, pay_amount,
      pickup_code: String(8042 + index * 37), status: isCollected ? 2 : 1, payment_method: index % 2 ? 'balance' : 'wechat',
      created_at: at(8 - index), paid_at: at(8 - index), verified_at: isCollected ? at(1) : null, verified_by: isCollected ? '老板' : null, buyer_remark: index === 4 ? '下班后来取' : null,
    });
  }
}
