/*
 * Drives takeCode from the raw code to the finished sale, for members, goods off sale, weighed
 * goods and traced labels. The first two tests work against the demo shop's server, whose records
 * they count; the last two start a till and insert their goods straight into its database. Scale
 * and camera are replaced through the registry where a test must decide what lies there.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { sellWeight } from '../../services/cart/add-product';
import { inStoreCode } from '../../services/cart/in-store-code';
import { saleAt, SaleService } from '../../services/cart/sale-service';
import { LossPreventionService } from '../../services/loss-prevention/loss-prevention-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { Placement } from '../../services/recognition/placement';
import { TillScale } from '../../services/scales/till-scale';
import { NetworkManager } from '../../services/sync/network-manager';
import { registerShared, shared } from '../../utils/registry';
import { takeCode } from './take-code';
import { tillMessages } from './till-messages';

test('a phone number puts on the sale whom another till has just made a member, and nobody twice', async () => {
  const control = await openShop();
  await platform.preferences.setBool('scan_as_member_enabled', true);
  await download();
  await shared(NetworkManager).checkConnection();
  const members = control.shop().records('members');
  // Added after the download, so the till has to learn of this member from the server. The count
  // is taken afterwards and must stay the same: a second record for the same phone would raise it.
  const { id } = members.add({ member_no: '95000001', member_name: '新来的', phone: '13755550001', status: 1 });
  const count = members.size;
  await takeCode({ service: shared(SaleService), openCheckout: async () => undefined }, '13755550001');
  expect([shared(SaleService).sale.member?.id, members.size]).toEqual([id, count]);
});

test('goods with a short barcode make no member, though they are off sale', async () => {
  const control = await openShop();
  await platform.preferences.setBool('scan_as_member_enabled', true);
  // Added before the download, already off sale. Eight digits could also pass for a member's
  // number, which is why the number of members is compared before and after.
  control.shop().records('products').add({ product_name: '口香糖', barcode: '69000018', retail_price: 3, status: 0 });
  await download();
  const { size } = control.shop().records('members');
  const told = vi.spyOn(tillMessages, 'error');
  await takeCode({ service: shared(SaleService), openCheckout: async () => undefined }, '69000018');
  expect([control.shop().records('members').size, shared(SaleService).sale.member]).toEqual([size, null]);
  expect(told).toHaveBeenCalledWith('cashier.off_sale');
});

test('a trader’s weighed goods count with what lies on the scale, else as one, and the camera hears what lay there; a code that nobody knows makes no new goods', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  await database().insert('products', { merchant_id: '100001', product_name: '米', barcode: '6900000000012', plu_code: '123', retail_price: 7, wholesale_price: 6, unit: 'kg', is_weighed: 1, status: 1 });
  // weightAtRest reads the weight when it is called, so setting scale.weight further down changes
  // both what the till sees at once and what it waits for.
  const scale = { weight: 2.5, isConnected: true, weightAtRest: async () => scale.weight };
  registerShared(TillScale, scale as TillScale);
  const camera = { takeNothing: () => undefined, choose: vi.fn() };
  registerShared(Placement, camera as unknown as Placement);
  const told = vi.spyOn(tillMessages, 'center');
  const service = saleAt('wholesale');
  const scan = (code: string): Promise<void> => takeCode({ service, openCheckout: async () => undefined }, code);
  await scan('6900000000012');
  // With nothing on the scale sellNamed falls back to a single piece, and the camera is not told.
  scale.weight = 0;
  await scan('6900000000012');
  await scan('2200123014000');
  await scan('6900000000099');
  // The trader pays the wholesale price of 6: 2.5 from the scale makes 15, one piece makes 6, and
  // the label's 2 make 12. The unknown code adds no line.
  expect(service.sale.lines.map(({ quantity, subtotal }) => [quantity, subtotal])).toEqual([[2.5, 15], [1, 6], [2, 12]]);
  expect(camera.choose.mock.calls.map(([{ name }]) => name)).toEqual(['米']);
  expect(told).toHaveBeenLastCalledWith('wholesale.product_not_found', 'orange');
});

test('goods with a traced label are charged once, though it is read twice, or was printed here for their line', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  await database().insert('products', { merchant_id: '100001', product_name: '米', plu_code: '123', retail_price: 7, unit_name: 'kg', is_weighed: 1, status: 1 });
  // The row went into the database directly; the catalogue must have loaded it before a label can
  // be sold without waiting.
  await shared(ProductCatalogue).load();
  const service = shared(SaleService);
  const scan = (code: string): Promise<void> => takeCode({ service, openCheckout: async () => undefined }, code);
  // The three codes differ only in their last digit, and the whole code is what a line keeps as
  // its traceNo.
  const [first, second, third] = [1, 2, 3].map((number) => `${inStoreCode('123', 14)}07050000${number}`) as [string, string, string];
  // The cart is empty, so the first scan sells within the call itself, before the second one
  // starts and finds the number in the cart.
  const twice = [scan(first), scan(first)];
  // However busy the database is, with nothing else of the kind in the cart.
  expect(service.sale.lines).toHaveLength(1);
  await Promise.all(twice);
  const product = shared(ProductCatalogue).findByPlu('123')!;
  sellWeight(service, product, 2);
  // Ties the second label to the line that was just sold by weight; lines[0] is the one from the
  // first label.
  await shared(LossPreventionService).recordPrint(second, { product, quantity: 2, amount: 14, lineId: service.sale.lines[1]!.id });
  await scan(second);
  await scan(third);
  // The second label was refused, so its line stays without a number. The third was neither read
  // nor printed before and gets a line of its own.
  expect(service.sale.lines.map(({ traceNo }) => traceNo)).toEqual([first, null, third]);
});
