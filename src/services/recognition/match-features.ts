import type { AiRecognitionResult } from './recogniser';

/** What was taught of one product. */
export interface TaughtGoods {
  sku: string;
  name: string;
  /** As they were taken, each of length 1. */
  samples: readonly Float32Array[];
  /** The product's own confirm threshold, learned from right and wrong answers. */
  threshold?: number;
}

/** Taught goods as they are compared: less what all goods have in common, where enough of them are known. */
export interface Gallery {
  goods: readonly { sku: string; name: string; samples: readonly Float32Array[]; prototype: Float32Array | null; threshold: number | undefined }[];
  /** The mean of all samples; null as long as they are too few to tell it. */
  mean: Float32Array | null;
}

interface Matching {
  /** What a score has to reach, from 0.5 to 0.99. */
  similarity: number;
  /** The pan with nothing on it. */
  emptyPan?: Float32Array | null;
}

/** With fewer samples the mean says more about them than about goods in general. */
const leastForMean = 8;
const mostOffered = 4;
/** A product that was taught less often is never the only answer. */
const surelyTaught = 3;
const isEmptyPan = 0.92;

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

export function normalise(vector: Float32Array): Float32Array {
  const length = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0));
  return length > 0 ? vector.map((value) => value / length) : vector;
}

/** 0 for vectors of different models. */
export function similarity(one: Float32Array, other: Float32Array): number {
  if (one.length !== other.length) return 0;
  let [product, ones, others] = [0, 0, 0];
  for (let i = 0; i < one.length; i++) {
    const [a, b] = [one[i]!, other[i]!];
    product += a * b;
    ones += a * a;
    others += b * b;
  }
  return ones && others ? product / Math.sqrt(ones * others) : 0;
}

function meanOf(vectors: readonly Float32Array[]): Float32Array | null {
  const { length } = vectors[0] ?? [];
  const alike = vectors.filter((vector) => vector.length === length);
  if (!length || !alike.length) return null;
  const mean = new Float32Array(length);
  for (const vector of alike) for (let i = 0; i < length; i++) mean[i]! += vector[i]! / alike.length;
  return mean;
}

export const centre = (vector: Float32Array, mean: Float32Array | null): Float32Array => (mean?.length === vector.length ? normalise(vector.map((value, index) => value - mean[index]!)) : vector);

/** `isCentred`: whether the shop wants what is common to all goods taken off. */
export function galleryOf(taught: readonly TaughtGoods[], isCentred: boolean): Gallery {
  const all = taught.flatMap(({ samples }) => samples);
  const isOneModel = all.every(({ length }) => length === all[0]!.length);
  const mean = isCentred && isOneModel && all.length >= leastForMean ? meanOf(all) : null;
  const goods = taught
    .filter(({ samples }) => samples.length > 0)
    .map(({ sku, name, threshold, samples: taken }) => {
      const samples = taken.map((sample) => centre(sample, mean));
      const prototype = meanOf(samples);
      return { sku, name, threshold, samples, prototype: prototype && normalise(prototype) };
    });
  return { goods, mean };
}

function scoreOf(picture: Float32Array, { samples, prototype }: Gallery['goods'][number]): number {
  const comparable = samples.filter(({ length }) => length === picture.length);
  if (!comparable.length) return -1;
  const best = Math.max(...comparable.map((sample) => similarity(picture, sample)));
  return (best + (prototype?.length === picture.length ? similarity(picture, prototype) : best)) / 2;
}

interface Rule {
  /** What the first has to reach to be the only answer. */
  confirm: number;
  /** And by how much it has to lead. */
  lead: number;
  /** The least that is offered. */
  least: number;
  isCentred: boolean;
}

const ruleOf = (wanted: number, threshold: number | undefined, isCentred: boolean): Rule =>
  isCentred
    ? { confirm: 0.45, lead: 0.12, least: 0.3, isCentred }
    : { confirm: threshold === undefined ? wanted : clamp(threshold, wanted, Math.max(wanted, 0.95)), lead: 0.15, least: clamp(wanted - 0.17, 0.45, 0.99), isCentred };

/** A product's own threshold after its name was offered rightly or wrongly; null where it stays as it was. */
export function judged(threshold: number | undefined, isRight: boolean, wanted: number): number | null {
  const before = threshold ?? wanted;
  const next = clamp(before + (isRight ? -0.015 : 0.03), wanted, Math.max(wanted, 0.95));
  return Math.abs(next - before) < 1e-6 ? null : next;
}

/** How many of some scores, from high to low, are offered; 0 where the goods are not known. */
export function decideKeepCount(scores: readonly number[], { confirm, lead, least, isCentred }: Rule): number {
  const [first = 0, second = 0] = scores;
  const good = scores.findIndex((score) => score < least);
  const count = good < 0 ? scores.length : good;
  if (!count) return 0;
  if (first >= confirm && first - second >= lead) return 1;
  const most = Math.min(count, mostOffered);
  const isClose = (score: number, place: number): boolean => {
    if (isCentred) return first - score <= (place === 1 ? 0.15 : 0.1);
    return score >= first * (place === 1 ? 0.85 : 0.9);
  };
  let kept = 1;
  while (kept < most && isClose(scores[kept]!, kept)) kept++;
  return kept;
}

/** Best first. Nothing where the pan is empty, or shows what nobody has taught. */
export function matchFeatures(picture: Float32Array, { goods, mean }: Gallery, { similarity: wanted, emptyPan }: Matching): AiRecognitionResult[] {
  if (emptyPan && similarity(picture, emptyPan) >= isEmptyPan) return [];
  const seen = centre(picture, mean);
  const scored = goods.map((entry) => ({ entry, score: scoreOf(seen, entry) })).toSorted((one, other) => other.score - one.score);
  const [first] = scored;
  if (!first) return [];
  const rule = ruleOf(wanted, first.entry.threshold, mean !== null);
  const kept = decideKeepCount(scored.map(({ score }) => score), rule);
  const isUnsure = kept === 1 && first.entry.samples.length < surelyTaught;
  const offered = isUnsure ? scored.filter(({ score }) => score >= rule.least).slice(0, mostOffered) : scored.slice(0, kept);
  return offered.map(({ entry: { sku, name }, score }) => ({ sku, name, score }));
}
