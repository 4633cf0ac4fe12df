import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import type { PaymentRecord } from '../../models/payment-record';
import { Product } from '../../models/product';
import { registerShared, shared } from '../../utils/registry';
import { orderOfSale } from '../checkout/order-of-sale';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { PermissionService } from '../session/permission-service';
import { saveSettings } from '../shell/stored-settings';
import { sellPiece } from './add-product';
import { chooseMember } from './choose-member';
import { applyEdit, changeForGood } from './edit-line';
import { changeOrderAmount } from './order-amount';
import { saleAt, type SaleService } from './sale-service';

/** Traders pay 8 for what costs others 10; soap has no price for them. */
const tea = Product.create({ id: 1, name: '茶', price: 10, wholesalePrice: 8 });
const soap = Product.create({ id: 2, name: '皂', price: 6, wholesalePrice: 0 });
const trader = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: null, discountRate: 0.5 });
const facts = { orderNo: 'A1', merchantId: 100001, cashierId: 1, cashierName: '李', storeName: '店', dailySerial: null, pointsEarned: 0 };

let till: SaleService;

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
  till = saleAt('wholesale');
});

const sell = (product: Product, count: number): void => {
  for (let piece = 0; piece < count; piece++) sellPiece(till, product, { scanned: true });
};

async function run(promotion_type: string, rule: object): Promise<void> {
  const times = { start_time: '2020-01-01 00:00:00', end_time: '2099-12-31 23:59:59' };
  await database().insert('promotions', { merchant_id: 100001, promotion_name: promotion_type, promotion_type, promotion_rule: JSON.stringify({ memberScope: ['all', 'non_member'], ...rule }), ...times });
  await shared(PromotionCalculatorService).load();
}

test.each<[what: string, discount: number, price: number | null, due: number, withoutDiscount: number]>([
  ['a discount starts from the retail price', 70, null, 700, 800],
  ['but never raises what goods cost', 90, null, 800, 800],
  ['nor what was agreed', 90, 6, 600, 600],
])('%s', (_what, discount, price, due, withoutDiscount) => {
  sell(tea, 1);
  if (price) applyEdit(till, till.sale.lines[0]!, { kind: 'price', value: price });
  applyEdit(till, till.sale.lines[0]!, { kind: 'discount', value: discount });
  expect(till.totals.due).toBe(due);
  applyEdit(till, till.sale.lines[0]!, { kind: 'discount', value: 100 });
  expect(till.totals.due).toBe(withoutDiscount);
});

test.each<[type: string, rule: object, off: number]>([
  ['discount', { discountRate: 7 }, 2 * 100 + 180],
  ['discount', { discountRate: 8.5 }, 90],
  ['discount', { discountRate: 9.5 }, 30],
  ['qty_wholesale', { minQuantity: 2 }, 0],
  ['full_reduction', { threshold: 20, reduction: 5 }, 500],
])('what the activity %s %o takes off below the wholesale prices comes off the order', async (type, rule, off) => {
  await run(type, rule);
  sell(tea, 2);
  sell(soap, 1);
  expect(till.totals).toMatchObject({ goods: 2200, promotions: off, due: 2200 - off, saved: off });
  const { items, discountAmount, finalAmount } = orderOfSale(till.sale, [], facts);
  expect(items.map(({ price, isMemberPrice, hasDiscount }) => [price, isMemberPrice, hasDiscount])).toEqual([[8, false, false], [6, false, false]]);
  expect([discountAmount, items.reduce((sum, { paidAmount }) => sum + Math.round(paidAmount! * 100), 0)]).toEqual([off / 100, Math.round(finalAmount * 100)]);
});

test('an agreed amount outlasts the choice of the customer, who gets no member prices; the shop’s rounding stays away', async () => {
  await saveSettings({ long_term_rounding_enabled: true, long_term_rounding_mode: 'jiao', group_price_enabled: true });
  sell(tea, 2);
  changeOrderAmount(till, 1555);
  // With group prices, other tills ask the server who may buy; it does not answer here.
  expect(await chooseMember(till, trader)).toBeNull();
  till.payWith('cash');
  expect([till.totals.due, till.sale.lines[0]!.price]).toEqual([1555, 8]);
  sell(tea, 1);
  expect(till.totals.due).toBe(2400);
});

test('who sells here needs no rights of their own, but for the price of the goods themselves', async () => {
  const id = await database().insert('products', { merchant_id: '100001', product_name: '茶', retail_price: 10, wholesale_price: 8, barcode: '690', status: 1 });
  const product = { ...tea, id };
  const none = { canOrderPriceChange: false, canOrderDiscount: false, canHoldOrder: false, canEditProduct: false, hasPosPermission: () => false };
  registerShared(PermissionService, none as unknown as PermissionService);
  sell(product, 1);
  applyEdit(till, till.sale.lines[0]!, { kind: 'price', value: 7 });
  expect([till.totals.due, till.isAllowed('pay'), saleAt('touch').isAllowed('pay')]).toEqual([700, true, false]);
  const [line] = till.sale.lines;
  await expect(changeForGood(till, line!, 5)).rejects.toThrow('right');
  none.canEditProduct = true;
  expect(await changeForGood(till, line!, 5)).toBe(true);
  expect(await database().query('SELECT retail_price, wholesale_price FROM products WHERE id = ?', [id])).toEqual([{ retail_price: 10, wholesale_price: 5 }]);
  expect(await changeForGood(till, { ...line!, product: { ...product, id: 99 } }, 4)).toBe(false);
  // Given away, and taken back: it costs what it costs from now on.
  for (const value of [true, false]) applyEdit(till, line!, { kind: 'gift', value });
  expect(till.totals.due).toBe(500);
});

test('a sale on credit has brought no money yet', () => {
  sell(tea, 1);
  const owed: PaymentRecord = { payOrderNo: 'A1', method: 'credit', amount: 8, channel: null, transactionId: null, sxfUuid: null, memberCardNo: '66', pointsUsed: null };
  expect(orderOfSale(till.sale, [owed], facts)).toMatchObject({ status: 'pending', paymentMethod: 'credit', finalAmount: 8, paidAmount: 0, changeAmount: 0, cashAmount: 0 });
});
