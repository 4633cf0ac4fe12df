/*
 * Sells and refunds goods through the order and refund services and checks where the stock ends
 * up. The first two tests run a till against a test shop, moving data with download and upload,
 * and compare the products on both sides. The last one stays with the till's own database and
 * looks at batches and at the cost stored with the order lines. The order of downloads, sales and
 * uploads is part of what is tested, so moving one of these steps changes the case.
 */
import { expect, test } from 'vitest';
import { download, openShop, upload } from '../../../test/shop';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Order, OrderItem } from '../../models/order';
import { shared } from '../../utils/registry';
import { ProductBatchService } from '../products/shelf/product-batch-service';
import { OrderService } from './order-service';
import { RefundService } from './refunds/refunds';

/**
 * Makes a paid cash order of one line at 9 each, so order, line and payment carry the same amount.
 * It returns the order as read back from the books, because a refund needs the id that its line
 * got when stored.
 */
async function sell(orderNo: string, productId: number, quantity: number): Promise<Order> {
  const amount = 9 * quantity;
  const items = [OrderItem.create({ productId, productName: '商品', price: 9, quantity, subtotal: amount })];
  const order = Order.create({ orderNo, totalAmount: amount, finalAmount: amount, paidAmount: amount, paymentMethod: 'cash', status: 'paid', items, employeeId: 1 });
  const payment = { payOrderNo: '', method: 'cash', amount, channel: null, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null } as const;
  expect(await shared(OrderService).createOrder(order, [payment])).toBe(true);
  return (await shared(OrderService).getOrderByNo(orderNo))!;
}

// Two 斤 make one kg, so what is sold under the second code takes half its number from the main
// product.
test('goods of a second code lie with their main product, in its unit, and by themselves once that is deleted: till and server agree', async () => {
  const control = await openShop();
  const products = control.shop().records('products');
  const weighed = { product_type: 'weight', status: 1, retail_price: 9 };
  const main = products.add({ ...weighed, product_name: '苹果', barcode: 'M', unit: 'kg', current_stock: 100 });
  const second = products.add({ ...weighed, product_name: '苹果(斤)', barcode: 'F', unit: '斤', current_stock: 50, master_product_barcode: 'M' });
  await download();
  const here = async () => (await database().query('SELECT current_stock FROM products WHERE id IN (?, ?) ORDER BY id', [main.id, second.id])).map((row) => row.current_stock);
  /** Here, before the server has heard of what moved and after; and there. */
  const stocks = async () => {
    // This download comes while the sale is still unsent, and must not put the old stock back.
    await download();
    const before = await here();
    await upload();
    await download();
    // A product that the server no longer has adds nothing here, so the list gets shorter instead
    // of holding a gap.
    return [before, await here(), [main, second].flatMap(({ id }) => products.get(id)?.current_stock ?? [])];
  };
  const sold = await sell('A1', second.id, 10);
  // 10 斤 are 5 kg: 100 becomes 95, and the second code's own 50 is left alone.
  expect(await stocks()).toEqual([[95, 50], [95, 50], [95, 50]]);
  // 4 斤 return as 2 kg, 95 to 97, though the line was sold under the second code.
  await shared(RefundService).refund(sold, { type: 'partial', lines: [{ orderItemId: sold.items[0]!.id!, quantity: 4, toStock: true }], inCash: true });
  expect(await stocks()).toEqual([[97, 50], [97, 50], [97, 50]]);
  products.remove(main);
  await download();
  await sell('A2', second.id, 20);
  // With its main product deleted, the second code draws on its own stock, 50 - 20 = 30. The till
  // still keeps the deleted product's row at 97, while the server has just the one product left.
  expect(await stocks()).toEqual([[97, 30], [97, 30], [30]]);
});

// The sale is queued before the office renames the product, and uploaded after. The movement names
// its product by id, so it must neither undo the new name nor follow the old barcode to the
// product that bears it now.
test('what moves under a second code leaves the name and the barcode that the office has given its goods meanwhile', async () => {
  const control = await openShop();
  const products = control.shop().records('products');
  const main = products.add({ product_name: '可乐', barcode: 'M', status: 1, retail_price: 9, current_stock: 100 });
  const second = products.add({ product_name: '可乐(新包装)', barcode: 'F', status: 1, retail_price: 9, master_product_barcode: 'M' });
  await download();
  await sell('C1', second.id, 10);
  products.change(main, { product_name: '百事', barcode: 'N' });
  // Others have the old one by now.
  const other = products.add({ product_name: '茶', barcode: 'M', status: 1, retail_price: 9, current_stock: 100 });
  await upload();
  // 100 - 10 = 90 lands on the renamed product; the new owner of barcode M keeps its 100.
  expect([products.get(main.id), products.get(other.id)]).toMatchObject([{ product_name: '百事', barcode: 'N', current_stock: 90 }, { product_name: '茶', current_stock: 100 }]);
});

test('what is sold leaves its batches, whatever code it has and whichever case it came in, and costs what it was bought for', async () => {
  await startTill();
  await database().switchToMerchant(100001);
  const add = (id: number, barcode: string, more: object) => database().insert('products', { id, barcode, merchant_id: 100001, product_name: barcode, ...more });
  await add(1, 'apples', { current_stock: 20, unit_name: 'kg', is_weighed: 1, cost_price: 7 });
  // A purchase price of 0 counts as no cost, so the main product's is taken, converted to this
  // unit.
  await add(2, 'apples by the gram', { unit_name: 'g', is_weighed: 1, purchase_price: 0, master_product_barcode: 'apples' });
  await add(3, 'bottle', { current_stock: 0, cost_price: 2 });
  // One case holds 12 bottles, and the bottles themselves start at 0, so selling them has to open
  // cases.
  await add(4, 'case', { current_stock: 5, small_package_barcode: 'bottle', packaging_quantity: 12 });
  for (const id of [1, 4]) await shared(ProductBatchService).createBatch(id, '2024-05-01', null, 5, 30, { batchNo: `B${id}` });
  await sell('B1', 2, 500);
  await sell('B2', 3, 13);
  // 500 g take 0.5 kg from the batch of 5. For 13 bottles two cases are opened, since one gives
  // 12, and the batch of cases falls from 5 to 3.
  expect(await database().query('SELECT product_id, remaining_quantity AS rest FROM product_batches ORDER BY id')).toEqual([{ product_id: 1, rest: 4.5 }, { product_id: 4, rest: 3 }]);
  // 7 a kg is 0.007 a gram, which rounding to cents would turn into 0.01.
  expect((await database().query('SELECT cost_price FROM order_items ORDER BY id')).map((row) => row.cost_price)).toEqual([0.007, 2]);
});
