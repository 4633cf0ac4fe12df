/*
 * Tests when a till sells what it recognises by itself, when it only offers it, and what it
 * teaches the recogniser. `open` builds a till with a real catalogue, sale and placement around a
 * simulated scale and engine, and returns the handles by which a test plays cashier and customer.
 * Weights go in through an observable, the pan reacts, and time passes only as far as a test moves
 * the fake clock. The tables replay such steps and then compare the cart, the offer and the calls
 * to the engine.
 */
import { observable, runInAction } from 'mobx';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { Product } from '../../models/product';
import type { Till } from '../../models/sale';
import { sellLabel, sellTemporary } from '../../services/cart/add-product';
import { changeQuantity, removeLine } from '../../services/cart/cart-lines';
import { saleAt } from '../../services/cart/sale-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { LocalAiRecognitionService } from '../../services/recognition/local-ai-recognition-service';
import { Placement } from '../../services/recognition/placement';
import { CommScaleService } from '../../services/scales/comm-scale-service';
import { TillScale } from '../../services/scales/till-scale';
import { saveSettings } from '../../services/shell/stored-settings';
import { registerShared, shared } from '../../utils/registry';
import { clearSale } from '../cart/hold-sale';
import { lookUpsOf } from '../cart/look-ups';
import { tapProduct } from '../cart/sell-product';
import { takeCode } from '../cart/take-code';
import { takePaymentCode } from '../cart/take-payment-code';
import { checkOut } from '../checkout/check-out';
import { navigator } from '../shell/layers/navigator';
import { GoodsSearch } from './goods-search';
import { RecognisingTill } from './recognising-till';

/**
 * Pears are priced by 斤, which is half a kilogram, so 0.5 kg of them is a quantity of 1. The new
 * bread names the first bread's barcode as its master, which makes both the same goods to the
 * till.
 */
const goods = {
  apples: { barcode: '01001', product_name: '苹果', unit_name: 'kg', is_weighed: 1 },
  pears: { barcode: '01002', product_name: '梨', unit_name: '斤', is_weighed: 1 },
  bread: { barcode: '6900000000012', product_name: '面包', unit_name: '个', is_weighed: 0 },
  newBread: { barcode: '6900000000029', product_name: '面包(新包装)', unit_name: '个', is_weighed: 0, master_product_barcode: '6900000000012' },
};
type Goods = keyof typeof goods;

/**
 * Grows with each till opened in this file, so that every test starts its fake clock further ahead
 * than the one before.
 */
let tests = 0;

/** A till that takes by itself what it recognises: all but the camera's engine and the line to the scale is real. */
async function open(till: Till = 'touch') {
  await startTill();
  await database().switchToMerchant(100001);
  // The price of 7 matters to `scanLabel`: a label value of 2100 stands for 21.00, which is three
  // packs.
  for (const row of Object.values(goods)) await database().insert('products', { merchant_id: '100001', retail_price: 7, status: 1, ...row });
  // Loaded after the rows are inserted, since `productOf` looks them up in the catalogue and not
  // in the database.
  await shared(ProductCatalogue).load();
  // Observable, so that whatever derives from the weight runs again when a test changes it.
  const scale = observable({ weight: 0, isConnected: true, hasWeight: true, errorMessage: null, open: async () => true, close: async () => undefined });
  registerShared(CommScaleService, scale as unknown as CommScaleService, 'ai');
  // Shared with `recognise`, which reads it at each call: changing this object changes what the
  // camera sees next. `as` is spread last there and so overrides the code or the name.
  const seen = { name: 'apples' as Goods, as: {} };
  const recognise = async () => [{ sku: goods[seen.name].barcode, name: goods[seen.name].product_name, score: 0.9, ...seen.as }];
  const engine = { lastPicture: new Blob(['goods']), begin: async () => true, end: async () => undefined, recognise, looksAgainAfter: () => null, judge: vi.fn(), learn: vi.fn(async () => true) };
  registerShared(LocalAiRecognitionService, engine as unknown as LocalAiRecognitionService);
  // The delay of 1000 ms is what the waits are measured against: 400 ms after laying goods down
  // are too short for the till to take them, 5000 ms are ample.
  await saveSettings({ ai_auto_add_to_cart: true, ai_auto_add_delay: 1000, ai_auto_learn: true });
  const service = saleAt(till);
  const search = new GoodsSearch();
  // Passes a function and not the text, so that the till reads the current search each time.
  const pan = new RecognisingTill(service, tapProduct, () => search.text);
  // `showPage` starts at once and returns its own ending, which runs when the test is over and
  // releases the scale for the next one.
  onTestFinished(pan.showPage());
  // Opening runs in real time, so the clock is replaced only after the pan is seen and the scale
  // has a reading.
  await vi.waitUntil(() => shared(Placement).isSeeing && shared(TillScale).hasReading);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The async form also lets promises settle between timers, which the chains of awaits in selling
  // need.
  const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  // What an earlier test has weighed was weighed long ago.
  await wait(++tests * 10_000);
  const put = (kilograms: number): void => runInAction(() => void (scale.weight = kilograms));
  const productOf = (name: Goods): Product => shared(ProductCatalogue).findByBarcode(goods[name].barcode)!;
  return {
    pan,
    service,
    search,
    engine,
    wait,
    put,
    productOf,
    /** The camera takes them for others, or knows them by other words, where `as` says so. */
    async lay(kilograms: number, name: Goods = 'apples', as = {}) {
      // The goods are set before the weight, because the new weight is what makes the till look.
      // The other way round it could recognise the goods that lay there before.
      Object.assign(seen, { name, as });
      put(kilograms);
      await wait(400);
    },
    async tap(name: Goods) {
      // Not awaited: selling can wait for time to pass, and here time passes only in the line
      // below.
      void pan.take(productOf(name));
      await wait(400);
    },
    async scan(name: Goods) {
      void takeCode({ service, openCheckout: async () => undefined }, goods[name].barcode);
      await wait(10);
    },
    remove: (): void => service.change('removeLine', (sale) => ({ ...sale, lines: removeLine(sale.lines, sale.lines.at(-1)!.id) })),
    /** What it has taken by itself after a while. */
    async taken() {
      const before = service.sale.lines.length;
      // Five times the delay for taking by itself, so an empty result means that the till declined
      // and not that it was still waiting.
      await wait(5000);
      return service.sale.lines.slice(before).map(({ product }) => product.name);
    },
  };
}

type Counter = Awaited<ReturnType<typeof open>>;

/**
 * The steps are curried: each takes its arguments now and the counter later, so a table can list
 * them before any till exists.
 */
const lay = (kilograms: number, name?: Goods) => (counter: Counter) => counter.lay(kilograms, name);
/**
 * An empty pan. The goods fall back to apples, which doesn't matter at a weight of 0.
 */
const lift = lay(0);
const tap = (name: Goods) => (counter: Counter) => counter.tap(name);
const scan = (name: Goods) => (counter: Counter) => counter.scan(name);
const remove = ({ remove }: Counter) => remove();
/** A sale that is paid, held or cleared makes room in one way. */
const nextCustomer = ({ service }: Counter) => service.begin();
/**
 * One 斤 is 0.5 kg, so this line matches a load of 0.5 but not one of 0.8. Having no catalogue
 * entry, it may stand for any goods.
 */
const weighNameless = ({ service }: Counter) => sellTemporary(service, { name: '临时商品', price: 5, quantity: 1, unit: '斤' });

/** At the price of three. */
const scanLabel = ({ service, productOf }: Counter) => sellLabel(service, { product: productOf('bread'), isWeight: false, value: 2100, traceNo: null });
/**
 * Leaves 11 in the cart while 12 kg come back onto the scale, so the match has to come from the
 * line as it was before the change.
 */
const deductCrate = ({ service }: Counter) => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, sale.lines.at(-1)!.id, 11) }));

// Each row gives the case, whether the till takes the last goods, the kind of till, and the steps.
// On a wholesale till 0.505 kg after 0.5 is the same bag, while 0.8 is another one. On a touch
// till any line of the same goods in the open cart is enough to hold back. The last cart counts
// too: by weight at any time, by piece only until the new customer has something.
test.each<[string, boolean, Till, readonly ((counter: Counter) => unknown)[]]>([
  ['a bag that is set down once more', false, 'wholesale', [lay(0.5), tap('apples'), lift, lay(0.505)]],
  ['the same after its payment, and after other goods', false, 'touch', [lay(0.5), tap('apples'), nextCustomer, lift, lay(0.7, 'pears'), tap('pears'), lift, lay(0.5)]],
  ['a bag of the next customer', true, 'touch', [lay(0.5), tap('apples'), nextCustomer, lift, lay(0.9)]],
  ['a bag that has grown', false, 'touch', [lay(0.5), tap('apples'), lift, lay(0.8)]],
  ['a trader’s second bag', true, 'wholesale', [lay(0.5), tap('apples'), lift, lay(0.8)]],
  ['a bag that the customer does not want', false, 'touch', [lay(0.5), tap('apples'), remove, lift, lay(0.5)]],
  ['a crate that was deducted by hand', false, 'wholesale', [lay(12), tap('apples'), deductCrate, lift, lay(12)]],
  ['a pack of three, by the price on its label', false, 'wholesale', [scanLabel, lay(0.3, 'bread')]],
  ['a bag that was sold without its name', false, 'touch', [weighNameless, lay(0.5)]],
  ['another one', true, 'touch', [weighNameless, lay(0.8)]],
  ['a pack that is scanned as it lies there', false, 'touch', [lay(0.3, 'bread'), scan('bread')]],
  ['a pack under its second code', false, 'wholesale', [scan('newBread'), lay(0.3, 'bread')]],
  ['a pack after its payment', false, 'touch', [scan('bread'), nextCustomer, lay(0.3, 'bread')]],
  ['the next customer’s, who has begun with other goods', true, 'touch', [scan('bread'), nextCustomer, lay(0.7, 'pears'), tap('pears'), lift, lay(0.3, 'bread')]],
  ['a sack that was scanned away from the scale', false, 'wholesale', [scan('apples'), lay(2.5)]],
])('what may be sold already is offered, and not taken by itself: %s', async (_, isTaken, till, steps) => {
  const counter = await open(till);
  for (const step of steps) await step(counter);
  expect(await counter.taken()).toHaveLength(isTaken ? 1 : 0);
  // Goods are either taken or still on offer: declining must not hide them from the cashier.
  expect(counter.pan.isOffering).toBe(!isTaken);
});

test.each<[string, boolean, (counter: Counter) => unknown]>([
  ['nothing else', true, () => undefined],
  ['cash', false, ({ service }) => checkOut(service, { inCash: true })],
  ['the checkout', false, ({ service }) => checkOut(service)],
  ['a payment code', false, ({ service }) => takePaymentCode({ service, openCheckout: async () => undefined }, '134567890123456781')],
])('goods that come onto the pan while a member is looked for are taken by themselves unless money waits for that too: %s', async (_, isTaken, pay) => {
  const counter = await open();
  const { service, pan, wait } = counter;
  void navigator().push('/pos');
  await counter.scan('bread');
  // This look-up never ends, so a payment that waits for the member stays waiting for the whole
  // test.
  void lookUpsOf(service).during(new Promise(() => undefined), 'member');
  // Not awaited, as a payment held up by the look-up would block the test.
  void pay(counter);
  await counter.lay(0.5);
  await wait(1500);
  // After 1900 ms the delay of 1000 is long over. Two lines are the bread and the apples; one line
  // means that the apples are only offered.
  expect([service.sale.lines.length, pan.isOffering]).toEqual(isTaken ? [2, false] : [1, true]);
  service.begin();
  await wait(10);
});

// The second column tells whether the name is learned. A changed weight keeps the line's id in the
// cart, so it doesn't count as taken out.
test.each<[string, boolean, (counter: Counter) => unknown]>([
  ['is taken out again', false, remove],
  ['goes with the whole cart', false, ({ service }) => clearSale(service)],
  ['gets another weight', true, ({ service }) => service.change('changeLine', (sale) => ({ ...sale, lines: changeQuantity(sale.lines, sale.lines[0]!.id, 0.4) }))],
])('a name that somebody gave is learned unless its line leaves the cart: it %s', async (_, isLearned, act) => {
  const counter = await open();
  await counter.lay(0.5, 'pears');
  await counter.tap('apples');
  await act(counter);
  // The name is passed on only once the goods are lifted, which leaves time to take it back while
  // they lie there.
  await lift(counter);
  const { engine, productOf } = counter;
  expect([engine.judge.mock.calls.length, engine.learn.mock.calls]).toEqual(isLearned ? [1, [[productOf('apples'), engine.lastPicture]]] : [0, []]);
});

// Each object overrides part of a correct result. A name equal to the code passes, since it claims
// no other goods; a code that differs from the barcode doesn't.
test.each<[string, object, boolean]>([
  ['goods under their own name', {}, true],
  ['what a terminal’s library knows by its code alone', { name: '01001' }, true],
  ['a code that was given to other goods', { name: '李子' }, false],
  ['a number that other goods may have at another till', { sku: '1' }, false],
])('only what is known for certain is taken by itself: %s', async (_, as, isTaken) => {
  const { lay, taken } = await open();
  await lay(0.5, 'apples', as);
  expect(await taken()).toHaveLength(isTaken ? 1 : 0);
});

test('goods that were tapped and not sold, since a hand moved them, are offered again', async () => {
  const { lay, put, tap, wait, productOf, pan, service } = await open();
  await lay(0.5);
  void pan.take(productOf('apples'));
  // The weight changes every 200 ms for more than three seconds, so the scale never comes to rest
  // and the sale is given up.
  for (let kilograms = 0.6; kilograms < 2.4; kilograms += 0.1) {
    put(kilograms);
    await wait(200);
  }
  await wait(400);
  // The cart kept its lines, which is how `take` knows that nothing was sold and looks at the pan
  // again.
  expect([service.sale.lines.length, pan.isOffering]).toEqual([0, true]);
  await tap('apples');
  expect([service.sale.lines.length, pan.isOffering]).toEqual([1, false]);
});

test('whoever searches for other goods is shown none from the scale until something is sold, and teaches it no counted ones', async () => {
  const { lay, wait, remove, pan, service, search, engine, productOf } = await open();
  const sold = (): string[] => service.sale.lines.map(({ product }) => product.name);
  search.write('MB');
  await lay(0.5);
  await wait(5000);
  expect([sold(), pan.isOffering]).toEqual([[], false]);
  // Bread is counted, so it is sold without naming what lies on the scale. The added line ends the
  // hiding, and the apples are offered although the search still has its text.
  void pan.takeSought(productOf('bread'));
  await wait(5000);
  expect([sold(), pan.isOffering, search.text]).toEqual([['面包'], true, 'MB']);
  search.write('L');
  expect(pan.isOffering).toBe(false);
  // Removing moves one line from the cart to those taken out: 1 + 0 becomes 0 + 1. The sum stays
  // the same, so the search goes on hiding the offer.
  remove();
  expect(pan.isOffering).toBe(false);
  void pan.takeSought(productOf('pears'));
  await wait(400);
  search.write('');
  // Lifting the goods completes the learning. Only the pears were named as the load, so they are
  // the single call.
  await lay(0);
  expect([sold(), engine.learn.mock.calls]).toEqual([['梨'], [[productOf('pears'), engine.lastPicture]]]);
});
