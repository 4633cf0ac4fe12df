import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../../demo/control';
import { openShop, upload } from '../../../../test/shop';
import { database } from '../../../database/database-helper';
import { Product } from '../../../models/product';
import { platform } from '../../../platform';
import { ProductService } from '../../products/product-service';

let control: Control;
const service = new ProductService();
const there = () => control.shop().records('products');
const waiting = () => database().query('SELECT operation, retry_count FROM sync_queue ORDER BY id');

beforeEach(async () => {
  control = await openShop();
});

test('a product waits for its picture, and goes without one that the server does not want', async () => {
  const image = 'documents/product_images/tea.png';
  await platform.files.writeBytes(image, new Uint8Array([1, 2, 3]));
  const create = (barcode: string) => service.createProduct(Product.create({ name: '新茶', price: 5, barcode, image }));
  await create('111');
  control.fail({ status: 503 }, { path: 'upload-image' });
  await upload();
  expect([there().find({ barcode: '111' }), await waiting()]).toEqual([undefined, [{ operation: 'INSERT', retry_count: 0 }]]);
  control.heal();
  await upload();
  expect(there().find({ barcode: '111' })).toMatchObject({ product_image: expect.stringMatching(/^http.*\.png$/) });

  control.fail({ status: 200, body: { success: false, message: '图片太大' } }, { path: 'upload-image' });
  await create('112');
  await upload();
  expect(there().find({ barcode: '112' })).toMatchObject({ product_name: '新茶', product_image: null });
});

test('what an edit changed arrives under the server’s names, and nothing else', async () => {
  const id = (await service.createProduct(Product.create({ name: '新茶', price: 5, barcode: '111' })))!;
  await upload();
  const [row] = await database().query("SELECT * FROM products WHERE barcode = '111'");
  expect(row!.id).not.toBe(id);
  const before = Product.fromJson(row!);
  const change = { costPrice: 3, allowPoints: 0, allowDiscount: 0, origin: '云南', unit: '盒', extraBarcodes: ['112'], productType: 'count' };
  expect(await service.updateProduct({ ...before, ...change }, before)).toBe(true);
  await upload();
  const sent = { cost_price: 3, enable_points: 0, is_discount: 0, origin: '云南', unit: '盒', unit_name: '盒', extra_barcodes: '["112"]', product_type: 'count' };
  expect(control.requests.at(-1)!.body).toEqual({ id: before.id, merchant_id: 100001, locate_barcode: '111', ...sent });
});

test('a code that every till hands out does not make another till’s product this one', async () => {
  await service.createProduct(Product.create({ name: '散装瓜子', price: 5, barcode: '02000', pluCode: '2000' }));
  control.fail({ status: 200, body: { success: false, message: '条码已存在' } }, { action: 'create' });
  await upload();
  expect(await waiting()).toMatchObject([{ operation: 'INSERT' }]);
});
