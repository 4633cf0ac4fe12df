/*
 * Takes one cash sale through a test shop, from the cart to the server. The steps build on each
 * other: the catalogue is loaded after the download, the sale is saved before it is settled, and
 * the upload comes last. What settling did is then read back from the till, the local tables and
 * the server's records.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { database } from '../../database/database-helper';
import type { PaymentRecord } from '../../models/payment-record';
import { shared } from '../../utils/registry';
import { addPiece } from '../cart/cart-lines';
import { SaleService } from '../cart/sale-service';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { settleSale } from './settle-sale';

const cash = (amount: number): PaymentRecord => ({ payOrderNo: '', method: 'cash', amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null });

test('a sale in cash is stored once, leaves the till, takes its goods from the stock and reaches the server', async () => {
  const control = await openShop();
  await download();
  await shared(ProductCatalogue).load();
  // More than five in stock, so that two pieces can go without the stock running out.
  const product = shared(ProductCatalogue).products.find(({ isWeighed, stock }) => isWeighed !== 1 && stock > 5);
  const service = shared(SaleService);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(addPiece(sale.lines, product!), product!) }));
  // Taken before settling, which begins a new sale at this till.
  const { sale, totals } = service;
  await service.save();

  // Totals are in cents, payments in yuan: 1250 due makes a payment of 17.5, with 5 of change.
  const payments = [cash(totals.due / 100 + 5)];
  const [first, second] = await Promise.all([settleSale(sale, payments), settleSale(sale, payments)]);
  expect(first).toBe(second);
  expect(first).toMatchObject({ finalAmount: totals.due / 100, changeAmount: 5, paymentMethod: 'cash', employeeName: '老板' });
  expect(service).toMatchObject({ isEmpty: true, lastOrder: first });
  expect(await database().query('SELECT id FROM open_sales')).toEqual([]);
  // Two fewer, not four: the second call joined the first.
  expect(await database().query('SELECT current_stock FROM products WHERE id = ?', [product!.id])).toEqual([{ current_stock: product!.stock - 2 }]);
  expect(await database().query('SELECT payment_method, amount, change_amount FROM payment_records')).toEqual([{ payment_method: 'cash', amount: totals.due / 100 + 5, change_amount: 5 }]);

  await upload();
  expect(control.shop().records('orders').all()).toMatchObject([{ order_no: first!.orderNo }]);
});
