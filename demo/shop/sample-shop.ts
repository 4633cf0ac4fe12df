import { type Backend, sealPassword, type Shop } from '../backend';
import { demoCashier, demoManager, demoMerchant } from '../logins';
import { addGoods, barcode, goodsOf } from './goods';
import { addMarketing } from './marketing';
import { addMemberHistory, addMemberRules, addMembers } from './members';
import { addMiniprogramOrders } from './miniprogram';
import { seeded } from './random';
import { shelves, unknownGoods } from './shelves';
import { addBatches, addWholesaleCustomers } from './trade';

export interface ShopSize {
  products?: number;
  members?: number;
}

const firstInLibrary = 900_000;

/** A drink that the barcode library knows, and the shop does not yet. */
export const demoNewBarcode = barcode(firstInLibrary);

/** A neighbourhood supermarket with a produce counter that also sells to traders; the same one every time. */
export function openSampleShop(backend: Backend, { products, members }: ShopSize = {}): void {
  const random = seeded(7);
  const shop = backend.openShop(demoMerchant);
  addStaff(shop);
  for (const unit_name of new Set([...shelves.map(({ unit }) => unit), '两', '箱'])) shop.records('product_units').add({ unit_name, sort_order: 0, status: 1 });
  addGoods(shop, random, products);
  addBatches(shop);
  addMembers(shop, random, members);
  addMemberRules(shop);
  addMemberHistory(shop);
  addMarketing(shop);
  addMiniprogramOrders(shop);
  addWholesaleCustomers(shop);
  fillLibrary(backend);
}

function addStaff(shop: Shop): void {
  const selling = ['process_sale', 'member_sale', 'hold_order', 'recall_order', 'print_receipt'].map((action) => `cashier.${action}`);
  const rights = [...selling, 'orders.view_detail', 'orders.print', 'members.add'];
  // An empty list leaves everything open.
  for (const [{ employeeNo, password, name }, role, pos] of [[demoCashier, 'cashier', rights], [demoManager, 'manager', []]] as const) {
    const account = { employee_code: employeeNo, employee_name: name, password: sealPassword(password) };
    shop.records('employees').add({ ...account, role, status: 1, permissions: { backend: [], pos, schema_version: 2 } });
  }
}

/** Barcodes that belong to no product of the shop, for a scan of something new. */
function fillLibrary(backend: Backend): void {
  let index = firstInLibrary;
  for (const shelf of unknownGoods) {
    for (const { name, price } of goodsOf(shelf)) {
      const place = { unit_name: shelf.unit, category_name: shelf.category };
      backend.records('barcode_library').add({ barcode: barcode(index++), product_name: name, retail_price: price, ...place, image_url: '' });
    }
  }
}
