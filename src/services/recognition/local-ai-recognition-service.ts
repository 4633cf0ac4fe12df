/*
 * Runs recognition at the till: it takes pictures from a camera, has a worker look at them through
 * the desk, and keeps what is learned in the store. `begin` opens the camera and, where there is
 * none yet, a desk whose worker is told the model, the rules, the stored samples and the empty
 * pan. From then on changed settings and goods learned elsewhere are passed to that worker until
 * `end`. Without a camera picture or a desk, questions are answered with nothing instead of
 * failing.
 */
import { reaction } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import type { Camera } from '../cameras/camera';
import { CameraManager } from '../cameras/camera-manager';
import { TillScale } from '../scales/till-scale';
import { saveSettings, setting } from '../shell/stored-settings';
import { FeatureDesk, NoAnswer } from './feature-desk';
import { FeatureStore, LearnedElsewhere } from './feature-store';
import type { RecognitionRules } from './feature-worker';
import { findModel, readModel } from './find-model';
import { FrameStream } from './frame-stream';
import type { Grid, Region } from './pan-region';
import type { Frame } from './picture-features';
import { type AiRecognitionResult, type Recogniser, recognitionKey } from './recogniser';
import { saveRegion, storedRegion } from './stored-region';

/** Were usual once, and let too little through. */
const isOutdated = (similarity: number): boolean => similarity === 8.5 || similarity >= 9;

/**
 * The setting counts in tenths: 7.5 gives 0.75, and 4 is raised to 0.5. An outdated 9 gives 0.75,
 * not 0.9.
 */
function similarity(): number {
  const stored = setting('ai_similarity_threshold');
  return isOutdated(stored) ? 0.75 : Math.max(0.5, stored / 10);
}

/**
 * The reaction in `openDesk` follows whatever is read here.
 */
const rulesNow = (): RecognitionRules => ({
  similarity: similarity(),
  isCentred: setting('ai_feature_centering_v2'),
  region: storedRegion(),
});

/** A scale that says nothing doesn't say that. */
const isPanEmpty = (): boolean => shared(TillScale).hasReading && shared(TillScale).weight * 1000 < setting('ai_trigger_weight');

/**
 * Text that is no number means the first camera.
 */
const cameraIndex = (): number => Number.parseInt(setting('ai_camera_index'), 10) || 0;

/** Milliseconds between two pictures for whoever watches the camera. */
const streamPause = 333;
/** Milliseconds without another change after which the region counts as set. */
const regionRest = 500;

/** The till's own engine: a camera over the pan, and a worker that knows what it was taught. */
export class LocalAiRecognitionService implements Recogniser {
  statusMessage = '';
  private camera: Camera | null = null;
  private desk: FeatureDesk | null = null;
  private store: FeatureStore | null = null;
  /** A choice teaches this very picture. */
  lastPicture: Blob | null = null;
  /**
   * Kept on this side too, since a worker that replaces a silent one has to be shown it again.
   */
  private emptyPan: Blob | null = null;
  private emptyPanTimer: ReturnType<typeof setTimeout> | undefined;
  /** Photographs of the goods alone, each with the picture that it was cut from: this is what teaches. */
  private readonly wholes = new WeakMap<Blob, Blob>();
  private readonly stream = new FrameStream();
  private stopFollowing: (() => void) | undefined;
  /** Until the next start: a load of the pan is no reason to read a broken model again. */
  private isBroken = false;
  /** Whoever wants it to begin meanwhile waits for the same start. */
  private starting: Promise<boolean> | null = null;
  /** Starts and ends follow one another. */
  private readonly turns = new Turns();

  begin(): Promise<boolean> {
    return (this.starting ??= this.turns.take(() => this.start()).finally(() => (this.starting = null)));
  }

  end(): Promise<void> {
    // A `begin` from now on must not share the start that is about to be undone; it queues behind
    // this end.
    this.starting = null;
    return this.turns.take(async () => {
      this.stopFollowing?.();
      clearTimeout(this.emptyPanTimer);
      this.closeCamera();
      this.lastPicture = this.emptyPan = null;
      this.isBroken = false;
      const { desk } = this;
      this.desk = null;
      await desk?.close();
    });
  }

  dispose(): void {
    this.stopFrameStream();
    void this.end();
  }

  async recognise(): Promise<AiRecognitionResult[]> {
    // Cleared first: should the camera fail, a choice must not teach the picture of an earlier
    // load.
    this.lastPicture = null;
    const picture = await this.camera?.picture();
    // One that shows nothing any more is opened anew for the next load.
    if (!picture) this.closeCamera();
    if (!picture || !this.desk) return [];
    // Set before the worker is asked, so that the picture can be learned even when recognition
    // fails.
    this.lastPicture = picture;
    return this.desk.ask('recognise', picture);
  }

  /** Several goods in one picture, each looked for in a part of it. */
  async recognizeMultiple({ maxItems, ...grid }: Grid & { maxItems: number }): Promise<AiRecognitionResult[]> {
    const picture = await this.camera?.picture();
    return picture && this.desk ? this.desk.ask('recogniseMultiple', picture, grid, maxItems) : [];
  }

  looksAgainAfter(): null {
    return null;
  }

  judge(offered: readonly AiRecognitionResult[], chosen: Product): void {
    const [first] = offered;
    if (!first) return;
    const key = recognitionKey(chosen);
    // With A and B offered and B chosen, A was wrong and B right. When something else is chosen,
    // only A is told that it was wrong.
    void this.tell(first.sku, first.sku === key);
    if (first.sku !== key && offered.some(({ sku }) => sku === key)) void this.tell(key, true);
  }

  async learn(product: Product, picture?: Blob): Promise<boolean> {
    // Both are taken before anything is awaited, so that an `end` meanwhile doesn't change them
    // halfway.
    const { desk, store } = this;
    // A photograph made here stands for the whole picture behind it, any other picture for itself.
    // Without one the last picture seen serves, and failing that a new one.
    const seen = (picture && (this.wholes.get(picture) ?? picture)) ?? this.lastPicture ?? (await this.camera?.picture());
    if (!desk || !store || !seen) return false;
    const key = recognitionKey(product);
    try {
      const { samples, shape } = await desk.ask('learn', key, product.name, seen);
      await store.add(key, product.name, samples, shape);
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 学习失败: ${String(error)}`);
      return false;
    }
  }

  /** All goods where none is named. */
  async forget(key?: string): Promise<boolean> {
    try {
      // Works without a start as well: a store is then made just for this.
      await (this.store ?? new FeatureStore((await findModel()).name)).forget(key);
      await this.desk?.ask('forget', key === undefined ? null : [key]);
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] ${key === undefined ? '清空' : '删除'}失败: ${String(error)}`);
      return false;
    }
  }

  clearAllLearned(): Promise<boolean> {
    return this.forget();
  }

  async captureFrameWithRoi(): Promise<Blob | null> {
    const whole = await this.camera?.picture();
    if (!whole || !this.desk) return null;
    try {
      const photograph = await this.desk.ask('cutOut', whole);
      // The pair is held weakly, so the whole picture can go once nobody keeps the photograph.
      this.wholes.set(photograph, whole);
      return photograph;
    } catch (error) {
      debugLog(`❌ [本地AI] 抓拍+裁剪失败: ${String(error)}`);
      return null;
    }
  }

  startFrameStream(onFrame: (picture: Blob) => void): void {
    this.stream.start(() => this.readFrame(), streamPause, onFrame);
  }

  stopFrameStream(): void {
    this.stream.stop();
  }

  get lastFrameWidth(): number {
    return this.stream.width;
  }

  get lastFrameHeight(): number {
    return this.stream.height;
  }

  async setRoi(region: Region): Promise<void> {
    // The old picture was measured in the former region. It goes before the saving, so that a
    // worker started meanwhile isn't shown it.
    this.emptyPan = null;
    await saveRegion(region);
    // Each change starts the wait anew: while somebody drags the region, the pan is photographed
    // only after the last move.
    clearTimeout(this.emptyPanTimer);
    this.emptyPanTimer = setTimeout(() => void this.registerEmptyPan(), regionRest);
  }

  /** What looks like the pan does now is an empty one; not while something lies on it. Holds until the next start, or another region. */
  async registerEmptyPan(): Promise<boolean> {
    const picture = isPanEmpty() ? await this.camera?.picture() : null;
    // Weighed a second time, because goods may have been put down while the picture was taken.
    if (!picture || !this.desk || !isPanEmpty()) return false;
    try {
      await this.desk.ask('rememberEmptyPan', picture);
      // Kept only after the worker took it; a picture that made it fail would otherwise be shown
      // to each successor.
      this.emptyPan = picture;
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 注册空盘异常: ${String(error)}`);
      return false;
    }
  }

  private closeCamera(): void {
    this.camera?.close();
    this.camera = null;
  }

  private async readFrame(): Promise<Frame | null> {
    const picture = await this.camera?.picture();
    return picture && this.desk ? this.desk.ask('showFrame', picture) : null;
  }

  private async start(): Promise<boolean> {
    if (this.isBroken) return false;
    // Opens a camera only where none is left, for instance after `recognise` closed one that
    // showed nothing.
    this.camera ??= await shared(CameraManager).open(cameraIndex(), 'aiRecognition');
    // A missing camera doesn't count as broken: the next `begin` tries again.
    if (!this.camera) return false;
    try {
      // A desk that is still there keeps its worker and all it was taught; only the camera was
      // opened anew.
      if (!this.desk) await this.openDesk();
      this.statusMessage = '';
      return true;
    } catch (error) {
      debugLog(`❌ [本地AI] 初始化失败: ${String(error)}`);
      this.statusMessage = S('settings.ai_model_missing');
      // A worker that fell silent may do better next time, so only other errors stop further
      // attempts until `end`.
      this.isBroken = !(error instanceof NoAnswer);
      this.closeCamera();
      return false;
    }
  }

  private async openDesk(): Promise<void> {
    const model = await findModel();
    const store = new FeatureStore(model.name);
    // Runs again for every replacement worker, hence reads the current rules and samples each
    // time. The order matters: the empty pan needs the model and the region, and a change of
    // region would make the worker drop it.
    const desk = new FeatureDesk(async (ask) => {
      await ask('load', await readModel(model));
      await ask('obey', rulesNow());
      await store.read((goods) => ask('remember', goods));
      if (this.emptyPan) await ask('rememberEmptyPan', this.emptyPan);
    });
    // Awaited before the fields are set: a failed start leaves no desk behind, and a later one
    // begins from nothing.
    await desk.open();
    [this.desk, this.store] = [desk, store];
    const readAgain = async (skus: readonly string[]): Promise<void> => {
      // The worker adds what it is told to what it knows, so without forgetting first, samples
      // would be there twice. Goods that are gone from the store bring nothing back and stay
      // forgotten.
      await desk.ask('forget', skus);
      await store.read((goods) => desk.ask('remember', goods), skus);
    };
    const ends = [
      reaction(rulesNow, (rules) => void desk.ask('obey', rules).catch((error: unknown) => debugLog(`⚠️ [本地AI] 设置未生效: ${String(error)}`))),
      shared(LearnedElsewhere).listen(readAgain),
    ];
    this.stopFollowing = () => ends.forEach((end) => end());
    // Such a value already counts as 0.75, so storing 7.5 leaves the recognition as it is.
    if (isOutdated(setting('ai_similarity_threshold'))) await saveSettings({ ai_similarity_threshold: 7.5 });
  }

  private async tell(sku: string, isRight: boolean): Promise<void> {
    try {
      const threshold = await this.desk?.ask('judge', sku, isRight);
      // The worker answers null where the threshold stays, and without a desk there is no answer:
      // neither is stored.
      if (typeof threshold === 'number') await this.store?.keepThreshold(sku, threshold);
    } catch (error) {
      debugLog(`⚠️ [本地AI] 保存动态阈值失败: ${String(error)}`);
    }
  }
}
