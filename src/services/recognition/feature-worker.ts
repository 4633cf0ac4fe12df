import type { InferenceSession } from 'onnxruntime-web/wasm';
import { Turns } from '../../utils/turns';
import { comparable, type Gallery, galleryOf, judged, matchEach, matchFeatures, type TaughtGoods } from './match-features';
import { type Dots, findGoods, type Grid, type Region, type Shape } from './pan-region';
import { cutOut, featuresOf, type Frame, loadModel, otherLights, readPan, readPicture, readTiles, shrink } from './picture-features';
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
const mostSamples = 20;

let model: InferenceSession | null = null;
let rules: RecognitionRules = { similarity: 0.75, isCentred: false, region: null };
let emptyPan: { features: Float32Array; dots: Dots } | null = null;
const taught = new Map<string, TaughtGoods>();
let gallery: Gallery | null = null;

const known = (): Gallery => (gallery ??= galleryOf([...taught.values()], rules.isCentred));

let gathering: ReturnType<typeof setTimeout> | undefined;

/** Gathers anew what is compared: before somebody asks, but only once for many changes. */
function gather(): void {
  gallery = null;
  clearTimeout(gathering);
  gathering = setTimeout(known, 100);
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
  /** Adds what was stored of some goods. Under another name they were others, and are forgotten. */
  remember(goods: readonly TaughtGoods[]): void {
    for (const { sku, name, samples, threshold } of goods) {
      const before = taught.get(sku);
      const known = before?.name === name ? before : undefined;
      taught.set(sku, { sku, name, samples: [...(known?.samples ?? []), ...comparable(samples)].slice(-mostSamples), threshold: threshold ?? known?.threshold });
    }
    gather();
  },
  forget(skus: readonly string[] | null): void {
    for (const sku of skus ?? [...taught.keys()]) taught.delete(sku);
    gather();
  },
  recognise: async (picture: Blob): Promise<AiRecognitionResult[]> => (known().goods.length ? matchFeatures(await look(picture), known(), { ...rules, emptyPan: emptyPan?.features }) : []),
  /** Goods that lie beside each other, as on a tray. */
  async recogniseMultiple(picture: Blob, grid: Grid, most: number): Promise<AiRecognitionResult[]> {
    if (!model || !known().goods.length) return [];
    const parts: Float32Array[] = [];
    for (const dots of await readTiles(picture, rules.region, grid)) parts.push(await featuresOf(model, dots));
    return matchEach(parts, known(), rules.similarity).slice(0, most);
  },
  /** Answers the new samples, in the light of the picture and in others, and the shape of what lies there. */
  async learn(sku: string, name: string, picture: Blob): Promise<{ samples: Float32Array[]; shape: Shape | null }> {
    if (!model) throw new Error('no model');
    const dots = await readPicture(picture, rules.region);
    const samples = [await featuresOf(model, dots)];
    for (const light of otherLights) samples.push(await featuresOf(model, dots, light));
    skills.remember([{ sku, name, samples }]);
    return { samples, shape: findGoods(await readPan(picture, rules.region), emptyPan?.dots)?.shape ?? null };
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
    emptyPan = { features: await look(picture), dots: await readPan(picture, rules.region) };
  },
  cutOut: (picture: Blob): Promise<Blob> => cutOut(picture, rules.region, emptyPan?.dots ?? null),
  showFrame: (picture: Blob): Promise<Frame> => shrink(picture),
};

export type Skills = typeof skills;
export type Answer = { result: unknown } | { error: string };

/** One after another: what was taught is known to whoever asks next. */
const turns = new Turns();

addEventListener('message', ({ data: [name, ...args], ports: [port] }: MessageEvent<[keyof Skills, ...unknown[]]>) => {
  void turns.take(async () => {
    try {
      port!.postMessage({ result: await (skills[name] as (...args: unknown[]) => unknown)(...args) } satisfies Answer, []);
    } catch (error) {
      port!.postMessage({ error: String(error) } satisfies Answer, []);
    }
  });
});
