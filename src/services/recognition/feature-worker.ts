import type { InferenceSession } from 'onnxruntime-web/wasm';
import { type Gallery, galleryOf, judged, matchFeatures, type TaughtGoods } from './match-features';
import type { Region } from './pan-region';
import { featuresOf, loadModel, otherLights, readPicture } from './picture-features';
import type { AiRecognitionResult } from './recogniser';

/** How the shop wants goods to be told apart. */
export interface RecognitionRules {
  /** From 0.5 to 0.99. */
  similarity: number;
  /** Whether what all goods have in common is taken off. */
  isCentred: boolean;
  region: Region | null;
}

/** So many samples of each product are compared; the oldest go first. */
export const mostSamples = 20;

let model: InferenceSession | null = null;
let rules: RecognitionRules = { similarity: 0.75, isCentred: false, region: null };
let emptyPan: Float32Array | null = null;
const taught = new Map<string, TaughtGoods>();
let gallery: Gallery | null = null;

const known = (): Gallery => (gallery ??= galleryOf([...taught.values()], rules.isCentred));

/** Gathers anew what is compared: before somebody asks, but only once for many changes. */
function gather(): void {
  gallery = null;
  setTimeout(known);
}

async function look(picture: Blob): Promise<Float32Array> {
  if (!model) throw new Error('no model');
  return featuresOf(model, await readPicture(picture, rules.region));
}

/** All that is asked of the worker: by name, from the page. */
const skills = {
  load: async (file: Uint8Array): Promise<void> => void (model = await loadModel(file)),
  obey(wanted: RecognitionRules): void {
    if (JSON.stringify(wanted.region) !== JSON.stringify(rules.region)) emptyPan = null;
    rules = wanted;
    gather();
  },
  /** Adds what was stored of some goods. */
  remember(goods: readonly TaughtGoods[]): void {
    for (const { sku, name, samples, threshold } of goods) {
      const known = taught.get(sku);
      taught.set(sku, { sku, name, samples: [...(known?.samples ?? []), ...samples].slice(-mostSamples), threshold: threshold ?? known?.threshold });
    }
    gather();
  },
  forget(skus: readonly string[] | null): void {
    for (const sku of skus ?? [...taught.keys()]) taught.delete(sku);
    gather();
  },
  recognise: async (picture: Blob): Promise<AiRecognitionResult[]> => (known().goods.length ? matchFeatures(await look(picture), known(), { ...rules, emptyPan }) : []),
  /** Answers the new samples, in the light of the picture and in others. */
  async learn(sku: string, name: string, picture: Blob): Promise<Float32Array[]> {
    if (!model) throw new Error('no model');
    const dots = await readPicture(picture, rules.region);
    const samples = [await featuresOf(model, dots)];
    for (const light of otherLights) samples.push(await featuresOf(model, dots, light));
    skills.remember([{ sku, name, samples }]);
    return samples;
  },
  /** Answers the new threshold of the product, null where it stays. */
  judge(sku: string, isRight: boolean): number | null {
    const goods = taught.get(sku);
    const threshold = goods && known().mean === null ? judged(goods.threshold, isRight, rules.similarity) : null;
    if (!goods || threshold === null) return null;
    taught.set(sku, { ...goods, threshold });
    gather();
    return threshold;
  },
  async rememberEmptyPan(picture: Blob): Promise<void> {
    emptyPan = await look(picture);
  },
};

export type Skills = typeof skills;
export type Answer = { result: unknown } | { error: string };

/** One after another: what was taught is known to whoever asks next. */
let work: Promise<unknown> = Promise.resolve();

addEventListener('message', ({ data: [name, ...args], ports: [port] }: MessageEvent<[keyof Skills, ...unknown[]]>) => {
  work = work.then(async () => {
    try {
      port!.postMessage({ result: await (skills[name] as (...args: unknown[]) => unknown)(...args) } satisfies Answer, []);
    } catch (error) {
      port!.postMessage({ error: String(error) } satisfies Answer, []);
    }
  });
});
