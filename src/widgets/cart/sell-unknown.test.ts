import { expect, test, vi } from 'vitest';
import { demoNewBarcode } from '../../../demo/server';
import { download, openShop } from '../../../test/shop';
import { Product } from '../../models/product';
import { saleAt } from '../../services/cart/sale-service';
import { ProductService } from '../../services/products/product-service';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { takeCode } from './take-code';

test('of two new pieces scanned in a hurry the cashier describes the first, and both are sold', async () => {
  await openShop();
  await download();
  navigator().replaceAll('/');
  const service = saleAt('touch');
  const scan = () => takeCode({ service, openCheckout: async () => undefined }, demoNewBarcode);
  const scans = Promise.all([scan(), scan()]);
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'), 10_000);
  const product = Product.create({ name: '杏汁', price: 7.8, barcode: demoNewBarcode, categoryId: 1, unit: '瓶' });
  navigator().top!.close({ ...product, id: await shared(ProductService).createProduct(product) });
  await scans;
  expect(service.sale.lines.map(({ product: { name }, quantity }) => [name, quantity])).toEqual([['杏汁', 2]]);
}, 20_000);
