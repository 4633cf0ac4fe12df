/*
 * Recognises goods on the pan with a model that runs on the till itself. `begin` opens the camera
 * and the desk, and until both are there `recognise` answers with an empty list. A look leaves its
 * picture behind for `learn`, and `judge` then reports whether the first offer was right, which
 * can move that product's threshold. What is taught or forgotten goes to the store as well as to
 * the desk, so that a later start knows the same goods.
 */
import { reaction } from 'mobx';
import type { Product } from '../../models/product';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import type { Camera } from '../cameras/camera';
import { CameraManager } from '../cameras/camera-manager';
import { TillScale } from '../scales/till-scale';
import { saveSettings, setting } from '../shell/stored-settings';
import { FeatureDesk } from './feature-desk';
import { FeatureStore } from './feature-store';
import type { RecognitionRules } from './feature-worker';
import { type AiRecognitionResult, type Recogniser, recognitionKey } from './recogniser';

/** The model that ships with the till. */
const builtIn = 'models/builtin_feature.onnx';
const modelFiles = { resnet18: 'resnet18_feature.onnx', efficientnet: 'efficientnet_b0_feature.onnx' } as const;
/**
 * Worked out once, on import, so the documents folder has to be known by then.
 */
const modelFolders = ['data/models/', 'models/', ''].map((folder) => `${folders.documents}/${folder}`);

interface Model {
  name: keyof typeof modelFiles | 'builtin';
  /** Null for the one that ships with the till. */
  path: string | null;
}

/** The shop's own file where there is one. */
export async function findModel(wanted = setting('ai_model_type')): Promise<Model> {
  // The order decides: a file in `data/models/` wins over one in `models/`, and that over one
  // lying directly in the documents folder.
  for (const folder of modelFolders) {
    const path = folder + modelFiles[wanted];
    if (await platform.files.status(path)) return { name: wanted, path };
  }
  // An efficientnet that is not found is replaced by the shop's resnet18, and only then by the
  // built-in model. The second call asks for resnet18, so it cannot call itself again.
  return wanted === 'resnet18' ? { name: 'builtin', path: null } : findModel('resnet18');
}

/** Were usual once, and let too little through. */
const isOutdated = (similarity: number): boolean => similarity === 8.5 || similarity >= 9;

function similarity(): number {
  const stored = setting('ai_similarity_threshold');
  // Settings count in tenths: 8 gives 0.8, and 3 is lifted to 0.5. An outdated 8.5 counts as 0.75.
  return isOutdated(stored) ? 0.75 : Math.max(0.5, stored / 10);
}

/**
 * Builds a new object on each call, so the reaction in `openDesk` fires on a changed setting even
 * where the resulting values are equal.
 */
const rulesNow = (): RecognitionRules => ({
  similarity: similarity(),
  isCentred: setting('ai_feature_centering_v2'),
  region: { x: setting('ai_camera_x'), y: setting('ai_camera_y'), width: setting('ai_camera_width'), height: setting('ai_camera_height') },
});

/**
 * Text that is no number parses to NaN, which becomes camera 0.
 */
const cameraIndex = (): number => Number.parseInt(setting('ai_camera_index'), 10) || 0;

/** The till's own engine: a camera over the pan, and a worker that knows what it was taught. */
export class LocalAiRecognitionService implements Recogniser {
  private camera: Camera | null = null;
  private desk: FeatureDesk | null = null;
  /**
   * Stays after `end`, so `forget` and `clearAllLearned` work without a desk.
   */
  private store: FeatureStore | null = null;
  /** What was last looked at: a choice teaches this very picture. */
  private lastPicture: Blob | null = null;
  /**
   * Also outlives `end`: the next desk is told of it while it loads.
   */
  private emptyPan: Blob | null = null;
  private stopFollowing: (() => void) | undefined;
  /** Starts and ends follow one another. */
  private work: Promise<unknown> = Promise.resolve();

  begin(): Promise<boolean> {
    return this.inTurn(async () => {
      // A camera that is already open is kept, so another index takes effect only after `end`.
      this.camera ??= await shared(CameraManager).open(cameraIndex(), 'aiRecognition');
      if (!this.camera) return false;
      try {
        if (!this.desk) await this.openDesk();
        return true;
      } catch (error) {
        debugLog(`❌ [本地AI] 初始化失败: ${String(error)}`);
        // The camera is given back, so that the next `begin` opens it afresh instead of holding
        // one without a desk.
        this.camera.close();
        this.camera = null;
        return false;
      }
    });
  }

  end(): Promise<void> {
    return this.inTurn(async () => {
      this.stopFollowing?.();
      this.camera?.close();
      this.camera = null;
      this.lastPicture = null;
      const { desk } = this;
      // Emptied before the wait, so that a `recognise` during closing finds no desk.
      this.desk = null;
      await desk?.close();
    });
  }

  dispose(): void {
    void this.end();
  }

  async recognise(): Promise<AiRecognitionResult[]> {
    // Cleared first: if this look fails, `learn` must not take an older picture for it.
    this.lastPicture = null;
    const picture = await this.camera?.picture();
    if (!picture || !this.desk) return [];
    this.lastPicture = picture;
    return this.desk.ask('recognise', picture);
  }

  /**
   * If A and B were offered and B is chosen, A is reported wrong and B right. If A is chosen, only
   * A is reported, as right. If C is chosen, only A is reported, as wrong.
   */
  judge(offered: readonly AiRecognitionResult[], chosen: Product): void {
    const [first] = offered;
    if (!first) return;
    const key = recognitionKey(chosen);
    void this.tell(first.sku, first.sku === key);
    if (first.sku !== key && offered.some(({ sku }) => sku === key)) void this.tell(key, true);
  }

  async learn(product: Product, picture?: Blob): Promise<boolean> {
    // Held from before the first wait, so that an `end` in between cannot swap or empty them
    // halfway.
    const { desk, store } = this;
    const seen = picture ?? this.lastPicture ?? (await this.camera?.picture());
    if (!desk || !store || !seen) return false;
    const key = recognitionKey(product);
    try {
      // The desk comes first because its answer is the samples that the store keeps.
      const samples = await desk.ask('learn', key, product.name, seen);
      await store.add(key, product.name, samples);
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 学习失败: ${String(error)}`);
      return false;
    }
  }

  async forget(key: string): Promise<boolean> {
    try {
      // The store comes first: if it fails, the desk is not asked and still knows the product.
      await (this.store ?? new FeatureStore((await findModel()).name)).forget(key);
      await this.desk?.ask('forget', [key]);
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 删除失败: ${String(error)}`);
      return false;
    }
  }

  async clearAllLearned(): Promise<boolean> {
    try {
      await (this.store ?? new FeatureStore((await findModel()).name)).forget();
      // Null stands for all goods, where `forget` passes a list of keys.
      await this.desk?.ask('forget', null);
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 清空失败: ${String(error)}`);
      return false;
    }
  }

  /** What looks like the pan does now is an empty one; not while something lies on it. Holds until the next start, or another region. */
  async registerEmptyPan(): Promise<boolean> {
    // With a trigger weight of 20, a reading of 0.03 counts as 30 and is refused.
    if (shared(TillScale).weight * 1000 >= setting('ai_trigger_weight')) return false;
    const picture = await this.camera?.picture();
    if (!picture || !this.desk) return false;
    this.emptyPan = picture;
    await this.desk.ask('rememberEmptyPan', picture);
    return true;
  }

  // It looks only when it is asked.
  pause(): void {}
  resume(): void {}

  private async openDesk(): Promise<void> {
    const { name, path } = await findModel();
    const store = new FeatureStore(name);
    // Rules are read when this runs, not when the desk is made, so they are the current ones.
    const desk = new FeatureDesk(async (ask) => {
      await ask('load', await (path ? platform.files.readBytes(path) : platform.assets.bytes(builtIn)));
      await ask('obey', rulesNow());
      await store.read((goods) => ask('remember', goods));
      if (this.emptyPan) await ask('rememberEmptyPan', this.emptyPan);
    });
    await desk.open();
    // Set only once the desk is open; after a failed opening `begin` finds none and tries again.
    [this.desk, this.store] = [desk, store];
    this.stopFollowing = reaction(rulesNow, (rules) => void desk.ask('obey', rules).catch((error: unknown) => debugLog(`⚠️ [本地AI] 设置未生效: ${String(error)}`)));
    // By now the reaction is running, so it follows this change too.
    if (isOutdated(setting('ai_similarity_threshold'))) await saveSettings({ ai_similarity_threshold: 7.5 });
  }

  /**
   * Catches its own errors, since `judge` does not wait for it. An answer without a number leaves
   * the stored threshold alone.
   */
  private async tell(sku: string, isRight: boolean): Promise<void> {
    try {
      const threshold = await this.desk?.ask('judge', sku, isRight);
      if (typeof threshold === 'number') await this.store?.keepThreshold(sku, threshold);
    } catch (error) {
      debugLog(`⚠️ [本地AI] 保存动态阈值失败: ${String(error)}`);
    }
  }

  private inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
    const result = this.work.then(step);
    // The queue goes on after a failed step, while the caller still gets the failure through
    // `result`.
    this.work = result.catch(() => undefined);
    return result;
  }
}
