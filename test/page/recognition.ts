import { Product } from '../../src/models/product';
import { platform } from '../../src/platform';
import { CameraManager } from '../../src/services/cameras/camera-manager';
import { FeatureStore } from '../../src/services/recognition/feature-store';
import { LocalAiRecognitionService } from '../../src/services/recognition/local-ai-recognition-service';
import { TillScale } from '../../src/services/scales/till-scale';
import { registerShared, shared } from '../../src/utils/registry';

/** Colour, number, width and height of what lies on the pan. */
const goods = {
  tomatoes: ['#c22a1c', 5, 60, 56],
  bananas: ['#f0cb35', 4, 130, 22],
  cabbage: ['#5d9a3c', 1, 120, 112],
} as const;

type Goods = keyof typeof goods;

const names = Object.keys(goods) as Goods[];

const canvas = new OffscreenCanvas(640, 480);
const pen = canvas.getContext('2d')!;

/** Goods on a grey pan, each time turned and moved a little, in some light. */
function draw(name: Goods | null, turn = 0, light = 1): void {
  pen.fillStyle = '#c3c6c8';
  pen.fillRect(0, 0, 640, 480);
  const [colour, count, width, height] = name ? goods[name] : ['', 0, 0, 0];
  pen.fillStyle = colour;
  for (let each = 0; each < count; each++) {
    const angle = turn + (2 * Math.PI * each) / count;
    const far = count > 1 ? 70 : 0;
    pen.beginPath();
    pen.ellipse(300 + 60 * turn + far * Math.cos(angle), 240 + far * Math.sin(angle), width, height, turn, 0, 7);
    pen.fill();
  }
  pen.fillStyle = `rgba(0, 0, 0, ${1 - light})`;
  pen.fillRect(0, 0, 640, 480);
}

/** The till's own engine, over a pan that can be laden. */
export async function openPan() {
  const picture = () => canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
  registerShared(CameraManager, { open: async () => ({ picture, close: () => undefined }) } as unknown as CameraManager);
  const scale = { weight: 0, hasReading: true };
  registerShared(TillScale, scale as unknown as TillScale);
  const engine = shared(LocalAiRecognitionService);
  const lay = (name: Goods | null, turn?: number, light?: number): void => {
    draw(name, turn, light);
    Object.assign(scale, { weight: name ? 0.5 : 0, hasReading: true });
  };
  const teach = (name: string, barcode = name) => engine.learn(Product.create({ name, barcode, price: 1 }));
  lay(null);
  return {
    engine,
    lay,
    teach,
    /** As before the scale has said anything, whatever lies there. */
    muteScale: () => void Object.assign(scale, { weight: 0, hasReading: false }),
    /** As on a tray, but for a tray of one part. */
    recogniseParts: async () => (await engine.recognizeMultiple({ rows: 1, cols: 1, overlap: 0, maxItems: 3 })).map(({ name }) => name),
    async teachAll() {
      for (const name of names) {
        lay(name);
        if ((await engine.recognise()).some((offered) => offered.name === name)) throw new Error(`${name}: nobody has taught them`);
        await teach(name);
      }
    },
    /** What is offered for each of the goods, in another place and another light. */
    async recogniseAll() {
      const offered: string[] = [];
      for (const name of names) {
        lay(name, 0.3, 0.85);
        offered.push((await engine.recognise()).map((candidate) => candidate.name).join());
      }
      return offered;
    },
    async photograph() {
      const { width, height } = await createImageBitmap((await engine.captureFrameWithRoi())!);
      return { width, height };
    },
    /** A model of the shop's own; it sees as the built-in one does. */
    installModel: async () => platform.files.writeBytes('documents/models/resnet18_feature.onnx', await platform.assets.bytes('models/builtin_feature.onnx')),
    async countSamples(model: string) {
      let count = 0;
      await new FeatureStore(model).read(async (taught) => void (count += taught.length));
      return count;
    },
  };
}
