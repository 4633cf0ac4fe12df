/*
 * Checks how names and prices reach a shelf-label server, using a demo server that records each
 * request and can be told to refuse, delay or go away. Before each test a till is started for
 * merchant 12 and a server entry is built that points at the demo server. The first tests call the
 * service directly; a later one goes through the sync manager, which turns price changes into
 * pushes, and the last one looks at the stored list of servers. A failure has to be arranged
 * before the call that is to meet it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type DemoServer, startDemoServer } from '../../../demo/server';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { ElectronicPriceTagConfig } from '../../models/electronic-price-tag';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { updatePrice } from '../products/edit-product';
import { Notices } from '../shell/notices';
import { BarcodeScaleSyncManager } from './barcode-scale-sync-manager';
import { ElectronicPriceTagService } from './electronic-price-tag-service';
import { PriceTagServers } from './price-tag-servers';

let vendor: DemoServer;
let server: ElectronicPriceTagConfig;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  speakChinese();
  await database().switchToMerchant(12);
  vendor = await startDemoServer();
  onTestFinished(() => vendor.close());
  // The blanks and the doubled slash are there on purpose: lineTo trims the one and cuts the
  // other, so pushes go to a path that ends in /esl/demo/001.
  server = { ...ElectronicPriceTagConfig.create(), extra: { baseUrl: ` ${vendor.url}/esl// `, customerStoreCode: 'demo', storeCode: '001' } };
});

const service = () => shared(ElectronicPriceTagService);
const posts = () => vendor.control.requests.map(({ body }) => body);

/**
 * The first product has no barcode, so its sku falls back to the number 0001; the second has
 * barcode 691, which serves as both sku and ean. The brand is a single blank, which itemOf leaves
 * out.
 */
const products = (count: number) =>
  database().batch(
    Array.from({ length: count }, (_, index) => ({
      sql: "INSERT INTO products (id, merchant_id, product_name, barcode, plu_code, retail_price, unit, brand) VALUES (?, 12, ?, ?, ?, 12.5, 'KG', ' ')",
      args: [index + 1, `苹果${index + 1}`, index ? `69${index}` : '', String(index + 1).padStart(4, '0')],
    })),
  );

test('all products leave in parts of 1,000; one that is refused ends the push', async () => {
  expect(await service().syncProducts(server)).toMatchObject({ success: false, message: '没有可同步的商品' });
  await products(2500);
  expect(await service().syncProducts(server)).toMatchObject({ success: true, total: 2500, sent: 2500, batches: 3 });
  // A batch number is the time in 13 digits, a dash and the count of the batch; cutting off the
  // time leaves something that can be compared.
  expect(posts().map(({ batchNo, batchSize }) => `${String(batchNo).replace(/^\d{13}/, '')} ${batchSize}`)).toEqual(['-1 1000', '-2 1000', '-3 500']);
  expect(posts()[0]).toMatchObject({ storeCode: '001', customerStoreCode: 'demo' });
  expect((posts()[0]!.items as unknown[]).slice(0, 2)).toEqual([
    { sku: '0001', itemName: '苹果1', price1: '12.50', unit: 'KG' },
    { sku: '691', itemName: '苹果2', price1: '12.50', ean: '691', unit: 'KG' },
  ]);

  // Status 200 is not enough, as only result code 1001 counts as accepted. Batch 1 is through by
  // then, hence 1000 sent; batches names the one refused, and the 500 of batch 3 never leave.
  vendor.control.fail({ status: 200, body: { resultCode: 0, result: '门店不存在' } }, { when: ({ body }) => String(body.batchNo).endsWith('-2') });
  expect(await service().syncProducts(server)).toEqual({ success: false, total: 2500, sent: 1000, batches: 2, message: '第2批失败: 门店不存在' });
});

test('a test asks only whether somebody answers', async () => {
  const check = (extra: Record<string, string>, brand = server.brand) => service().testConnection({ brand, extra: { ...server.extra, ...extra } });
  // A refusal would do as well here: postBatch calls any server that answers reachable, and
  // testConnection looks at nothing else.
  expect(await check({ customerStoreCode: 'nobody' })).toMatchObject({ success: true });
  expect(await check({ storeCode: ' ' })).toMatchObject({ success: false, message: '接口地址 / 客户号 / 门店号 不能为空' });
  expect(await check({ certPath: 'support/esl_certs/gone.p12' })).toMatchObject({ success: false, message: '证书文件不存在: support/esl_certs/gone.p12' });
  await platform.files.writeText('support/esl_certs/bad.p12', 'no certificate');
  // Here the file exists, so the check before the request passes and the error comes out of the
  // request itself, where its code picks the wording about certificates.
  expect(await check({ certPath: 'support/esl_certs/bad.p12' })).toMatchObject({ success: false, message: expect.stringContaining('加载客户端证书失败: ') });
  expect(await check({}, '雅量')).toMatchObject({ success: false, message: '品牌「雅量」暂未实现对接逻辑' });
  await vendor.control.goOffline();
  expect(await check({})).toMatchObject({ success: false, message: expect.stringContaining('推送异常: ') });
});

test('a new price reaches the shelf by itself, and an older one never comes after it', async () => {
  await products(3);
  await shared(PriceTagServers).change(() => [server]);
  const manager = shared(BarcodeScaleSyncManager);
  await manager.setAutoSync(true);
  // Listening starts only here, so the switch above has pushed nothing yet. start waits for the
  // first push to end, which is why the recorded requests can be emptied right after.
  await manager.start();
  const sent = () => posts().map(({ items }) => (items as { itemName: string; price1: string }[]).map(({ itemName, price1 }) => `${itemName} ${price1}`));
  vendor.control.requests.length = 0;
  vendor.control.fail({ delay: 300 }, { times: 1 });
  await updatePrice(2, 9);
  await expect.poll(sent).toEqual([['苹果2 9.00']]);
  // Both changes fall within the 500 ms of gathering and share one timer, so they leave in a
  // single push.
  await updatePrice(2, 8);
  await updatePrice(3, 7);
  await expect.poll(sent).toEqual([['苹果2 9.00'], ['苹果2 8.00', '苹果3 7.00']]);

  // The fake clock keeps running with real time, so the 500 ms of gathering still pass unaided,
  // while the three minutes before a retry can be skipped. It has to be in place before the retry
  // is scheduled, or advancing it would not move that timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  vendor.control.fail({ status: 500 }, { times: 1 });
  await updatePrice(2, 6);
  await expect.poll(() => shared(Notices).current).toMatchObject([{ message: expect.stringContaining('电子价签未收到新价格') }]);
  vi.advanceTimersByTime(180_000);
  await expect.poll(() => shared(Notices).current).toEqual([]);
  // The retry names no products, since follow had already emptied its set; it finds product 2
  // through the row that the refused push left in price_tag_changes.
  expect(sent().slice(2)).toEqual([['苹果2 6.00'], ['苹果2 6.00']]);
});

test('what a server did not take leaves with the next push, whoever asks for it, also after a restart', async () => {
  await products(2);
  vendor.control.fail({ status: 500 }, { times: 1 });
  // Each call notes its product before it queues for the same server. The refused push deletes no
  // rows, so the second finds both products and sends 2.
  const results = await Promise.all([1, 2].map((id) => service().syncProductsByIds(server, [id])));
  expect(results).toMatchObject([{ success: false }, { success: true, sent: 2 }]);

  vendor.control.fail({ status: 500 }, { times: 1 });
  expect(await service().syncProductsByIds(server, [1])).toMatchObject({ success: false });
  // A new instance shares no memory with the former, and an empty list notes nothing, so what it
  // sends can only come from the database. The first push deletes the row, which leaves 0 for the
  // second.
  const next = () => new ElectronicPriceTagService().syncProductsByIds(server, []);
  expect([await next(), await next()]).toMatchObject([{ success: true, sent: 1 }, { success: true, sent: 0 }]);
});

test('passwords lie sealed in the settings; a list from an earlier version is the first shop’s that asks, and saves follow one another', async () => {
  await platform.preferences.setString('electronic_price_tags', JSON.stringify([{ id: 17, extra: { storeCode: 12, token: null } }, 'x']));
  const servers = shared(PriceTagServers);
  // Numbers become text, null becomes empty, a missing name and brand are filled in, and the entry
  // that is no object is dropped.
  expect(await servers.load()).toEqual([{ id: '17', name: '电子价签1', brand: '汉朔(Prismart)', extra: { storeCode: '12', token: '' } }]);
  const add = (name: string) => servers.change((all) => [...all, { ...server, name, extra: { storePass: 'secret' } }]);
  // Started together, both would build on the same list if saves did not wait for each other, and
  // one of the two names would be lost.
  await Promise.all([add('一'), add('二')]);
  expect(platform.preferences.getString('electronic_price_tags')).not.toContain('secret');
  const names = async () => (await servers.load()).map(({ name }) => name);
  await database().switchToMerchant(13);
  expect(await names()).toEqual([]);
  await add('别家');
  expect(await names()).toEqual(['别家']);
  await database().switchToMerchant(12);
  expect(await names()).toEqual(['电子价签1', '一', '二']);
});
