import { beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Control, Fault } from '../../../demo/control';
import { openShop } from '../../../test/shop';
import type { JsonRecord } from '../../models/read-json';
import { shared } from '../../utils/registry';
import { changeRules } from '../sync/change-rules';
import { approveDocument, deleteDocument, saveDocument } from './document-changes';
import { documentKinds, type DocumentLine, type DocumentType, facts, idOf, linesOf, partyOf, statusOf } from './document-kinds';
import { InventoryService } from './inventory-service';
import { type Bill, payBills, readBills, sharesOf } from './pay-bills';

let server: Control;
beforeEach(async () => void (server = await openShop()));

const inventory = (): InventoryService => shared(InventoryService);
const products = () => server.shop().records('products');
const inboundOf = (supplier_id: number, quantity = 10, more = {}) => ({
  supplier_id, supplier_name: '绿源', inbound_date: '2026-12-01', audit_status: 'approved', status: '已审核', remark: '',
  products: [{ id: 1, product_id: 1, product_name: '苹果', barcode: '', quantity, unit_price: 2, total_price: quantity * 2 }], ...more,
});

test.each<[Fault | null, string, number]>([
  [null, 'done', 1],
  ['lose-answer', 'done', 1],
  ['cut-json', 'done', 1],
  [{ status: 500, body: { success: false, message: '盘点已锁定' } }, 'refused', 0],
])('a stocktake whose saving meets %j ends as %s, and stands at the server %d times', async (fault, state, count) => {
  const apple = products().get(1)!;
  const body = { check_date: '2026-12-01', check_type: 'partial', audit_status: 'approved', remark: '', products: [{ id: 1, product_name: '苹果', stock_quantity: apple.current_stock, actual_quantity: 2.5, retail_price: 6 }] };
  if (fault) server.fail(fault, { action: 'addInventoryCheck', times: 1 });
  const outcome = await saveDocument('1', 'inventory_check', null, body);
  expect([outcome.state, server.shop().records('inventory_checks').size]).toEqual([state, count]);
  if (!count) return expect(outcome).toMatchObject({ message: '盘点已锁定' });
  expect(products().get(1)!.current_stock).toBe(2.5);
  const kind = documentKinds.inventory_check;
  const { rows } = await inventory().list(kind.list, { page: 1 });
  const detail = await inventory().detail(kind.detail, idOf(rows[0]!));
  expect([statusOf(kind, rows[0]!), facts(kind, detail).date]).toEqual(['approved', '2026-12-01']);
  expect(linesOf(kind, detail)).toMatchObject([{ productId: 1, name: '苹果', quantity: 2.5, price: 6, formerQuantity: Number(apple.current_stock) }]);
  // Nobody changes it any more, and a second approval changes nothing.
  const stored = { id: idOf(detail)!, number: facts(kind, detail).number };
  expect(await saveDocument('2', 'inventory_check', stored, { id: stored.id, ...body })).toEqual({ state: 'refused', message: 'inventory.approved_no_edit', isOutdated: true });
  expect(await deleteDocument('3', 'inventory_check', stored)).toEqual({ state: 'refused', message: 'inventory.approved_no_delete' });
  expect(await approveDocument('4', 'inventory_check', stored)).toMatchObject({ state: 'done' });
});

test('a delivery whose answer is lost is found again, though the server lists its goods in another order', async () => {
  const [apple, pear] = [{ product_id: 1, product_name: '苹果', quantity: 2, unit_price: 3 }, { product_id: 3, product_name: '梨', quantity: 2, unit_price: 3 }];
  const body = inboundOf(1, 0, { products: [apple, pear] });
  server.fail('lose-answer', { action: 'addPurchaseInbound', times: 1 });
  server.fail({ status: 200, body: { success: true, data: { ...body, id: 1, details: [pear, apple] } } }, { action: 'getPurchaseInboundDetail' });
  expect(await saveDocument('1', 'purchase_inbound', null, body)).toMatchObject({ state: 'done' });
});

test.each<[type: DocumentType, line: JsonRecord, read: Partial<DocumentLine>]>([
  // A draft of the office's, with goods that the shop does not know.
  ['purchase_return', { id: 2, product_id: null, product_name: '散装米', return_quantity: 1 }, { productId: null, quantity: 1 }],
  ['inventory_check', { id: 2, product_name: '梨', actual_quantity: 1 }, { productId: 2 }],
  ['wholesale_order', { product_id: 2, price: 8, cost_price: 5, quantity: 1 }, { price: 8 }],
  ['wholesale_return', { product_id: 2, price: 8, cost_price: 5, return_quantity: 1 }, { price: 8 }],
  ['purchase_return', { product_id: 2, price: 8, cost_price: 5, return_quantity: 1 }, { price: 5 }],
])('a line of a %s %j is read as %j', (type, line, read) => {
  expect(linesOf(documentKinds[type], { details: [line] })).toMatchObject([read]);
});

test.each<[there: readonly number[], state: string]>([
  [[2, 1], 'done'],
  [[1, 1], 'refused'],
  [[1, 2, 3], 'refused'],
  // What is sent has arrived before, though nobody knew.
  [[3], 'done'],
])('lines that stood as 1 and 2 when they were opened, and stand as %j by now, are changed: %s', async (there, state) => {
  const linesWith = (quantities: readonly number[]) => quantities.map((loss_quantity) => ({ product_id: 1, product_name: '苹果', loss_quantity, unit_price: 6 }));
  const kind = documentKinds.inventory_loss;
  const { id } = server.shop().records('inventory_losses').add({ loss_no: 'BS1', audit_status: 'draft', details: linesWith(there) });
  const stored = { id, number: 'BS1', opened: linesOf(kind, { details: linesWith([1, 2]) }) };
  expect(await saveDocument('1', kind.type, stored, { id, audit_status: 'draft', products: linesWith([3]) })).toMatchObject({ state });
});

test('a loss is approved once, whatever becomes of the answer, and what is gone is deleted', async () => {
  const stock = Number(products().get(1)!.current_stock);
  const body = { loss_date: '2026-12-01', loss_reason: '烂', audit_status: 'draft', remark: '', products: [{ product_id: 1, product_name: '苹果', loss_quantity: 1.5, retail_price: 6 }] };
  const kind = documentKinds.inventory_loss;
  for (const no of ['1', '2']) expect(await saveDocument(no, kind.type, null, body)).toMatchObject({ state: 'done' });
  const [first, second] = (await inventory().list(kind.list, { page: 1 })).rows.map((row) => ({ id: idOf(row)!, number: facts(kind, row).number }));
  server.fail('lose-answer', { action: 'auditInventoryLoss', times: 1 });
  expect(await Promise.all([approveDocument('3', kind.type, first!), approveDocument('4', kind.type, first!)])).toMatchObject([{ state: 'done' }, { state: 'done' }]);
  expect(products().get(1)!.current_stock).toBeCloseTo(stock - 1.5, 3);
  server.fail('lose-answer', { action: 'deleteInventoryLoss', times: 1 });
  expect([await deleteDocument('5', kind.type, second!), await deleteDocument('6', kind.type, second!)]).toMatchObject([{ state: 'done' }, { state: 'done' }]);
  expect(server.shop().records('inventory_losses').size).toBe(1);
  // A list that is searched by other words does not say that a document is gone.
  expect(await saveDocument('7', kind.type, null, body)).toMatchObject({ state: 'done' });
  const third = server.shop().records('inventory_losses').all().at(-1)!;
  expect(third.loss_no).not.toBe(second!.number);
  server.fail({ status: 200, body: { success: true, data: { records: [], total: 0 } } }, { action: 'getInventoryLosses' });
  expect(await deleteDocument('8', kind.type, { id: third.id, number: String(third.loss_no) })).toMatchObject({ state: 'done' });
  expect(server.shop().records('inventory_losses').size).toBe(1);
});

test('one amount is shared out in whole cents, and a bill is never paid twice', async () => {
  const bill = (id: number, total: number): Bill => ({ id, number: '', date: '', total, paid: 0 });
  expect(sharesOf([bill(1, 10_000), bill(2, 30_000)], 20_000)).toEqual([5000, 15_000]);
  expect(sharesOf([bill(1, 10_000), bill(2, 30_000)], 50_000)).toEqual([10_000, 40_000]);
  expect(sharesOf([bill(1, 1000), bill(2, 1000), bill(3, 1000)], 1000)).toEqual([333, 333, 334]);
  // Six cents are missing: nobody is paid too much.
  const shares = sharesOf(Array.from({ length: 10 }, (_, id) => bill(id, 10_000)), 99_994);
  expect([Math.max(...shares), shares.reduce((sum, share) => sum + share, 0)]).toEqual([10_000, 99_994]);
  // Nothing is owed any more: all of it is paid in advance.
  expect(sharesOf([bill(1, 0), bill(2, 0)], 1000)).toEqual([0, 1000]);

  for (const [no, quantity] of [['1', 5], ['2', 15]] as const) expect(await saveDocument(no, 'purchase_inbound', null, inboundOf(7, quantity))).toMatchObject({ state: 'done' });
  const bills = await readBills('purchase', 7);
  const payment = { side: 'purchase', party: 7, bills, amount: 20, method: 'cash', remark: '' } as const;
  server.fail('lose-answer', { action: 'addInboundPayment', times: 1 });
  expect(await payBills(payment)).toEqual({ state: 'done' });
  expect((await readBills('purchase', 7)).map(({ paid }) => paid)).toEqual([500, 1500]);
  // Pressed once more over the old figures, it shows the new ones.
  expect(await payBills(payment)).toMatchObject({ state: 'changed', bills: [{ paid: 500 }, { paid: 1500 }] });
  expect(server.timesApplied('addInboundPayment')).toBe(2);
});

/** What nobody answers is no longer on its way. */
function giveUpAtOnce(kind: 'payBill' | 'updateDocument'): void {
  changeRules[kind]!.lostAfter = 0;
  onTestFinished(() => void delete changeRules[kind]!.lostAfter);
}

test('a payment that was found out late does not pass for the next one of the same bill', async () => {
  const bills = server.shop().records('purchase_inbounds');
  const { id } = bills.add({ supplier_id: 1, total_amount: 100, paid_amount: 0, audit_status: 'approved' });
  const pay = async (amount: number) => payBills({ side: 'purchase', party: 1, bills: await readBills('purchase', 1), amount, method: 'cash', remark: '' });
  giveUpAtOnce('payBill');
  server.fail('lose-answer', { action: 'addInboundPayment', times: 1 });
  server.fail({ status: 503 }, { action: 'getSupplierBillDetails', when: () => bills.get(id)!.paid_amount === 40 });
  expect(await pay(40)).toMatchObject({ state: 'unknown' });
  server.heal();
  expect([await pay(60), bills.get(id)!.paid_amount]).toMatchObject([{ state: 'changed', bills: [{ paid: 4000 }] }, 40]);
  expect([await pay(60), bills.get(id)!.paid_amount]).toEqual([{ state: 'done' }, 100]);
});

test('a changed day that was lost on its way is not reported as saved', async () => {
  const body = { loss_date: '2026-12-01', loss_reason: '烂', audit_status: 'draft', remark: '', products: [{ product_id: 1, product_name: '苹果', loss_quantity: 1, retail_price: 6 }] };
  expect(await saveDocument('1', 'inventory_loss', null, body)).toMatchObject({ state: 'done' });
  const { id, loss_no } = server.shop().records('inventory_losses').all()[0]!;
  giveUpAtOnce('updateDocument');
  server.fail('drop', { action: 'updateInventoryLoss', times: 1 });
  const change = (no: string) => saveDocument(no, 'inventory_loss', { id, number: String(loss_no) }, { ...body, id, loss_date: '2026-12-05' });
  expect([await change('2'), await change('3')]).toMatchObject([{ state: 'refused' }, { state: 'done' }]);
});

test.each<[data: unknown, total: number]>([
  [[{ id: 1 }, { id: 2 }], 5],
  [{ list: [{ id: 1 }, { id: 2 }] }, 5],
  [{ records: [{ id: 1 }, { id: 2 }], total: 40 }, 40],
  [{ records: [{ id: 1 }, null] }, 3],
])('%j is the second page of a list; without a total, a full one may have another behind it', async (data, total) => {
  server.fail({ status: 200, body: { success: true, data } }, { action: 'getPurchaseReturns', times: 1 });
  expect(await inventory().list('getPurchaseReturns', { page: 2, size: 2 })).toMatchObject({ rows: [{ id: 1 }, ...(total > 3 ? [{ id: 2 }] : [])], total });
});

test.each<[Fault, string]>([
  [{ status: 200, body: { success: true, data: { records: null, total: 3 } } }, '服务器返回的数据无法识别'],
  [{ status: 404, body: { success: false, message: '供应商已停用' } }, '供应商已停用'],
  [{ status: 500, body: { success: false, message: '供应商已停用' } }, '供应商已停用'],
  [{ status: 401, body: { success: false, message: 'token' } }, '未授权，请重新登录'],
])('%j is no list, and says why: %s', async (fault, why) => {
  server.fail(fault, { action: 'getPurchaseReturns', times: 1 });
  await expect(inventory().list('getPurchaseReturns', { page: 1 })).rejects.toThrow(why);
});

test('an order names its wholesale customer, though the server may tell a member besides', () => {
  expect([{ wholesaler_id: 7, customer_id: 0 }, { wholesaler_id: '7', customer_id: 31 }, { wholesaler_id: 0, customer_id: 7 }, { customer_id: 0 }].map(partyOf)).toEqual([7, 7, 7, null]);
});
