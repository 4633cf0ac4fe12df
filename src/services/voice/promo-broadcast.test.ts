/*
 * Plays announcements on a faked clock, with small objects in place of catalogue and voice, and
 * reads from `said` what was spoken and in which order. Tests assign `products` anew to change
 * prices or end sales between passes. A text lasts one second and a breath of half a second
 * follows, so the moment at which a test steps in decides its outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { Product } from '../../models/product';
import { registerShared, shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { saveSettings } from '../shell/stored-settings';
import { PromoBroadcastService } from './promo-broadcast-service';
import { shoutedPrice } from './promo-texts';
import { Speech } from './speech';

const said: string[] = [];
const product = (id: number, price: number, categoryName: string | null = '精品蔬菜') => ({ ...Product.fromJson({ id, product_name: `菜${id}`, retail_price: price, unit_name: '斤', is_weighed: 1 }), categoryName });
let products = [product(1, 3.05)];

beforeEach(async () => {
  await startTill();
  vi.useFakeTimers();
  said.length = 0;
  products = [product(1, 3.05)];
  registerShared(ProductCatalogue, {
    load: () => Promise.resolve(),
    // A getter, because tests assign a new array: a plain property would keep the one from
    // registration.
    get products() {
      return products;
    },
    findById: (id: number) => products.find((each) => each.id === id) ?? null,
    dispose: () => undefined,
  } as unknown as ProductCatalogue);
  // Each text takes a second.
  const say = (text: string) => (said.push(text), { started: Promise.resolve(true), ended: new Promise((resolve) => setTimeout(resolve, 1000)) });
  // Stopping does nothing here: a text that is cut off still ends after its second, and the
  // aborted signal alone keeps its sequence from going on.
  registerShared(Speech, { say, silence: Promise.resolve(), stop: () => undefined, dispose: () => undefined } as unknown as Speech);
});
afterEach(() => vi.useRealTimers());

test('the next pass tells the new price, and what is no longer sold is left out', async () => {
  const service = shared(PromoBroadcastService);
  await service.addAllWeighedProducts();
  service.addCustomText('欢迎');
  service.startPlaying();
  await vi.advanceTimersByTimeAsync(5000);
  // The name is 菜1 and the price 3块零5.
  expect([said.length, said[0]!.includes('菜13块零5一斤'), said[1]]).toEqual([2, true, '欢迎']);
  products = [product(1, 2)];
  await vi.advanceTimersByTimeAsync(30 * 60_000);
  expect(said[2]).toContain('菜12块钱一斤');
  products = [];
  // Once the entry without goods is removed, 欢迎 stands at index 0. `finish` meets another id there
  // and leaves the index, so 欢迎 is not skipped.
  await vi.advanceTimersByTimeAsync(31 * 60_000);
  expect(said.slice(3)).toEqual(['欢迎', '欢迎']);
});

test('a new start ends the old sequence, and a pause ends it where it stands', async () => {
  await saveSettings({ promo_loop_mode: 0 });
  const service = shared(PromoBroadcastService);
  for (const text of ['一', '二']) service.addCustomText(text);
  service.startPlaying();
  // At 1.2 s 一 is over, but its breath lasts until 1.5 s. The new start says 一 again and 二 at 2.7
  // s; the pause at 2.8 s leaves the index on 二, so resume says it once more from the beginning.
  await vi.advanceTimersByTimeAsync(1200);
  service.startPlaying();
  await vi.advanceTimersByTimeAsync(1600);
  service.pause();
  await vi.advanceTimersByTimeAsync(5000);
  service.resume();
  await vi.advanceTimersByTimeAsync(5000);
  expect([said.join(''), service.isPlaying]).toEqual(['一一二二', false]);
});

test('only fresh weighed goods, a few in each entry', async () => {
  products = [...Array.from({ length: 12 }, (_, id) => product(id + 1, 1)), product(20, 1, null), product(21, 1, '文具')];
  const service = shared(PromoBroadcastService);
  expect(await service.addAllWeighedProducts()).toBe(12);
  expect(service.queue.map((item) => item.products.length)).toEqual([5, 5, 2]);
});

test('a queue that is cleared while its texts are written stays empty and silent', async () => {
  const service = shared(PromoBroadcastService);
  const begun = service.oneClickPlay();
  service.clearQueue();
  // A run that was given up answers null, not 0, so oneClickPlay still calls startPlaying, which
  // returns at once on an empty queue.
  expect([await begun, service.queue, service.isPlaying]).toEqual([null, [], false]);
});

test.each([
  [3.52, '3块5毛2'],
  [3.05, '3块零5'],
  [10, '10块钱'],
  [0.56, '5毛6'],
  [2.999, '3块钱'],
  [0, '0块钱'],
])('%d is called out as %s', (price, words) => expect(shoutedPrice(price)).toBe(words));
