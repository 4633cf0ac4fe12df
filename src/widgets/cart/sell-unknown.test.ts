/*
 * Sends codes that no goods on sale bear through takeCode and checks whether the cashier is asked
 * to describe new goods, and what is sold. Each test opens the demo shop, downloads its data and
 * puts a plain page on top, so that a dialog found there can only come from the scan. Where a
 * dialog is expected, the test plays the cashier by closing it, and must do so before it awaits
 * the scan, which waits for that answer.
 */
import { expect, test, vi } from 'vitest';
import { demoNewBarcode } from '../../../demo/server';
import { download, openShop } from '../../../test/shop';
import { Product } from '../../models/product';
import { saleAt } from '../../services/cart/sale-service';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { ProductService } from '../../services/products/product-service';
import { NetworkManager } from '../../services/sync/network-manager';
import { SoundService } from '../../services/voice/sound-service';
import { registerShared, shared } from '../../utils/registry';
// On a busy machine it can take longer to load than a test waits.
import '../products/codes/central-barcode-dialog';
import { navigator } from '../shell/layers/navigator';
import { takeCode } from './take-code';
import { tillMessages } from './till-messages';

test('of two new pieces scanned in a hurry the cashier describes the first, and both are sold', async () => {
  await openShop();
  await download();
  navigator().replaceAll('/');
  const service = saleAt('touch');
  const scan = () => takeCode({ service, openCheckout: async () => undefined }, demoNewBarcode);
  // Both scans start before either is answered. Only one dialog is closed below: the second scan
  // looks the barcode up again when its turn comes and finds what the first has stored.
  const scans = Promise.all([scan(), scan()]);
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'));
  const product = Product.create({ name: '杏汁', price: 7.8, barcode: demoNewBarcode, categoryId: 1, unit: '瓶' });
  // The goods are stored before the dialog closes, since the waiting scan looks for them as soon
  // as it is free.
  navigator().top!.close({ ...product, id: await shared(ProductService).createProduct(product) });
  await scans;
  expect(service.sale.lines.map(({ product: { name }, quantity }) => [name, quantity])).toEqual([['杏汁', 2]]);
});

test('while the server says nothing, new goods are not taken for a coupon', async () => {
  const control = await openShop();
  await download();
  navigator().replaceAll('/');
  // Here isCouponCode says yes to whatever it is asked, so only the other conditions in
  // sellUnknown can keep the code from being redeemed.
  registerShared(DouyinVerifyService, { isCouponLink: () => false, isCouponCode: () => true } as unknown as DouyinVerifyService);
  await shared(NetworkManager).checkConnection();
  let answer = (): void => undefined;
  // The library's answer is held back until answer() is called, so the race in sellUnknown ends
  // with undefined, which is not the null of a code that was never looked up.
  control.fail({ until: new Promise<void>((resolve) => (answer = resolve)) }, { path: 'barcode-client.php' });
  const scan = takeCode({ service: saleAt('touch'), openCheckout: async () => undefined }, demoNewBarcode);
  await vi.waitFor(() => expect(navigator().top?.name).toBe('CentralBarcodeDialog'));
  answer();
  navigator().top!.close();
  await scan;
});

test('while the server is away, new goods are not taken for a coupon', async () => {
  const control = await openShop();
  await download();
  navigator().replaceAll('/');
  shared(DouyinVerifyService).isBound = true;
  control.fail('drop');
  // A check that began before may still say otherwise.
  await vi.waitFor(async () => expect(await shared(NetworkManager).checkConnection().then(() => shared(NetworkManager).isOnline)).toBe(false));
  const scan = takeCode({ service: saleAt('touch'), openCheckout: async () => undefined }, demoNewBarcode);
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'));
  navigator().top!.close();
  await scan;
});

test('goods that were taken off sale are named, and not asked for as new ones; whoever scans hears that they, or a code without goods, were not sold', async () => {
  const control = await openShop();
  const products = control.shop().records('products');
  const { barcode } = products.change(products.find({ product_name: '砧板' })!, { status: 0 });
  await download();
  navigator().replaceAll('/');
  const service = saleAt('touch');
  const told = vi.spyOn(tillMessages, 'error');
  const heard = vi.spyOn(shared(SoundService), 'playProductNotFound');
  // The index counts the refusals: one after the first code, two after the second. A1234 is not 13
  // digits long, so it is refused without a dialog.
  for (const [times, code] of [String(barcode), 'A1234'].entries()) {
    await takeCode({ service, openCheckout: async () => undefined }, code);
    expect(heard).toHaveBeenCalledTimes(times + 1);
  }
  expect(told).toHaveBeenCalledWith('cashier.off_sale');
  expect([service.isEmpty, navigator().top?.kind]).toEqual([true, 'page']);
});
