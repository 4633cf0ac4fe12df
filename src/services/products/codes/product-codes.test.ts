/*
 * Exercises how a till makes PLUs and barcodes, first from its own range without a server, then
 * with a demo server that reserves them. Further tests cover the shared barcode library, the
 * mnemonic code of a name and the kind of goods that a unit implies. Tests that need stored
 * products start a till and work in its database as merchant 12 or as the demo merchant. Where a
 * server runs, it is started before the till, which needs its address, and closed at the end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { demoMerchant, demoNewBarcode, startDemoServer } from '../../../../demo/server';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { shared } from '../../../utils/registry';
import { AuthService } from '../../session/auth-service';
import { NetworkManager } from '../../sync/network-manager';
import { CentralBarcodeService } from './central-barcode-service';
import { generateMnemonicCode } from './mnemonic-code';
import { PluExhaustedError } from './own-codes';
import { ProductCodeService } from './product-code-service';

/**
 * A new service for each call, so what counts as taken has to come from the database or the
 * server, not from an instance.
 */
const codes = () => new ProductCodeService();
const product = (values: Record<string, string>) => database().insert('products', { merchant_id: 12, ...values });

// The void matters: Vitest runs a function returned from beforeEach as a cleanup, and the spy is
// itself a function.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());

test('without the server a PLU comes from the till’s own range, and is free', async () => {
  await startTill();
  await database().switchToMerchant(12);
  await product({ plu_code: '1999' });
  await product({ plu_code: '12345' });
  await product({ plu_code: '' });
  // 1999, 12345 and the empty code lie outside 2000 to 2999 and do not move the start.
  expect(await codes().generatePluAndBarcode()).toEqual({ plu: 2000, barcode: '02000' });
  await product({ plu_code: '2001' });
  await product({ plu_code: '2500', status: '0' });
  await product({ barcode: '02501' });
  // The next PLU follows the highest one taken, so the gap at 2000 stays. The product with status
  // 0 still holds 2500, and the barcode 02501 holds 2501 although no plu_code names it.
  expect(await codes().generatePluAndBarcode()).toEqual({ plu: 2502, barcode: '02502' });
  await product({ plu_code: '2999' });
  await product({ plu_code: '02000' });
  // With 2999 taken there is nothing after the highest, so the first gap counts: 02000 holds 2000
  // despite its leading zero, 2001 is taken, 2002 is free.
  expect(await codes().generatePluAndBarcode()).toEqual({ plu: 2002, barcode: '02002' });
  const rest = Array.from({ length: 1000 }, (_, index) => ({ sql: 'INSERT INTO products (plu_code) VALUES (?)', args: [String(2000 + index)] }));
  await database().batch(rest);
  await expect(codes().generatePluAndBarcode()).rejects.toThrow(PluExhaustedError);
});

test('a barcode of the till’s own is the end of the time, or the next that is free', async () => {
  await startTill();
  await database().switchToMerchant(12);
  await product({ barcode: '999999' });
  await product({ extra_barcodes: '["000000"]' });
  // The last six digits of these milliseconds are 999999. That is taken, counting on wraps to
  // 000000, which is an extra barcode of another product, and so 000001 is left.
  vi.spyOn(Date, 'now').mockReturnValue(1_700_000_999_999);
  expect(await codes().generateBarcode()).toBe('000001');
});

test('the server keeps a PLU for this till until it is confirmed or released', async () => {
  const server = await startDemoServer();
  await startTill({ server: server.url });
  await shared(AuthService).loginWithPhone(demoMerchant.phone, demoMerchant.password);
  await vi.waitFor(() => expect(shared(NetworkManager).isOnline).toBe(true));
  const reserved = await codes().generatePluAndBarcode();
  expect(reserved).toEqual({ plu: 3000, barcode: '03000', reserve_token: expect.any(String) });
  expect(await codes().confirmPlu(3000, reserved.reserve_token!)).toBe(true);
  expect(await codes().confirmPlu(3000, null)).toBe(false);
  // A barcode from the server has eight digits and begins with 99; the till's own has six.
  expect(await codes().generateBarcode()).toMatch(/^99\d{6}$/);

  // The server does not know of this product and offers 3001 next. The till must give that number
  // back and take one from its own range.
  await product({ plu_code: '3001' });
  expect(await codes().generatePluAndBarcode()).toEqual({ plu: 2000, barcode: '02000' });
  expect(server.control.requests.filter(({ action }) => action === 'release-plu')).toMatchObject([{ body: { plu: 3001 } }]);
  server.control.fail('html');
  // Nothing was stored under 2000, so it is offered again.
  expect(await codes().generatePluAndBarcode()).toEqual({ plu: 2000, barcode: '02000' });
  expect([await codes().releasePlu(3000, reserved.reserve_token!), (await codes().generateBarcode()).length]).toEqual([false, 6]);
  await server.close();
});

test('the shared library answers what it knows, and learns', async () => {
  const server = await startDemoServer();
  await startTill({ server: server.url });
  const library = shared(CentralBarcodeService);
  expect(await library.queryByBarcode(demoNewBarcode)).toMatchObject({ product_name: expect.any(String), retail_price: expect.any(Number) });
  expect(await library.queryByBarcode('123')).toBeNull();
  expect(await library.uploadProduct({ barcode: '123', product_name: '新品' }, '12')).toBe(true);
  expect(await library.queryByBarcode('123')).toMatchObject({ product_name: '新品' });
  // An image path of this kind is not handed out again, while the rest of the product is kept.
  await library.uploadProduct({ barcode: '125', product_name: '假货', image_url: 'documents/merchant_7.db' }, '12');
  expect((await library.queryByBarcode('125'))!.image_url).toBeUndefined();
  // An unreadable, broken, refused or empty answer counts as not known and must not throw. Each
  // fault hits one request, so the next round starts without it.
  for (const fault of ['html', 'cut-json', 'drop', { status: 200, body: { success: true, data: null } }, { status: 200, body: { success: false, data: {} } }, { status: 500 }] as const) {
    server.control.fail(fault, { times: 1 });
    expect(await library.queryByBarcode(demoNewBarcode)).toBeNull();
  }
  await server.close();
  expect(await library.uploadProduct({ barcode: '124' }, '12')).toBe(false);
});

// Chinese characters give the initial of their pinyin, Latin letters and digits stay in capitals,
// and brackets, spaces, hyphens, wide letters and emoji drop out. The last name consists of
// characters with several readings.
test.each([
  ['苹果 500g', 'PG500G'],
  ['Coca-Cola', 'COCACOLA'],
  ['（新）苹果', 'XPG'],
  ['Ａ😀', ''],
  ['长乐薄便咖', 'CLBBK'],
])('the mnemonic code of %s is %s', (name, code) => {
  expect(generateMnemonicCode(name)).toBe(code);
});

// Case does not matter, but the whole unit has to match: a leading space or an added character
// makes the goods normal.
test.each([
  ['Kg', 'weight'],
  ['两', 'weight'],
  ['份', 'count'],
  [' kg', 'normal'],
  ['公斤装', 'normal'],
])('the unit "%s" makes goods %s', (unit, type) => {
  expect([codes().getProductTypeByUnit(unit), codes().needsPlu(unit)]).toEqual([type, type !== 'normal']);
});
