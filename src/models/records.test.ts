/*
 * Checks how the models read records whose names, types and completeness vary, and what they write
 * back. Most tests pass a raw record through `fromJson` or `create` and compare only the
 * properties at stake; some then write it with `toJson` and read it again. Those that depend on
 * the current time set the clock themselves and give it back afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Category } from './category';
import { Member } from './member';
import { MemberTimesCard } from './member-times-card';
import { Order, OrderItem } from './order';
import { Product } from './product';
import { readList } from './read-json';

// Names have an order of preference: `retail_price` 12.5 wins over `price` 9.9, but an empty
// `unit_name` gives way to `unit`. For whole numbers the text '12.5' is refused as null, while the
// number 2.7 is cut to 2. A barcode list that won't parse is kept as a single barcode.
test.each([
  [{ retail_price: 12.5, price: 9.9 }, { price: 12.5, unit: '件', allowOversell: 1, status: 1, stock: 0 }],
  [{ product_name: 7, barcode: 6901234567892, is_weighed: true }, { name: '7', barcode: '6901234567892', isWeighed: 1 }],
  [{ current_stock: ' 3.5 ', status: '0', shelf_life: '12.5' }, { stock: 3.5, status: 0, shelfLife: null }],
  [{ unit_name: '', unit: 'kg', product_type: 'standard', unit_type: 'weight' }, { unit: 'kg', isWeighed: 1 }],
  [{ extra_barcodes: '["690","",691]' }, { extraBarcodes: ['690', '691'] }],
  [{ extra_barcodes: '[690' }, { extraBarcodes: ['[690'] }],
  [{ extra_barcodes: '[]', largePackageQuantity: 2.7 }, { extraBarcodes: null, largePackageQuantity: 2 }],
  [{ member_price: false, is_weighed: 0, product_type: 'weight' }, { memberPrice: null, isWeighed: 0 }],
])('a product is read from %o', (map, expected) => {
  expect(Product.fromJson(map)).toMatchObject(expected);
});

test('a product comes back as it was written', () => {
  const product = Product.create({ id: 3, name: '苹果', price: 5.98, extraBarcodes: ['690'], allowOversell: 0, unit: '斤' });
  // Goes through JSON text, so that only what survives being stored is compared.
  expect(Product.fromJson(JSON.parse(JSON.stringify(Product.toJson(product))))).toEqual(product);
});

test('what a change leaves open stays as it was', () => {
  const product = Product.create({ name: '苹果', price: 5.98, unit: undefined, memberPrice: 5 });
  // Null counts as left open just as undefined does: `memberPrice` stays 5, so a copy cannot clear
  // it.
  expect(Product.copyWith(product, { price: 4, memberPrice: null, unit: undefined })).toEqual({ ...product, price: 4 });
});

// Numbers are epoch seconds. Text without a zone is local time, even a bare date, which `new Date`
// would take as midnight UTC. Months count from 0 here, so 2 is March.
test.each([
  [1_740_891_909, new Date(1_740_891_909_000)],
  ['2025-03-02 13:05:09', new Date(2025, 2, 2, 13, 5, 9)],
  ['2025-03-02', new Date(2025, 2, 2)],
  ['2025-03-02T05:05:09Z', new Date(Date.UTC(2025, 2, 2, 5, 5, 9))],
  ['第 12 单', null],
  [1.5, null],
])('an order made at %o', (stored, time) => {
  expect(Order.fromJson({ created_at: stored }).createdAt).toEqual(time);
});

test('a member of the server is read by either of its names, and stored without what belongs to the level', () => {
  const told = { name: '王', card_no: '66', balance: '12.5', points: 7, birthday: '0000-00-00', gender: '女', level_name: '金卡', discount_rate: 85, pay_password_enabled: 1 };
  const member = Member.fromJson(told);
  expect(member).toMatchObject({ name: '王', memberNo: '66', balance: 12.5, birthday: null, discountRate: 0.85, payPasswordEnabled: true });
  const row = Member.toJson(member);
  // One value can fill two columns: the 7 points stand in both.
  expect(row).toMatchObject({ member_name: '王', member_no: '66', total_balance: 12.5, available_points: 7, total_points: 7, gender: 'female', pay_password_enabled: 1 });
  expect(Object.keys(row).filter((column) => /level_name|discount|birthday|coupons|card_no/.test(column))).toEqual([]);
  // A pending group price withholds the discount, although the same record still says 85.
  expect(Member.fromJson({ ...told, group_price: { state: 'PENDING' } })).toMatchObject({ discountRate: null, enableMemberPrice: 0 });
});

// A bare date lasts to the end of that day, a date with a time only to that moment, and null never
// runs out.
test.each([
  ['2026-06-30', '2026-06-30T23:59', false],
  ['2026-06-30', '2026-07-01T00:00', true],
  ['2026-06-30 12:00:00', '2026-06-30T12:01', true],
  [null, '2026-07-01T00:00', false],
])('a times card that is valid until %s has run out at %s: %s', (expiryDate, now, isExpired) => {
  vi.setSystemTime(new Date(now));
  // Registered as a hook so that the real clock returns even when the expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  expect(MemberTimesCard.isExpired({ expiryDate })).toBe(isExpired);
});

test('a times card that was used up for its day can be used on the next', () => {
  vi.setSystemTime(new Date('2026-03-02T08:00'));
  onTestFinished(() => void vi.useRealTimers());
  const usedAt = (last_used_date: string) => MemberTimesCard.fromJson({ today_used: 2, last_used_date }).todayUsed;
  // The calendar day decides, not the hours passed: 22:00 the evening before is only ten hours
  // back, yet the count starts again at 0.
  expect([usedAt('2026-03-02 07:00:00'), usedAt('2026-03-01 22:00:00')]).toEqual([2, 0]);
});

test('an order holds whole cents, and comes back with its lines', () => {
  const line = OrderItem.create({ productId: 3, productName: '苹果', price: 3.333, quantity: 1.2345, subtotal: 4.115, isGift: true });
  // 2.675 is held in binary as slightly less, so multiplying by 100 and rounding would give 2.67;
  // the order must still come to 2.68. Quantities are not money and keep their decimals.
  const order = Order.create({ orderNo: 'A1', totalAmount: 10.005, finalAmount: 2.675, paidAmount: 2.68, paymentMethod: 'cash', status: 'paid', items: [line], scanAmount: undefined, createdAt: new Date('2026-03-01T08:00:00.700') });
  expect(order).toMatchObject({ totalAmount: 10.01, finalAmount: 2.68, items: [{ price: 3.33, quantity: 1.2345, subtotal: 4.12 }] });
  const stored = Order.toJson(order);
  // The time is stored in whole seconds, so the 700 milliseconds are dropped, and an amount that
  // was not given is written as 0.
  expect(stored).toMatchObject({ cash_amount: 0, payment_status: 'paid', created_at: new Date('2026-03-01T08:00:00').getTime() / 1000, items: [{ is_gift: 1, discount_amount: 0 }] });
  expect(Order.fromJson(stored)).toMatchObject({ orderNo: 'A1', items: [{ isGift: true, quantity: 1.2345 }] });
});

test('a damaged record costs only itself', () => {
  const rows = [{ category_name: '水果' }, null, 'x', { name: '蔬菜', sort_order: '2' }];
  // Null and 'x' are skipped without an error, and the others keep their order.
  expect(readList(rows, Category.fromJson, '分类')).toMatchObject([{ name: '水果', sortOrder: 0 }, { name: '蔬菜', sortOrder: 2 }]);
});
