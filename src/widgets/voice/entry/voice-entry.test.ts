/*
 * Follows spoken words through the entry into the local database and on to the shop. Before each
 * test a shop is opened and downloaded, the model address is pointed at its server and the
 * recorder is replaced by a stub. say then supplies the words and plays a whole recording, after
 * which the tests take the lines and compare what the entry, the database and the shop hold.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { speakChinese } from '../../../../test/chinese';
import { download, openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { platform } from '../../../platform';
import { ProductService } from '../../../services/products/product-service';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { PermissionService } from '../../../services/session/permission-service';
import { AudioRecorderService } from '../../../services/voice/audio-recorder-service';
import type { EntryMode, VoiceProductItem } from '../../../services/voice/entry/spoken-items';
import { VoiceProductEntry } from '../../../services/voice/entry/voice-product-entry';
import { modelAddress } from '../../../services/voice/glm-service';
import { registerShared, shared } from '../../../utils/registry';
import { takers } from './take-items';
import { takeAll, takeOne } from './take-lines';

/**
 * The stub writes this file on stopping, so that there is a recording to read. Its content plays
 * no part; the words come from say.
 */
const clip = 'temporary/rec_1.wav';
let control: Control;
let entry: VoiceProductEntry;

beforeEach(async () => {
  control = await openShop();
  speakChinese();
  await download();
  await platform.preferences.setString(modelAddress, platform.serverBase);
  const stopRecording = async (): Promise<string> => {
    await platform.files.writeText(clip, 'words');
    return clip;
  };
  registerShared(AudioRecorderService, { startRecording: async () => clip, stopRecording, cancelRecording: async () => undefined, dispose: () => undefined } as unknown as AudioRecorderService);
  entry = new VoiceProductEntry();
  await entry.open();
});

/**
 * The text is posted before the recording starts, so the server has it by the time the clip
 * arrives. The mode is set first too, as the words are understood by it.
 */
async function say(text: string, mode: EntryMode): Promise<void> {
  await fetch(`${platform.serverBase}/counter/voice?${new URLSearchParams({ text })}`, { method: 'POST' });
  entry.setMode(mode);
  await entry.startRecording();
  await entry.stopRecording();
}

/**
 * Reads the ready lines and the mode afresh at each call, so two calls in a row start from the
 * same lines.
 */
const takeReady = () => entry.take(entry.ready, takers[entry.mode](entry));

/**
 * Loads the catalogue again after writing, so that the entry can match the new product by name.
 */
async function addProduct(values: Partial<Product>): Promise<void> {
  await new ProductService().createProduct(Product.create({ name: '测试果', price: 5, status: 1, ...values }));
  await shared(ProductCatalogue).load();
}

const stockOf = async (barcode: string): Promise<unknown> => (await database().query('SELECT current_stock AS stock FROM products WHERE barcode = ?', [barcode]))[0]?.stock;

test('goods come in once, on top of what was sold meanwhile, whatever becomes of the answer', async () => {
  await addProduct({ unit: '公斤', isWeighed: 1, barcode: '778', stock: 100 });
  await addProduct({ name: '测试果副码', unit: '公斤', isWeighed: 1, barcode: '779', masterProductBarcode: '778' });
  expect(await upload()).toEqual({ failed: [] });
  await say('测试果300斤，测试果副码20公斤', 'stock');
  expect(entry.ready.map(({ name }) => name)).toEqual(['测试果副码', '测试果']);
  // Stands for 10 sold after the words were heard; the goods have to be added to 90, not to the
  // 100 of before.
  await database().execute('UPDATE products SET current_stock = 90 WHERE barcode = ?', ['778']);
  const lines = entry.ready;
  const results = await Promise.all([takeReady(), takeReady()]);
  // The second call starts while the first still writes and gets null, so nothing is booked twice.
  expect(results).toEqual([{ success: 2, fail: 0 }, null]);
  // Lines that have been used are handed in once more; they count neither as success nor as
  // failure.
  expect(await entry.take(lines, takers.stock(entry))).toEqual({ success: 0, fail: 0 });
  // 300斤 are 150公斤, and the 20公斤 named by the second code go to the same stock: 90 + 150 + 20 =
  // 260.
  expect(await stockOf('778')).toBe(260);
  // One update reaches the shop but its answer is lost, so the second upload has to repeat it
  // without adding the goods again.
  control.fail('lose-answer', { action: 'update', times: 1 });
  await upload();
  await upload();
  // The shop ends at 100 + 150 + 20 = 270. The drop to 90 was written straight into the local
  // table and is not part of what is uploaded.
  expect(control.shop().records('products').find({ barcode: '778' })!.current_stock).toBe(270);
});

test('new goods need a price and a name that nobody has; said twice they are there once', async () => {
  await say('测试果五块一斤，测试饼八块一包，测试果五块一斤，测试梨三斤', 'create');
  // The last one named stands first, so the failed line at the end of the list further down is the
  // one said first.
  expect(entry.items.map(({ name }) => name)).toEqual(['测试梨', '测试果', '测试饼', '测试果']);
  const [first, second] = await Promise.all([takeReady(), takeReady()]);
  // 测试梨 has no price and is not among the ready lines. Of the other three, the second 测试果 meets
  // the name that the first has just taken.
  expect([first, second]).toEqual([{ success: 2, fail: 1 }, null]);
  expect(entry.items.map(({ status, errorMessage, isKnown }) => [status, errorMessage, isKnown])).toEqual([
    ['pending', null, false],
    ['success', null, false],
    ['success', null, false],
    ['failed', '商品已存在', true],
  ]);
  // Goods by 斤 are weighed and get a number with its barcode; those by 包 get neither.
  const stored = await database().query("SELECT product_name AS name, retail_price AS price, barcode, plu_code AS plu, is_weighed AS weighed, category_id IS NOT NULL AS hasTab FROM products WHERE product_name LIKE '测试%' ORDER BY id");
  expect(stored).toEqual([
    { name: '测试果', price: 5, barcode: '03000', plu: '3000', weighed: 1, hasTab: 1 },
    { name: '测试饼', price: 8, barcode: null, plu: null, weighed: 0, hasTab: 1 },
  ]);
});

test('what one merchant names is not created in the shop of the next', async () => {
  await say('测试果五块一斤', 'create');
  // The delay holds the creation open at the point where it waits for its number.
  control.fail({ delay: 500 }, { action: 'reserve-plu' });
  const creating = takeReady();
  // Switching only after the request has gone out puts the change between the start of the run and
  // its check.
  await expect.poll(() => control.requests.some(({ action }) => action === 'reserve-plu')).toBe(true);
  await database().switchToMerchant(7);
  expect(await creating).toEqual({ success: 0, fail: 1 });
  // Asks without a merchant, so a product stored under either of the two would show.
  expect(await database().query('SELECT id FROM products')).toEqual([]);
});

test('a new price is one for the unit that the goods are sold by', async () => {
  await addProduct({ unit: '公斤', isWeighed: 1, price: 12 });
  await say('测试果', 'price');
  // A name without price or quantity makes no line in price mode, only a fault in the status.
  expect([entry.items, entry.status]).toEqual([[], { text: '没有听出商品，请重试', isFault: true }]);
  await say('测试果3斤，测试果5块一斤', 'price');
  expect(await takeReady()).toEqual({ success: 1, fail: 0 });
  // The line with only a weight stays pending. The other one keeps the old price of 12, while 5
  // for a 斤 is stored as 10 for a 公斤.
  expect(entry.items.map(({ status, before }) => [status, before])).toEqual([['success', 12], ['pending', null]]);
  await shared(ProductCatalogue).load();
  expect(entry.productOf(entry.items[0]!)).toMatchObject({ name: '测试果', price: 10 });
});

test('of two prices that are said for one product the last one stays', async () => {
  await addProduct({ unit: '公斤', isWeighed: 1, price: 12 });
  await say('测试果4块一斤，测试果5块一斤', 'price');
  // Only the later price is ready; the earlier one for the same product is held back.
  expect(entry.ready.map(({ price }) => price)).toEqual([5]);
  expect(await takeReady()).toEqual({ success: 1, fail: 0 });
  entry.selectNextPending();
  // Nor does the earlier price become ready or selected once the later one is written, or it would
  // overwrite it.
  expect([entry.ready, entry.selected]).toEqual([[], null]);
  await shared(ProductCatalogue).load();
  const [line] = entry.items as [VoiceProductItem];
  expect(entry.productOf(line)!.price).toBe(10);
});

test('lines that come while another is written, or somebody works on it, do not take its place', async () => {
  await say('测试果五块一斤', 'create');
  const [line] = entry.items as [VoiceProductItem];
  // Replaced by the resolver of the promise when the taker is called, so the test decides when the
  // write ends.
  let finish = (): void => undefined;
  const saving = entry.take([line], () => new Promise((resolve) => (finish = resolve)));
  await say('测试饼八块一包', 'create');
  finish();
  await saving;
  expect(entry.items.map(({ name, status }) => [name, status])).toEqual([['测试饼', 'pending'], ['测试果', 'success']]);
  // The selection has gone to the line that came during the write, and the end of the write does
  // not take it away.
  expect(entry.selected?.name).toBe('测试饼');
  // Marks somebody as working on the form; from then on a new line joins the list without being
  // selected.
  entry.touch();
  await say('测试梨三块一斤', 'create');
  expect(entry.selected?.name).toBe('测试饼');
});

test('prices and stock are changed by whoever may do so', async () => {
  await addProduct({ unit: '斤', isWeighed: 1, barcode: '778' });
  // Registered only after the product exists, with nothing but the one right that is looked at.
  registerShared(PermissionService, { canEditProduct: false } as PermissionService);
  await say('测试果3斤', 'stock');
  await takeAll(entry);
  await takeOne(entry, entry.items[0]!);
  // Neither the batch nor the single way has written: the stock is still the 0 it was created
  // with, and the line can be taken later.
  expect([await stockOf('778'), entry.items[0]!.status]).toEqual([0, 'pending']);
});
