import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { CartItem } from '../../models/cart-item';
import { Member } from '../../models/member';
import { MemberCoupon } from '../../models/member-coupon';
import { Product } from '../../models/product';
import type { Till } from '../../models/sale';
import { registerShared, shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { PermissionService } from '../session/permission-service';
import { sellPiece, sellWeight } from './add-product';
import { CartEntries } from './cart-entries';
import { applyEdit, changeForGood, giveLine, stepQuantity, takeLineOut } from './edit-line';
import { clearSale, holdSale, recallSale } from './hold-sale';
import { changeOrderAmount, discountOrder, roundOrder } from './order-amount';
import { saleAt, type SaleService } from './sale-service';
import { SaleStore } from './sale-store';
import { sellCouponGoods } from './sell-coupon-goods';

/**
 * Counted goods: the unit is no length, so a quantity like 0.01 is a part of a piece and needs the
 * right to change prices.
 */
const tea = Product.create({ id: 1, name: '茶', price: 10, unit: '盒' });
const apples = Product.create({ id: 2, name: '苹果', price: 8, unit: 'kg', isWeighed: 1 });

/** What an owner reads, the oldest first. */
const logged = async (): Promise<string[]> => (await shared(OperationLogService).queryLogs(new Date(0), new Date())).map(({ description }) => description).toReversed();

const tell = async (): Promise<void> => undefined;
/**
 * The index counts the lines as they stand at the moment of the call, so it shifts once a line
 * above has been taken out.
 */
const lineOf = (service: SaleService, index = 0) => service.sale.lines[index]!;

beforeEach(async () => {
  await startTill();
  // The product row inserted further down carries this same merchant number.
  await database().switchToMerchant(100001);
});

test.each<Till>(['touch', 'keyboard', 'wholesale'])('whatever lowers what is paid at the %s till stands in the operation log', async (till) => {
  const service = saleAt(till);
  sellPiece(service, tea);
  sellWeight(service, apples, 2);
  applyEdit(service, lineOf(service), { kind: 'price', value: 9 });
  // Half of the product's own price of 10, not of the 9 set just before: the line costs 5, and the
  // log names 5.00 off.
  applyEdit(service, lineOf(service), { kind: 'discount', value: 50 });
  // The log shows a unit price: 12 for 2 kg is 6.
  applyEdit(service, lineOf(service, 1), { kind: 'subtotal', value: 12 });
  discountOrder(service, 1600);
  // The order is 5 + 12 = 17. The log starts from that and not from the 16 agreed a step earlier,
  // since one amount for the order takes the place of another.
  changeOrderAmount(service, 1590);
  roundOrder(service, 'jiao');
  takeLineOut(service, lineOf(service, 1));
  // One less than 1 leaves nothing, so the line goes and is logged as a deletion with the 5 it
  // cost.
  stepQuantity(service, lineOf(service), -1);
  expect(service.isEmpty).toBe(true);
  expect(await logged()).toEqual([
    '茶 改价 ¥10.00 → ¥9.00',
    '整单5.0折，优惠¥5.00',
    '苹果 改价 ¥8.00 → ¥6.00',
    '整单9.4折，优惠¥1.00',
    '整单改价 ¥17.00 → ¥15.90',
    '抹零 ¥15.90 → ¥15.00，抹掉¥0.90',
    '删除商品 苹果 x2.0，金额¥12.00',
    '删除商品 茶 x1.0，金额¥5.00',
  ]);
});

test('who may edit products sets a price for good, which is that of the line too, and the log knows what it was', async () => {
  // The new price is stored with the product, so this one needs a row of its own, and the line
  // sold below must carry its id.
  const id = await database().insert('products', { merchant_id: '100001', product_name: '茶', retail_price: 10, barcode: '690', status: 1 });
  const service = saleAt('touch');
  sellPiece(service, { ...tea, id });
  registerShared(PermissionService, { canOrderPriceChange: false, canEditProduct: true } as PermissionService);
  expect(await changeForGood(service, lineOf(service), 6)).toBe(true);
  // Nothing counts as saved, because the product inside the line takes the price of 6 along with
  // the line.
  expect([service.totals.due, service.totals.saved]).toEqual([600, 0]);
  expect(await logged()).toEqual(['茶 改价 ¥10.00 → ¥6.00']);
});

test('a cart that is held, taken back or cleared is logged; nothing that has gone is changed', async () => {
  const service = saleAt('touch');
  sellPiece(service, tea);
  // Kept from before the sale is held: by its id the two edits below find nothing, so they neither
  // change nor log anything.
  const line = lineOf(service);
  // Agreed at a checkout that the customer has left.
  discountOrder(service, 500);
  expect(await holdSale(service, tell)).toBe(true);
  applyEdit(service, line, { kind: 'price', value: 1 });
  takeLineOut(service, line);
  const [held] = await shared(SaleStore).held('touch');
  // The card comes first.
  const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: null, discountRate: 0.9 });
  service.change('member', (sale) => ({ ...sale, member }));
  expect(await recallSale(service, held!.sale, tell)).toBe(true);
  // The held sale had no member, so the one already standing there stays and pays 9 of 10. The 5
  // agreed earlier is not taken back with it.
  expect([service.sale.member, service.totals.due]).toEqual([member, 900]);
  await clearSale(service, tell);
  // A second tap, or a list from before another merchant's login.
  expect([await recallSale(service, held!.sale, tell), service.isEmpty]).toEqual([false, true]);
  expect(await logged()).toEqual(['整单5.0折，优惠¥5.00', '挂单，共1件商品，金额¥10.00', '取单，共1件商品，金额¥10.00', '清空购物车，共1件商品，金额¥9.00']);
});

test('a member’s sale whose payment has failed is taken back for that member, whoever stands there', async () => {
  const service = saleAt('wholesale');
  sellPiece(service, tea);
  const sellTo = (memberNo: string): void => service.change('member', (sale) => ({ ...sale, member: Member.create({ id: 7, name: '王', memberNo, levelId: null, phone: null }) }));
  sellTo('66');
  const coupon = MemberCoupon.fromJson({ id: 3, type: 'cash', discount_value: 2 });
  service.change('coupon', (sale) => ({ ...sale, coupon }));
  // Read while the sale is still open, as `holdAgain` has to name it after it was set aside.
  const { id } = service.sale;
  await service.setAside();
  await shared(SaleStore).holdAgain(id);
  sellTo('88');
  const [held] = await shared(SaleStore).held('wholesale');
  expect(await recallSale(service, held!.sale, tell)).toBe(true);
  expect([service.sale.member?.memberNo, service.sale.coupon?.id]).toEqual(['66', 3]);
});

test.each([['touch', null], ['wholesale', '王']] as const)('whose a cart is after it was cleared at the %s till', async (till, name) => {
  const service = saleAt(till);
  sellPiece(service, tea);
  const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: null, phone: null });
  service.change('member', (sale) => ({ ...sale, member }));
  await clearSale(service, tell);
  expect([service.isEmpty, service.sale.member?.name ?? null]).toEqual([true, name]);
});

test('who may not change prices sells no part of a piece either, nor gives more of a gift, by whatever key', async () => {
  const service = saleAt('keyboard');
  sellPiece(service, tea);
  sellWeight(service, apples, 1.5);
  sellWeight(service, apples, 2);
  // Given while the cashier still has the right to; the rights are taken away only below.
  giveLine(service, lineOf(service, 2));
  sellPiece(service, { ...tea, id: 3, name: '电线', unit: '米' });
  registerShared(PermissionService, { canOrderPriceChange: false, canOrderDiscount: false, canHoldOrder: false } as PermissionService);
  // A hundredth of a box counts as a change of price, and a third piece on a gift of two as
  // giving, so both are refused though they only change a quantity.
  const refused: (() => unknown)[] = [
    () => applyEdit(service, lineOf(service), { kind: 'price', value: 1 }),
    () => applyEdit(service, lineOf(service), { kind: 'quantity', value: 0.01 }),
    () => giveLine(service, lineOf(service)),
    () => stepQuantity(service, lineOf(service, 2), 1),
    () => discountOrder(service, 100),
    () => changeOrderAmount(service, 100),
  ];
  for (const act of refused) expect(act).toThrow('right');
  await expect(holdSale(service, tell)).rejects.toThrow('right');
  applyEdit(service, lineOf(service), { kind: 'quantity', value: 3 });
  // Less is allowed where more is not: 1.5 kg becomes 0.5, which this till keeps as a line, and
  // the gift goes from 2 to 1.
  for (const index of [1, 2]) stepQuantity(service, lineOf(service, index), -1);
  // Goods sold by length may be cut to 2.35 without the right to change prices.
  applyEdit(service, lineOf(service, 3), { kind: 'quantity', value: 2.35 });
  expect(service.sale.lines.map(({ quantity }) => quantity)).toEqual([3, 0.5, 1, 2.35]);
  expect(await logged()).toEqual([]);
});

test('coupon goods cost what they did before, once an option that takes off more than that is not wanted after all', () => {
  const service = saleAt('touch');
  const told = vi.spyOn(shared(CartEntries), 'tell');
  sellCouponGoods(service, [true, false].map((isPaid) => ({ product: tea, quantity: 1, isPaid, packageName: '双人套餐' })));
  const want = (line: CartItem, extraPrice: number): void => applyEdit(service, line, { kind: 'flavor', value: { spec: null, practice: null, extraPrice, itemIds: [], note: '' } });
  // Taking 12 off a price of 10 stops at 0. Reckoned back from that 0, the goods would cost 12
  // without the option; starting from the product's price, they cost 10 again.
  for (const extraPrice of [-12, 0]) for (const line of service.sale.lines) want(line, extraPrice);
  expect(service.sale.lines.map(({ price, subtotal }) => [price, subtotal])).toEqual([[10, 0], [10, 10]]);
  // Their names would cut off what is said of the coupon.
  expect(told).not.toHaveBeenCalled();
});

test('an amount set by hand never lies above what the activities leave, and ends where it takes nothing off', () => {
  registerShared(PromotionCalculatorService, {
    activities: [],
    exclusive: () => null,
    // Takes 5 off whatever is in the cart, so two teas cost 15 before anything is agreed.
    stackable: () => [{ activityId: 1, activityType: 'full_reduction', activityName: '满减', description: '', discountAmount: 5, shares: [], giftItems: [] }],
  } as unknown as PromotionCalculatorService);
  const service = saleAt('touch');
  sellPiece(service, tea);
  sellPiece(service, tea);
  const dues = [1600, 1800, 2000].map((cents) => (discountOrder(service, cents), [service.totals.due, service.sale.amount]));
  expect(dues).toEqual([[1500, null], [1500, null], [1500, null]]);
  discountOrder(service, 1000);
  // An amount of 20 lies above the 15, so it ends the 10 agreed before instead of leaving it in
  // force.
  discountOrder(service, 2000);
  expect(service.totals.due).toBe(1500);
});

test('what was agreed for the order stays when its customer shows a card, unless the card leaves less, and is nobody else’s', () => {
  const service = saleAt('touch');
  sellPiece(service, tea);
  const show = (memberNo: string | null): number => {
    // Both cards have the same id and differ in their number alone. Each takes a tenth off, which
    // makes the tea 9.
    const member = memberNo && Member.create({ id: 7, name: '王', memberNo, levelId: null, phone: null, discountRate: 0.9 });
    service.change('memberFollows', (sale) => ({ ...sale, member: member || null }));
    return service.totals.due;
  };
  changeOrderAmount(service, 840);
  // 8.40 is less than the card's 9 and stays for the first member; the second one pays 9, as the
  // agreement was not theirs.
  expect([show('66'), show('88')]).toEqual([840, 900]);
  changeOrderAmount(service, 840);
  expect(show(null)).toBe(1000);
  changeOrderAmount(service, 950);
  // Here the card leaves 9, less than the agreed 9.50, so the agreed amount is dropped altogether.
  expect([show('66'), service.sale.amount]).toEqual([900, null]);
});

test('a gift of an activity that was taken out stays out, also of a cart that was held, until the next customer', async () => {
  const pencil = Product.create({ id: 3, name: '铅笔', price: 2 });
  // Offers one pencil for each line it is handed, so every pricing of the sale brings the gift up
  // again.
  const giveTo = (lines: readonly unknown[]) => lines.map((_, index) => ({ activityId: String(index), activityType: 'buy_gift', giftItems: [CartItem.create({ id: `gift-${index}`, product: pencil, quantity: 1, price: 0, subtotal: 0, isGift: true, promotionName: '满赠' })], shares: [], discountAmount: 0, productIds: [] }));
  registerShared(PromotionCalculatorService, { activities: [], exclusive: () => null, stackable: giveTo } as unknown as PromotionCalculatorService);
  const service = saleAt('touch');
  const names = (): string[] => service.sale.lines.map(({ product }) => product.name);
  sellPiece(service, tea);
  // The pencil's only piece goes, which takes the line out and notes the product among the
  // declined gifts.
  stepQuantity(service, lineOf(service, 1), -1);
  sellWeight(service, apples, 1);
  await holdSale(service, tell);
  const [held] = await shared(SaleStore).held('touch');
  await recallSale(service, held!.sale, tell);
  expect(names()).toEqual(['茶', '苹果']);
  // With the last line gone the refusal ends too, so the next tea brings its pencil again.
  [...service.sale.lines].forEach((line) => takeLineOut(service, line));
  sellPiece(service, tea);
  expect(names()).toEqual(['茶', '铅笔']);
});
