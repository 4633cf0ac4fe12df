import { clamp } from '../../utils/clamp';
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

interface ComparedGoods {
  sku: string;
  name: string;
  samples: readonly Float32Array[];
  prototype: Float32Array | null;
  /** How like the prototype the sample is that is least like it. */
  least: number;
  threshold: number | undefined;
}

/** Taught goods as they are compared: less what all goods have in common, where enough of them are known. */
export interface Gallery {
  goods: readonly ComparedGoods[];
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

export function normalise(vector: Float32Array): Float32Array {
  const length = Math.sqrt(similarity(vector, vector));
  return length > 0 ? times(vector, 1 / length) : vector;
}

/** What can be compared of samples that may have come from another till. */
export const comparable = (samples: readonly Float32Array[]): Float32Array[] => samples.map(normalise).filter((sample) => Math.abs(similarity(sample, sample) - 1) < 0.01);

function times(vector: Float32Array, factor: number): Float32Array {
  const result = new Float32Array(vector.length);
  for (let i = 0; i < vector.length; i++) result[i] = vector[i]! * factor;
  return result;
}

/** Of vectors of length 1; 0 for those of different models. It runs for each sample that was ever taught: four sums are faster than one, as none waits for the last. */
function similarity(one: Float32Array, other: Float32Array): number {
  const { length } = one;
  if (length !== other.length) return 0;
  let [first, second, third, fourth] = [0, 0, 0, 0];
  let i = 0;
  for (; i + 3 < length; i += 4) {
    first += one[i]! * other[i]!;
    second += one[i + 1]! * other[i + 1]!;
    third += one[i + 2]! * other[i + 2]!;
    fourth += one[i + 3]! * other[i + 3]!;
  }
  for (; i < length; i++) first += one[i]! * other[i]!;
  return first + second + third + fourth;
}

function meanOf(vectors: readonly Float32Array[]): Float32Array | null {
  const { length } = vectors[0] ?? [];
  const alike = vectors.filter((vector) => vector.length === length);
  if (!length || !alike.length) return null;
  const sum = new Float32Array(length);
  for (const vector of alike) for (let i = 0; i < length; i++) sum[i]! += vector[i]!;
  return times(sum, 1 / alike.length);
}

function centre(vector: Float32Array, mean: Float32Array | null): Float32Array {
  if (mean?.length !== vector.length) return vector;
  const rest = new Float32Array(vector.length);
  for (let i = 0; i < vector.length; i++) rest[i] = vector[i]! - mean[i]!;
  return normalise(rest);
}

/** Whoever teaches one product leaves all others as they were. */
const comparedAsTaught = new WeakMap<TaughtGoods, ComparedGoods>();

function compared(goods: TaughtGoods, common: Float32Array | null): ComparedGoods {
  const before = common ? undefined : comparedAsTaught.get(goods);
  if (before) return before;
  const { sku, name, threshold } = goods;
  const samples = goods.samples.map((sample) => centre(sample, common));
  const mean = meanOf(samples);
  const prototype = mean && normalise(mean);
  const least = prototype ? Math.min(...samples.map((sample) => similarity(prototype, sample))) : 0;
  const result = { sku, name, threshold, samples, prototype, least };
  if (!common) comparedAsTaught.set(goods, result);
  return result;
}

/** `isCentred`: whether the shop wants what is common to all goods taken off. */
export function galleryOf(taught: readonly TaughtGoods[], isCentred: boolean): Gallery {
  const all = isCentred ? taught.flatMap(({ samples }) => samples) : [];
  const isOneModel = all.every(({ length }) => length === all[0]!.length);
  const mean = isOneModel && all.length >= leastForMean ? meanOf(all) : null;
  return { goods: taught.filter(({ samples }) => samples.length > 0).map((goods) => compared(goods, mean)), mean };
}

function scoreOf(picture: Float32Array, { samples, prototype }: ComparedGoods): number {
  let best = -1;
  for (const sample of samples) if (sample.length === picture.length) best = Math.max(best, similarity(picture, sample));
  if (best <= -1) return -1;
  return (best + (prototype?.length === picture.length ? similarity(picture, prototype) : best)) / 2;
}

/** What a product's score can be at the most, told by its prototype alone: no sample lies further from that than the last. */
function mostOf(picture: Float32Array, { prototype, least }: ComparedGoods): number {
  if (prototype?.length !== picture.length) return 1;
  const middle = similarity(picture, prototype);
  const best = middle >= least ? 1 : middle * least + Math.sqrt(Math.max(0, (1 - middle ** 2) * (1 - least ** 2)));
  return (best + middle) / 2 + 1e-6;
}

interface ScoredGoods {
  entry: ComparedGoods;
  score: number;
}

/** As many as can be offered, best first. Only what may be among them is compared sample by sample: a shop teaches thousands. */
function bestOf(picture: Float32Array, goods: readonly ComparedGoods[], least: number): ScoredGoods[] {
  const likely = goods
    .map((entry) => ({ entry, most: mostOf(picture, entry) }))
    .filter(({ most }) => most >= least)
    .toSorted((one, other) => other.most - one.most);
  let best: ScoredGoods[] = [];
  for (const { entry, most } of likely) {
    if (best.length === mostOffered && most < best.at(-1)!.score) break;
    best = [...best, { entry, score: scoreOf(picture, entry) }].toSorted((one, other) => other.score - one.score).slice(0, mostOffered);
  }
  return best;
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

const leastOf = (wanted: number, isCentred: boolean): number => (isCentred ? 0.3 : clamp(wanted - 0.17, 0.45, 0.99));

const ruleOf = (wanted: number, threshold: number | undefined, isCentred: boolean): Rule =>
  isCentred
    ? { confirm: 0.45, lead: 0.12, least: leastOf(wanted, isCentred), isCentred }
    : { confirm: threshold === undefined ? wanted : clamp(threshold, wanted, Math.max(wanted, 0.95)), lead: 0.15, least: leastOf(wanted, isCentred), isCentred };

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
  const seen = centre(picture, mean);
  if (emptyPan && similarity(seen, centre(emptyPan, mean)) >= isEmptyPan) return [];
  const scored = bestOf(seen, goods, leastOf(wanted, mean !== null));
  const [first] = scored;
  if (!first) return [];
  const rule = ruleOf(wanted, first.entry.threshold, mean !== null);
  const kept = decideKeepCount(scored.map(({ score }) => score), rule);
  const isUnsure = kept === 1 && first.entry.samples.length < surelyTaught;
  const offered = isUnsure ? scored.filter(({ score }) => score >= rule.least) : scored.slice(0, kept);
  return offered.map(({ entry: { sku, name }, score }) => ({ sku, name, score }));
}

/** The likeliest goods of each of several pictures, best first: each once, and only where they are like enough. */
export function matchEach(pictures: readonly Float32Array[], { goods, mean }: Gallery, wanted: number): AiRecognitionResult[] {
  const found = new Map<string, AiRecognitionResult>();
  for (const picture of pictures) {
    const [best] = bestOf(centre(picture, mean), goods, wanted);
    if (!best || best.score < wanted) continue;
    const { sku, name } = best.entry;
    if (best.score > (found.get(sku)?.score ?? 0)) found.set(sku, { sku, name, score: best.score });
  }
  return [...found.values()].toSorted((one, other) => other.score - one.score);
}
