/*
 * Fills a demo shop with wholesale customers and with batches of the products that keep for 21
 * days. The varying values follow from each entry's position, and batch dates are counted from
 * today. addBatches reads the shop's products, so these must be there before it runs.
 */
import type { Shop } from '../backend';
import { localTime } from '../clock';

const customers = ['新民路便利店', '友好社区超市', '西域酒店后厨', '大学食堂', '阿凡提餐厅', '红山早餐铺', '公路加油站商店', '天天果蔬店', '南门小吃城', '团结路批发部'];

export function addWholesaleCustomers(shop: Shop): void {
  for (const [index, customer_name] of customers.entries()) {
    // The fourth customer has index 3: code W004, credit limit 6000, discount rate 100. An
    // eleventh name would need an eleventh surname character too.
    shop.records('wholesalers').add({
      customer_name,
      customer_code: `W${String(index + 1).padStart(3, '0')}`,
      contact_person: `${'王李张刘陈杨赵马周吴'[index]}老板`,
      phone: String(13_700_000_000 + index * 13 + 1),
      address: `乌鲁木齐市天山区${index + 1}号`,
      credit_limit: (index % 4) * 2000,
      discount_rate: 100 - (index % 3),
      status: 1,
    });
  }
}

/** Batches of dairy goods: some have passed their date, some soon will. */
export function addBatches(shop: Shop): void {
  const fresh = shop.records('products').all().filter((product) => Number(product.shelf_life) === 21);
  for (const [index, { id: product_id, barcode, shelf_life, supplier_name, purchase_price }] of fresh.entries()) {
    const made = new Date();
    // With 21 days added, batch n expires n * 3 - 3 days from today: the first three days ago, the
    // second today. setDate carries over month ends.
    made.setDate(made.getDate() - 24 + index * 3);
    const expires = new Date(made);
    expires.setDate(expires.getDate() + Number(shelf_life));
    const batch_no = `PC${String(product_id).padStart(6, '0')}`;
    const dates = { production_date: localTime(made).slice(0, 10), expiry_date: localTime(expires).slice(0, 10), shelf_life };
    shop.records('product_batches').add({ product_id, barcode, batch_no, ...dates, quantity: 30, remaining_quantity: 12, purchase_price, supplier_name, status: 1 });
  }
}
