import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { FeatureStore } from './feature-store';
import type { TaughtGoods } from './match-features';

const samples = (...values: number[]): Float32Array[] => values.map((value) => Float32Array.of(value, 0.25));

async function readAll(store: FeatureStore): Promise<TaughtGoods[]> {
  const all: TaughtGoods[] = [];
  await store.read(async (goods) => all.push(...goods));
  return all;
}

test('the newest samples of a product stay, for the model that made them', async () => {
  await startTill();
  const store = new FeatureStore('builtin');
  for (let time = 0; time < 8; time++) await store.add('01001', '苹果', samples(time, time + 0.1, time + 0.2));
  await store.keepThreshold('01001', 0.8);
  const kept = await readAll(store);
  expect(kept).toHaveLength(20);
  expect(kept[0]).toEqual({ sku: '01001', name: '苹果', threshold: 0.8, samples: samples(1.1) });
  expect(await readAll(new FeatureStore('resnet18'))).toEqual([]);
});

test('another till learns what is new, and forgets what was forgotten', async () => {
  await startTill();
  const host = new FeatureStore('builtin');
  await host.add('01001', '苹果', samples(1));
  await host.add('01002', '梨', samples(2));
  const first = await host.exportChangesSince(0, 2);
  await host.forget('01002');
  const later = await host.exportChangesSince(first.version, 2);
  expect(later).toMatchObject({ full: false, items: [{ sku: '01002', name: '', feats: [] }] });

  await startTill();
  const client = new FeatureStore('builtin');
  expect(await client.applySyncPayload({ ...first, model_type: 'resnet18' }, 2)).toBe(-1);
  expect(await client.applySyncPayload(first, 512)).toBe(-1);
  await expect(client.applySyncPayload({ ...first, items: [...first.items, { sku: '3', name: '', feats: ['?'] }] }, 2)).rejects.toThrow();
  expect(await readAll(client)).toEqual([]);
  expect(await client.applySyncPayload(first, 2)).toBe(2);
  expect(await client.applySyncPayload(later, 2)).toBe(1);
  expect(await readAll(client)).toMatchObject([{ sku: '01001', samples: samples(1) }]);
  expect(await client.currentSyncVersion()).toBe(0);
});
