/*
 * Checks the way from the product table to the label scales: which products are sent at what
 * price, how the list of scales is read, and how downloads queue, fail, are cancelled or start by
 * themselves. Each scale is a simulated device on a real connection; its goods show what it holds
 * now, its downloads the product numbers of each transfer in order. Timing comes from the shared
 * packet settings for one brand, which are shortened before each test and restored afterwards.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { DemoLabelScale } from '../../../demo/devices/label-scale';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { BarcodeScaleConfig, type BarcodeScaleDevice } from '../../models/label-scale';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { updatePrice } from '../products/edit-product';
import { Notices } from '../shell/notices';
import { BarcodeScaleService } from './barcode-scale-service';
import { BarcodeScaleSyncManager } from './barcode-scale-sync-manager';
import { pluPackets } from './plu-packets';
import { getProductsForSync } from './scale-products';
import { changeScales, storedScales } from './stored-scales';

/**
 * Copied before the first test runs, because the tests write into the shared object itself and
 * would otherwise have nothing to restore it from.
 */
const usual = { ...pluPackets.dahua! };

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // With one repeat the last product goes out twice, so three products show up as [1, 2, 3, 3] and
  // a single one as [2, 2].
  Object.assign(pluPackets.dahua!, { pause: 1, repeatsLast: 1 });
  onTestFinished(() => void Object.assign(pluPackets.dahua!, usual));
  await startTill();
  speakChinese();
  await database().switchToMerchant(12);
});

/**
 * The name doubles as the id, so scales within one test need different names. Each call adds to
 * the stored list and leaves the earlier scales in it.
 */
async function addScale(name: string): Promise<{ scale: DemoLabelScale; device: BarcodeScaleDevice }> {
  const scale = new DemoLabelScale();
  await scale.plugIn();
  onTestFinished(() => scale.unplug());
  const config = BarcodeScaleConfig.create({ id: name, name, ip1: '127', ip2: '0', ip3: '0', ip4: '1', port: String(scale.port) });
  await changeScales((scales) => [...scales, config]);
  return { scale, device: BarcodeScaleConfig.toDevice(config) };
}

/**
 * The number on the scale is the id unless more says otherwise, as its fields are spread last and
 * win.
 */
const product = (id: number, product_name: string, retail_price: number, more = {}) =>
  database().insert('products', { id, merchant_id: 12, product_name, retail_price, plu_code: String(id), unit: 'kg', unit_name: 'kg', product_type: 'weight', ...more });

const apples = async (count: number): Promise<void> => {
  for (let id = 1; id <= count; id++) await product(id, `苹果${id}`, id);
};

const send = (device: BarcodeScaleDevice, options = {}) => shared(BarcodeScaleService).syncToSingleScale(device, options);

test('a scale gets what the till sells by each number, by the kilogram', async () => {
  await product(1, '两价', 3, { unit_name: '两' });
  // Prices are brought to one kilogram: 3 per 两 of 50 g makes 60, 10 per 斤 of 500 g makes 20, and
  // 0.05 per gram makes 50.
  await product(2, '斤价', 10, { unit: '斤', unit_name: '斤' });
  await product(3, '克价', 0.05, { unit_name: 'g' });
  await product(4, '一份', 8, { unit: '斤', unit_name: '斤', product_type: 'count' });
  // Sold by the piece, so the price stays 8 in spite of the unit 斤, and the type is 1 instead of
  // 0.
  await product(5, '按件称', 6, { unit: '件', unit_name: '件', product_type: 'normal', is_weighed: 1 });
  await product(6, '旧名', 1);
  // This product and the next two all come down to number 6, as leading zeros do not count. The
  // expected winner is 新名; the one with status 0 has a higher id but drops out.
  await product(7, '新名', 2, { plu_code: '0006' });
  await product(8, '停售', 9, { plu_code: '6', status: 0 });
  await product(9, '牙刷', 9, { unit: '支', unit_name: '支', product_type: 'normal', is_weighed: 0 });
  for (const [place, plu_code] of ['', '0', '10000', '12.5', 'abc'].entries()) await product(20 + place, '没有号码', 1, { plu_code });
  const items = await getProductsForSync();
  expect(items.map(({ plu, commodityName, price, type }) => [plu, commodityName, price, type])).toEqual([
    [1, '两价', 60, 0],
    [2, '斤价', 20, 0],
    [3, '克价', 50, 0],
    [4, '一份', 8, 1],
    [5, '按件称', 6, 0],
    [6, '新名', 2, 0],
  ]);
});

test('one unreadable scale hides no other, and outlives a save', async () => {
  await platform.preferences.setString('barcode_scales', JSON.stringify([7, { id: 17, name: '一号', port: 5001, syncProductIds: [3, '7', 0, -2, 'x', 7] }]));
  // In the list of products, '7' is read as 7, while 0, -2 and 'x' fall away; the duplicate stays.
  expect(storedScales()).toMatchObject([{ id: '17', name: '一号', port: '5001', ip1: '192', syncProductIds: [3, 7, 7] }]);
  await changeScales((scales) => scales.map((scale) => ({ ...scale, name: '二号' })));
  // The callback never saw the bare 7, yet it is written back behind the readable scales, so
  // saving does not destroy an entry that could not be read.
  expect(JSON.parse(platform.preferences.getString('barcode_scales')!)).toMatchObject([{ name: '二号' }, 7]);
});

test('a new price reaches every scale by itself; one that was off is told of, and gets it later', async () => {
  const [{ scale: first }, { scale: second }] = [await addScale('一号'), await addScale('二号')];
  await apples(3);
  const manager = shared(BarcodeScaleSyncManager);
  await manager.start();
  // Automatic sync is still off, so start only listens. Switching it on afterwards waits for the
  // downloads, which is why they can be compared without polling.
  expect(first.goods.size).toBe(0);
  await manager.setAutoSync(true);
  expect([first.downloads, second.downloads]).toEqual([[[1, 2, 3, 3]], [[1, 2, 3, 3]]]);

  await second.unplug();
  await updatePrice(2, 8.8);
  await vi.waitFor(() => expect(shared(Notices).current).toMatchObject([{ message: expect.stringContaining('二号: 无法连接'), action: {} }]));
  expect([first.goods.get(2)?.price, second.goods.get(2)?.price]).toEqual([8.8, 2]);

  // What one of them was told is taken back there, though the others never heard of it.
  await updatePrice(2, 2);
  await vi.waitFor(() => expect(first.goods.get(2)?.price).toBe(2));
  // Every wait lets a price arrive before the next change. Two changes within 500 ms would leave
  // as one download, and the three [2, 2] expected of the first scale would not come about.
  await updatePrice(2, 8.8);
  await vi.waitFor(() => expect(first.goods.get(2)?.price).toBe(8.8));
  await vi.waitFor(() => expect(shared(Notices).current).toHaveLength(1));

  await second.plugIn();
  // The manager's own retry is 180 seconds away, so it is the notice's action, fillScales, that
  // brings the price in time.
  shared(Notices).answer(shared(Notices).current[0]!);
  await vi.waitFor(() => expect(second.goods.get(2)?.price).toBe(8.8));
  await manager.fillScales();
  manager.stop();
  await manager.start();
  // Neither the scale that had it nor a new login has it sent once more.
  expect([first.downloads, second.downloads]).toEqual([[[1, 2, 3, 3], [2, 2], [2, 2], [2, 2]], [[1, 2, 3, 3], [2, 2]]]);
  manager.stop();
  // Another till changes a price while nobody is logged in here; its download brings it.
  await database().update('products', { retail_price: 5 }, 'id = 1');
  await manager.start();
  expect(first.downloads.at(-1)).toEqual([1, 1]);
  // A new address among the scales sets off fillNewScale, which forgets what was given before.
  // Otherwise the unchanged products would count as sent and this scale would stay empty.
  const { scale: third } = await addScale('三号');
  await vi.waitFor(() => expect(third.goods.size).toBe(3));
});

test('what waits for a scale leaves together, with the prices of that moment', async () => {
  const { scale, device } = await addScale('一号');
  await apples(5);
  const running = send(device);
  // Once goods arrive the first download is surely under way, so the two requests that follow have
  // to wait for it.
  await vi.waitFor(() => expect(scale.goods.size).toBeGreaterThan(0));
  const waiting = [1, 2].map((plu) => send(device, { choose: (items: readonly { plu: number }[]) => items.filter((item) => item.plu === plu) }));
  await updatePrice(1, 9);
  expect(await running).toMatchObject({ success: true, syncedCount: 5 });
  // Both are served by the one transfer [1, 2, 2], yet each answer counts only the product its own
  // choose had picked.
  expect(await Promise.all(waiting)).toMatchObject([{ success: true, syncedCount: 1 }, { success: true, syncedCount: 1 }]);
  expect(scale.downloads).toEqual([[1, 2, 3, 4, 5, 5], [1, 2, 2]]);
  expect(scale.goods.get(1)?.price).toBe(9);
});

test('a cancelled download ends before the next product, and harms no later one', async () => {
  const { scale, device } = await addScale('一号');
  await apples(5);
  const cancel = new AbortController();
  // Cancelling at the second product still repeats that product as the last one, hence [1, 2, 2]
  // below.
  const running = send(device, { signal: cancel.signal, onProgress: ({ done }: { done: number }) => done === 2 && cancel.abort() });
  const waiting = new AbortController();
  const neverBegun = send(device, { signal: waiting.signal });
  // Cancelled while still queued behind the running download: it reports nothing synced and leaves
  // no entry among the scale's downloads.
  waiting.abort();
  expect(await neverBegun).toMatchObject({ success: false, isCancelled: true, syncedCount: 0 });
  expect(await running).toMatchObject({ success: false, isCancelled: true, syncedCount: 2, message: '同步已取消' });
  expect(await send(device)).toMatchObject({ success: true, syncedCount: 5 });
  expect(scale.downloads).toEqual([[1, 2, 2], [1, 2, 3, 4, 5, 5]]);
});

test('what a scale did not take is named', async () => {
  const { scale, device } = await addScale('一号');
  await apples(4);
  // A price of 10,000 has too many digits for the scale. Only this product is held back; the other
  // three still go.
  await updatePrice(2, 10_000);
  expect(await send(device)).toMatchObject({ success: false, syncedCount: 3, failedCount: 1, errors: ['苹果2'], message: '价格超出秤的位数: 苹果2' });

  // A longer pause and fifty repeats keep the connection in use after the last product, so that
  // its loss is noticed during the download.
  Object.assign(pluPackets.dahua!, { pause: 50, repeatsLast: 50 });
  scale.endsAfter = 1;
  const broken = await send(device);
  expect(broken).toMatchObject({ success: false, isCancelled: false, message: `连接中断，${broken.failedCount} 个商品未同步` });
  // How many products got through before the break is left open; certain is only that the counts
  // add up to 4 and that the last product is among the failed.
  expect([broken.syncedCount + broken.failedCount, broken.errors.at(-1)]).toEqual([4, '苹果4']);
  scale.endsAfter = 3;
  expect(await send(device)).toMatchObject({ success: false });

  await scale.unplug();
  expect(await send(device)).toMatchObject({ success: false, syncedCount: 0, failedCount: 4, message: `无法连接 127.0.0.1:${scale.port}` });
  expect(await send({ ...device, brand: '托利多' })).toMatchObject({ success: false, message: '未找到托利多ScaleManager' });
  // Five downloads were asked for above and each left a row, even the one for an unknown brand,
  // which failed before any product was counted. The device itself is stored once.
  expect(await database().query('SELECT device_name, synced_count, failed_count, success FROM barcode_scale_sync_logs ORDER BY id')).toMatchObject([{ synced_count: 3, failed_count: 1, success: 0 }, {}, {}, { failed_count: 4 }, { failed_count: 0, success: 0 }]);
  expect(await database().query('SELECT id, name FROM barcode_scale_devices')).toEqual([{ id: '一号', name: '一号' }]);
});

test('one key fills all scales side by side', async () => {
  const all = () => shared(BarcodeScaleService).syncAllEnabledDevices();
  expect(await all()).toMatchObject({ success: false, message: '未配置条码秤' });
  const [{ scale }, { scale: off }] = [await addScale('一号'), await addScale('二号')];
  expect(await all()).toMatchObject({ success: false, message: '没有可同步的称重商品' });
  await apples(2);
  await off.unplug();
  // One filled scale is enough for success; the one that is off shows only in failCount. Further
  // down, with both off, it turns into a failure that names the reasons.
  expect(await all()).toEqual({ success: true, successCount: 1, failCount: 1, message: null });
  await scale.unplug();
  expect(await all()).toMatchObject({ success: false, failCount: 2, message: expect.stringContaining('一号: 无法连接') });
});

test('what another merchant has sent to the scales meanwhile is replaced', async () => {
  const { scale } = await addScale('一号');
  await apples(3);
  const manager = shared(BarcodeScaleSyncManager);
  await manager.start();
  await manager.setAutoSync(true);
  manager.stop();
  await database().switchToMerchant(13);
  // Takes number 2, which 苹果2 holds on the same scale, so each shop's download overwrites the
  // other's product.
  await product(2, '别家的梨', 7, { merchant_id: 13 });
  await manager.start();
  expect(scale.goods.get(2)?.name).toBe('别家的梨');
  manager.stop();
  await database().switchToMerchant(12);
  // Merchant 12 has changed nothing since its own download, so comparing prices alone would send
  // nothing and leave the other shop's pear on the scale.
  await manager.start();
  expect(scale.goods.get(2)?.name).toBe('苹果2');
});
