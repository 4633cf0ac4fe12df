import { compareStructural, makeAutoObservable, observableRef, reaction } from 'mobx';
import type { Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { TillScale } from '../scales/till-scale';
import { setting } from '../shell/stored-settings';
import { type AiRecognitionResult, type Recogniser } from './recogniser';

/** A screen on which goods are recognised. What it answers may change at any time. */
export interface RecognitionPlace {
  /** Grams from which on goods lie on the pan. */
  triggerWeight: () => number;
  /** While money moves nobody looks at the pan, and afterwards it is looked at anew. */
  isPaused?: () => boolean;
  /** Whether something lies over the screen: what comes onto the pan meanwhile waits. */
  isCovered?: () => boolean;
  /** Milliseconds after which the only candidate is taken by itself; null: never. */
  takesAfter?: () => number | null;
  take?: (candidate: AiRecognitionResult) => void;
}

interface Load {
  visits: number;
  grams: number;
  isPaused: boolean;
  isCovered: boolean;
}

export type PlacementState = 'empty' | 'looking' | 'found' | 'handled';

/** Milliseconds that a weight stands still before the pan is looked at: the hand is gone by then. */
const stillFor = 300;
/** Grams by which a scale is never quite still. */
const noise = 2;
/** Milliseconds after a payment in which its goods are taken off. */
const restAfterPayment = 2000;

/** The engines that the settings name. Their code is fetched when one is chosen. */
const recognisers: Readonly<Record<string, () => Promise<Recogniser>>> = {
  local: async () => shared((await import('./local-recogniser')).LocalAiRecognitionService),
};

/** From the live weight to what lies on the pan: each load is looked at once, and teaches once. */
export class Placement {
  state: PlacementState = 'empty';
  results: readonly AiRecognitionResult[] = [];
  /** Whether somebody can see the pan. */
  isSeeing = false;
  private places: readonly RecognitionPlace[] = [];
  private recogniser: Recogniser | null = null;
  private isWanted = false;
  /** Grows whenever another place has the pan. */
  private visits = 0;
  private grams = 0;
  private wasPaused = false;
  private restUntil = 0;
  /** Nothing is taken by itself any more: this load was sold, or the cashier looks for other goods. */
  private isTouched = false;
  private hasTaught = false;
  /** A look that was begun before the last change of the load answers nobody. */
  private look = 0;
  private stillTimer: ReturnType<typeof setTimeout> | undefined;
  private takingTimer: ReturnType<typeof setTimeout> | undefined;
  /** Engines begin and end one after another. */
  private work: Promise<unknown> = Promise.resolve();
  private readonly ends: (() => void)[];

  constructor() {
    type Inner = 'recogniser' | 'wasPaused' | 'restUntil' | 'grams' | 'isTouched' | 'hasTaught' | 'look' | 'stillTimer' | 'takingTimer' | 'work' | 'ends';
    makeAutoObservable<this, Inner | 'places'>(
      this,
      { results: observableRef, places: observableRef, recogniser: false, wasPaused: false, restUntil: false, grams: false, isTouched: false, hasTaught: false, look: false, stillTimer: false, takingTimer: false, work: false, ends: false },
      { deep: false, autoBind: true },
    );
    const chosen = () => (this.isWanted && setting('ai_recognition_enabled') ? [setting('ai_recognition_provider'), setting('ai_camera_index'), setting('ai_model_type')] : null);
    this.ends = [
      reaction(chosen, (choice) => this.follow(choice?.[0]), { equals: compareStructural }),
      reaction(this.readLoad, (load) => load && this.weigh(load), { equals: compareStructural }),
    ];
  }

  dispose(): void {
    for (const end of this.ends) end();
    this.stopTimers();
    void this.recogniser?.end();
  }

  /** The last that came has the pan, until it ends its use. */
  use(place: RecognitionPlace): () => void {
    this.isWanted = true;
    this.places = [...this.places, place];
    this.visits += 1;
    this.empty();
    return () => this.leave(place);
  }

  /** What the cashier took for this load: by this the engine learns. */
  choose(product: Product): void {
    const { recogniser, results } = this;
    if (!recogniser || this.state === 'empty' || this.state === 'handled') return;
    recogniser.judge(results, product);
    this.settle();
    if (this.hasTaught || !setting('ai_auto_learn')) return;
    this.hasTaught = true;
    void recogniser.learn(product).catch((error: unknown) => debugLog(`❌ [AI识别] 学习失败: ${String(error)}`));
  }

  /** Nobody wants to be told about this load. */
  dismiss(): void {
    if (this.state !== 'empty') this.settle();
  }

  /** Whoever looks for goods by hand is not overtaken. */
  takeNothing(): void {
    this.isTouched = true;
    clearTimeout(this.takingTimer);
  }

  async lookAgain(): Promise<void> {
    const { recogniser } = this;
    if (!recogniser || this.grams < this.triggerWeight) return;
    this.stopTimers();
    const look = ++this.look;
    this.state = 'looking';
    const results = await recogniser.recognise().catch((error: unknown) => {
      debugLog(`❌ [AI识别] 识别失败: ${String(error)}`);
      return [];
    });
    if (look === this.look) this.find(results);
  }

  private get place(): RecognitionPlace | undefined {
    return this.places.at(-1);
  }

  private get triggerWeight(): number {
    return Math.max(1, this.place?.triggerWeight() ?? Infinity);
  }

  private leave(place: RecognitionPlace): void {
    this.places = this.places.filter((other) => other !== place);
    this.visits += 1;
    this.empty();
  }

  private follow(provider: string | undefined): void {
    this.isSeeing = false;
    this.empty();
    this.work = this.work.then(() => this.change(provider)).catch((error: unknown) => debugLog(`❌ AI摄像头初始化异常: ${String(error)}`));
  }

  private async change(provider: string | undefined): Promise<void> {
    await this.recogniser?.end();
    this.recogniser = null;
    const recogniser = (provider && (await recognisers[provider]?.())) || null;
    if (recogniser && (await recogniser.begin())) this.see(recogniser);
  }

  private see(recogniser: Recogniser): void {
    this.recogniser = recogniser;
    this.isSeeing = true;
  }

  private readLoad(): Load | null {
    const { visits, place } = this;
    return this.isSeeing ? { visits, grams: Math.round(shared(TillScale).weight * 1000), isPaused: place?.isPaused?.() ?? false, isCovered: place?.isCovered?.() ?? false } : null;
  }

  private weigh({ grams, isPaused, isCovered }: Load): void {
    if (this.wasPaused && !isPaused) this.restUntil = performance.now() + restAfterPayment;
    this.wasPaused = isPaused;
    const isStill = Math.abs(grams - this.grams) <= noise;
    if (!isStill) this.grams = grams;
    if (grams < this.triggerWeight) {
      this.grams = grams;
      if (this.state !== 'empty' || this.stillTimer || this.isTouched) this.empty();
    } else if (isPaused) {
      this.rest();
    } else if (this.state === 'empty' && !isCovered && (!isStill || !this.stillTimer)) {
      this.lookAfter(Math.max(stillFor, this.restUntil - performance.now()));
    }
  }

  /** A payment began: what lies there is looked at anew once it has ended. */
  private rest(): void {
    this.stopTimers();
    this.look += 1;
    this.state = 'empty';
    this.results = [];
  }

  private lookAfter(milliseconds: number): void {
    clearTimeout(this.stillTimer);
    this.stillTimer = setTimeout(() => void this.lookAgain(), milliseconds);
  }

  private find(results: readonly AiRecognitionResult[]): void {
    this.results = results;
    this.state = 'found';
    const [only, ...others] = results;
    const delay = this.place?.takesAfter?.() ?? null;
    if (!only || others.length || delay === null || this.isTouched) return;
    this.takingTimer = setTimeout(() => !this.place?.isCovered?.() && this.place?.take?.(only), delay);
  }

  private settle(): void {
    this.stopTimers();
    this.look += 1;
    this.isTouched = true;
    this.state = 'handled';
    this.results = [];
  }

  /** Begins anew: the next load is another one. */
  private empty(): void {
    this.rest();
    this.isTouched = false;
    this.hasTaught = false;
  }

  private stopTimers(): void {
    clearTimeout(this.stillTimer);
    clearTimeout(this.takingTimer);
    this.stillTimer = undefined;
  }
}
