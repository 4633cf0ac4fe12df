/*
 * Prices carts with activities that were written to the promotions table, and checks lines and
 * totals against worked numbers. Each test stores its rules with run, which also loads them into
 * the calculator, then builds lines with the cart functions and prices them. Many tests price the
 * result once more and expect no change, since edits work on lines that already carry a discount.
 * Amounts due are in cents, subtotals of lines in yuan. The last test replaces worked numbers by
 * rules that must hold for random carts.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { CartItem } from '../../models/cart-item';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import { Sale } from '../../models/sale';
import { addPiece, addWeighed, changeQuantity, removeLine, replaceLine } from '../cart/cart-lines';
import { changeLine } from '../cart/change-line';
import { groupLines } from '../cart/line-groups';
import { priceLines } from '../cart/price-lines';
import { totalsOf } from '../cart/totals';
import { PromotionCalculatorService } from './promotion-calculator-service';

/**
 * The expected amounts below are worked out from these prices, so changing one changes many
 * results. Ham refuses discounts, soap has a wholesale price of its own, and apples are sold by
 * weight.
 */
const tea = Product.create({ id: 1, name: '茶', price: 12, categoryId: 5 });
const soap = Product.create({ id: 2, name: '皂', price: 6, wholesalePrice: 5 });
const milk = Product.create({ id: 3, name: '奶', price: 4 });
const ham = Product.create({ id: 4, name: '火腿', price: 16, allowDiscount: 0 });
const apples = Product.create({ id: 5, name: '苹果', price: 10, isWeighed: 1, unit: 'kg' });
const member = Member.create({ id: 7, name: '王', memberNo: '66', levelId: 2, phone: null, discountRate: 0.9 });

/**
 * Spread in before the test's own rule, so a test can still name another memberScope.
 */
const everybody = { memberScope: ['all', 'non_member'] };
let calculator: PromotionCalculatorService;

/**
 * The activities listed first get the higher priority, as index counts down from 0. Columns come
 * last and can replace the times, as the row for an ended activity does. The type also serves as
 * the name, which later shows up in promotionName.
 */
async function run(...activities: [type: string, rule: object, columns?: object][]): Promise<void> {
  for (const [index, [promotion_type, rule, columns]] of activities.entries()) {
    const times = { start_time: '2020-01-01 00:00:00', end_time: '2099-12-31 23:59:59', priority: -index };
    await database().insert('promotions', { merchant_id: 100001, promotion_name: promotion_type, promotion_type, promotion_rule: JSON.stringify({ ...everybody, ...rule }), ...times, ...columns });
  }
  // Loads at once instead of waiting for the watcher's timer, so a test can price directly after
  // run.
  await calculator.load();
}

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
  // Made after the till and the merchant are set, because its constructor already calls
  // database(). It has no activities until run loads them.
  calculator = new PromotionCalculatorService();
});

/**
 * Adds one piece and then sets the quantity of the last line, so it expects a product that is not
 * in the cart yet.
 */
const several = (product: Product, quantity: number, lines: readonly CartItem[] = []): readonly CartItem[] => {
  const more = addPiece(lines, product);
  return changeQuantity(more, more.at(-1)!.id, quantity);
};
const setPrice = (lines: readonly CartItem[], id: string, value: number): readonly CartItem[] => replaceLine(lines, id, (line) => changeLine(line, { kind: 'price', value }));
/**
 * Lines are spread in last and win over whatever more holds; without a member in more the customer
 * is a guest.
 */
const price = (lines: readonly CartItem[], more: Partial<Sale> = {}): Sale => priceLines({ ...Sale.begin('touch'), ...more, lines }, calculator);
const due = (sale: Sale): number => totalsOf(sale, []).due;
const shown = ({ lines }: Sale): unknown[] => lines.map(({ product, quantity, subtotal }) => [product.name, quantity, subtotal]);

/**
 * Due is in cents. Five teas with every second at 5 have two such pieces, each 7 cheaper: 6000 -
 * 1400. With six teas, three pieces at 5 save 21 and two at 1 save 22, together 4300. Three for 10
 * takes the dearest, two soaps and one milk worth 16, and saves 6. Of four milks only three form a
 * group: 12% of 12 is 1.44. The lines are functions, so each cart is built when its test runs.
 */
const offers: [name: string, rule: object, lines: () => readonly CartItem[], due: number, type?: string, columns?: object][] = [
  ['discount', { discountRate: 8.5 }, () => several(tea, 2), 2040],
  ['a rate to the cent', { discountRate: 8.8 }, () => several(ham, 1, several(milk, 4)), 1600 + 1408, 'discount'],
  ['seckill', { nthItem: 2, nthPrice: 5 }, () => several(tea, 5), 6000 - 1400],
  ['several nth pieces', { rules: [{ nth: 2, price: 5 }, { nth: 3, price: 1 }] }, () => several(tea, 6), 7200 - 4300, 'n_yuan_n_items'],
  ['n_items_m_yuan', { itemCount: 3, totalPrice: 10 }, () => several(milk, 2, several(soap, 2)), 2000 - 600],
  ['n_items_discount', { itemCount: 3, discountRate: 8.8 }, () => several(milk, 4), 1600 - 144],
  ['qty_wholesale', { minQuantity: 10 }, () => several(soap, 10), 5000],
  ['a rate as a fraction', { discount_rate: 0.85 }, () => several(tea, 2), 2040, 'discount'],
  ['groups of none', { itemCount: 0, totalPrice: 1 }, () => several(milk, 2), 800, 'n_items_m_yuan'],
  ['steps below the rule\'s own threshold', { threshold: 100, reduction: 10, levels: [{ threshold: 20, reduction: 1 }] }, () => several(tea, 2), 2300, 'full_reduction'],
  ['too few', { minQuantity: 10 }, () => several(soap, 9), 5400, 'qty_wholesale'],
  ['full_reduction', { levels: [{ threshold: 100, reduction: 10 }, { threshold: 20, reduction: 1 }] }, () => several(tea, 2), 2300],
  ['member_only', { discountRate: 5 }, () => several(tea, 1), 1200],
  ['a cap', { discountRate: 5 }, () => several(tea, 2), 2400 - 300, 'discount', { max_discount: 3 }],
  ['a cap of nothing is none', { discountRate: 5 }, () => several(tea, 2), 1200, 'discount', { max_discount: 0 }],
  ['another category', { discountRate: 5, productScope: 'category', selectedCategories: ['9'] }, () => several(tea, 2), 2400, 'discount'],
  ['ended', { discountRate: 5 }, () => several(tea, 2), 2400, 'discount', { end_time: '2021-1-1 8:00' }],
];

// The type defaults to the name, so a row needs one only where its name is not an activity type.
test.each(offers)('%s', async (name, rule, lines, expected, type = name, columns = {}) => {
  await run([type, rule, columns]);
  const sale = price(lines());
  expect(due(sale)).toBe(expected);
  // Lines that were already discounted must come out the same, not discounted a second time.
  expect(priceLines(sale, calculator).lines).toEqual(sale.lines);
});

test('pieces of one product count together, though each is wanted in its own way; each bag from the scale counts for itself', async () => {
  await run(['seckill', { nthItem: 2, nthPrice: 1 }]);
  // The note keeps this tea on a line of its own when the next one is added.
  const iced = (lines: readonly CartItem[]): readonly CartItem[] => replaceLine(lines, lines.at(-1)!.id, (line) => CartItem.copyWith(line, { note: '少冰' }));
  const teas = addPiece(iced(addPiece([], tea)), tea);
  // The second tea costs 1 and saves 11, which is shared over both lines: 24 - 11 is 13, so 6.50
  // each.
  expect(shown(price(teas))).toEqual([['茶', 1, 6.5], ['茶', 1, 6.5]]);
  // A single soap has no second piece, and teas do not count towards it.
  expect(shown(price(addPiece(teas, soap)))).toEqual([['茶', 1, 6.5], ['茶', 1, 6.5], ['皂', 1, 6]]);
  // Two bags of 1 kg are two kinds of one piece each, so neither is a second piece and both cost
  // 10.
  expect(due(price(addWeighed(addWeighed([], apples, 1), apples, 1)))).toBe(2000);

  // Without this the seckill rows would stay and compete with the set.
  await database().delete('promotions', '1 = 1');
  await run(['combo', { comboPrice: 20, comboProducts: [{ productId: 1, quantity: 2 }, { productId: 2 }] }]);
  const set = price(addPiece(teas, soap));
  // Two teas and a soap cost 30 apart and 20 as a set. The teas come from two lines, and each
  // keeps its note.
  expect([due(set), set.lines.map(({ note }) => note)]).toEqual([2000, ['少冰', null, null]]);
  expect(priceLines(set, calculator)).toEqual(set);
});

const choose = (lines: readonly CartItem[], id: string, extraPrice: number, spec = `${extraPrice}`): readonly CartItem[] =>
  replaceLine(lines, id, (line) => changeLine(line, { kind: 'flavor', value: { spec, practice: null, extraPrice, itemIds: [], note: spec } }));
/**
 * One tea for each extra. The spec carries the index, so two teas with the same extra still
 * differ.
 */
const wanted = (product: Product, ...extras: number[]): readonly CartItem[] =>
  extras.reduce<readonly CartItem[]>((lines, extra, index) => {
    const more = addPiece(lines, product);
    return choose(more, more.at(-1)!.id, extra, `杯${index}`);
  }, []);

// An extra of -8 makes a tea cost 4, and rules start from that: half of it is 200. An extra of 2
// is not reduced: 12 becomes 6, plus 2 is 800. At -15 the price stops at 0. The price of 5 goes to
// the dearest pieces: of teas at 4 and 12 the latter drops to 5, giving 400 + 500. Two teas at 4
// cost 8 apart, less than the set price of 10, so there is no set.
test.each<[offer: string, rule: object, extras: number[], due: number]>([
  ['discount', { discountRate: 5 }, [-8], 200],
  ['discount', { discountRate: 5 }, [2], 800],
  ['discount', { discountRate: 5 }, [-15], 0],
  ['seckill', { nthItem: 2, nthPrice: 5 }, [-8, 0], 400 + 500],
  ['seckill', { nthItem: 2, nthPrice: 5 }, [0, -8, 0, -8], 1000 + 800],
  ['n_items_m_yuan', { itemCount: 2, totalPrice: 10 }, [-8, 0], 1000],
  ['combo', { comboPrice: 10, comboProducts: [{ productId: 1, quantity: 2 }] }, [-8, -8], 800],
])('%s %j: what is left of tea with options at %j costs %d', async (offer, rule, extras, expected) => {
  await run([offer, rule]);
  const sale = price(wanted(tea, ...extras));
  expect(due(sale)).toBe(expected);
  expect(priceLines(sale, calculator).lines).toEqual(sale.lines);
});

test('a set takes its own pieces only, and only where it is cheaper', async () => {
  await run(['combo', { comboPrice: 15, comboProducts: [{ productId: 1 }, { productId: 2 }] }]);
  const goods = several(soap, 1, several(tea, 2));
  const sale = price(goods);
  // Tea and soap cost 18 apart, so 3 comes off by value: 2 from the tea and 1 from the soap. The
  // tea outside the set is split off and keeps its price of 12.
  expect(shown(sale)).toEqual([['茶', 1, 12], ['茶', 1, 10], ['皂', 1, 5]]);
  expect(groupLines(sale)).toMatchObject([{ quantity: 1 }, { name: 'combo', lines: [{}, {}], retail: 1800, total: 1500 }]);
  expect(priceLines(sale, calculator)).toEqual(sale);

  // At 0.9 the pieces cost 16.20 apart: the set still wins. Once the soap is cheaper by hand, there is no set.
  expect(due(price(goods, { member }))).toBe(1500 + 1080);
  // With a small cup they cost 14.40.
  expect(due(price(addPiece(wanted(tea, -2), soap), { member }))).toBe(1440);
  // A line priced by hand is not open to these rules, so the set lacks its soap. The two tea lines
  // must then join again into one of 24.
  expect(shown(price(setPrice(sale.lines, sale.lines[2]!.id, 2)))).toEqual([['茶', 2, 24], ['皂', 1, 2]]);
});

test('a piece of a set that is changed by itself stays as it was changed', async () => {
  await run(['combo', { comboPrice: 15, comboProducts: [{ productId: 1 }, { productId: 2 }] }]);
  const sale = price(several(soap, 1, several(tea, 3)));
  const given = price(replaceLine(sale.lines, sale.lines[1]!.id, (line) => changeLine(line, { kind: 'gift', value: true })));
  expect(sale.lines[1]!.promotionName).toBe('组合:combo');
  // The tea given away stays at 0 and the set takes another one, so the two teas at full price
  // become one.
  expect(shown(given)).toEqual([['茶', 1, 12], ['茶', 1, 10], ['茶', 1, 0], ['皂', 1, 5]]);
  // Splitting one line into several must not leave two with the same id, since edits find a line
  // by it.
  expect(new Set(given.lines.map(({ id }) => id)).size).toBe(4);
  expect(priceLines(given, calculator)).toEqual(given);
  const noted = price(replaceLine(sale.lines, sale.lines[1]!.id, (line) => CartItem.copyWith(line, { note: '少冰' })));
  expect(noted.lines.map(({ note, quantity }) => [note, quantity])).toContainEqual(['少冰', 1]);
});

test('a set of any three goods costs the same after it was held', async () => {
  await run(['package', { comboPrice: 15, comboCount: 3 }]);
  const iced = several(tea, 2).map((line) => CartItem.copyWith(line, { note: '少冰' }));
  const sale = price(several(milk, 1, several(soap, 1, iced)));
  const held = Sale.fromJson(sale.id, 'touch', Sale.toJson(sale));
  // Tea, soap and milk, one piece from each line, cost 22 and become 15, so 34 drops to 27. If the
  // split teas were read as two separate lines, the set would take both and the soap, and 19 would
  // be due.
  expect([due(sale), due(price(held.lines))]).toEqual([2700, 2700]);
});

test('the better of activity and member price, by line; the member\'s when equal', async () => {
  await run(['discount', { discountRate: 9, productScope: 'specific', selectedProducts: [1] }], ['discount', { discountRate: 9.5, productScope: 'specific', selectedProducts: [2] }]);
  // Both ways the tea costs 10.80. The member's price shows as the price itself with no promotion
  // named; the activity leaves the price at 12 and lowers the subtotal.
  expect(price(several(tea, 1), { member }).lines[0]).toMatchObject({ price: 10.8, subtotal: 10.8, promotionName: null });
  expect(price(several(tea, 1)).lines[0]).toMatchObject({ price: 12, subtotal: 10.8, discount: 0.9 });
});

test('gifts come and go with what they are given for; a broken activity costs only itself', async () => {
  // Gifts are looked up in the products table, so the milk has to be stored there. Product 99 is
  // not, and is passed over.
  await database().insert('products', { id: 3, merchant_id: 100001, product_name: '奶', retail_price: 4 });
  await run(['buy_gift', { fullAmount: 20, giftProducts: ['3', 99] }], ['buy_gift', { fullAmount: 10, giftProducts: [3], minAmount: 15 }], ['discount', { discountRate: 5, productScope: 'specific', selectedProducts: { broken: true } }], ['full_reduction', { threshold: 10, reduction: 1 }]);
  const sale = price(several(tea, 2));
  // Both gift activities are reached at 24, yet the sale shows a single milk.
  expect(shown(sale)).toEqual([['茶', 2, 24], ['奶', 1, 0]]);
  const taken = price(replaceLine(sale.lines, sale.lines[1]!.id, (line) => changeLine(line, { kind: 'gift', value: false })));
  // The milk that is no longer a gift is charged at 4, and the activity gives a new one beside it.
  expect(shown(taken)).toEqual([['茶', 2, 24], ['奶', 1, 4], ['奶', 1, 0]]);
  // The reduction of 1 still counts, although the activity stored before it cannot be read.
  expect(due(sale)).toBe(2300);
  const iced = { spec: '大杯', practice: '少冰', extraPrice: 2, itemIds: [4], note: '' };
  const wanted = addPiece(price(replaceLine(sale.lines, sale.lines[1]!.id, (line) => changeLine(line, { kind: 'flavor', value: iced }))).lines, soap);
  // The gift keeps the chosen option and stays behind the soap that was added later.
  expect(price(wanted).lines.at(-1)).toMatchObject({ product: { name: '奶' }, flavorPractice: '少冰', subtotal: 0 });
  // 24 for the teas and 6 for the soap, less 1: the option's extra of 2 is not charged on a gift.
  expect(due(price(wanted))).toBe(2900);
  // One tea at 12 passes the second activity's amount of 10, but not its minimum of 15, so no milk
  // is left.
  expect(shown(price(changeQuantity(sale.lines, sale.lines[0]!.id, 1)))).toEqual([['茶', 1, 12]]);
});

test('random carts: pricing twice changes nothing, shares add up, and no line costs less than nothing', async () => {
  await run(
    ['discount', { discountRate: 8.3 }],
    ['n_items_m_yuan', { itemCount: 3, totalPrice: 10 }],
    ['combo', { comboPrice: 20, comboProducts: [1, 2, 3] }],
    ['n_items_discount', { itemCount: 4, discountRate: 7.7 }],
    ['full_reduction', { threshold: 30, reduction: 3.33 }],
  );
  // A failure names its seed in the note; setting SEED to it repeats the same carts.
  const seed = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));
  let state = seed;
  // The product stays below 2^53, so the numbers are exact and a seed gives the same sequence each
  // time.
  const random = (below: number): number => (state = (state * 48_271 + 11) % 2_147_483_647) % below;
  // The order matters: the first three are picked more often below.
  const edits: ((lines: readonly CartItem[], line: CartItem) => readonly CartItem[])[] = [
    (lines) => addPiece(lines, [tea, soap, milk, ham][random(4)]!),
    (lines) => addWeighed(lines, apples, (1 + random(3000)) / 1000),
    (lines, { id }) => changeQuantity(lines, id, 1 + random(9)),
    (lines, { id }) => removeLine(lines, id),
    (lines, { id }) => setPrice(lines, id, random(2000) / 100),
    (lines, { id, isGift }) => replaceLine(lines, id, (line) => changeLine(line, { kind: 'gift', value: !isGift })),
    (lines, { id }) => choose(lines, id, random(20) - 10),
  ];
  for (let round = 0; round < 300; round++) {
    const note = `seed ${seed}, round ${round}`;
    let sale = price(several(tea, 2));
    for (let count = random(12); count > 0; count--) {
      // Goods come more often than anything else.
      const edit = edits[random(3) ? random(3) : random(edits.length)]!;
      // An empty cart would make the remainder NaN, hence the 1. No line is found then, and the
      // next step starts again with three milks.
      const line = sale.lines[random(sale.lines.length || 1)] ?? sale.lines[0];
      sale = price(line ? edit(sale.lines, line) : several(milk, 3), random(2) ? { member } : {});
      expect(priceLines(sale, calculator), note).toEqual(sale);
      expect(new Set(sale.lines.map(({ id }) => id)).size, note).toBe(sale.lines.length);
      expect(sale.lines.every(({ subtotal }) => subtotal >= 0), note).toBe(true);
      for (const { activityType, discountAmount, shares } of sale.promotions) {
        // A full reduction is left out because its result carries no shares.
        if (activityType !== 'full_reduction') expect(shares.reduce((sum, { cents }) => sum + cents, 0), note).toBe(Math.round(discountAmount * 100));
      }
    }
    const guest = price(sale.lines);
    // What is due may not depend on who the lines were priced for before: from guest to member
    // here, from member back to guest below.
    expect(due(price(guest.lines, { member })), note).toBe(due(price(sale.lines, { member })));
    expect(due(price(price(sale.lines, { member }).lines)), note).toBe(due(guest));
  }
});
