/*
 * Checks the matching on vectors of two or three numbers, whose likeness can be worked out by
 * hand. Scores are tested alone first, then whole galleries with and without centring and an empty
 * pan, and last the sorting out of damaged samples.
 */
import { expect, test } from 'vitest';
import { comparable, decideKeepCount, galleryOf, matchFeatures, normalise } from './match-features';

const plain = { confirm: 0.75, lead: 0.15, least: 0.58, isCentred: false };
const centred = { confirm: 0.45, lead: 0.12, least: 0.3, isCentred: true };

test.each([
  [[0.82, 0.6, 0.4], plain, 1],
  [[0.8, 0.72, 0.7, 0.69, 0.66], plain, 2],
  [[0.55, 0.5], plain, 0],
  [[0.7], plain, 1],
  [[], plain, 0],
  [[0.5, 0.4, 0.36, 0.2], centred, 2],
])('of the scores %j, %o offers %d', (scores, rule, kept) => expect(decideKeepCount(scores, rule)).toBe(kept));

const vector = (...values: number[]): Float32Array => normalise(Float32Array.from(values));
const goods = (sku: string, ...samples: Float32Array[]) => ({ sku, name: sku, samples });

test('goods that were taught often are the only answer, others are offered beside what is like them', () => {
  const [apple, pear] = [vector(1, 0.1, 0), vector(0.8, 0.8, 0)];
  const offer = (...taught: ReturnType<typeof goods>[]) => matchFeatures(vector(1, 0, 0), galleryOf(taught, false), { similarity: 0.75 }).map(({ sku }) => sku);
  expect(offer(goods('pear', pear), goods('apple', apple, apple, apple))).toEqual(['apple']);
  // The apple leads clearly here too, but one sample is fewer than three, so the pear with about
  // 0.71 is offered as well, being above 0.58.
  expect(offer(goods('pear', pear), goods('apple', apple))).toEqual(['apple', 'pear']);
  expect(offer(goods('coal', vector(0, 0, 1)))).toEqual([]);
  // Taught with another model, or nothing taught.
  expect(offer(goods('old', vector(1, 0)))).toEqual([]);
  expect(offer()).toEqual([]);
});

test('the empty pan is nothing, and what all goods have in common tells none of them apart', () => {
  const common = (x: number, y: number) => vector(10, x, y);
  // Four samples of each make eight, just enough for a mean to be taken off.
  const taught = [goods('apple', ...[1, 1.1, 0.9, 1].map((x) => common(x, 0))), goods('pear', ...[1, 1.1, 0.9, 1].map((y) => common(0, y)))];
  const look = (isCentred: boolean, emptyPan?: Float32Array) => matchFeatures(common(1, 0.1), galleryOf(taught, isCentred), { similarity: 0.75, emptyPan }).map(({ sku }) => sku);
  expect(look(false)).toEqual(['apple', 'pear']);
  expect(look(true)).toEqual(['apple']);
  expect(look(true, common(1, 0.1))).toEqual([]);
  // Uncentred, this pan would be about 0.995 like the picture and pass for empty.
  expect(look(true, common(0, 0))).toEqual(['apple']);
});

test('of damaged samples only those are kept that can be compared', () => {
  // Zeros keep length 0, and infinity times 0 gives NaN, which fails the comparison.
  const samples = [[3, 4], [0, 0], [Number.NaN, 1], [Infinity, 1]].map((values) => Float32Array.from(values));
  expect(comparable(samples)).toEqual([Float32Array.of(0.6, 0.8)]);
});
