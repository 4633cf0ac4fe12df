import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { errorText } from '../../../utils/error-text';
import type { JsonObject } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { readChoices } from '../../products/product-choices';
import { ProductCatalogue } from '../../products/search/product-catalogue';
import { AudioRecorderService, RecordingEnded } from '../audio-recorder-service';
import { GlmService } from '../glm-service';
import { hear, microphoneFault } from '../voice-query-service';
import { type EntryMode, matchCategory, newGoods, newPrice, productMatcher, readItem, type VoiceProductItem } from './spoken-items';

/** Milliseconds. */
const longestRecording = 15_000;
/** From 0 to 100. */
const loud = 60;

/** The shop has such goods already. */
export class KnownGoods extends Error {}

/** What a line is to become: its changes, or an error that says why not. */
export type Take = (item: VoiceProductItem) => Promise<Partial<VoiceProductItem> | void>;

export interface RunResult {
  success: number;
  fail: number;
}

/** Goods that are named aloud, line by line, until something is made of them. */
export class VoiceProductEntry {
  mode: EntryMode = 'create';
  /** The newest first. */
  items: readonly VoiceProductItem[] = [];
  selectedId: string | null = null;
  recording: 'off' | 'starting' | 'on' = 'off';
  isLoud = false;
  recognizedText = '';
  /** One line on what goes on, or went wrong. */
  status = { text: S('dialogs.voice_product.press_speak'), isFault: false };
  /** Whether lines are being written: nobody else begins meanwhile. */
  isTaking = false;
  /** The line on which somebody works: none that comes meanwhile takes its place. */
  private touchedId: string | null = null;
  /** Recordings of which the goods are yet to come. */
  private unread = 0;
  private isClosed = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    makeAutoObservable<this, 'isClosed' | 'timer'>(this, { items: observableRef, isClosed: false, timer: false }, { deep: false, autoBind: true });
  }

  /** Says at once where there is no language model. */
  async open(): Promise<void> {
    this.isClosed = false;
    await Promise.all([shared(GlmService).init(), shared(ProductCatalogue).load()]);
    if (!shared(GlmService).isConfigured) this.say(S('dialogs.voice_product.config_glm_key'), true);
  }

  /** What is being written is finished; the rest is forgotten. */
  close(): void {
    this.isClosed = true;
    this.clear();
    clearTimeout(this.timer);
    if (this.recording !== 'off') void shared(AudioRecorderService).cancelRecording();
    this.recording = 'off';
  }

  get isProcessing(): boolean {
    return this.unread > 0;
  }

  get isImporting(): boolean {
    return this.items.some(({ status }) => status === 'importing');
  }

  get selected(): VoiceProductItem | null {
    return this.find(this.selectedId);
  }

  /** Those that can be taken together. */
  get ready(): readonly VoiceProductItem[] {
    return this.items.filter((item) => item.status === 'pending' && this.isComplete(item) && !this.isOutdated(item));
  }

  setMode(mode: EntryMode): void {
    this.mode = mode;
  }

  select(id: string | null): void {
    this.touchedId = null;
    this.selectedId = id;
  }

  touch(): void {
    this.touchedId = this.selectedId;
  }

  selectNextPending(): void {
    this.select(this.items.find((item) => item.status === 'pending' && !this.isOutdated(item))?.id ?? null);
  }

  change(id: string, changes: Partial<VoiceProductItem>): void {
    this.items = this.items.map((item) => (item.id === id ? { ...item, ...changes } : item));
  }

  remove(id: string): void {
    const place = this.items.findIndex((item) => item.id === id);
    this.items = this.items.filter((item) => item.id !== id);
    if (this.selectedId === id) this.select((this.items[place] ?? this.items.at(-1))?.id ?? null);
  }

  clear(): void {
    Object.assign(this, { items: [], selectedId: null, recognizedText: '' });
  }

  /** As it is sold now; null where nothing fits, or no longer. */
  productOf({ productId }: VoiceProductItem): Product | null {
    return productId === null ? null : shared(ProductCatalogue).findById(productId);
  }

  /** In whose stock the goods lie. */
  stockedProduct(item: VoiceProductItem): Product | null {
    const product = this.productOf(item);
    return product && shared(ProductCatalogue).holderOf(product);
  }

  async startRecording(): Promise<void> {
    if (this.recording !== 'off') return;
    this.recording = 'starting';
    try {
      await shared(GlmService).init();
      if (this.isClosed) return;
      if (!shared(GlmService).isConfigured) return this.say(S('dialogs.voice_product.config_glm_key'), true);
      const recorder = shared(AudioRecorderService);
      recorder.onLevel = (level) => runInAction(() => (this.isLoud = level >= loud));
      await recorder.startRecording(this.loseMicrophone);
      this.say(S('dialogs.voice_product.recording_auto_stop'));
      this.begin();
    } catch (error) {
      if (!(error instanceof RecordingEnded)) this.say(S(microphoneFault(error)), true);
    } finally {
      if (this.recording === 'starting') this.setRecording('off');
    }
  }

  /** Adds what was named. */
  async stopRecording(): Promise<void> {
    if (this.recording !== 'on') return;
    clearTimeout(this.timer);
    this.setRecording('off');
    this.unread += 1;
    this.say(S('dialogs.voice_product.recognizing'));
    try {
      const text = await hear();
      runInAction(() => (this.recognizedText = text));
      this.say(S('dialogs.voice_product.parsing_product'));
      await this.add(await shared(GlmService).parseVoiceProducts(text));
    } catch (error) {
      this.say(S('dialogs.voice_product.recognition_failed', { reason: errorText(error) }), true);
    } finally {
      runInAction(() => (this.unread -= 1));
    }
  }

  /** Has each of these lines taken as it still stands by then, one after another. Null while others are being written. */
  async take(items: readonly VoiceProductItem[], take: Take): Promise<RunResult | null> {
    return this.alone(async () => {
      const { mode: usedFor } = this;
      const result = { success: 0, fail: 0 };
      for (const { id } of items) {
        const item = this.find(id);
        if (item?.status !== 'pending') continue;
        this.change(id, { status: 'importing' });
        try {
          this.change(id, { ...(await take(item)), status: 'success', usedFor });
          result.success += 1;
        } catch (error) {
          this.change(id, { status: 'failed', errorMessage: errorText(error), isKnown: error instanceof KnownGoods });
          result.fail += 1;
        }
      }
      return result;
    });
  }

  /** One writes at a time: whoever comes meanwhile gets null. */
  async alone<Result>(work: () => Promise<Result>): Promise<Result | null> {
    if (this.isTaking) return null;
    this.isTaking = true;
    try {
      return await work();
    } finally {
      runInAction(() => (this.isTaking = false));
    }
  }

  private isComplete(item: VoiceProductItem): boolean {
    if (this.mode === 'create') return item.price > 0 && item.name !== '';
    const product = this.mode === 'stock' ? this.stockedProduct(item) : this.productOf(item);
    return product !== null && (this.mode === 'stock' ? newGoods(item, product) : newPrice(item, product)) !== null;
  }

  /** Of several prices for one product the last one counts; deliveries add up. */
  private isOutdated(item: VoiceProductItem): boolean {
    const product = this.mode === 'price' ? this.productOf(item) : null;
    if (!product) return false;
    const newer = this.items.slice(0, this.items.indexOf(item));
    return newer.some((other) => (other.usedFor ?? 'price') === 'price' && this.productOf(other)?.id === product.id && newPrice(other, product) !== null);
  }

  private async add(spoken: readonly JsonObject[]): Promise<void> {
    const categories = await readChoices('category');
    const match = this.mode === 'create' ? null : productMatcher(shared(ProductCatalogue).products);
    const added = spoken.flatMap((words) => {
      const item = readItem(words);
      if (!item) return [];
      const category = matchCategory(item.category, categories);
      const candidates = match?.(item.name).map(({ id }) => id!) ?? [];
      return { ...item, categoryId: category?.id ?? null, categoryName: category?.name ?? null, candidates, productId: candidates[0] ?? null };
    });
    if (this.isClosed) return;
    if (!added.length) return this.say(S('dialogs.voice_product.parse_failed_retry'), true);
    this.put(added.toReversed());
    this.say(S('dialogs.voice_product.recognized_count', { count: added.length }));
  }

  private put(items: readonly VoiceProductItem[]): void {
    const isTouched = this.selected?.status === 'pending' && this.selectedId === this.touchedId;
    this.items = [...items, ...this.items];
    if (!isTouched) this.select(items[0]!.id);
  }

  private begin(): void {
    this.recording = 'on';
    this.recognizedText = '';
    this.timer = setTimeout(() => void this.stopRecording(), longestRecording);
  }

  /** Somebody asks the till a question meanwhile. */
  private loseMicrophone(): void {
    clearTimeout(this.timer);
    this.recording = 'off';
    this.say(S('dialogs.voice_product.press_speak'));
  }

  private setRecording(recording: VoiceProductEntry['recording']): void {
    this.recording = recording;
  }

  private find(id: string | null): VoiceProductItem | null {
    return this.items.find((item) => item.id === id) ?? null;
  }

  private say(text: string, isFault = false): void {
    this.status = { text, isFault };
  }
}
