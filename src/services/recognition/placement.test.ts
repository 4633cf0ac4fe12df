/*
 * Plays loads, payments and changes of page against the shared Placement, and checks what it
 * shows, takes by itself and teaches. Scale and sale are small observable fakes, so a new weight
 * or payment reaches Placement's reactions at once; the engine is made of mocks whose calls are
 * counted. Before each test the engine is opened on the real clock, and only then is time faked,
 * to pass as the tests advance it. Two spans recur: 300 ms of a still weight before a look, and
 * 1000 ms from a single candidate to its being taken.
 */
import { makeAutoObservable } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { Product } from '../../models/product';
import { registerShared, shared } from '../../utils/registry';
import { TillScale } from '../scales/till-scale';
import { saveSettings } from '../shell/stored-settings';
import { LocalAiRecognitionService } from './local-ai-recognition-service';
import { Placement } from './placement';

const apple = Product.fromJson({ id: 7, product_name: '苹果', barcode: '01001' });
const offered = [{ sku: '01001', name: '苹果', score: 0.9 }];

/**
 * Weight and hasReading change in one action: a scale that falls silent at 0 is not mistaken for
 * one that was heard to say so.
 */
const scale = makeAutoObservable({ weight: 0, hasReading: true, put(kilograms: number, hasReading = true) { Object.assign(this, { weight: kilograms, hasReading }); } });
/**
 * With lastPicture null the engine counts as having its pictures to itself: a choice calls learn
 * at once, without a picture. With a Blob there, learn waits until the load is gone.
 */
const engine = { lastPicture: null as Blob | null, begin: vi.fn(async () => true), end: async () => undefined, recognise: vi.fn(async () => offered), looksAgainAfter: vi.fn((): number | null => null), judge: vi.fn(), learn: vi.fn(async () => true) };
const sale = makeAutoObservable({ isPaying: false, pay(isPaying: boolean) { this.isPaying = isPaying; } });
const take = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  await startTill();
  scale.put(0);
  engine.lastPicture = null;
  registerShared(TillScale, scale as unknown as TillScale);
  registerShared(LocalAiRecognitionService, engine as unknown as LocalAiRecognitionService);
  // Without this setting a choice keeps no picture, and learn is not called for it.
  await saveSettings({ ai_auto_learn: true });
  shared(Placement).use({ triggerWeight: () => 10, isPaused: () => sale.isPaying, takesAfter: () => 1000, take });
  // As long as the engine is not open, a weight starts no look.
  await vi.waitUntil(() => shared(Placement).isSeeing);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

/** Lays goods on the pan and lets time go by. */
async function put(kilograms: number, milliseconds = 0): Promise<void> {
  // Placement weighs within this call, so its timers are set before the clock moves. Even 0
  // milliseconds let waiting promises go on.
  scale.put(kilograms);
  await vi.advanceTimersByTimeAsync(milliseconds);
}

test('a load is looked at when it stands still, and taken by itself when it is the only candidate', async () => {
  await put(0.009, 5000);
  await put(0.4, 200);
  await put(0.5, 200);
  expect(engine.recognise).not.toHaveBeenCalled();
  // One gram is within the noise of the scale, so the wait that began at 0.5 goes on: 200 + 100 =
  // 300 ms, and the look comes just now.
  await put(0.501, 100);
  expect(shared(Placement)).toMatchObject({ state: 'found', results: offered });
  await put(0.502, 500);
  // Somebody is still laying goods there.
  await put(0.8, 1200);
  // The jump to 0.8 dropped the first countdown. The second look came 300 ms later and its
  // candidate is due at 300 + 1000 = 1300 ms, of which 1200 have passed.
  expect(engine.recognise).toHaveBeenCalledTimes(2);
  expect(take).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(take).toHaveBeenCalledWith(offered[0]);
});

test('goods that came in the place of others are offered in their place, unless somebody is searching', async () => {
  const pears = [{ sku: '01002', name: '梨', score: 0.9 }];
  await put(0.5, 300);
  engine.recognise.mockResolvedValueOnce(pears);
  await put(0.7, 300);
  expect(shared(Placement).results).toEqual(pears);
  shared(Placement).takeNothing();
  await put(0.5, 5000);
  expect(shared(Placement).results).toEqual(pears);
  // The third look did take place, but its answer is dropped because the load is touched.
  expect(engine.recognise).toHaveBeenCalledTimes(3);
  expect(take).not.toHaveBeenCalled();
});

test('the same goods stay in their places, though the engine is surer of others now', async () => {
  const pear = { sku: '01002', name: '梨', score: 0.8 };
  // The order is turned round twice, since two paths must keep it: the glance that the engine
  // asked for, and the look after a change of weight.
  engine.recognise.mockResolvedValueOnce([...offered, pear]).mockResolvedValueOnce([pear, ...offered]);
  engine.looksAgainAfter.mockReturnValueOnce(1000);
  await put(0.5, 300);
  await put(0.5, 1000);
  expect(engine.recognise).toHaveBeenCalledTimes(2);
  engine.recognise.mockResolvedValueOnce([pear, ...offered]);
  await put(0.7, 300);
  expect(engine.recognise).toHaveBeenCalledTimes(3);
  expect(shared(Placement).results).toEqual([...offered, pear]);
});

test('goods that were sold before anybody looked at them are offered to nobody, and learned', async () => {
  const placement = shared(Placement);
  await put(0.5, 100);
  placement.choose(apple);
  // The choice cancelled the pending look. Another one follows 300 ms later for the engine's sake
  // alone: it shows no results.
  await vi.advanceTimersByTimeAsync(5000);
  expect(placement.state).toBe('handled');
  expect(engine.learn).toHaveBeenCalledTimes(1);

  // While a camera is slow to open as well.
  await put(0);
  let open: (isSeeing: boolean) => void = () => undefined;
  engine.begin.mockImplementationOnce(() => new Promise((resolve) => (open = resolve)));
  void placement.reopen();
  // No recogniser is set yet, but an engine that is being opened is enough for a load to be
  // chosen. The late look then waits for the opening to end.
  await put(0.5, 2000);
  placement.choose(apple);
  await vi.advanceTimersByTimeAsync(2000);
  open(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(placement.state).toBe('handled');
  expect(engine.learn).toHaveBeenCalledTimes(2);
  expect(take).not.toHaveBeenCalled();
});

test('whoever leaves a page and comes back finds the same load: it is neither sold nor taught once more', async () => {
  const placement = shared(Placement);
  await put(0.5, 300);
  placement.choose(apple);
  // The till was locked meanwhile, and has another page now; some scales say nothing while nothing changes.
  const unlock = placement.use({ triggerWeight: () => Infinity });
  // A silent zero is passed over because the load is sold. Had it been heard, the load would have
  // ended, and the same 0.5 would count as a new one.
  scale.put(0, false);
  scale.put(0.5);
  unlock();
  placement.use({ triggerWeight: () => 10, isPaused: () => false });
  await vi.advanceTimersByTimeAsync(5000);
  expect(placement.state).toBe('handled');
  // Without isPaused this page is no till, so even a sold load is looked at again. The change of
  // page has ended its being new, which keeps it from being taken.
  const leave = placement.use({ triggerWeight: () => 10, takesAfter: () => 1000, take });
  await vi.advanceTimersByTimeAsync(5000);
  expect(placement.state).toBe('found');
  placement.choose(apple);
  leave();
  placement.use({ triggerWeight: () => Infinity })();
  await vi.advanceTimersByTimeAsync(5000);
  expect(take).not.toHaveBeenCalled();
  expect(engine.learn).toHaveBeenCalledTimes(1);
});

test('a choice teaches once for each load; what is found after the goods were lifted is nothing', async () => {
  const placement = shared(Placement);
  await put(0.5, 300);
  placement.choose(apple);
  placement.choose(apple);
  // This drops the lesson, so the next choice starts another; hasTaught stays with the load and
  // holds back a second learn.
  await placement.lookAgain();
  placement.choose(apple);
  await vi.advanceTimersByTimeAsync(5000);
  expect(engine.learn).toHaveBeenCalledTimes(1);
  expect(take).not.toHaveBeenCalled();

  await put(0);
  placement.choose(apple);
  expect(engine.learn).toHaveBeenCalledTimes(1);
  let answer: (found: typeof offered) => void = () => undefined;
  engine.recognise.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  await put(0.5, 300);
  expect(placement.state).toBe('looking');
  await put(0);
  // Lifting the goods has raised the look counter, so this late answer belongs to no load and is
  // discarded.
  answer(offered);
  await vi.advanceTimersByTimeAsync(0);
  expect(placement).toMatchObject({ state: 'empty', results: [] });
});

const weighed = (id: number, name: string): Product => Product.create({ id, name, price: 1, unit: '斤', isWeighed: 1 });
const [pear, plum] = [weighed(8, '梨'), weighed(9, '李子')];

test('the engine hears what lay there when the goods are gone', async () => {
  const placement = shared(Placement);
  const picture = (engine.lastPicture = new Blob(['pears']));
  await put(0.5, 300);
  // The second product is not sold by weight, so it cannot be a new name for what lies on the pan:
  // the lesson keeps the pear.
  for (const chosen of [pear, Product.create({ id: 10, name: '可乐', price: 3, unit: '瓶' })]) placement.choose(chosen);
  await put(0.7, 1000);
  engine.lastPicture = new Blob(['a hand']);
  expect([engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[], []]);
  await put(0);
  expect([engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[[pear, picture]], [[offered, pear]]]);
});

test.each([['at the same weight', 0.5], ['after a hand has moved it', 0.7]])('a load that people gave two names teaches neither, nor a third: %s', async (_, kilograms) => {
  engine.lastPicture = new Blob(['plums']);
  await put(0.5, 300);
  shared(Placement).choose(apple);
  await put(kilograms, 300);
  // The second name empties the lesson and marks it as over. Without that mark the third would
  // fill it, as a correction fills the lesson of a guess.
  for (const chosen of [pear, plum]) shared(Placement).choose(chosen);
  await put(0);
  expect([engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[], []]);
});

test('a tap that sold nothing, since a hand moved the goods, teaches nothing: the next one does', async () => {
  const placement = shared(Placement);
  engine.lastPicture = new Blob(['a hand']);
  await put(0.5, 300);
  placement.choose(apple);
  const pears = (engine.lastPicture = new Blob(['pears']));
  await put(0.7, 300);
  // The apple's lesson goes, and its picture with it. Nothing was learned from it yet, so the load
  // may still teach.
  await placement.lookAgain();
  placement.choose(pear);
  await put(0);
  expect(engine.learn.mock.calls).toEqual([[pear, pears]]);
});

test.each([['a camera of the till', new Blob(['pears'])], ['an engine that has its pictures to itself', null]])('what was taken by itself teaches nothing, until somebody chooses other goods: %s', async (_, picture) => {
  const placement = shared(Placement);
  engine.lastPicture = picture;
  const takeApples = async (kilograms: number): Promise<void> => {
    await put(kilograms, 300);
    // A guess leaves a lesson with a key but no product. The same key again changes nothing;
    // another weighed product fills it.
    placement.choose(apple, true);
    // Once they are weighed.
    placement.choose(apple);
  };
  await takeApples(0.5);
  await put(0);
  expect([engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[], []]);
  await takeApples(0.7);
  placement.choose(pear);
  await put(0);
  // A Blob is learned with the emptied pan, null already at the choice of the pear. The judgement
  // waits for the empty pan in both cases.
  expect([engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[[pear, picture ?? undefined]], [[offered, pear]]]);
});

test('goods that took the place of others, and are named at once, teach what they look like themselves', async () => {
  engine.lastPicture = new Blob(['apples']);
  await put(0.5, 300);
  const pears = (engine.lastPicture = new Blob(['pears']));
  // After 100 ms the old picture is forgotten, and the next look is still 200 ms away.
  await put(0.7, 100);
  shared(Placement).choose(apple);
  // The late look needs this time: if the goods were lifted before it ended, nothing would be
  // learned.
  await vi.advanceTimersByTimeAsync(1000);
  await put(0);
  expect(engine.learn.mock.calls).toEqual([[apple, pears]]);
});

test('a page that something covers leaves the pan to whoever lies over it', async () => {
  const placement = shared(Placement);
  const { place } = placement;
  placement.use({ triggerWeight: () => 10, isCovered: () => true });
  await put(0.5, 300);
  expect([placement.place, placement.state]).toEqual([place, 'found']);
});

test('what lies there when an engine begins may have been sold before: it is offered, and not taken by itself', async () => {
  const placement = shared(Placement);
  // The scale is heard later than the camera.
  scale.put(0, false);
  // The setup has already heard an empty pan. Opening anew forgets that, and a silent zero does
  // not bring it back.
  await placement.reopen();
  await put(0.5, 5000);
  expect(placement).toMatchObject({ state: 'found', results: offered });
  expect(take).not.toHaveBeenCalled();
  await put(0);
  await put(0.5, 1300);
  expect(take).toHaveBeenCalledOnce();
});

test('a load that was sold in another way is offered to nobody, and teaches nothing', async () => {
  // At 100 ms nobody has looked yet; at 300 the candidate is on offer.
  for (const lain of [100, 300]) {
    await put(0.5, lain);
    shared(Placement).dismiss();
    await vi.advanceTimersByTimeAsync(5000);
    expect(shared(Placement).state).toBe('handled');
    await put(0);
  }
  expect([take.mock.calls, engine.learn.mock.calls, engine.judge.mock.calls]).toEqual([[], [], []]);
});

test('nobody looks while money moves, nor within two seconds of it', async () => {
  sale.pay(true);
  await put(0.5, 5000);
  sale.pay(false);
  await vi.advanceTimersByTimeAsync(1900);
  expect(engine.recognise).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  expect(shared(Placement).state).toBe('found');
});

test('an engine that finds more in a while is asked again, until the goods are sold', async () => {
  engine.looksAgainAfter.mockReturnValueOnce(1000).mockReturnValueOnce(1000);
  engine.recognise.mockResolvedValueOnce([]).mockResolvedValueOnce([]);
  await put(0.5, 300);
  expect(shared(Placement)).toMatchObject({ state: 'found', results: [] });
  // Glances come after 1000 and 2000 ms. The second brings the candidate, which is taken another
  // 1000 ms later.
  await vi.advanceTimersByTimeAsync(2000);
  expect(shared(Placement).results).toEqual(offered);
  await vi.advanceTimersByTimeAsync(1000);
  expect(take).toHaveBeenCalledTimes(1);

  await put(0);
  engine.looksAgainAfter.mockReturnValueOnce(1000);
  await put(0.5, 300);
  shared(Placement).choose(apple);
  await vi.advanceTimersByTimeAsync(5000);
  // Three looks at the first load and one at the second, whose glance was cancelled by the choice.
  expect(engine.recognise).toHaveBeenCalledTimes(4);
});

test('what was sold may lie there after its payment; goods of another weight in its place are new ones', async () => {
  await put(0.5, 300);
  shared(Placement).choose(apple);
  sale.pay(true);
  sale.pay(false);
  await vi.advanceTimersByTimeAsync(5000);
  // The next customer's are as heavy, and have more laid to them.
  shared(Placement).choose(apple);
  // Choosing again has cleared the mark of a finished load, so 0.6 is still the same one. The next
  // payment sets it again, and 0.8 begins another.
  await put(0.6, 5000);
  expect(shared(Placement).state).toBe('handled');
  sale.pay(true);
  sale.pay(false);
  await put(0.8, 5000);
  expect(engine.recognise).toHaveBeenCalledTimes(2);
  shared(Placement).choose(apple);
  expect(engine.learn).toHaveBeenCalledTimes(2);
});

test('where packs are labelled, another weight is the next pack', async () => {
  const placement = shared(Placement);
  // Where nobody pays, the choice itself finishes the load. Five grams more are noise, while 0.7
  // ends it.
  placement.use({ triggerWeight: () => 10 });
  await put(0.5, 300);
  placement.choose(apple);
  await put(0.505, 5000);
  expect(placement.state).toBe('handled');
  await put(0.7, 300);
  expect(placement.state).toBe('found');
});

test('a scale that goes to and fro between two of its steps keeps nobody from looking, and what was paid for is not offered anew', async () => {
  const tremble = async (): Promise<void> => {
    // The weight changes every 200 ms, less than the 300 of a still one. As 5 g count as still,
    // the first wait is not begun again: the look comes at 300 ms, the taking at 1300.
    for (let time = 0; time < 5000; time += 200) await put(time % 400 ? 0.5 : 0.505, 200);
  };
  await tremble();
  expect(take).toHaveBeenCalledOnce();
  shared(Placement).choose(apple);
  sale.pay(true);
  sale.pay(false);
  await tremble();
  expect([shared(Placement).state, take.mock.calls.length]).toEqual(['handled', 1]);
});

test('goods that were sold are not sold again when the scale is heard once more', async () => {
  await put(0.5, 300);
  shared(Placement).choose(apple);
  scale.put(0, false);
  await put(0.5, 5000);
  expect([engine.recognise.mock.calls.length, take.mock.calls.length]).toEqual([1, 0]);
  await put(0);
  await put(0.7, 1300);
  expect(take).toHaveBeenCalledOnce();
});

test('what a hand shifts after its payment is offered to the next customer, and not taken by itself', async () => {
  await put(0.5, 300);
  shared(Placement).choose(apple);
  sale.pay(true);
  sale.pay(false);
  // The new weight ends the paid load, but no empty pan was heard in between, so the next one does
  // not count as new.
  await put(0.7, 5000);
  expect([shared(Placement).state, take.mock.calls.length]).toEqual(['found', 0]);
});

test('what was on offer before a payment is not taken by itself after it; what came meanwhile is', async () => {
  await put(0.5, 300);
  // Goods on offer lose their being new when a payment begins.
  sale.pay(true);
  sale.pay(false);
  await put(0.5, 5000);
  expect([shared(Placement).state, take.mock.calls.length]).toEqual(['found', 0]);
  sale.pay(true);
  // An empty pan is dealt with before the pause is, so goods that follow it during a payment still
  // count as new.
  await put(0);
  await put(0.5, 300);
  sale.pay(false);
  await put(0.5, 5000);
  expect(take).toHaveBeenCalledOnce();
});

test('a load is taken by itself once: what is left of it stays on offer, whatever is added', async () => {
  await put(0.5, 5000);
  await put(0.8, 5000);
  expect([shared(Placement).state, take.mock.calls.length]).toEqual(['found', 1]);
  await put(0, 6000);
  // The scale has fallen silent, as some do while nothing changes.
  scale.put(0, false);
  await vi.advanceTimersByTimeAsync(3000);
  // The zero heard earlier still counts: the silence after it does not undo it.
  scale.put(0.8);
  await vi.advanceTimersByTimeAsync(5000);
  expect(take).toHaveBeenCalledTimes(2);
});

test('nobody sees the pan after recognition was turned off, though a camera was still being opened', async () => {
  let open: (isSeeing: boolean) => void = () => undefined;
  engine.begin.mockImplementationOnce(() => new Promise((resolve) => (open = resolve)));
  void shared(Placement).reopen();
  await vi.advanceTimersByTimeAsync(0);
  // Turning it off queues a second change behind the pending one. The first still reports a camera
  // that sees; the second then takes the engine away.
  await saveSettings({ ai_recognition_enabled: false });
  open(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(shared(Placement)).toMatchObject({ isSeeing: false, isOpening: false });
});

test('a camera that shows nothing is tried again with the next load', async () => {
  engine.begin.mockResolvedValueOnce(false);
  await put(0.5, 5000);
  // A camera that does not open settles the load without a look, and only another load calls begin
  // again.
  expect(shared(Placement)).toMatchObject({ state: 'handled', isSeeing: false });
  expect(engine.recognise).not.toHaveBeenCalled();
  await put(0);
  await put(0.5, 300);
  expect(shared(Placement)).toMatchObject({ state: 'found', isSeeing: true });
});
