/*
 * Runs ShelfLabelState against three products that are written to the till's database and then
 * loaded into the catalogue; the load must come last, since the goods are searched there. The
 * printing tests replace printProductLabel, and the last one the clock as well, so the print job
 * itself takes part. Reads that the state starts without returning a promise are awaited by
 * polling.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { LabelFields } from '../../services/labels/label-data';
import { LabelPrintHelper, type LabelPrintResult } from '../../services/labels/label-print-helper';
import { dayBefore } from '../../services/labels/shelf-tag-goods';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Notices } from '../../services/shell/notices';
import { shared } from '../../utils/registry';
import { ShelfLabelState } from './shelf-label-state';

/**
 * Created ten minutes after midnight today unless told otherwise. The juice dates from ten minutes
 * before midnight, with a space for the T, so a filter for today has to cut between the two in
 * both spellings.
 */
const product = (id: number, product_name: string, more = {}) => database().insert('products', { id, merchant_id: 12, product_name, retail_price: 1, created_at: `${dayBefore(0)}T00:10:00.000`, ...more });

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
  await product(1, '苹果', { barcode: '690', category_id: 5, supplier_name: '绿源' });
  await product(2, '苹果汁', { barcode: '6901', created_at: `${dayBefore(1)} 23:50:00` });
  await product(3, '梨', { barcode: '693', category_id: 5 });
  await shared(ProductCatalogue).load();
});

/**
 * Orders come in the order in which products were first added, so the lists below check that too.
 */
const ordered = ({ orders }: ShelfLabelState) => orders.map(({ product, count }) => [product.name, count]);
const names = ({ goods }: ShelfLabelState) => goods.map(({ name }) => name);
/**
 * The kind of the latest notice, or undefined if there is none.
 */
const told = () => shared(Notices).current.at(-1)?.kind;

// Each choice builds on the one before: the supplier filter still has 'created' and 0 days, and
// leaves out the pear, which shares category 5 but has no supplier.
test('goods are found by their day, category and supplier, and by a document that they came with', async () => {
  const state = new ShelfLabelState();
  expect(names(state)).toEqual(['梨', '苹果汁', '苹果']);
  state.choose({ source: 'created', days: 0 });
  expect(names(state)).toEqual(['梨', '苹果']);
  state.choose({ category: 5, supplier: '绿源' });
  expect(names(state)).toEqual(['苹果']);

  // Dated today, because the 0 days chosen above still hold when only the source changes.
  await database().insert('purchase_inbounds', { id: 7, merchant_id: 12, inbound_no: 'RK7', supplier_id: 1, supplier_name: '绿源', inbound_date: '', operator_id: 1, created_at: `${dayBefore(0)} 08:00:00` });
  for (const product_id of [2, 1]) await database().insert('purchase_inbound_items', { inbound_id: 7, product_id });
  state.choose({ source: 'stock_in' });
  await expect.poll(() => state.documents.answer).toMatchObject([{ no: 'RK7', lineCount: 2 }]);
  state.open(state.documents.answer![0]!);
  await expect.poll(() => names(state)).toEqual(['苹果汁', '苹果']);
});

// The searches start together, yet each must add to the count left by the one before: 690 is
// scanned twice and ends at 2. 690 is also the beginning of 6901, but orders only its own product.
// The typed word fits two names, so the sum stays 3.
test('each scan orders a tag for its product, however fast they come; a word that means several orders none', async () => {
  const state = new ShelfLabelState();
  await Promise.all([state.search('690'), state.search('6901'), state.search('690')]);
  expect(ordered(state)).toEqual([['苹果', 2], ['苹果汁', 1]]);
  state.type(' 苹果 ');
  await state.searchTyped();
  expect([state.text, names(state), state.tagCount]).toEqual(['', ['苹果汁', '苹果'], 3]);

  // The field is empty by now, so choosing nothing new drops the last search and brings all three
  // goods back. Of the three ticked, only the pear is added; the other two keep their counts.
  state.choose({});
  state.tick(state.goods, true);
  state.addTicked();
  expect(ordered(state)).toEqual([['苹果', 2], ['苹果汁', 1], ['梨', 1]]);
  const [apple, juice] = state.orders;
  state.order(apple!.product, 6_901_234_567_890);
  state.order(juice!.product, 0);
  expect([ordered(state), told()]).toEqual([[['苹果', 2], ['梨', 1]], 'warning']);
});

// The first run fails on both tags and keeps the order. The second prints 9.90 although the apple
// was ordered at 1.00, so the price must be looked up at printing, not taken from the order.
test('every tag says what its product costs by then; a list with failures stays', async () => {
  const printed: LabelFields[] = [];
  let answer: LabelPrintResult = { success: false, message: '' };
  vi.spyOn(shared(LabelPrintHelper), 'printProductLabel').mockImplementation(async (fields) => {
    printed.push(fields);
    return answer;
  });
  const state = new ShelfLabelState();
  await state.search('690');
  await state.search('690');
  await state.print();
  expect([ordered(state), told()]).toEqual([[['苹果', 2]], 'warning']);

  // The new price counts once the catalogue is loaded again. The clear during the run has to be
  // ignored; the list empties only after success.
  await database().execute('UPDATE products SET retail_price = 9.9 WHERE id = 1');
  await shared(ProductCatalogue).load();
  answer = { success: true };
  const run = state.print();
  await expect.poll(() => state.isPrinting).toBe(true);
  state.clear();
  await run;
  expect(printed.map(({ price }) => price)).toEqual(['1.00', '1.00', '9.90', '9.90']);
  expect([ordered(state), told()]).toEqual([[], 'success']);
});

test('hundreds of tags do not wait one by one for a printer that is switched off', async () => {
  // Each attempt moves the clock on by 20 seconds without real waiting. The true clock is bound
  // before the spy is set, or the replacement would call itself. Of 300 tags only two are tried,
  // and the order stays for another run.
  let [waited, tries] = [0, 0];
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() + waited);
  vi.spyOn(shared(LabelPrintHelper), 'printProductLabel').mockImplementation(async () => {
    [waited, tries] = [waited + 20_000, tries + 1];
    return { success: false, message: '' };
  });
  const state = new ShelfLabelState();
  await state.search('690');
  state.order(state.orders[0]!.product, 300);
  await state.print();
  expect([tries, ordered(state), told()]).toEqual([2, [['苹果', 300]], 'warning']);
});
