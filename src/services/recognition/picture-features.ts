import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm';
import { normalise } from './match-features';
import { middleOf, panOf, type Region } from './pan-region';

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

/** The dots of what lies on the pan. Throws for what is no picture. */
export async function readPicture(picture: Blob, region: Region | null): Promise<Uint8ClampedArray> {
  const bitmap = await createImageBitmap(picture);
  try {
    const { x, y, width, height } = middleOf(panOf(bitmap, region));
    const context = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true })!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, x, y, width, height, 0, 0, side, side);
    return context.getImageData(0, 0, side, side).data;
  } finally {
    bitmap.close();
  }
}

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
