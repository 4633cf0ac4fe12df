/*
 * Follows a spreadsheet from its cells to goods that are sold on the till. The first tests read
 * rows alone; the later ones open a shop at a demo server, hand rows to ProductImport with take
 * and send them with start. Many of them put products straight into the server's records after the
 * download, so that the till does not know them yet, or make requests fail at a chosen moment.
 * What counts in the end is what the server holds and the reason told for each row left out.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { LocalizationService } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import { NetworkManager } from '../../sync/network-manager';
import { getProductByBarcode } from '../product-lookups';
import { readImportRows } from './import-rows';
import { ProductImport } from './product-import';
import { readAtServer } from './server-table';

// The faults are compared as texts, so the language has to be loaded before rows are read.
beforeEach(async () => {
  await startTill();
  await shared(LocalizationService).initialize();
});

/**
 * Known words with marks, hints and units around them. 会员价格 contains 价格, a word for the retail
 * price, and must still not be taken for it.
 */
const heads = ['*商品条码', '商品名称(必填)', '会员价格', '零售价（元）', '称重码', '库存'];

// A head with 编号 is no barcode unless it also speaks of 条码 or PLU, and of two barcode columns the
// first counts. The comma in 1,299.00 stands before exactly three digits and is dropped; in 12,5
// it stays and makes the number unreadable. A dash means no price. Gaps, invisible marks and wide
// digits in a barcode are cleaned, but 6.90123E+12 has lost digits for good.
test.each([
  [heads, ['690', '梨', '3', '¥1,299.00', '12.0', '12.7'], { barcode: '690', name: '梨', retailPrice: 1299, pluCode: 12, stock: 12.7, unit: '个', fault: null }],
  [['商品编号', '品名', '会员价格'], ['7', '梨', '3'], { barcode: '', name: '梨', retailPrice: 0 }],
  [['商品编号', '名称', 'Plu编号'], ['7', '梨', '12'], { barcode: '', pluCode: 12 }],
  [['条码', '条码', '名称', '进价', '单价', 'PLU码'], ['1', '2', '梨', '-', '3', ''], { barcode: '1', purchasePrice: null, retailPrice: 3, pluCode: null }],
  [['名称', '售价'], ['梨', '面议'], { fault: '零售价无法识别: 面议' }],
  [['名称', '售价'], ['梨', '12,5'], { fault: '零售价无法识别: 12,5' }],
  [['条码', '名称', '售价'], ['690 1234\u200B５６７', '梨', '3'], { barcode: '6901234567', fault: null }],
  [['条码', '名称', '售价'], ['6.90123E+12', '梨', '3'], { fault: '条码无法识别: 6.90123E+12' }],
  [['名称', '售价', '进价'], ['梨', '3', '-1'], { fault: '进价无法识别: -1' }],
  [['名称', '售价', '进价'], ['钉子', '0.004', '0.001'], { fault: '不足一分，请改用更大的单位（如 斤、百个）' }],
])('heads %s with %s', async (head, cells, row) => {
  // The blank row in between is left out but still counted, so the goods stand in row 3 as they do
  // in the sheet.
  expect(await readImportRows([head, ['', ' '], cells])).toEqual([expect.objectContaining({ rowNumber: 3, ...row })]);
});

async function openOnline() {
  vi.spyOn(console, 'log').mockReturnValue();
  const control = await openShop();
  await shared(LocalizationService).initialize();
  // An import needs the server, and the till notices only after a while that it can reach it.
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  await download();
  return control;
}

/**
 * Rows with an even index have no barcode, those with an odd one have 77 and the index: index 1
 * gives 771, index 2 only the name 进口货2.
 */
const sheet = (count: number) => [heads, ...Array.from({ length: count }, (_, index) => [index % 2 ? `77${index}` : '', `进口货${index}`, '', '5', '', '1'])];

test('what a spreadsheet holds is sold here right after, row by row as the server takes it', async () => {
  const control = await openOnline();
  const work = shared(ProductImport);
  const rows = await readImportRows(sheet(301));
  // Two rows are spoiled in different ways, a price of 0 and a fault from reading. Both must be
  // held back without stopping the other 299.
  rows[0] = { ...rows[0]!, retailPrice: 0 };
  rows[300] = { ...rows[300]!, fault: '零售价无法识别: x' };
  work.take('a.xlsx', rows);
  const result = await work.start();
  // Row numbers are the index plus 2, since the head is row 1: index 0 is row 2 and index 300 is
  // row 302.
  expect(result).toMatchObject({ succeeded: 299, failures: [{ item: { rowNumber: 2 }, reason: '售价必须大于0' }, { item: { rowNumber: 302 }, reason: '零售价无法识别: x' }] });
  expect(control.timesApplied('import')).toBe(1);
  expect(await getProductByBarcode('771')).toMatchObject({ name: '进口货1', price: 5 });
  // Again: only what the shop lacks.
  expect(await work.start()).toMatchObject({ succeeded: 0, failures: [{}, {}] });
  // This one has no barcode by which the server could refuse it, so a second sending would show
  // here as a second product.
  expect(control.shop().records('products').all().filter(({ product_name }) => product_name === '进口货2')).toHaveLength(1);
});

test('a corrected file makes no goods anew that have neither barcode nor number, even where the first could not be fetched; other lists do not matter', async () => {
  const control = await openOnline();
  const failCoupons = () => control.fail({ status: 500 }, { action: 'get_coupons' });
  const work = shared(ProductImport);
  // Leaves 进口货0, 进口货2 and 进口货4. The first is then added once more as row 9, since two rows of one
  // sheet may share a name.
  const rows = (await readImportRows(sheet(5))).filter(({ barcode }) => !barcode);
  rows.push({ ...rows[0]!, rowNumber: 9 });
  work.take('a.xlsx', rows);
  failCoupons();
  // The condition is asked at each request: products can be fetched until the import is applied
  // and not after, so the till does not learn what it has just brought in.
  control.fail({ status: 500 }, { path: 'products.php', action: '', when: () => control.timesApplied('import') > 0 });
  await work.start();
  // As after a new start of the program.
  const another = new ProductImport();
  another.take('a.xlsx', rows);
  // Without the server's list nobody can tell whether the goods are there already, so nothing may
  // be sent.
  await expect(another.start()).rejects.toThrow('无法与服务器核对');
  control.heal();
  // heal ends all faults, so the one for the coupons is set again; a failed list of coupons must
  // not hold up the import.
  failCoupons();
  work.take('b.xlsx', [...rows, { ...rows[0]!, rowNumber: 10, name: '新来的' }]);
  const isThere = { reason: '店里已有同名商品，没有重复导入' };
  expect(await work.start()).toMatchObject({ succeeded: 1, failures: [isThere, isThere, isThere, isThere] });
  const named = (name: string) => control.shop().records('products').all().filter(({ product_name }) => product_name === name).length;
  // 进口货0 is there twice because its two rows came in with the same first sending; the later file
  // added only 新来的.
  expect([named('进口货0'), named('进口货2'), named('新来的')]).toEqual([2, 1, 1]);
  // Somebody has brought in the next sheet at another till.
  control.shop().records('products').add({ barcode: '', product_name: '别处导入的', retail_price: 5, status: 1 });
  work.take('c.xlsx', [{ ...rows[0]!, name: '别处导入的' }]);
  expect(await work.start()).toMatchObject({ succeeded: 0, failures: [isThere] });
});

test('goods that the shop lacks get no code by which others are sold', async () => {
  const control = await openOnline();
  const products = control.shop().records('products');
  // The till has downloaded before these are added, so the conflicts have to be found with what
  // the server holds at the time of the import.
  products.add({ barcode: '6901', product_name: '雪碧', retail_price: 5, status: 1, extra_barcodes: ['6902'] });
  products.add({ barcode: '6903', product_name: '梨', retail_price: 5, status: 1, plu_code: '0012' });
  const work = shared(ProductImport);
  const row = (barcode: string, plu: string) => [barcode, `进口${barcode}`, '', '5', plu, '1'];
  // 6902 is an extra barcode of 雪碧. PLU 12 equals 0012 and 013 equals 13, as leading zeros do not
  // count; the second clash is with the row just above in the same sheet. Only 6905 is left.
  work.take('a.xlsx', await readImportRows([heads, row('6902', ''), row('6904', '12'), row('6905', '13'), row('6906', '013')]));
  const taken = (plu: string, name: string) => ({ reason: expect.stringContaining(`PLU ${plu} 已被「${name}」占用`) });
  expect(await work.start()).toMatchObject({ succeeded: 1, failures: [{ reason: '该条码已被商品"雪碧"使用' }, taken('12', '梨'), taken('13', '进口6905')] });
  expect(products.all().filter(({ product_name }) => String(product_name).startsWith('进口')).map(({ barcode }) => barcode)).toEqual(['6905']);
});

test('a portion with a number for the scales is weighed only where the sheet says so', async () => {
  await openOnline();
  const work = shared(ProductImport);
  // Three cases: 份 with nothing said, 份 with the sheet calling it weighed, and 斤, which is weighed
  // by its unit alone.
  work.take('a.xlsx', await readImportRows([['名称', '单位', '售价', 'PLU码', '是否称重商品'], ['进口凉皮', '份', '12', '31', ''], ['进口拌面', '份', '12', '32', '称重商品'], ['进口杏', '斤', '6', '33', '']]));
  await work.start();
  expect(await database().query("SELECT is_weighed FROM products WHERE product_name LIKE '进口%' ORDER BY plu_code")).toEqual([0, 1, 1].map((is_weighed) => ({ is_weighed })));
});

test('of each row that the server refuses its own reason is told, also where it takes none', async () => {
  const control = await openOnline();
  const work = shared(ProductImport);
  for (const barcode of ['771', '773']) control.shop().records('products').add({ barcode, product_name: '馕', retail_price: 5, status: 1 });
  work.take('a.xlsx', (await readImportRows(sheet(4))).filter(({ barcode }) => barcode));
  // Where no row is taken, the answer as a whole is a refusal. It is still treated as accepted
  // when it lists errors, or the reasons of the single rows would be lost.
  expect(await work.start()).toMatchObject({ succeeded: 0, failures: [{ reason: '条码 771 已存在' }, { reason: '条码 773 已存在' }] });
});

test('an answer that is lost is found out, and nothing is there twice', async () => {
  const control = await openOnline();
  const work = shared(ProductImport);
  work.take('a.xlsx', await readImportRows(sheet(6)));
  // The server carries out the import but its answer does not arrive. The till then has to search
  // for the last row, 775, and the comparison must hold although the list gives that barcode as a
  // number.
  control.fail('lose-answer', { action: 'import', times: 1 });
  // Some servers list barcodes as numbers.
  control.fail({ status: 200, body: { success: true, data: { list: [{ barcode: 775 }] } } }, { path: 'products.php', action: 'list', when: () => control.timesApplied('import') > 0 });
  const first = work.start();
  // Stopping any earlier could come before the sending, and there would be no lost answer to
  // settle.
  await vi.waitFor(() => expect(control.timesApplied('import')).toBe(1));
  // Stopped, it still ends what it has sent: another start has to wait for that.
  work.job.stop();
  // Null says that a run is still going on; it is not a result with nothing in it.
  expect(await work.start()).toBeNull();
  expect(await first).toMatchObject({ succeeded: 6, failures: [] });
  // Nothing is left to send, and rows that this import has brought in itself are no failures.
  expect(await work.start()).toMatchObject({ succeeded: 0, failures: [] });
  expect(control.shop().records('products').all().filter(({ product_name }) => String(product_name).startsWith('进口货'))).toHaveLength(6);
  // Once the outcome is known, the change must not stay behind, or it could be taken up again
  // later.
  expect(await database().query('SELECT change_no FROM server_changes')).toEqual([]);
});

test('old sheets are read by the server, by their heads where it has not understood them', async () => {
  await openOnline();
  // Plain text with tabs under the name of an old sheet. The trailing line break adds no row, and
  // the goods keep row 2 because the head is row 1.
  const rows = await readAtServer('old.xls', new TextEncoder().encode('条码\t品名\t售价\n690\t梨\t3\n'));
  expect(rows).toMatchObject([{ rowNumber: 2, barcode: '690', name: '梨', retailPrice: 3 }]);
  await expect(readAtServer('old.xls', new Uint8Array([0, 1, 2]))).rejects.toThrow('无法识别的文件');
});
