/*
 * Gives the counter page buttons that act on the demo shop and tell its listening tills. A click
 * posts its kind, product and price; the route finds the product, runs the entry of that kind and
 * returns a message for the panel. Entries change the records and push the news, except the label,
 * which is only pushed. The button list in the script and the server's kinds need the same keys,
 * and the panel asks each second how many tills listen.
 */
import type { Backend, Shop } from './backend';
import type { Routes } from './call';
import { localTime } from './clock';
import type { CounterPanel } from './devices/counter-page';
import { demoMerchant } from './logins';
import type { Fields, Row } from './records';

/** What happens in the office, or on the internet, while the till sells. */
export const pushPanel: CounterPanel = {
  title: '后台推送',
  html: `<p id="listeners"></p>
    <p><input id="pushed" placeholder="条码或品名" style="width: 11em"> <input id="price" type="number" step="0.01" placeholder="新价"></p>
    <p id="pushes"></p><p id="pushed-what"></p>`,
  script: `
    const kinds = { price: '改价', delete: '删除商品', member: '会员充值 100', order: '线上订单', label: '打印价签' };
    for (const [kind, text] of Object.entries(kinds)) {
      const button = Object.assign(document.createElement('button'), { textContent: text });
      button.onclick = async () => {
        const query = new URLSearchParams({ kind, product: document.getElementById('pushed').value, price: document.getElementById('price').value });
        const { message } = await (await fetch('/counter/push?' + query, { method: 'POST' })).json();
        document.getElementById('pushed-what').textContent = message;
      };
      document.getElementById('pushes').append(button);
    }
    setInterval(async () => {
      const { listeners } = await (await fetch('/counter/push')).json();
      document.getElementById('listeners').textContent = '在线收银机 ' + listeners;
    }, 1000);`,
};

/**
 * A product is handed to every kind, even to member, which ignores it; the route refuses the push
 * if none is found.
 */
type Pushed = (backend: Backend, shop: Shop, product: Row, query: Fields) => string;

const kinds: Readonly<Record<string, Pushed>> = {
  price({ push }, shop, product, { price }) {
    // An empty, zero or unreadable price means ten percent more, rounded to cents: 3.5 gives
    // Math.round(385) / 100, which is 3.85.
    const retail_price = Number(price) || Math.round(Number(product.retail_price) * 110) / 100;
    // The pushed product is the new row that change returns; the old one keeps its former price.
    push.tell('products:updated', { action: 'updated', product_id: product.id, product: shop.records('products').change(product, { retail_price }) });
    return `${product.product_name} 现价 ¥${retail_price.toFixed(2)}`;
  },
  delete({ push }, shop, product) {
    shop.records('products').remove(product);
    // Removal takes the row out of the records but leaves the object whole, so its id and name can
    // still be read.
    push.tell('products:deleted', { product_ids: [product.id] });
    return `${product.product_name} 已删除`;
  },
  member({ push }, shop) {
    // Takes the shop's first member, so the shop must have at least one.
    const [member] = shop.records('members').all();
    // Number matters here: with a balance kept as text, '50' + 100 would give '50100'.
    const credited = { total_balance: Number(member!.total_balance) + 100, principal_balance: Number(member!.principal_balance) + 100 };
    push.tell('members:updated', { member: shop.records('members').change(member!, credited) });
    return `${member!.member_name} 余额 ¥${credited.total_balance.toFixed(2)}`;
  },
  order({ push }, shop, product) {
    const quantity = 2;
    const total_amount = Math.round(Number(product.retail_price) * quantity * 100) / 100;
    const order_no = `MP${Date.now()}`;
    // The pickup code is the clock's last four digits, padded so that 42 becomes '0042'.
    const contact = { contact_name: '王女士', contact_phone: '13800001234', pickup_code: String(Date.now() % 10_000).padStart(4, '0') };
    const items = [{ product_id: product.id, product_name: product.product_name, barcode: product.barcode, price: product.retail_price, quantity, unit: product.unit, subtotal: total_amount }];
    // These shared fields go into both records and the push, so that the three agree on number,
    // amounts and contact.
    const order = { order_no, total_amount, pay_amount: total_amount, pay_method: 'wechat', remark: '请装袋', ...contact, items };
    // This row is added before the push because its id is sent along as order_id.
    const { id } = shop.records('orders').add({ ...order, original_amount: total_amount, final_amount: total_amount, paid_amount: total_amount, payment_status: 'paid', order_type: 'miniprogram' });
    shop.records('miniprogram_orders').add({ ...order, items: items.map((item) => ({ ...item, total_amount: item.subtotal })), status: 1, payment_method: 'wechat', buyer_remark: order.remark, created_at: localTime() });
    push.tell('online_order:created', { ...order, order_id: id, source: 'miniprogram' });
    return `线上订单 ${order_no} ¥${total_amount.toFixed(2)}`;
  },
  label({ push }, _shop, { product_name, barcode, retail_price: price, unit }) {
    push.tell('print:shelf_label', { id: Date.now(), type: 'label', data: { product_name, barcode, price, unit } });
    return `${product_name} 的价签`;
  },
};

export const pushRoutes: Routes = {
  'GET /counter/push': { open: true, answer: ({ backend }) => ({ listeners: backend.push.listeners() }) },

  'POST /counter/push': {
    open: true,
    answer({ backend, query }) {
      // Listeners and pushes default to this same merchant, so the tills that are told belong to
      // the shop that is changed.
      const shop = backend.shop(demoMerchant.merchantId)!;
      const wanted = String(query.product ?? '').trim();
      const products = shop.records('products').all();
      // A barcode has to match in full, a name only in part, and the first product that fits
      // either way is taken. With nothing typed it is the shop's first product.
      const product = wanted ? products.find(({ barcode, product_name: name }) => barcode === wanted || String(name).includes(wanted)) : products[0];
      const push = kinds[String(query.kind)];
      if (!product || !push) return { success: false, message: '没有这个商品' };
      return { success: true, message: push(backend, shop, product, query) };
    },
  },
};
