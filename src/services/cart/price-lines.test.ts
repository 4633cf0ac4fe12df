/*
 * Prices small sales with no activities running, so that only the member's terms and the cashier's
 * decisions move a price. Lines are built and changed as in the cart, then priced through `sold`,
 * and the tests compare the lines or the amount due. One test leaves the sale out and follows a
 * single line through JSON.
 */
import { expect, test } from 'vitest';
import { CartItem } from '../../models/cart-item';
import { Member } from '../../models/member';
import { MemberLevel } from '../../models/member-level';
import { Product } from '../../models/product';
import { Sale } from '../../models/sale';
import { addPiece, addWeighed, replaceLine } from './cart-lines';
import { changeLine, type LineChange } from './change-line';
import { noActivities, priceLines } from './price-lines';
import { totalsOf } from './totals';

const tea = Product.create({ id: 1, name: '茶', price: 10 });
const soap = Product.create({ id: 2, name: '皂', price: 5, memberPrice: 4 });
const apples = Product.create({ id: 3, name: '苹果', price: 3.99, isWeighed: 1, unit: 'kg' });
const member = Member.create({ name: '王', memberNo: '66', levelId: 1, phone: null, discountRate: 0.9 });
const level = MemberLevel.fromJson({ enable_member_price: 1 });

/**
 * `lines` comes last, so that nothing in `more` can replace the goods under test.
 */
const sold = (lines: readonly CartItem[], more: Partial<Sale> = {}): Sale => priceLines({ ...Sale.begin('touch'), ...more, lines }, noActivities);
const setPrice = (lines: readonly CartItem[], id: string, value: number): readonly CartItem[] => replaceLine(lines, id, (line) => changeLine(line, { kind: 'price', value }));
const shown = ({ lines }: Sale): unknown[] => lines.map(({ product, quantity, price, subtotal }) => [product.name, quantity, price, subtotal]);

test('a member who comes before or after the goods pays the same, and the next customer does not', () => {
  const before = sold(addPiece(addPiece([], tea), tea), { member, level });
  const goods = sold(addPiece(addPiece([], tea), tea));
  const after = priceLines({ ...goods, member, level }, noActivities);
  expect(shown(after)).toEqual([['茶', 2, 9, 18]]);
  expect(shown(before)).toEqual(shown(after));
  // Without a member the terms are null, and `priceLines` starts again from the list price, so the
  // 9 goes back to 10.
  expect(shown(priceLines({ ...after, member: null, level: null }, noActivities))).toEqual(shown(goods));
});

// A cheaper option is discounted with the goods, (10 - 2) × 0.9 = 7.2, while a dearer one is added
// in full, 10 × 0.9 + 2 = 11. Soap starts from its member price, 4 - 1 = 3, and -12 on tea stops
// at 0.
test.each([
  ['a discount of the price with it', tea, member, -2, 7.2],
  ['a discount, and all that it costs extra', tea, member, 2, 11],
  ['less than the member price', soap, { ...member, discountRate: null }, -1, 3],
  ['nothing, and never less', tea, member, -12, 0],
])('where an option changes the price, a member pays %s', (_, product, buyer, extraPrice, price) => {
  const [line] = addPiece([], product);
  const wanted = changeLine(line!, { kind: 'flavor', value: { spec: '小杯', practice: null, extraPrice, itemIds: [4], note: '' } });
  const sale = sold([wanted], { member: buyer, level });
  expect([sale.lines[0]!.price, totalsOf(sale, []).due]).toEqual([price, Math.round(price * 100)]);
});

test('a discount comes off the price of a cheaper option too, whichever was chosen first, and comes back with a stored sale', () => {
  const small: LineChange = { kind: 'flavor', value: { spec: '小杯', practice: null, extraPrice: -2, itemIds: [4], note: '' } };
  const half: LineChange = { kind: 'discount', value: 50 };
  // Both orders must come to (10 - 2) × 50% = 4. The new quantity is set on the copy read back
  // from JSON, so 8 comes out only if option and discount were both stored.
  for (const changes of [[small, half], [half, small]]) {
    const line = changes.reduce((changed, change) => changeLine(changed, change), addPiece([], tea)[0]!);
    const stored = CartItem.fromJson(CartItem.toJson(line));
    expect([line.subtotal, changeLine(stored, { kind: 'quantity', value: 2 }).subtotal]).toEqual([4, 8]);
  }
});

test('what the cashier decided stays when the sale is priced again', () => {
  const lines = addPiece(addPiece(addWeighed([], apples, 2.5), soap), tea);
  const [, second, third] = lines;
  const sale = sold(replaceLine(setPrice(lines, second!.id, 4.5), third!.id, (line) => changeLine(line, { kind: 'gift', value: true })), { member, level });
  // Apples take the member's 10% off, 3.99 to 3.59, and 2.5 of them make 8.975, charged as 8.97.
  // Soap stays at the 4.5 set by hand although the member price is 4.
  expect(shown(sale)).toEqual([['苹果', 2.5, 3.59, 8.97], ['皂', 1, 4.5, 4.5], ['茶', 1, 0, 0]]);
  // Pricing a priced sale again must change nothing, or discounts would pile up with each change
  // to the cart.
  expect(priceLines(sale, noActivities).lines).toEqual(sale.lines);
  // A soap added by hand stands beside the one with its own price; a scanned one adds no line.
  expect(addPiece(sale.lines, soap)).toHaveLength(4);
  expect(addPiece(sale.lines, soap, { scanned: true })).toHaveLength(3);
});

// Small change is dropped, not rounded to the nearest: 85 cents becomes 0 when the cashier asks
// for it. The shop's own setting leaves those 85 cents alone rather than give the goods away.
test.each([
  ['fen', 'shop', 12.34, 1230],
  ['jiao', 'shop', 12.34, 1200],
  ['jiao', 'shop', 0.85, 85],
  ['jiao', 'cashier', 0.85, 0],
] as const)('rounding by %s, chosen by the %s, makes %d to %d cents', (mode, by, price, due) => {
  const sale = sold(addPiece([], { ...tea, price }), { rounding: { mode, by } });
  // With no payments, what is left equals what is due; `rounding` holds the cents dropped, such as
  // 1234 - 1200 = 34.
  expect(totalsOf(sale, [])).toMatchObject({ due, left: due, rounding: Math.round(price * 100) - due });
});
