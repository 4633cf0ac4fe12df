import { compareStructural, makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import type { Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { ProductEvents } from '../products/product-events';
import { TillScale } from '../scales/till-scale';
import { setting } from '../shell/stored-settings';
import { chosenRecogniser } from './chosen-recogniser';
import { type AiRecognitionResult, type Recogniser, recognitionKey } from './recogniser';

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

/** All that a load is judged by. */
interface Reading {
  isReady: boolean;
  visits: number;
  grams: number;
  /** A scale that breaks off says nothing of what lies there. */
  isHeard: boolean;
  isPaused: boolean;
  isCovered: boolean;
}

/** What has become of a load, until the next one lies there. */
interface Load {
  /** Nothing is taken by itself any more: it was sold, or the cashier looks for other goods. */
  isTouched?: boolean;
  hasTaught?: boolean;
  /** Where it was sold or put aside: there nobody is told about it again. */
  handledAt?: RecognitionPlace | undefined;
  /** It may lie there until it is fetched; with another weight it is another load. */
  isPaidFor?: boolean;
}

export type PlacementState = 'empty' | 'looking' | 'found' | 'handled';

/** Milliseconds that a weight stands still before the pan is looked at: the hand is gone by then. */
const stillFor = 300;
/** Grams by which a scale is never quite still. */
const noise = 2;
/** Milliseconds after a payment in which its goods are taken off. */
const restAfterPayment = 2000;

const gramsNow = (): number => Math.round(shared(TillScale).weight * 1000);

const keysOf = (results: readonly AiRecognitionResult[]): string[] => results.map(({ sku }) => sku).toSorted();

/** The same goods stay in their places, though the recogniser is surer of others now: a finger may be on its way. */
const areSame = (one: readonly AiRecognitionResult[], other: readonly AiRecognitionResult[]): boolean => compareStructural(keysOf(one), keysOf(other));

/** From the live weight to what lies on the pan: each load is looked at once, and teaches once. */
export class Placement {
  state: PlacementState = 'empty';
  results: readonly AiRecognitionResult[] = [];
  /** Whether somebody can see the pan. */
  isSeeing = false;
  /** Whether a camera is being opened. */
  isOpening = false;
  private places: readonly RecognitionPlace[] = [];
  private recogniser: Recogniser | null = null;
  private isWanted = false;
  /** Grows whenever another place has the pan. */
  private visits = 0;
  private grams = 0;
  private restUntil = 0;
  private load: Load = {};
  /** A look that was begun before the last change of the load answers nobody. */
  private look = 0;
  private stillTimer: ReturnType<typeof setTimeout> | undefined;
  private takingTimer: ReturnType<typeof setTimeout> | undefined;
  private againTimer: ReturnType<typeof setTimeout> | undefined;
  /** Engines begin and end one after another. */
  private work: Promise<unknown> = Promise.resolve();
  private readonly ends: (() => void)[];

  constructor() {
    type Inner = 'recogniser' | 'restUntil' | 'grams' | 'load' | 'look' | 'stillTimer' | 'takingTimer' | 'againTimer' | 'work' | 'ends';
    makeAutoObservable<this, Inner | 'places'>(
      this,
      { results: observableRef, places: observableRef, recogniser: observableRef, restUntil: false, grams: false, load: false, look: false, stillTimer: false, takingTimer: false, againTimer: false, work: false, ends: false },
      { deep: false, autoBind: true },
    );
    this.ends = [
      reaction(() => this.provider && [this.provider, setting('ai_camera_index'), setting('ai_model_type')], this.follow, { equals: compareStructural }),
      reaction(this.read, (now, before) => now && this.weigh(now, before?.isPaused), { equals: compareStructural }),
      shared(ProductEvents).listen((event) => event.kind === 'deleted' && void this.forget(event.products)),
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
    this.changePlace();
    return () => this.leave(place);
  }

  /** What the cashier took for this load: by this the engine learns, where the shop wants that. */
  choose(product: Product): void {
    if (setting('ai_auto_learn')) void this.teach(product);
    else this.judge(product);
  }

  /** Shows the engine what lies there. Answers whether it has learned that: each load teaches once. */
  async teach(product: Product): Promise<boolean> {
    const isSeen = this.state === 'found' || this.state === 'handled';
    if (!this.judge(product) || this.load.hasTaught) return false;
    this.load.hasTaught = true;
    try {
      const recogniser = isSeen ? this.recogniser : await this.lookLate();
      return (await recogniser?.learn(product)) ?? false;
    } catch (error) {
      debugLog(`❌ [AI识别] 学习失败: ${String(error)}`);
      return false;
    }
  }

  /** Whoever named the goods before they were looked at teaches them all the same. Null where they are gone by then. */
  private async lookLate(): Promise<Recogniser | null> {
    const { look } = this;
    await pause(stillFor);
    await this.work;
    const { recogniser } = this;
    if (look !== this.look || !(await recogniser?.begin())) return null;
    await recogniser!.recognise();
    return look === this.look ? recogniser : null;
  }

  /** Nobody wants to be told about this load. Who sells it after all still teaches it. */
  dismiss(): void {
    if (this.state !== 'empty') this.settle();
  }

  /** Whoever looks for goods by hand is not overtaken. */
  takeNothing(): void {
    this.load.isTouched = true;
    clearTimeout(this.takingTimer);
  }

  /** Shows what is found now, whatever was found before. */
  async lookAgain(): Promise<void> {
    const results = await this.lookNow();
    if (results) this.find(results);
  }

  /** Other goods may lie there than before. Whoever looks for them by hand goes on. */
  private async lookAnew(): Promise<void> {
    const isKnown = this.state === 'found';
    const results = await this.lookNow();
    if (results && !(isKnown && this.load.isTouched)) this.find(isKnown && areSame(results, this.results) ? this.results : results);
  }

  /** Undefined where nobody wants to know any more. */
  private async lookNow(): Promise<readonly AiRecognitionResult[] | undefined> {
    const { recogniser } = this;
    if (!recogniser || this.grams < this.triggerWeight) return undefined;
    this.stopTimers();
    // What was found stands until there is something else to show.
    if (this.state !== 'found') this.state = 'looking';
    const look = ++this.look;
    const isSeeing = await this.see(recogniser);
    if (look !== this.look) return undefined;
    if (isSeeing) return this.ask(recogniser);
    this.settle();
    return undefined;
  }

  /** Undefined where this load is gone meanwhile, or was asked about again. */
  private async ask(recogniser: Recogniser): Promise<readonly AiRecognitionResult[] | undefined> {
    const look = ++this.look;
    const results = await recogniser.recognise().catch((error: unknown) => {
      debugLog(`❌ [AI识别] 识别失败: ${String(error)}`);
      return [];
    });
    if (look !== this.look) return undefined;
    const rest = recogniser.looksAgainAfter(results);
    if (rest !== null) this.againTimer = setTimeout(() => void this.glance(recogniser), rest);
    return results;
  }

  /** Some engines find more in a while. */
  private async glance(recogniser: Recogniser): Promise<void> {
    const results = await this.ask(recogniser);
    if (results && !areSame(results, this.results)) this.find(results);
  }

  /** Opens the camera anew: it may have been plugged in since. */
  async reopen(): Promise<void> {
    this.follow();
    await this.work;
  }

  /** Whose goods lie on the pan. */
  get place(): RecognitionPlace | undefined {
    return this.places.at(-1);
  }

  /** The engine that should look, if any. */
  private get provider(): string | undefined {
    return this.isWanted && setting('ai_recognition_enabled') ? setting('ai_recognition_provider') : undefined;
  }

  private get triggerWeight(): number {
    return Math.max(1, this.place?.triggerWeight() ?? Infinity);
  }

  private async forget(products: readonly Pick<Product, 'id' | 'barcode'>[]): Promise<void> {
    for (const product of products) await this.recogniser?.forget(recognitionKey(product));
  }

  private leave(place: RecognitionPlace): void {
    this.places = this.places.filter((other) => other !== place);
    this.changePlace();
  }

  /** What lies there is still the same load: it neither teaches nor is taken by itself once more. */
  private changePlace(): void {
    this.visits += 1;
    this.rest();
    if (this.place && this.place === this.load.handledAt) this.state = 'handled';
  }

  private follow(): void {
    const { provider } = this;
    this.empty();
    this.isOpening = !!provider;
    const work: Promise<unknown> = this.work
      .then(() => this.change(provider))
      .catch((error: unknown) => debugLog(`❌ AI摄像头初始化异常: ${String(error)}`))
      // Another one may be next.
      .then(() => runInAction(() => (this.isOpening &&= work !== this.work)));
    this.work = work;
  }

  private async change(provider: string | undefined): Promise<void> {
    const before = this.recogniser;
    this.recogniser = null;
    this.isSeeing = false;
    await before?.end();
    if (!provider) return;
    const recogniser = await chosenRecogniser(provider);
    const isSeeing = await recogniser.begin();
    runInAction(() => {
      this.recogniser = recogniser;
      this.isSeeing = isSeeing;
    });
  }

  /** A camera may come late, or show nothing for a while: with each load it is tried anew. */
  private async see(recogniser: Recogniser): Promise<boolean> {
    const isSeeing = await recogniser.begin();
    if (recogniser !== this.recogniser) return false;
    runInAction(() => (this.isSeeing = isSeeing));
    return isSeeing;
  }

  private read(): Reading | null {
    const { visits, place, recogniser, isOpening } = this;
    return recogniser || isOpening ? { isReady: !!recogniser, visits, grams: gramsNow(), isHeard: shared(TillScale).hasReading, isPaused: place?.isPaused?.() ?? false, isCovered: place?.isCovered?.() ?? false } : null;
  }

  private weigh({ isReady, grams, isHeard, isPaused, isCovered }: Reading, wasPaused = false): void {
    if (wasPaused && !isPaused) {
      this.restUntil = performance.now() + restAfterPayment;
      this.load.isPaidFor = this.state === 'handled';
    }
    // What was sold may lie there still, and is not offered anew.
    if (!isHeard && this.state === 'handled') return;
    const isStill = Math.abs(grams - this.grams) <= noise;
    if (this.load.isPaidFor && !isStill) this.empty();
    if (!isStill) this.grams = grams;
    if (grams < Math.max(1, setting('ai_trigger_weight'))) {
      this.grams = grams;
      if (this.state !== 'empty' || this.stillTimer || this.load.isTouched) this.empty();
    } else if (isPaused || grams < this.triggerWeight) {
      if (this.state !== 'handled') this.rest();
    } else if (this.state === 'empty') {
      if (isReady && !isCovered && (!isStill || !this.stillTimer)) this.lookAfter(Math.max(stillFor, this.restUntil - performance.now()));
    } else if (!isStill) {
      // What it was named for may have gone: nobody learns from what lies there now.
      if (this.state === 'handled') this.look += 1;
      else this.lookAfter(stillFor);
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
    clearTimeout(this.takingTimer);
    this.stillTimer = setTimeout(() => void this.lookAnew(), milliseconds);
  }

  private find(results: readonly AiRecognitionResult[]): void {
    clearTimeout(this.takingTimer);
    this.results = results;
    this.state = 'found';
    const [only, ...others] = results;
    const delay = this.place?.takesAfter?.() ?? null;
    if (!only || others.length || delay === null || this.load.isTouched) return;
    this.takingTimer = setTimeout(() => !this.place?.isCovered?.() && this.place?.take?.(only), delay);
  }

  /** Ends the questions about this load. Answers whether there is one. */
  private judge(product: Product): boolean {
    const { recogniser, results, state } = this;
    if (!(recogniser || this.isOpening) || gramsNow() < this.triggerWeight) return false;
    if (state === 'found') recogniser?.judge(results, product);
    this.settle();
    return true;
  }

  private settle(): void {
    this.stopTimers();
    this.look += 1;
    this.load.isTouched = true;
    this.load.handledAt = this.place;
    this.state = 'handled';
    this.results = [];
  }

  /** Begins anew: the next load is another one. */
  private empty(): void {
    this.rest();
    this.load = {};
  }

  private stopTimers(): void {
    clearTimeout(this.stillTimer);
    clearTimeout(this.takingTimer);
    clearTimeout(this.againTimer);
    this.stillTimer = undefined;
  }
}
