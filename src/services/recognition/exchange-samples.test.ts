/*
 * Exchanges parcels between stores without a network: what one store exports is kept in memory,
 * and a stubbed `fetch` hands it to the store that applies it. The first test follows version
 * numbers, replaced goods and forgotten goods from host to client. The second shows that a parcel
 * which does not fit is refused with null, that a damaged one throws, and that neither leaves
 * anything behind.
 */
import { gunzipSync, gzipSync } from 'node:zlib';
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import type { LearnedData } from './exchange-data';
import { ExchangePacker } from './exchange-packer';
import { ExchangeSamples } from './exchange-samples';
import { FeatureStore } from './feature-store';
import type { TaughtGoods } from './match-features';

// Packs in the test's own thread, with a new packer for each parcel as in the real line.
vi.mock('./exchange-line', () => ({ withPacker: (work: (packer: ExchangePacker) => unknown) => work(new ExchangePacker()) }));

/** What was fetched from other tills. */
const parcels: Buffer[] = [];
vi.stubGlobal('fetch', async (address: string) => new Response(new Uint8Array(parcels[Number(address.split('/').at(-1))]!)));
/**
 * `push` answers the new length, so the first parcel gets `temporary/0`; the stub above reads that
 * last part as the index.
 */
const keep = (parcel: Buffer): string => `temporary/${parcels.push(parcel) - 1}`;
const parcel = (data: Partial<LearnedData>): string => keep(gzipSync(JSON.stringify(data)));

async function exportFrom(samples: ExchangeSamples, since: number): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  // The length after a push is at least 1, so every part is answered with true.
  await samples.exportChangesSince(since, async (part) => parts.push(part) > 0);
  return Buffer.concat(parts);
}

async function openStore(model = 'builtin') {
  await startTill();
  const store = new FeatureStore(model);
  const known = async (): Promise<TaughtGoods[]> => {
    const all: TaughtGoods[] = [];
    await store.read(async (goods) => all.push(...goods));
    return all;
  };
  return { store, known, samples: new ExchangeSamples(store) };
}

/**
 * Both numbers are exact in 32 bits, so their packed form can be compared with a fixed text.
 */
const seen = [Float32Array.of(0.5, -0.25)];

test('a parcel holds what is new, and takes the place of what another till knew of these goods', async () => {
  const host = await openStore();
  for (const sku of ['01001', '7']) await host.store.add(sku, `商品${sku}`, seen);
  await host.store.keepThreshold('7', 0.8);
  const first = await exportFrom(host.samples, 0);
  const told = JSON.parse(gunzipSync(first).toString()) as LearnedData;
  // Two goods were added, hence version 2: keeping a threshold does not raise it, though it
  // travels as `conf`.
  expect(told).toMatchObject({ model_type: 'builtin', feature_dim: 2, version: 2, full: true, items: [{ sku: '01001' }, { sku: '7', name: '商品7', feats: ['AAAAPwAAgL4='], conf: 0.8 }] });
  await host.store.forget('7');
  const later = await exportFrom(host.samples, 2);
  // Forgetting counts as a change and raises the version to 3. The item stays in the parcel
  // without samples, and `01001` is left out as nothing new.
  expect(JSON.parse(gunzipSync(later).toString())).toMatchObject({ version: 3, full: false, items: [{ sku: '7', name: '', feats: [] }] });

  const client = await openStore();
  await client.store.add('7', '自己学的', [...seen, ...seen]);
  await client.store.add('9', '只有本机', seen);
  expect(await client.samples.applySyncPayload(keep(first))).toEqual({ skus: ['01001', '7'], version: 2 });
  // The client's own `7` gave way to the host's and moved to the end, while `9`, unknown to the
  // host, is untouched.
  expect((await client.known()).map(({ sku, name, threshold }) => [sku, name, threshold])).toEqual([['9', '只有本机', undefined], ['01001', '商品01001', undefined], ['7', '商品7', 0.8]]);
  await client.samples.applySyncPayload(keep(later));
  expect((await client.known()).map(({ sku }) => sku)).toEqual(['9', '01001']);
  // It hands on only what it was taught itself.
  expect(await client.samples.currentSyncVersion()).toBe(2);
});

test('nothing is taken from a till that sees otherwise, nor of a parcel that is damaged', async () => {
  const { samples, known } = await openStore('efficientnet');
  const item = { sku: '1', name: '', feats: ['AAAAPw=='] };
  expect(await samples.applySyncPayload(parcel({ model_type: 'builtin', items: [item] }))).toBeNull();
  // The right model is not enough: the number of values must fit as well, and the last check
  // passes with 1280.
  expect(await samples.applySyncPayload(parcel({ model_type: 'efficientnet', feature_dim: 512, items: [item] }))).toBeNull();
  // Unreadable base64, a confidence that is no number, and a missing `sku`, each behind a good
  // item.
  for (const damaged of [{ ...item, feats: ['?'] }, { ...item, conf: 'x' as never }, { name: '' } as never]) await expect(samples.applySyncPayload(parcel({ model_type: 'efficientnet', items: [item, damaged] }))).rejects.toThrow();
  // Not even the good items were stored, so a parcel counts as a whole or not at all.
  expect(await known()).toEqual([]);
  // It has learned nothing yet.
  expect(await samples.applySyncPayload(parcel({ model_type: 'efficientnet', feature_dim: 1280, items: [item] }))).toMatchObject({ skus: ['1'] });
});
