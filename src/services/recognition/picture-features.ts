import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm';
import { normalise } from './match-features';
import { type Dots, findGoods, type Grid, middleOf, panOf, type Region, tilesOf } from './pan-region';

/** Dots along each side of what a model looks at. */
const side = 224;
/** What models of this kind take for a usual picture, in red, green and blue. */
const usual = [123.675, 116.28, 103.53] as const;
const spread = 57.375;

/** Other light, as it falls on a counter at noon and in the evening: contrast, and what is added to each dot. */
export const otherLights = [
  [1.15, 10],
  [0.85, -10],
] as const;

env.wasm.numThreads = 1;

export const loadModel = (model: Uint8Array): Promise<InferenceSession> => InferenceSession.create(model, { executionProviders: ['wasm'] });

/** A part of a picture, in a size of its own. */
function draw(picture: ImageBitmap, { x, y, width, height }: Region, wide = width, high = height): { canvas: OffscreenCanvas; dots: () => ImageData } {
  const canvas = new OffscreenCanvas(wide, high);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, x, y, width, height, 0, 0, wide, high);
  return { canvas, dots: () => context.getImageData(0, 0, wide, high) };
}

/** Throws for what is no picture. */
async function open<Result>(file: Blob, look: (picture: ImageBitmap) => Result | Promise<Result>): Promise<Result> {
  const picture = await createImageBitmap(file);
  try {
    return await look(picture);
  } finally {
    picture.close();
  }
}

/** What lies on the pan, as a model looks at it. */
export const readPicture = (file: Blob, region: Region | null): Promise<Uint8ClampedArray> => open(file, (picture) => draw(picture, middleOf(panOf(picture, region)), side, side).dots().data);

/** Parts of the pan, each as a model looks at it. */
export const readTiles = (file: Blob, region: Region | null, grid: Grid): Promise<Uint8ClampedArray[]> =>
  open(file, (picture) => tilesOf(panOf(picture, region), grid).map((tile) => draw(picture, middleOf(tile), side, side).dots().data));

/** The pan in all its dots. */
export const readPan = (file: Blob, region: Region | null): Promise<Dots> => open(file, (picture) => draw(picture, panOf(picture, region)).dots());

/** The goods on the pan by themselves; the whole pan where none stand out. */
export const cutOut = (file: Blob, region: Region | null, emptyPan: Dots | null): Promise<Blob> =>
  open(file, (picture) => {
    const pan = panOf(picture, region);
    const cut = findGoods(draw(picture, pan).dots(), emptyPan)?.cut ?? { ...pan, x: 0, y: 0 };
    return draw(picture, { ...cut, x: pan.x + cut.x, y: pan.y + cut.y }).canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
  });

/** A picture for the screen, and how large the camera took it. */
export interface Frame {
  picture: Blob;
  width: number;
  height: number;
}

/** So wide is a picture on the screen at most. */
const widest = 640;

export const shrink = (file: Blob): Promise<Frame> =>
  open(file, async (picture) => {
    const { width, height } = picture;
    const small = () => draw(picture, { x: 0, y: 0, width, height }, widest, Math.round((height * widest) / width)).canvas.convertToBlob({ type: 'image/jpeg', quality: 0.75 });
    return { picture: width > widest ? await small() : file, width, height };
  });

/** What a model sees in a picture, of length 1. */
export async function featuresOf(model: InferenceSession, dots: Uint8ClampedArray, [contrast, light]: readonly [number, number] = [1, 0]): Promise<Float32Array> {
  const area = side * side;
  const input = new Float32Array(3 * area);
  for (let dot = 0; dot < area; dot++) {
    for (let color = 0; color < 3; color++) {
      const value = Math.min(255, Math.max(0, dots[4 * dot + color]! * contrast + light));
      input[color * area + dot] = (value - usual[color]!) / spread;
    }
  }
  const answer = await model.run({ [model.inputNames[0]!]: new Tensor('float32', input, [1, 3, side, side]) });
  return normalise(Float32Array.from((await answer[model.outputNames[0]!]!.getData()) as Float32Array));
}
