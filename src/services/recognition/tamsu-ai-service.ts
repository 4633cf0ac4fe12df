/*
 * Recognises goods through `platform.tuvo`, and uses a local HTTP service for the crop area, a
 * sign of life and learning from photographs. `begin` and `end` queue on `turns`; where the
 * library is not ready yet, its later ready event opens the camera through the listener that
 * `begin` has left. The frame stream pulls snapshots through `readFrame`, which also notices a
 * lost camera and reopens it. Work passed to `attempt` answers false when it fails, and `ask`
 * answers null.
 */
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { errorCode, platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { exchange } from '../../utils/http';
import { objectOf, parseJson } from '../../utils/json';
import { pause } from '../../utils/pause';
import { Turns } from '../../utils/turns';
import { tell } from '../shell/notices';
import { setting } from '../shell/stored-settings';
import { FrameStream } from './frame-stream';
import type { Region } from './pan-region';
import type { Frame } from './picture-features';
import { type AiRecognitionResult, type Recogniser, recognitionKey } from './recogniser';
import { saveRegion } from './stored-region';
import { TuvoNativeBridge } from './tuvo-native-bridge';

/** The library's second line: what its first has no word for. */
const service = 'http://127.0.0.1:47000/tuvo';
/** Where the library looks for photographs to learn from: a folder for each product, named by its key. */
const sampleFolder = 'TUVOBackup';
/**
 * Searched in this order, both names under documents before both under external; the first that
 * exists is used.
 */
const libraryFolders = [folders.documents, folders.external].flatMap((folder) => ['tamsuai', 'tamsu_ai'].map((name) => `${folder}/${name}`));

/** Of its pictures, as long as none was seen. */
const usualSize = { width: 640, height: 480 };

/** The library offers goods in its order, and says nothing of how sure it is. */
const usualScore = 0.95;
/** All in milliseconds. */
const pace = { stream: 200, lookAgain: 1000, reopen: 500, learned: 500, sameError: 5000, serviceRest: 3000 };
/**
 * With 500 ms before each poll this waits at least 15 seconds for a key that never shows up.
 */
const mostPolls = 30;
/**
 * Counted in a row; at the stream's pace of 200 ms that is roughly two seconds without a picture.
 */
const mostEmptyPictures = 10;

/**
 * Matched against the device's fingerprint; on a match the library is started with `openCamera`
 * false.
 */
const emulators = /goldfish|ranchu|vbox|x86/i;

/** Recognises by the library that the terminal's maker has built in; this has the camera for itself. */
export class TamsuAiService implements Recogniser {
  statusMessage = '';
  readonly lastPicture = null;
  modelVersion = '';
  private readonly bridge = new TuvoNativeBridge();
  private readonly stream = new FrameStream();
  /**
   * What the last opening answered; `begin` relies on it so as not to open the camera twice.
   */
  private isCameraOpen = false;
  private emptyPictures = 0;
  /**
   * Minus infinity lets the first complaint through, whatever the clock says.
   */
  private lastError = { message: '', at: -Infinity };
  private stopListening: () => void = () => undefined;
  /** Starts and ends follow one another. */
  private readonly turns = new Turns();

  get isInitialized(): boolean {
    return this.bridge.isInitialized;
  }

  get lastFrameWidth(): number {
    return this.stream.width;
  }

  get lastFrameHeight(): number {
    return this.stream.height;
  }

  /** True also while the library still waits for its network: the till asks it again and again. */
  begin(): Promise<boolean> {
    return this.turns.take(async () => {
      if (!(await this.initialize())) return false;
      // `begin` comes again and again, and without this each call would leave one more listener
      // that opens the camera on the same event.
      this.stopListening();
      this.stopListening = this.bridge.onInit((isReady) => isReady && void this.openCamera());
      // A library that still waits counts as begun. Once it is ready, the camera decides: false
      // here comes with an empty `statusMessage`.
      return !this.isInitialized || this.isCameraOpen || (await this.openCamera());
    });
  }

  end(): Promise<void> {
    return this.turns.take(async () => {
      // Goes first, so that a ready event during the closing cannot open the camera again.
      this.stopListening();
      await this.closeCamera();
      await this.bridge.release().catch((error: unknown) => debugLog(`⚠️ TUVO SDK释放失败: ${String(error)}`));
    });
  }

  dispose(): void {
    this.stopFrameStream();
    // The bridge gives up its subscription only after the queued end has had its turn.
    void this.end().finally(() => this.bridge.dispose());
  }

  async recognise(): Promise<AiRecognitionResult[]> {
    try {
      const keys = (await platform.tuvo.recognize({ top: 0 })) ?? [];
      // With one score for all, only the order ranks the candidates; the key stands in for the
      // name.
      return keys.map((sku) => ({ sku, name: sku, score: usualScore }));
    } catch (error) {
      debugLog(`⚠️ AI识别失败: ${String(error)}`);
      this.complain(S('recognition.library_failed', { error: String(error) }));
      return [];
    }
  }

  looksAgainAfter(found: readonly AiRecognitionResult[]): number | null {
    // An empty answer is followed by another look after 1000 ms in any mode; with goods found,
    // only the mode `loop` looks again.
    return found.length && setting('ai_recognition_mode') !== 'loop' ? null : pace.lookAgain;
  }

  /** It has no thresholds that a choice could move. */
  judge(): void {}

  learn(product: Product, picture?: Blob): Promise<boolean> {
    const sku = recognitionKey(product);
    // Without a picture only the key goes to the library, as this engine keeps no last picture of
    // its own.
    return picture ? this.learnFromImageData(sku, picture) : this.attempt('❌ 学习异常', () => platform.tuvo.learn({ sku }));
  }

  forget(sku: string): Promise<boolean> {
    return this.attempt('❌ 删除SKU异常', () => platform.tuvo.delete({ sku }));
  }

  clearAllLearned(): Promise<boolean> {
    return this.attempt('❌ 清空特征异常', () => platform.tuvo.clearFeature());
  }

  /** Names all goods that may come, so that the library finds what it knows of them. Whether it took the list. */
  preLearn(products: readonly Product[]): Promise<boolean> {
    const list = products.map((product) => ({ sku: recognitionKey(product), name: product.name }));
    // An empty list answers false without asking the library.
    return this.attempt('❌ 预学习异常', async () => list.length > 0 && platform.tuvo.preLearn({ products: list }));
  }

  async captureFrameWithRoi(): Promise<Blob | null> {
    // A snapshot that fails becomes null, which `readFrame` counts like an empty one.
    const bytes = await platform.tuvo.snapshot({ maxWidth: usualSize.width, quality: 75 }).catch(() => null);
    return bytes?.length ? new Blob([bytes.slice()], { type: 'image/jpeg' }) : null;
  }

  startFrameStream(onFrame: (picture: Blob) => void): void {
    this.emptyPictures = 0;
    this.stream.start(() => this.readFrame(), pace.stream, onFrame);
  }

  stopFrameStream(): void {
    this.stream.stop();
  }

  async setRoi(region: Region): Promise<void> {
    // Stored first, so the region is kept even while the library is not ready to take it.
    await saveRegion(region);
    if (!this.isInitialized) return;
    const { x, y, width, height } = region;
    // The region is in camera dots, so the picture's size goes along as its scale; before the
    // first frame both sizes are 0 and 640 by 480 is sent.
    const answer = await this.ask('/cam/setcroparea', { x, y, w: width, h: height, img_w: this.lastFrameWidth || usualSize.width, img_h: this.lastFrameHeight || usualSize.height });
    if (answer?.code !== 1) debugLog('⚠️ 识别区域未生效');
  }

  /** Asked for with each load of the pan: what is known is not asked again. */
  private async initialize(): Promise<boolean> {
    try {
      // False from the bridge means not ready yet, and still answers true here; only a throw makes
      // the start fail.
      if (!this.isInitialized && !(await this.bridge.initialize(!emulators.test((await platform.device.information()).fingerprint)))) {
        this.statusMessage = S('recognition.library_waits');
        debugLog('⚠️ TUVO SDK初始化中，等待网络响应');
        return true;
      }
      this.statusMessage = '';
      // Asked only until there is an answer; a failure leaves the text empty and the next `begin`
      // tries again.
      this.modelVersion ||= await platform.tuvo.getModelVersion().catch(() => '');
      return true;
    } catch (error) {
      this.statusMessage = errorCode(error) === 'UNSUPPORTED' ? S('recognition.no_library') : S('recognition.library_failed', { error: String(error) });
      debugLog(`❌ TUVO SDK异常: ${String(error)}`);
      return false;
    }
  }

  private async openCamera(): Promise<boolean> {
    // A setting that is no number gives NaN and so camera 0.
    const index = Number.parseInt(setting('ai_camera_index'), 10) || 0;
    return (this.isCameraOpen = await this.attempt('❌ 打开摄像头异常', async () => {
      await platform.tuvo.setUsbCamera({ index });
      return platform.tuvo.openCamera();
    }));
  }

  private async closeCamera(): Promise<void> {
    // Dropped before the closing and whatever that answers, so the next `begin` opens the camera
    // anew.
    this.isCameraOpen = false;
    await this.attempt('⚠️ 关闭摄像头异常', () => platform.tuvo.closeCamera());
  }

  private async readFrame(): Promise<Frame | null> {
    const picture = await this.captureFrameWithRoi();
    if (!picture) {
      this.emptyPictures += 1;
      // The count falls back only when the camera opens. After a failed try at 10, the next empty
      // picture makes 11 and tries again.
      if (this.emptyPictures >= mostEmptyPictures) await this.reopenCamera();
      return null;
    }
    this.emptyPictures = 0;
    const bitmap = await createImageBitmap(picture);
    // Read before `close`, which sets both sizes of a bitmap to 0.
    const { width, height } = bitmap;
    bitmap.close();
    return { picture, width, height };
  }

  private async reopenCamera(): Promise<void> {
    debugLog('⚠️ AI摄像头画面丢失，尝试恢复...');
    // A silent service gets 3000 ms more before the camera is closed, so the whole rest is 3500 ms
    // instead of 500.
    if (!(await this.ask('/sys/version'))) await pause(pace.serviceRest);
    await this.closeCamera();
    await pause(pace.reopen);
    const isBack = await this.openCamera();
    if (isBack) this.emptyPictures = 0;
    tell(S(isBack ? 'recognition.camera_is_back' : 'recognition.camera_is_lost'), { kind: isBack ? 'success' : 'warning', topic: 'recognition camera' });
  }

  /** The library fetches the photograph from its own folder, and takes its time. */
  private async learnFromImageData(sku: string, picture: Blob): Promise<boolean> {
    const library = await findLibrary();
    // The key becomes part of a path that is written and removed, so it is checked before any file
    // is touched.
    if (!library || !isFolderName(sku)) {
      debugLog(library ? `❌ 拍照学习异常: ${sku}` : '❌ SDK目录不存在，无法学习');
      return false;
    }
    const folder = `${library}/${sampleFolder}/${sku}`;
    const file = `${folder}/capture_${Date.now()}.png`;
    return this.attempt('❌ 拍照学习异常', async () => {
      try {
        await platform.files.makeFolder(folder);
        await platform.files.writeBytes(file, new Uint8Array(await picture.arrayBuffer()));
        // The request names the common folder and not the product's; the key is told by the
        // subfolder alone.
        const answer = await this.ask('/ai/gallery/batchlearn', { path: sampleFolder });
        if (answer?.code !== 1) throw new Error(`batchlearn: ${String(answer?.msg)}`);
        // Code 1 already counts as learned; a key missing from the list after all polls is only
        // logged.
        if (!(await this.hasLearned(sku))) debugLog(`⚠️ batchlearn返回成功，但SKU暂未在列表中，视为成功: ${sku}`);
        return true;
      } finally {
        // Runs after a failure too, so no photograph waits for the next request. An error in here
        // also makes the learning answer false.
        await platform.files.remove(file);
        // Other files in the folder keep it in place.
        if (!(await platform.files.list(folder)).length) await platform.files.remove(folder);
      }
    });
  }

  private async hasLearned(sku: string): Promise<boolean> {
    for (let poll = 0; poll < mostPolls; poll++) {
      await pause(pace.learned);
      // A list that cannot be had counts as not yet learned, and polling goes on.
      if ((await platform.tuvo.getSkuList().catch(() => null))?.includes(sku)) return true;
    }
    return false;
  }

  /** Null where the library's service gives no answer that can be read. */
  private async ask(path: string, query: Record<string, string | number> = {}): Promise<Readonly<Record<string, unknown>> | null> {
    try {
      const { status, text } = await exchange('GET', service + path, { query, timeouts: { connect: 2000, receive: 3000 } });
      if (status !== 200) throw new Error(String(status));
      // A reply with status 200 but no object in it becomes an empty one, so null keeps meaning
      // that the service did not answer properly; `reopenCamera` depends on that.
      return objectOf(parseJson(text)) ?? {};
    } catch (error) {
      debugLog(`⚠️ HTTP GET ${path} 异常: ${String(error)}`);
      return null;
    }
  }

  private async attempt(failure: string, work: () => Promise<boolean>): Promise<boolean> {
    try {
      // Only a true counts; a library that answers with nothing has not succeeded.
      return (await work()) === true;
    } catch (error) {
      debugLog(`${failure}: ${String(error)}`);
      return false;
    }
  }

  /** The same trouble is told once, however often the library is asked meanwhile. */
  private complain(message: string): void {
    // This clock does not jump when the time of day is set.
    const now = performance.now();
    // The time kept is that of the last telling: told at 0, a message is silent at 4000 and told
    // again at 5000. A different message in between is told at once and takes its place.
    if (message === this.lastError.message && now - this.lastError.at < pace.sameError) return;
    this.lastError = { message, at: now };
    tell(message, { kind: 'warning', topic: 'recognition' });
  }
}

/** A key comes from a barcode, and that from anywhere. */
const isFolderName = (sku: string): boolean => sku !== '.' && !/[/\\]|\.\./.test(sku);

async function findLibrary(): Promise<string | null> {
  // Looked up for each photograph, so a folder that appears later is found without a restart.
  for (const folder of libraryFolders) if (await platform.files.status(folder)) return folder;
  return null;
}
