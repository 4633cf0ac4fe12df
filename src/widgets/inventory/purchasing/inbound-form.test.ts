/*
 * Runs inbound forms against a demo server and the till's own database, and compares both after
 * each save. The helpers open a form with a supplier, answer the dialogs it raises and fetch the
 * stock afterwards. The tests cover answers that get lost, drafts opened again, prices of a former
 * supplier and the operator offered first.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { demoManager } from '../../../../demo/logins';
import type { Row } from '../../../../demo/records';
import { download, openShop } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { JsonRecord } from '../../../models/read-json';
import { ServerStock } from '../../../services/inventory/server-stock';
import { updateProductPrice } from '../../../services/products/edit-product';
import { AuthService } from '../../../services/session/auth-service';
import { shared } from '../../../utils/registry';
import { navigator } from '../../shell/layers/navigator';
import { DocumentForm } from '../documents/document-form';
import { type InboundForm, inboundRule, SupplierPrices } from './inbound-form';
import { readOperators, usualOperator } from './operators';

let server: Control;
let prices: SupplierPrices;
beforeEach(async () => {
  server = await openShop();
  await download();
  // Made anew for each test, because it keeps the last supplier's answer from one form to the
  // next.
  prices = new SupplierPrices();
});

const products = () => server.shop().records('products');
const inbounds = () => server.shop().records('purchase_inbounds').all();
const supplier = { id: 1, name: '绿源' };

function open(record: JsonRecord | null = null): InboundForm {
  const form = new DocumentForm(inboundRule(prices), record, { onSaved: () => undefined, close: () => undefined });
  // Without a named supplier the rule's `fault` would refuse to save.
  form.set({ supplier });
  return form;
}

/** Somebody answers the dialog that comes. */
async function answer(dialog: string, result: unknown): Promise<void> {
  // The dialog opens some time after the call that leads to it, so its name is polled for.
  await expect.poll(() => navigator().top?.name).toBe(dialog);
  navigator().top!.close(result);
}

async function save(form: InboundForm, status: 'draft' | 'approved'): Promise<void> {
  // Not awaited yet: saving waits for the dialog that the next line answers. The lines need a cost
  // above zero in total, or the question about missing cost would come first and this dialog would
  // not appear.
  const saving = form.save();
  await answer('ApprovalDialog', status);
  await saving;
  // Brings the server's stock into the local tables that the tests query.
  await shared(ServerStock).fetch();
}

test('new goods are made once, whatever becomes of the answers, and known ones are found', async () => {
  const offSale = products().change(products().get(98)!, { status: 0, current_stock: 3 });
  // Another till has made these in the meantime.
  const elsewhere = products().add({ product_name: '别处', barcode: '6900000000017', retail_price: 4, current_stock: 5, unit: '件', status: 1 });
  // The server refuses this barcode as taken, so the goods must be found there instead of made.
  server.fail({ status: 200, body: { success: false, message: '条码已存在' } }, { action: 'create', when: ({ body }) => body.barcode === elsewhere.barcode });
  await database().update('products', { status: 0 }, 'id = 98');
  const form = open();
  for (const [code, name] of [['6900000000024', '草莓'], [elsewhere.barcode, '别处的']] as const) {
    const scanned = form.takeCode(String(code));
    await answer('NameDialog', name);
    await scanned;
  }
  // Off sale but known here, so no name is asked for and no dialog needs an answer.
  await form.takeCode(String(offSale.barcode));
  form.setLine(1, { price: '2', retailPrice: '5' });
  form.setLine(2, { price: '2', retailPrice: '6' });
  // The product is made but the till does not hear of it; then the inbound itself is refused once.
  // Both fall into the first save.
  server.fail('lose-answer', { action: 'create', times: 1 });
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { action: 'addPurchaseInbound', times: 1 });
  await save(form, 'approved');
  // The form can be used again, no inbound exists, and the lost answer has not led to a second
  // product.
  expect([form.isBusy, inbounds().length, products().all().filter(({ barcode }) => barcode === '6900000000024').length]).toEqual([false, 0, 1]);
  await save(form, 'approved');
  const [made] = products().all().filter(({ barcode }) => barcode === '6900000000024') as [Row];
  // One piece of each came in: 0 + 1 = 1 for the new goods, 5 + 1 = 6 for those made elsewhere, 3
  // + 1 = 4 for those off sale, which stay off sale.
  expect([made, products().get(elsewhere.id), products().get(98)]).toMatchObject([{ current_stock: 1, retail_price: 5, purchase_price: 2, supplier_id: 1 }, { current_stock: 6, retail_price: 6 }, { current_stock: 4, status: 0 }]);
  expect(inbounds()).toMatchObject([{ details: [{ product_id: made.id }, { product_id: elsewhere.id }, { product_id: 98 }] }]);
  expect(await database().query('SELECT current_stock FROM products WHERE id IN (?, ?, 98) ORDER BY current_stock', [made.id, elsewhere.id])).toEqual([{ current_stock: 1 }, { current_stock: 4 }, { current_stock: 6 }]);
});

test('a draft that is opened again still has its batches, and leaves a sale price alone that nobody has touched', async () => {
  const { barcode } = products().get(98)!;
  const first = open();
  await first.takeCode(String(barcode));
  first.setLine(1, { price: '1.25', quantity: '2.5', batch: { batch_no: 'B1', production_date: '2026-12-01', shelf_life: 30 } });
  await save(first, 'draft');
  const [draft] = inbounds();
  const again = open(draft!);
  // Stored lines are completed from the database before they show up in the form.
  await expect.poll(() => again.lines.length).toBe(1);
  // The sale price comes from the local product and the batch from what this till kept of the
  // draft.
  expect(again.lines).toMatchObject([{ price: '1.25', quantity: '2.5', retailPrice: Number(products().get(98)!.retail_price).toFixed(2), batch: { batch_no: 'B1' } }]);
  // Somebody sells it for more meanwhile.
  await updateProductPrice(98, 77);
  // The form still holds the old sale price, but as typed and former price are equal it is not
  // written, and 77 stays. The cost of 1.25 is written.
  await save(again, 'approved');
  expect(await database().query('SELECT retail_price, purchase_price FROM products WHERE id = 98')).toEqual([{ retail_price: 77, purchase_price: 1.25 }]);
  expect(await database().query('SELECT batch_no, quantity FROM product_batches WHERE inbound_id = ?', [draft!.id])).toEqual([{ batch_no: 'B1', quantity: 2.5 }]);
});

test('a supplier whose last prices do not come never gets those of another', async () => {
  const form = open();
  await form.takeCode(String(products().get(98)!.barcode));
  form.setLine(1, { price: '1.11' });
  // Approving at 1.11 gives supplier 1 a last price to be asked for below.
  await save(form, 'approved');
  await prices.ask(1);
  expect(prices.of(98)).toBe(1.11);
  server.fail({ status: 500 }, { action: 'getSupplierHistoryPrices', times: 1 });
  const asked = prices.ask(2);
  // Checked before the answer is awaited: the former supplier's prices must go at the moment of
  // asking, not when the question ends.
  expect(prices.of(98)).toBeUndefined();
  await asked;
  expect(prices.of(98)).toBeUndefined();
});

test('a delivery is taken in by whoever is logged in, not by the first of the staff', async () => {
  await shared(AuthService).loginWithEmployee(demoManager.merchantId, demoManager.employeeNo, demoManager.password);
  // Compared by name, since the result carries no login.
  expect(usualOperator(await readOperators())?.name).toBe(demoManager.name);
});
