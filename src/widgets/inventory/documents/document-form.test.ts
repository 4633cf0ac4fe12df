/*
 * Drives DocumentForm against the demo server, with the rules of losses, stocktakes, deliveries,
 * orders and returns. Each test starts with a newly opened and downloaded shop, acts as a cashier
 * would with scans, picks and typed figures, and then compares the lines of the form with the
 * records at the server. Dialogs are answered by closing the top of the navigator, and failures
 * are planted before the call that is to meet them. A record that is changed at the server alone
 * leaves the till with its older copy until it fetches again, and several tests rest on that gap.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { demoMerchant } from '../../../../demo/logins';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import type { JsonRecord } from '../../../models/read-json';
import { documentKinds, linesOf } from '../../../services/inventory/document-kinds';
import { inStoreCode } from '../../../services/cart/in-store-code';
import { handOut } from '../../../services/orders/hand-out';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { AuthService } from '../../../services/session/auth-service';
import { PermissionService } from '../../../services/session/permission-service';
import { Notices } from '../../../services/shell/notices';
import { changeRules } from '../../../services/sync/change-rules';
import { decideChange, settleChanges } from '../../../services/sync/send-change';
import { SyncManager } from '../../../services/sync/sync-manager';
import { registerShared, shared } from '../../../utils/registry';
import { navigator } from '../../shell/layers/navigator';
import { lossRule } from '../losses/loss-form';
import { inboundRule, SupplierPrices } from '../purchasing/inbound-form';
import { chooseSupplier, linesOfInbound, returnRule } from '../purchasing/return-form';
import { checkRule, difference, fetchBooks } from '../stocktakes/check-form';
import { orderRule } from '../wholesale/order-form';
import { returnRule as customerReturnRule } from '../wholesale/return-form';
import { DocumentForm } from './document-form';
import { reopenDocument } from './reopen-document';
import type { DocumentProps } from './use-document-form';

let server: Control;
beforeEach(async () => {
  server = await openShop();
  await download();
});

const losses = () => server.shop().records('inventory_losses');
/**
 * A function, as `server` is another one in each test and the stock has to be read at the moment
 * of asking.
 */
const apple = () => server.shop().records('products').get(1)!;
/**
 * For forms of which nobody checks whether they close or report a save.
 */
const place = { onSaved: () => undefined, close: () => undefined };

/** As from the server's list; nothing where that is dismissed. */
async function pick(form: { pick: () => Promise<void> }, goods?: readonly object[]): Promise<void> {
  // The promise is held and not awaited yet: it settles only after the dialog is answered, so
  // awaiting it here would wait for ever.
  const picking = form.pick();
  await expect.poll(() => navigator().top?.kind).toBe('dialog');
  navigator().top!.close(goods);
  await picking;
}

test('scans in a hurry count one line up, and what is typed outlasts a refusal', async () => {
  let closed = 0;
  const form = new DocumentForm(lossRule, null, { onSaved: () => undefined, close: () => void closed++ });
  // Nothing is in the form yet, and this must leave no record; the count of losses further down
  // would show one.
  await form.save();
  const { barcode, id } = server.shop().records('products').get(1)!;
  // All three start before any has ended. The two equal codes must meet in one line with the
  // quantity 2, and the unknown one must add no line.
  await Promise.all([form.takeCode(String(barcode)), form.takeCode(String(barcode)), form.takeCode('no such code')]);
  expect(form.lines).toMatchObject([{ productId: id, quantity: '2' }]);
  // A scan adds one to what was typed: 0.118 becomes 1.118.
  form.setLine(form.lines[0]!.key, { quantity: '0.118' });
  await form.takeCode(String(barcode));
  expect(form.lines).toMatchObject([{ quantity: '1.118' }]);
  // At this point keep() answers false although the form is unsaved; after the save that the
  // server fails below, it answers true.
  expect([form.isUnsaved, form.keep()]).toEqual([true, false]);

  form.set({ reason: '烂' });
  // Neither is a figure; Tab has left the code there.
  for (const quantity of ['2,5', '6901234567892']) {
    form.setLine(form.lines[0]!.key, { quantity });
    await form.save();
  }
  expect(losses().size).toBe(0);

  form.setLine(form.lines[0]!.key, { quantity: '2.5' });
  // Fails a single time, so the same form can be saved later without healing the server.
  server.fail({ status: 503, body: { success: false, message: '繁忙' } }, { action: 'addInventoryLoss', times: 1 });
  await form.save();
  // The refusal neither stores nor closes anything, and the form is free to be used again.
  expect([losses().size, closed, form.isBusy]).toEqual([0, 0, false]);
  // Its writer has to leave for a customer.
  expect(form.keep()).toBe(true);
  // Another cashier takes the till, who may not see what things cost.
  const rights = { hasPosPermission: () => false };
  registerShared(PermissionService, rights as unknown as PermissionService);
  // Answered without the right, the notice must not be used up: it still stands there afterwards,
  // with its message and its action.
  shared(Notices).answer(shared(Notices).current[0]!);
  expect(shared(Notices).current).toMatchObject([{ message: expect.stringContaining('繁忙'), action: {} }]);
  rights.hasPosPermission = () => true;
  // Two saves at once must give one record and close the form once.
  await Promise.all([form.save(), form.save()]);
  expect([losses().size, closed, form.isUnsaved]).toEqual([1, 1, false]);
  expect(losses().get(1)).toMatchObject({ loss_reason: '烂', details: [{ loss_quantity: 2.5 }] });
});

test('closing it asks where anything was written, a remark alone too, and not where the form has filled itself in', () => {
  const form = new DocumentForm(inboundRule(new SupplierPrices()), null, place);
  // What the form presumes for its writer is no writing, so it must not make the form unsaved.
  form.presume({ operator: { id: 1, name: '小王' } });
  // Each step is set and read at once: a remark gives true, the emptied remark false again, a
  // changed date true. Another presume() after that must leave it true.
  const steps = [{ remark: '下午到货' }, { remark: '' }, { date: '2020-01-01' }].map((head) => (form.set(head), form.isUnsaved));
  expect([steps, (form.presume({ operator: null }), form.isUnsaved)]).toEqual([[true, false, true], true]);
});

test('a stored document that does not come, or was approved meanwhile, is never saved over', async () => {
  const form = new DocumentForm(lossRule, null, { onSaved: () => undefined, close: () => undefined });
  await form.takeCode(String(server.shop().records('products').get(1)!.barcode));
  form.set({ reason: '烂' });
  await form.save();
  const row = losses().get(1)!;

  // The form loads its detail as soon as it is made, so the failure has to be planted before.
  server.fail({ status: 503 }, { action: 'getInventoryLossDetail', times: 1 });
  let closed = 0;
  const edited = new DocumentForm(lossRule, row, { onSaved: () => undefined, close: () => void closed++ });
  await expect.poll(() => edited.error).toBeTruthy();
  // Must write nothing while the detail is missing; the stored line is compared further down and
  // still has its quantity 1.
  await edited.save();
  // Without its goods it would be saved with those alone that are added now.
  for (const details of [null, { 1: { product_id: 1 } }]) {
    // Neither null nor an object in place of the list may pass for a document without goods; both
    // have to end in an error.
    server.fail({ status: 200, body: { success: true, data: { ...row, details } } }, { action: 'getInventoryLossDetail', times: 1 });
    await edited.load();
    expect(String(edited.error)).toContain('服务器返回的数据无法识别');
  }
  // An empty list, on the other hand, is a proper answer and clears the error.
  server.fail({ status: 200, body: { success: true, data: { ...row, details: [] } } }, { action: 'getInventoryLossDetail', times: 1 });
  await edited.load();
  expect(edited.error).toBeNull();
  expect(losses().get(1)).toMatchObject({ details: [{ loss_quantity: 1 }] });

  losses().change(row, { audit_status: 'approved' });
  // Loading finds the document approved, so the form closes itself and shows no lines.
  await edited.load();
  expect([closed, edited.lines.length]).toEqual([1, 0]);
});

test('goods that another till has sold meanwhile neither come back with a delivery nor go twice with a stocktake', async () => {
  // What is pushed of the delivery would have its stock asked for once more, after the stocktake has begun.
  server.push.isSilent = true;
  // Changes the server's record alone, as a sale at another till would; this till isn't told.
  const sold = (current_stock: number) => server.shop().records('products').change(apple(), { current_stock });
  // What left the shelf here has no answer yet, so that this till goes by its own figure.
  server.fail('lose-answer', { path: 'products.php', action: 'update', times: 1 });
  await database().transaction('gift', (txn) => handOut(txn, { productId: 1, quantity: 2, changeType: 'gift_claim', reason: '', referenceNo: 'G1' }));
  await upload();
  sold(70);
  let asked = 0;
  // Counts how often the question comes up and answers it with an approval each time.
  const rule = { ...inboundRule(new SupplierPrices()), ask: async (form: { set: (head: { status: 'approved' }) => void }) => (asked++, form.set({ status: 'approved' }), true) };
  const delivery = new DocumentForm(rule, null, place);
  await delivery.takeCode(String(apple().barcode));
  delivery.set({ supplier: { id: 1, name: '绿源' } });
  // Two saves together and one after them must ask once and store one delivery. The stock goes
  // from the 70 set above to 71, by the one apple that was delivered.
  await Promise.all([delivery.save(), delivery.save()]);
  await delivery.save();
  await upload();
  expect([asked, server.shop().records('purchase_inbounds').size, apple().current_stock]).toEqual([1, 1, 71]);

  sold(50);
  const count = new DocumentForm(checkRule, null, place);
  const pear = server.shop().records('products').get(3)!;
  // Not awaited, so that both codes are taken while the books are still being fetched.
  const fetching = fetchBooks(count);
  await count.takeCode(String(apple().barcode));
  await count.takeCode(String(pear.barcode));
  // Counted, and found to be what the old books said.
  const { key, quantity } = count.lines[1]!;
  // Writes the figure that is already there, which turns it from a presumed one into a count. When
  // the books then say 7, only formerQuantity follows, while the untouched line of the apples
  // takes 50 for both.
  count.writeQuantity(key, quantity);
  server.shop().records('products').change(pear, { current_stock: 7 });
  await fetching;
  expect(count.lines).toMatchObject([{ formerQuantity: 50, quantity: '50' }, { formerQuantity: 7, quantity }]);
  // This is the line of the pears, so the apples are the only line left.
  count.remove(key);
  count.set({ status: 'approved' });
  // One less than the 50 of the books, so the approved stocktake has to leave 49.
  count.setLine(count.lines[0]!.key, { quantity: '49' });
  await count.save();
  expect(apple().current_stock).toBe(49);
});

test('a count stands beside the stock of its moment, in a stored stocktake too, and a code that is scanned into it changes neither', async () => {
  // Unlike a change at the server alone, this also brings the figure to the till and its
  // catalogue.
  const stock = async (current_stock: number): Promise<void> => {
    server.shop().records('products').change(apple(), { current_stock });
    await download();
    await shared(ProductCatalogue).load();
  };
  await stock(100);
  const draft = new DocumentForm(checkRule, null, place);
  await draft.takeCode(String(apple().barcode));
  await draft.save();

  await stock(80);
  // Stored when the stock was 100; the 80 that the till knows by now must not get into the line.
  const stored = new DocumentForm(checkRule, server.shop().records('inventory_checks').get(1)!, place);
  await expect.poll(() => stored.lines.length).toBe(1);
  const { key } = stored.lines[0]!;
  /** The keys of a scanner, and how the keyboard takes them out again. */
  const scanInto = (count: string): void => {
    // remember() notes the state before the keys arrive, and the function it gives back restores
    // it. With 100 the field passes through 1006 and 10069 and ends at 100, and none of that may
    // count as typing.
    const putBack = stored.remember();
    for (const quantity of [`${count}6`, `${count}69`, count]) stored.writeQuantity(key, quantity);
    putBack();
  };
  scanInto('100');
  await fetchBooks(stored);
  expect([stored.isUnsaved, stored.lines]).toMatchObject([false, [{ formerQuantity: 100, quantity: '100' }]]);
  // Prepared yesterday: what the books said is no count.
  await stored.takeCode(String(apple().barcode));
  // Now it is a count, made while the till knows a stock of 80, so 80 becomes its formerQuantity.
  stored.writeQuantity(key, '80');
  // Five more leave the shelf after the count; the line must go on standing beside 80.
  await stock(75);
  scanInto('80');
  expect(stored.lines).toMatchObject([{ formerQuantity: 80, quantity: '80' }]);
  // Counted 80 where the books said 80 is a difference of nothing, so the approval leaves the
  // present stock of 75 alone.
  stored.set({ status: 'approved' });
  await stored.save();
  expect(apple().current_stock).toBe(75);
});

// The number that ends each row is the answer given in the dialog: 7 takes the last figure alone,
// 19 takes 12 + 7.
test.each([
  ['inventory_check', 'weight', checkRule, 19],
  ['inventory_loss', 'weight', lossRule, 7],
  ['inventory_loss', 'normal', lossRule, 19],
] as const)('%s, goods of the type %s: of what lay in two places, or came in two boxes, somebody says whether both count', async (type, product_type, rule, stored) => {
  await shared(ProductCatalogue).load();
  navigator().replaceAll('/inventory');
  const form = new DocumentForm(rule as unknown as typeof lossRule, null, place);
  form.set({ reason: '烂' });
  const { barcode, product_name } = server.shop().records('products').find({ product_type })!;
  for (const quantity of ['0', '12', '7']) {
    await form.takeCode(String(barcode));
    const { key } = form.lines[0]!;
    // The 69 stands for the first keys of a scanned code that landed in the field; put back, it
    // must not appear among the figures.
    const putBack = form.remember();
    form.writeQuantity(key, '69');
    putBack();
    form.writeQuantity(key, quantity);
  }
  const [line] = form.lines;
  // Until somebody has answered, the form reckons with the whole sum of 19 and not with the 7 in
  // the field; the 0 adds nothing and isn't listed.
  expect([form.quantity, difference(line!)]).toEqual([19, 19 - line!.formerQuantity]);
  // save() waits for the answer to its question, so it is awaited only after the dialog is closed.
  const saving = form.save();
  await expect.poll(() => navigator().top?.asked?.props).toMatchObject({ sums: [{ text: `${String(product_name)}: 12 + 7 = 19`, quantities: ['7', '19'] }] });
  navigator().top!.close(new Map([[line!.key, String(stored)]]));
  await saving;
  const [record] = server.shop().records(type === 'inventory_loss' ? 'inventory_losses' : 'inventory_checks').all();
  expect(linesOf(documentKinds[type], record!)).toMatchObject([{ quantity: stored }]);

  // A draft is gone on with, or what it expected has come in two boxes.
  const draft = new DocumentForm(rule as unknown as typeof lossRule, record!, place);
  await expect.poll(() => draft.lines.length).toBe(1);
  for (const quantity of ['5', '4']) {
    await draft.takeCode(String(barcode));
    draft.writeQuantity(draft.lines[0]!.key, quantity);
  }
  void draft.save();
  // The stored figure now comes first, and may have been only expected. The choices are therefore
  // 4 alone, 5 + 4 = 9 without it, and all together, which is 28 for a stored 19 and 16 for a
  // stored 7.
  await expect.poll(() => navigator().top?.asked?.props).toMatchObject({ sums: [{ quantities: ['4', '9', String(stored + 9)] }] });
});

test('the labels of packs add up, and part of a name that is typed for a code searches for its goods', async () => {
  server.shop().records('products').change(apple(), { product_name: '苹果（大）' });
  await download();
  await shared(ProductCatalogue).load();
  navigator().replaceAll('/inventory');
  const form = new DocumentForm(lossRule, null, place);
  const { id, plu_code, retail_price, product_name } = apple();
  // A label for half the price of one unit stands for a quantity of 0.5, so the two of them make
  // 1.
  const label = inStoreCode(String(plu_code), Number(retail_price) / 2)!;
  for (const code of [label, label]) await form.takeCode(code);
  expect(form.lines).toMatchObject([{ productId: id, quantity: '1' }]);
  // Typed with narrow brackets, while the name has wide ones; the search has to open with the wide
  // ones.
  const typing = form.takeTyped('果(大)');
  await expect.poll(() => navigator().top?.asked?.props).toMatchObject({ search: '果（大）', chosen: [] });
  // Another crate of them.
  navigator().top!.close([{ productId: id, name: product_name, barcode: '', code: '', unit: '斤', price: 5, wholesalePrice: 0, retailPrice: 5, costPrice: 0, stock: 8 }]);
  // takeTyped() gives back the key of the line it has changed, and the picked goods add one to the
  // 1 from the labels.
  expect([await typing, form.lines]).toMatchObject([form.lines[0]!.key, [{ quantity: '2' }]]);
});

test('a second code stands for its main product, in the unit of that, and both make one line; a delivery names each', async () => {
  const products = server.shop().records('products');
  const main = products.change(apple(), { barcode: '6900000000048', unit: 'kg', product_type: 'weight', wholesale_price: 0, current_stock: 40 });
  // Tied to the main product by master_product_barcode, with a unit, a price and a stock of its
  // own.
  const second = products.add({ product_name: '苹果(新包装)', barcode: '6900000000055', unit: '斤', product_type: 'weight', retail_price: 5, purchase_price: 5, current_stock: 7, status: 1, master_product_barcode: main.barcode });
  await download();
  await shared(ProductCatalogue).load();
  // Two 斤 make a kilogram, so 5 for a 斤 is 10.00 for a kg. By the same measure the ten 斤 of the
  // inbound at the end come back as 5 kg.
  const line = { productId: main.id, barcode: main.barcode, unit: 'kg', price: '10.00' };
  const picked = { productId: second.id, name: '苹果(新包装)', barcode: String(second.barcode), code: '', unit: '斤', price: 5, wholesalePrice: 0, retailPrice: 5, costPrice: 5, stock: 7 };
  navigator().replaceAll('/inventory');
  for (const rule of [checkRule, lossRule, returnRule, orderRule] as unknown as (typeof lossRule)[]) {
    const [scanned, chosen] = [new DocumentForm(rule, null, place), new DocumentForm(rule, null, place)];
    // Three scans of two codes, the second code first, so that the line can't owe its unit to the
    // main product having come before.
    for (const code of [second.barcode, main.barcode, second.barcode]) await scanned.takeCode(String(code));
    await pick(chosen, [picked, { ...picked, productId: main.id, barcode: main.barcode }]);
    expect([rule.type, scanned.lines, chosen.lines]).toMatchObject([rule.type, [line], [line]]);
    // The count is one of all that lies there.
    const counted = { name: main.product_name, formerQuantity: 40, quantity: '40' };
    if (rule.type === 'inventory_check') expect([scanned.lines, chosen.lines]).toMatchObject([[counted], [counted]]);
  }
  const delivery = new DocumentForm(inboundRule(new SupplierPrices()), null, place);
  for (const code of [second.barcode, main.barcode]) await delivery.takeCode(String(code));
  // A delivery keeps each code as its own product, with the unit and the price it is bought in.
  expect(delivery.lines).toMatchObject([{ productId: second.id, unit: '斤', price: '5.00' }, { productId: main.id }]);
  // It came to lie in the stock of the main product, and leaves from there.
  expect(linesOfInbound({ products: [{ product_id: second.id, quantity: 10, unit_price: 5 }] })).toMatchObject([{ ...line, quantity: '5', formerQuantity: 5 }]);
});

test('a second code without a cost or a wholesale price of its own has that of its main product, whichever is scanned or picked first', async () => {
  const products = server.shop().records('products');
  const main = products.change(apple(), { barcode: '6900000000048', unit: 'kg', product_type: 'weight', retail_price: 30, wholesale_price: 25.5, purchase_price: 17, cost_price: 17 });
  // Has no wholesale, purchase or cost price; only the retail price is its own.
  const second = products.add({ product_name: '苹果', barcode: '6900000000055', unit: '斤', product_type: 'weight', retail_price: 15, status: 1, master_product_barcode: main.barcode });
  await download();
  await shared(ProductCatalogue).load();
  // A wholesale or cost price of 0 stands for none here, and must not end up as the price of the
  // line.
  const picked = { productId: second.id, name: '苹果', barcode: '6900000000055', code: '', unit: '斤', price: 15, wholesalePrice: 0, retailPrice: 15, costPrice: 0, stock: 0 };
  navigator().replaceAll('/inventory');
  // A return to the supplier goes by the cost of 17, an order and a customer's return by the
  // wholesale price of 25.50.
  for (const [rule, price] of [[returnRule, '17.00'], [orderRule, '25.50'], [customerReturnRule, '25.50']] as unknown as [typeof lossRule, string][]) {
    const [scanned, chosen] = [new DocumentForm(rule, null, place), new DocumentForm(rule, null, place)];
    for (const { barcode } of [second, main]) await scanned.takeCode(String(barcode));
    await pick(chosen, [picked]);
    expect([rule.type, scanned.lines, chosen.lines]).toMatchObject([rule.type, [{ quantity: '2', price }], [{ quantity: '1', price }]]);
  }
});

test('goods that are picked for a stocktake have this till learn of a stock that it has missed; without any, nothing is fetched', async () => {
  await shared(ProductCatalogue).load();
  // Only the server knows of the 80 at first; nothing is downloaded before the goods are picked.
  const { id, product_name: name, barcode, unit } = server.shop().records('products').change(apple(), { current_stock: 80 });
  // Marks where the requests of this test begin, so that the check at the end leaves out those of
  // the opening download.
  const asked = server.requests.length;
  const form = new DocumentForm(checkRule, null, place);
  navigator().replaceAll('/inventory');
  // Dismissed without goods.
  await pick(form);
  await pick(form, [{ productId: id, name, barcode, code: '', unit, price: 5, wholesalePrice: 0, retailPrice: 5, costPrice: 0, stock: 80 }]);
  // The stock is fetched behind the picking, so the count is written only once the till has
  // learned of it.
  await expect.poll(() => shared(ProductCatalogue).findById(id)?.stock).toBe(80);
  form.writeQuantity(form.lines[0]!.key, '80');
  expect(form.lines).toMatchObject([{ formerQuantity: 80, quantity: '80' }]);
  // The whole shop is listed without a search.
  expect(server.requests.slice(asked).filter(({ path, query }) => path.endsWith('products.php') && !query.search)).toEqual([]);
});

test('what others have written on a stored document meanwhile is not written over, by a form that comes back after a lost answer either', async () => {
  const form = new DocumentForm(lossRule, null, place);
  await form.takeCode(String(apple().barcode));
  form.set({ reason: '烂' });
  await form.save();
  const row = losses().get(1)!;
  // Waits until the stored document is loaded, so that each form knows the state it started from.
  const open = async (props: object = {}): Promise<typeof form> => {
    const opened = new DocumentForm(lossRule, row, { ...place, ...props });
    await expect.poll(() => opened.isBusy).toBe(false);
    return opened;
  };
  /** Answers whether the form still waits to be saved, and how much the server has. */
  const save = async (edited: typeof form, quantity: string): Promise<unknown[]> => {
    edited.setLine(edited.lines[0]!.key, { quantity });
    await edited.save();
    return [edited.isUnsaved, ...linesOf(documentKinds.inventory_loss, losses().get(1)!).map((line) => line.quantity)];
  };
  // All three start from the same stored state, with a quantity of 1; whichever saves later has to
  // notice what the others did.
  const [here, there, lost] = [await open(), await open(), await open()];
  const rule = changeRules.updateDocument!;
  rule.lostAfter = 0;
  // The rules are shared by all tests of this file, so the changed one is put back whatever the
  // outcome.
  onTestFinished(() => void delete rule.lostAfter);
  // Lets the detail be read normally until the update has gone out, and fail from then on, so the
  // till can't find out whether it arrived.
  const isSent = () => server.requests.some(({ action }) => action === 'updateInventoryLoss');
  server.fail('drop', { action: 'updateInventoryLoss' });
  server.fail({ status: 503 }, { action: 'getInventoryLossDetail', when: isSent });
  // The form no longer waits to be saved, although the server still has 1: the change is left
  // undecided and is settled below.
  expect(await save(lost, '3')).toEqual([false, 1]);
  const [undecided] = await settleChanges();
  server.heal();
  const change = await decideChange(undecided!.no, false);

  expect(await save(there, '4')).toEqual([false, 4]);
  // This form was opened before the 4 was stored, so its 2 is refused, and keep() doesn't take
  // care of it either.
  expect([await save(here, '2'), here.keep()]).toEqual([[true, 4], false]);
  navigator().replaceAll('/inventory');
  void reopenDocument(change!);
  await expect.poll(() => navigator().top?.kind).toBe('dialog');
  // `opened` goes along with `sent`, so the form that comes back is measured by the state its
  // writer saw and not by today's.
  const { sent, opened } = navigator().top!.asked!.props as Partial<DocumentProps>;
  // Nothing can be fetched while the form comes back, so it has only what it was handed; its save
  // must still not replace the 4.
  server.fail({ status: 503 });
  const again = await open({ sent, opened });
  server.heal();
  expect(await save(again, '3')).toEqual([true, 4]);
  // Whoever has seen it may change it.
  expect(await save(await open(), '2')).toEqual([false, 2]);
});

test('goods that are off sale go back to their supplier from their own stock, approved at once', async () => {
  // Changed before the download, so the till knows these goods as off sale with a stock of 8.
  const { id, barcode, current_stock } = server.shop().records('products').change(apple(), { status: 0, current_stock: 8 });
  await download();
  const form = new DocumentForm(returnRule, null, place);
  await form.takeCode(String(barcode));
  // Scanned first: they stay when their supplier is chosen.
  chooseSupplier(form, { id: 1, name: '绿源' });
  // Approving makes the goods leave at once, so the stock must fall from 8 to 7.
  form.set({ status: 'approved' });
  await form.save();
  expect(server.shop().records('purchase_returns').all()).toMatchObject([{ details: [{ product_id: id, return_quantity: 1 }] }]);
  expect(apple().current_stock).toBe(Number(current_stock) - 1);
});

test('a document that waits for the data sync does not reach the shop that logs in meanwhile; closed by then, it comes back as it was typed to the shop that wrote it', async () => {
  const neighbour = { merchantId: '100002', phone: '13900139000', password: '654321', name: '二店' };
  server.openShop(neighbour);
  const form = new DocumentForm(lossRule, null, place);
  await form.takeCode(String(apple().barcode));
  form.set({ reason: '烂' });
  let end!: () => void;
  // Holds a full exchange open until end() is called, which keeps the save below waiting for as
  // long as the test needs.
  const exchange = shared(SyncManager).exclusive('full', () => new Promise<void>((resolve) => (end = resolve))).catch(() => undefined);
  const saving = form.save();
  await expect.poll(() => form.isBusy).toBe(true);
  // The form is closed while its save still waits, so what was written can only come back by way
  // of a notice.
  form.dispose();
  await shared(AuthService).logout();
  expect(await shared(AuthService).loginWithPhone(neighbour.phone, neighbour.password)).toMatchObject({ success: true });
  // The save goes on only now, when the neighbour is logged in. Neither shop may receive the loss,
  // and the neighbour may not be offered it.
  end();
  await Promise.all([exchange, saving]);
  const offers = () => shared(Notices).current.filter(({ action }) => action);
  expect([losses().size, server.shop(neighbour.merchantId).records('inventory_losses').size, offers().length]).toEqual([0, 0, 0]);
  await shared(AuthService).logout();
  await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
  // The offer appears once the shop that wrote the document is logged in again.
  await expect.poll(offers).toHaveLength(1);
  navigator().replaceAll('/inventory');
  shared(Notices).answer(offers()[0]!);
  await expect.poll(() => navigator().top?.asked?.props).toMatchObject({ sent: { loss_reason: '烂', products: [{ loss_quantity: 1 }] } });
});

test('what the shop knows counts at once, however long another code is looked up', async () => {
  server.fail({ delay: 1500 }, { path: 'barcode-client.php' });
  // The catalogue has to be loaded first, so that the apples are found without asking anybody.
  await shared(ProductCatalogue).load();
  const form = new DocumentForm(orderRule, null, place);
  // Kept waiting by the delayed answer while the apples are scanned.
  const looking = form.takeCode('6921000177804');
  void form.takeCode(String(apple().barcode));
  void form.takeCode(String(apple().barcode));
  // Read without any wait in between: both apples already count, and the other code is still
  // listed as sought.
  expect([form.lines.map(({ quantity }) => quantity), form.sought]).toEqual([['2'], ['6921000177804']]);
  await expect.poll(() => navigator().top?.kind).toBe('dialog');
  // Answers the question for the unknown code with a name, which becomes that of the new line.
  navigator().top!.close('冻干草莓');
  await looking;
  expect([form.lines.map(({ name }) => name), form.sought]).toEqual([[apple().product_name, '冻干草莓'], []]);
  // Whoever has left the document may sell by then, and finds it as it was.
  form.set({ customer: { id: 1, name: '小饭馆' } });
  form.setLine(form.lines[1]!.key, { price: '9' });
  const late = form.takeCode('6921000177811');
  const saving = form.save();
  // Left while a code is still looked up and the save is under way; no dialog may then open over
  // whatever comes next.
  form.dispose();
  await Promise.all([late, saving]);
  expect(navigator().top?.kind).not.toBe('dialog');
});

test('a stocktake that is saved with an expired login comes back as it was counted, once its writer has logged in', async () => {
  navigator().replaceAll('/inventory');
  const form = new DocumentForm(checkRule, null, place);
  await form.takeCode(String(apple().barcode));
  form.writeQuantity(form.lines[0]!.key, '41.5');
  form.set({ remark: '冷库' });
  // From here on the server refuses the login this till still holds, so the save can't go through.
  server.expireTokens();
  // Not awaited, as it runs into the question and the login that follow.
  void form.save();
  await expect.poll(() => navigator().top?.name).toBe('ConfirmDialog');
  navigator().top!.close(true);
  await expect.poll(() => navigator().top?.name).toBe('/login');
  expect(await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password)).toMatchObject({ success: true });
  navigator().replaceAll('/pos');
  // Back at the till the document is offered without anybody asking for it.
  await expect.poll(() => navigator().top?.kind).toBe('dialog');
  const { sent } = navigator().top!.asked!.props as { sent: JsonRecord };
  // Built from `sent` alone, without a stored row, as the stocktake has never reached the server.
  const again = new DocumentForm(checkRule, null, { ...place, sent });
  await expect.poll(() => again.isBusy).toBe(false);
  expect(again.lines).toMatchObject([{ quantity: '41.5', unit: apple().unit }]);
  await again.save();
  expect(server.shop().records('inventory_checks').all()).toMatchObject([{ remark: '冷库', details: [{ actual_quantity: 41.5 }] }]);
});
