/*
 * Runs the feature store against the test till's database and reads back what it kept: how many
 * samples stay, what a renamed product loses, and which file belongs to which merchant. Each test
 * starts a till of its own before it makes a store, because the store picks its file when it is
 * made.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { registerShared } from '../../utils/registry';
import { AuthService } from '../session/auth-service';
import { FeatureStore } from './feature-store';
import type { TaughtGoods } from './match-features';

/**
 * One vector of two values for each number given.
 */
const samples = (...values: number[]): Float32Array[] => values.map((value) => Float32Array.of(value, 0.25));

async function readAll(store: FeatureStore): Promise<TaughtGoods[]> {
  const all: TaughtGoods[] = [];
  await store.read(async (goods) => all.push(...goods));
  return all;
}

test('the newest samples of a product stay, for the model that made them', async () => {
  await startTill();
  const store = new FeatureStore('builtin');
  // Eight rounds of three make 24 samples, of which 20 may stay. The four oldest go, namely 0,
  // 0.1, 0.2 and 1, so 1.1 is the first one left.
  for (let time = 0; time < 8; time++) await store.add('01001', '苹果', samples(time, time + 0.1, time + 0.2));
  await store.keepThreshold('01001', 0.8);
  const kept = await readAll(store);
  expect(kept).toHaveLength(20);
  expect(kept[0]).toEqual({ sku: '01001', name: '苹果', threshold: 0.8, samples: samples(1.1) });
  // The same file, but its samples were made by another model.
  expect(await readAll(new FeatureStore('resnet18'))).toEqual([]);
});

test('a code that was given to other goods forgets what the former looked like', async () => {
  await startTill();
  const store = new FeatureStore('builtin');
  await store.add('01001', '李子', samples(1));
  await store.keepThreshold('01001', 0.8);
  // The first round drops the plum's sample and threshold; the second, under an unchanged name,
  // adds to the first.
  for (let time = 0; time < 2; time++) await store.add('01001', '土豆', samples(2));
  expect(await readAll(store)).toEqual([1, 2].map(() => ({ sku: '01001', name: '土豆', threshold: undefined, samples: samples(2) })));
});

test('each merchant teaches for themselves; the first keeps the file that the till began with', async () => {
  await startTill();
  const skus = async (merchant: string): Promise<string[]> => {
    // Must come before the store is made, which reads the merchant just once.
    registerShared(AuthService, { currentMerchantIdStr: merchant } as AuthService);
    const store = new FeatureStore('builtin');
    const known = (await readAll(store)).map(({ sku }) => sku);
    await store.add(merchant, merchant, samples(1));
    return known;
  };
  // The calls run one after another: on their second visit, both find only what they taught
  // themselves.
  expect([await skus('a'), await skus('b'), await skus('a'), await skus('b')]).toEqual([[], [], ['a'], ['b']]);
  expect((await platform.sqlite.list()).map(({ file }) => file).toSorted()).toEqual(['ai_features.db', 'ai_features_b.db']);
});
