/*
 * Feeds a picking run with weights, taps and recognised goods, and checks what it records, asks
 * and says. Time is faked, because a fitting weight is taken by a timer after half a second: `put`
 * lets 600 ms pass and so has it taken, while a bare `weigh` does not. Goods that were used for
 * one line must leave the pan before the next weight counts, hence the many `put(0)` between
 * lines.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Order, OrderItem } from '../../models/order';
import { Product } from '../../models/product';
import { clearShared, registerShared } from '../../utils/registry';
import { TtsService } from '../voice/tts-service';
import { judgeWeight, worthOf } from './order-lines';
import { SortingRun } from './sorting-run';

const line = (productId: number, quantity: number, unit: string | null): OrderItem => OrderItem.create({ productId, productName: `商品${productId}`, barcode: `690${productId}`, price: 5, quantity, subtotal: quantity * 5, unit });

const orderOf = (orderNo: string, ...items: OrderItem[]): Order => Order.create({ orderNo, totalAmount: 9, finalAmount: 9, paidAmount: 0, paymentMethod: '待结算', status: 'sorting_pending', items });

const goods = (id: number): Product => Product.create({ id, name: `商品${id}`, barcode: `690${id}`, price: 5, categoryId: 0 });

/** Two weighed lines with a counted one between them. */
const mixed = orderOf('A', line(1, 2, 'kg'), line(2, 3, '个'), line(3, 1, '斤'));

/**
 * `onPan` is what the scale shows before the first order, and such goods belong to no line. Timers
 * and the registry are put back after the test, as both outlive it.
 */
function start(order = mixed, onPan = 0) {
  vi.useFakeTimers();
  const said: string[] = [];
  registerShared(TtsService, { speak: async (text: string) => said.push(text) > 0, dispose: () => undefined } as unknown as TtsService);
  onTestFinished(() => (vi.useRealTimers(), clearShared()));
  const onPicked = vi.fn<() => void>();
  const run = new SortingRun(onPicked, onPan);
  run.begin(order);
  /** Lies there long enough to be taken. */
  const put = (kilograms: number) => {
    run.weigh(kilograms);
    vi.advanceTimersByTime(600);
  };
  return { run, said, onPicked, put, recorded: () => [...run.recorded] };
}

test('lines are picked by weight and by count, one after another, and the last one ends the order', () => {
  const { run, said, onPicked, put, recorded } = start();
  put(1.2);
  expect([run.status, recorded()]).toEqual(['underweight', []]);
  // 2.1 would do, but 1.5 follows at once and ends the wait, so nothing is taken 600 ms later.
  run.weigh(2.1);
  run.weigh(1.5);
  vi.advanceTimersByTime(600);
  expect(recorded()).toEqual([]);
  // More is being poured.
  for (const kilograms of [1.85, 1.9]) {
    run.weigh(kilograms);
    vi.advanceTimersByTime(400);
  }
  put(1.95);
  expect([recorded(), run.question]).toEqual([[[0, 1.95]], { kind: 'count', line: 1 }]);
  // What the scale shows meanwhile is for no line.
  put(0);
  put(0.5);
  run.answer(2);
  expect([recorded(), run.current, onPicked.mock.calls.length]).toEqual([[[0, 1.95], [1, 2]], 2, 0]);
  expect(said).toEqual(['第一个，商品1，需要2kg', '重量不足0.8kg', '商品1，完成', '重量不足0.5kg', '商品1，完成', '下一个，商品2，需要3个', '商品2，2个，完成']);
  put(0);
  // It goes to and fro between two of its steps.
  for (const kilograms of [0.55, 0.545, 0.55]) {
    // The step to 0.545 restarts the wait at 300 ms. The return to 0.55 at 600 ms equals the
    // weight before last and does not, so it is taken at 800, within the 900 that pass. 0.55 kg is
    // 1.1 斤.
    run.weigh(kilograms);
    vi.advanceTimersByTime(300);
  }
  expect([recorded().at(-1), run.isPicked, onPicked.mock.calls.length]).toEqual([[2, 1.1], true, 1]);
});

test('goods count for no line before those of the last one, or of another sale, were taken off or tared', () => {
  const order = orderOf('A', line(1, 1, 'kg'), line(2, 1, 'kg'), line(3, 1, 'kg'));
  const { put, recorded, run } = start(order, 1);
  put(1.02);
  expect(recorded()).toEqual([]);
  put(0);
  put(1);
  put(1.05);
  // The 1.05 kg was on the pan before B began, so it counts for none of its lines.
  run.begin(orderOf('B', line(4, 1, 'kg')));
  put(1.01);
  expect(recorded()).toEqual([]);
  // A crate for the next goods.
  put(0);
  put(0.5);
  // The half kilogram is on the pan when A returns, so the full one is not taken for its second
  // line; the pair below is the pick from before.
  run.begin(order);
  put(1);
  expect(recorded()).toEqual([[0, 1]]);
});

test('goods that were put there first are for the line that is chosen then', () => {
  const { run, put, recorded } = start();
  put(0.49);
  run.choose(2);
  vi.advanceTimersByTime(600);
  expect([recorded(), run.current]).toEqual([[[2, 0.98]], 0]);
});

test('too much is asked about, for the line that it lay there for', () => {
  const { run, put, recorded } = start();
  put(2.5);
  expect(run.question).toEqual({ kind: 'weight', line: 0 });
  // While the question is open, the fitting 2 kg, the tap and the skip change neither the record
  // nor the line.
  put(2);
  run.choose(2);
  run.skip();
  expect([recorded(), run.current]).toEqual([[], 0]);
  run.dismiss();
  put(2.4);
  expect(run.question).toEqual({ kind: 'weight', line: 0 });
  run.answer(2.4);
  expect(recorded()).toEqual([[0, 2.4]]);
});

test('too little is asked about when somebody says that it is all, as often as they do', () => {
  const { run, put, recorded } = start();
  put(1.4);
  for (let time = 0; time < 2; time++) {
    run.dismiss();
    run.confirm();
    expect(run.question).toEqual({ kind: 'weight', line: 0 });
  }
  run.answer(1.4);
  expect(recorded()).toEqual([[0, 1.4]]);
});

test('the first open line is next, whatever was chosen, skipped or taken back; after a skipped one the order waits', () => {
  const { run, onPicked, recorded } = start();
  run.choose(1);
  run.answer(3);
  expect(run.current).toBe(0);
  run.choose(2);
  run.skip();
  expect([run.current, recorded()]).toEqual([0, [[1, 3], [2, 0]]]);
  run.choose(1);
  expect(run.current).toBe(0);
  run.skip();
  expect([run.isPicked, onPicked.mock.calls.length]).toEqual([true, 0]);
  run.undo();
  run.undo();
  expect([run.current, recorded()]).toEqual([1, [[0, 0]]]);
  run.end(mixed);
  run.begin(mixed);
  expect(recorded()).toEqual([]);
});

test('a recogniser chooses the line, and only its question records', () => {
  const { run, put, recorded } = start();
  run.isGuided = true;
  put(0.5);
  expect(run.status).toBe('waiting');
  run.recognise([goods(9), goods(3), goods(1)]);
  expect(run.question).toEqual({ kind: 'weight', line: 2 });
  run.recognise([goods(1)]);
  run.answer(1);
  expect(recorded()).toEqual([[2, 1]]);
  put(0.6);
  run.recognise([goods(1)]);
  expect([run.question, run.status]).toEqual([null, 'weighing']);
  put(0);
  expect(run.status).toBe('waiting');
  run.recognise([goods(3), goods(2)]);
  expect(run.question).toEqual({ kind: 'count', line: 1 });
});

test.each([
  ['kg', 2.5, 2.25, 'met'],
  ['kg', 2.5, 2.76, 'over'],
  ['斤', 2, 2.2, 'met'],
  ['斤', 10, 9.4, 'short'],
  ['斤', 0.1, 0.13, 'over'],
  ['g', 500, 460, 'met'],
  ['g', 100, 79, 'short'],
  ['g', 100, 9, 'none'],
  ['两', 3, 3.4, 'met'],
  ['500g', 1, 0.009, 'none'],
])('%s: %f needed, %f there is %s', (unit, quantity, there, state) => {
  // 2.25 of 2.5 kg, a tenth less, will do, but 9.4 of 10 斤, six in a hundred less, will not: the
  // allowance is no fixed share.
  expect(judgeWeight({ unit, quantity }, there).state).toBe(state);
});

test.each([
  ['by its price', 13.77, 2.4, 1322],
  ['as it was agreed', 10, 2.4, 960],
])('a picked weight is worth what it costs %s', (_, subtotal, picked, cents) => {
  // The line's own subtotal sets the rate: 10 / 2.5 × 2.4 = 9.60, where the price of 5.51 would
  // give 13.22.
  expect(worthOf(OrderItem.create({ productId: 1, productName: '苹果', price: 5.51, quantity: 2.5, subtotal }), picked)).toBe(cents);
});

test('what was picked stays with its goods where the customer has returned others meanwhile', () => {
  const { run, put, recorded } = start(orderOf('B', line(1, 2, 'kg'), line(2, 1, 'kg'), line(3, 1, 'kg')));
  put(2);
  put(0);
  put(1);
  expect(recorded()).toEqual([[0, 2], [1, 1]]);
  // Same number, first line gone: the 1 kg moves from place 1 to place 0, and the 2 kg goes with
  // its goods.
  run.begin(orderOf('B', line(2, 1, 'kg'), line(3, 1, 'kg')));
  expect([recorded(), run.line?.productId]).toEqual([[[0, 1]], 3]);
});

test('goods without a number are told apart, and keep what was picked of them', () => {
  const nameless = (productName: string): OrderItem => ({ ...line(0, 1, 'kg'), productName });
  const { run, put, recorded } = start(orderOf('B', nameless('苹果'), nameless('梨'), nameless('桃')));
  run.choose(1);
  put(1);
  run.begin(mixed);
  // The lines share id 0 and a barcode, so the name has to tell them apart: 梨 was recorded at
  // place 1 and now stands at 2.
  run.begin(orderOf('B', nameless('苹果'), nameless('桃'), nameless('梨')));
  expect([recorded(), run.line?.productName]).toEqual([[[2, 1]], '苹果']);
});
