import { compareStructural, makeAutoObservable, observableRef, reaction, runInAction } from 'mobx';
import type { Product } from '../../models/product';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { isWeighedProduct } from '../cart/add-product';
import { ProductEvents } from '../products/product-events';
import { scaleNoise, TillScale } from '../scales/till-scale';
import { setting } from '../shell/stored-settings';
import { chosenRecogniser } from './chosen-recogniser';
import { learnedFile } from './feature-store';
import { type AiRecognitionResult, type Recogniser, recognitionKey } from './recogniser';

/** A screen on which goods are recognised. What it answers may change at any time. */
export interface RecognitionPlace {
  /** Grams from which on goods lie on the pan. */
  triggerWeight: () => number;
  /** Tills alone have this: while money moves nobody looks at the pan, and afterwards it is looked at anew. */
  isPaused?: () => boolean;
  /** Whether something lies over the screen: what comes onto the pan meanwhile waits. */
  isCovered?: () => boolean;
  /** Milliseconds after which the only candidate is taken by itself; null: never. */
  takesAfter?: () => number | null;
  /** What it leaves stays on offer. */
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

/** What a load was taken for: the engine hears of it when the load is gone. */
interface Lesson {
  /** What it was taken for last, by its key. */
  sku: string;
  /** Null where that tells nothing: people gave it two names or took theirs back, or the till took the only candidate by itself, until somebody chooses other goods. */
  product: Product | null;
  offered: readonly AiRecognitionResult[];
  /** Null where nothing is to be learned any more. */
  picture: Blob | null;
  /** Nobody corrects it any more: it has two names, or was taken back, or the weight has moved since, and other goods may lie there. */
  isOver?: boolean;
}

const teachesNothing = { product: null, isOver: true } satisfies Partial<Lesson>;

/** What has become of a load, until the next one lies there. */
interface Load {
  /** It comes onto a pan that the scale has told to be empty: only then, and only once, is it taken by itself. */
  isNew?: boolean;
  /** Nothing is taken by itself any more: it was sold, or the cashier looks for other goods. */
  isTouched?: boolean;
  /** What was seen of it last, null where the engine has that to itself; undefined before somebody has looked. */
  picture?: Blob | null | undefined;
  lesson?: Lesson | undefined;
  hasTaught?: boolean;
  /** It was sold or put aside at a till: there nobody is told about it again, also after the till was locked. */
  isSold?: boolean;
  /** Paid for, or named where nobody pays. It may lie there until it is fetched; with another weight it is another load. */
  isDone?: boolean;
}

export type PlacementState = 'empty' | 'looking' | 'found' | 'handled';

/** Milliseconds that a weight stands still before the pan is looked at: the hand is gone by then. */
const stillFor = 300;
/** Milliseconds after a payment in which its goods are taken off. */
const restAfterPayment = 2000;

const isTill = (place: RecognitionPlace | undefined): boolean => place?.isPaused !== undefined;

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
  /** None ends before it has learned what it was taught. */
  private learning: Promise<unknown> = Promise.resolve();
  private readonly ends: (() => void)[];

  constructor() {
    type Inner = 'recogniser' | 'restUntil' | 'grams' | 'load' | 'look' | 'stillTimer' | 'takingTimer' | 'againTimer' | 'work' | 'learning' | 'ends';
    makeAutoObservable<this, Inner | 'places'>(
      this,
      { results: observableRef, places: observableRef, recogniser: observableRef, restUntil: false, grams: false, load: false, look: false, stillTimer: false, takingTimer: false, againTimer: false, work: false, learning: false, ends: false },
      { deep: false, autoBind: true },
    );
    this.ends = [
      reaction(() => this.provider && [this.provider, setting('ai_camera_index'), setting('ai_model_type'), learnedFile()], this.follow, { equals: compareStructural }),
      reaction(() => this.place, this.changePlace),
      reaction(this.read, (now, before) => now && this.weigh(now, before?.isPaused), { equals: compareStructural }),
      shared(ProductEvents).listen((event) => event.kind === 'deleted' && void this.forget(event.products)),
    ];
  }

  dispose(): void {
    for (const end of this.ends) end();
    this.stopTimers();
    void this.recogniser?.end();
  }

  /** The last that came has the pan, until it ends its use or something covers it. */
  use(place: RecognitionPlace): () => void {
    this.isWanted = true;
    this.places = [...this.places, place];
    return () => this.leave(place);
  }

  /** What this load is sold as: by what somebody chose the engine learns, where the shop wants that. A guess is the till's own. */
  choose(product: Product, isGuess = false): void {
    if (!this.isLoaded) return;
    const { load, results } = this;
    const sku = recognitionKey(product);
    if (this.state !== 'handled') this.settle();
    load.isDone = !isTill(this.place);
    if (!load.lesson) load.lesson = { sku, product: isGuess ? null : product, offered: results, picture: null };
    else if (sku === load.lesson.sku || !isWeighedProduct(product)) return;
    else if (load.lesson.product || load.lesson.isOver) return void Object.assign(load.lesson, teachesNothing);
    else Object.assign(load.lesson, { sku, product });
    if (!isGuess && setting('ai_auto_learn') && !load.hasTaught) void this.keepPicture(load, load.lesson);
  }

  /** These goods have left the cart. Where somebody has called this load so, that may have been a mistake. */
  takeBack(product: Product): void {
    const { lesson } = this.load;
    if (lesson?.product && lesson.sku === recognitionKey(product)) Object.assign(lesson, teachesNothing);
  }

  /** Shows the engine at once what lies there. Answers whether it has learned that: each load teaches once. */
  async teach(product: Product): Promise<boolean> {
    if (!this.isLoaded) return false;
    const { load, results } = this;
    this.recogniser?.judge(results, product);
    this.settle();
    if (load.hasTaught) return false;
    load.hasTaught = true;
    load.lesson = undefined;
    return (load.picture !== undefined || (await this.lookLate(load))) && this.learn(product);
  }

  /** An engine that has its pictures to itself learns at once. */
  private async keepPicture(load: Load, lesson: Lesson): Promise<void> {
    if (load.picture === undefined && !(await this.lookLate(load))) return;
    if (load.picture) lesson.picture = load.picture;
    else if (!load.hasTaught && lesson.product) {
      load.hasTaught = true;
      await this.learn(lesson.product);
    }
  }

  private async learn(product: Product, picture?: Blob): Promise<boolean> {
    try {
      return (await this.recogniser?.learn(product, picture)) ?? false;
    } catch (error) {
      debugLog(`❌ [AI识别] 学习失败: ${String(error)}`);
      return false;
    }
  }

  /** Whoever named the goods before they were looked at teaches them all the same; not where they are gone by then. */
  private async lookLate(load: Load): Promise<boolean> {
    const { look } = this;
    await pause(stillFor);
    await this.work;
    const { recogniser } = this;
    if (look !== this.look || !(await recogniser?.begin())) return false;
    await recogniser!.recognise();
    if (look !== this.look) return false;
    load.picture = recogniser!.lastPicture;
    return true;
  }

  /** Nobody wants to be told about this load, or it was sold in another way. Who sells it by its name after all still teaches it. */
  dismiss(): void {
    if (this.isLoaded) this.settle();
  }

  /** Whoever looks for goods by hand is not overtaken. */
  takeNothing(): void {
    this.load.isTouched = true;
  }

  /** Shows what is found now, whatever was found or chosen before: the next choice teaches. */
  async lookAgain(): Promise<void> {
    this.load.lesson = undefined;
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
    if (!recogniser || gramsNow() < this.triggerWeight) return undefined;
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
    this.load.picture = recogniser.lastPicture;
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
    return this.places.findLast((place) => !place.isCovered?.()) ?? this.places.at(-1);
  }

  /** The engine that should look, if any. */
  private get provider(): string | undefined {
    return this.isWanted && setting('ai_recognition_enabled') ? setting('ai_recognition_provider') : undefined;
  }

  /** Whether goods lie there, also while nobody has looked at them yet. */
  private get isLoaded(): boolean {
    return (this.recogniser !== null || this.isOpening) && gramsNow() >= this.triggerWeight;
  }

  private get triggerWeight(): number {
    return Math.max(1, this.place?.triggerWeight() ?? Infinity);
  }

  private async forget(products: readonly Pick<Product, 'id' | 'barcode'>[]): Promise<void> {
    for (const product of products) await this.recogniser?.forget(recognitionKey(product));
  }

  private leave(place: RecognitionPlace): void {
    this.places = this.places.filter((other) => other !== place);
  }

  /** What lies there is still the same load: it neither teaches nor is taken by itself once more. */
  private changePlace(): void {
    this.visits += 1;
    this.rest();
    if (this.load.isSold && isTill(this.place)) this.state = 'handled';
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
    await this.learning;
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
      this.load.isDone = this.state === 'handled';
    }
    // What was sold may lie there still, and is not offered anew.
    if (!isHeard && (this.load.isSold || this.state === 'handled')) return;
    const isStill = Math.abs(grams - this.grams) <= scaleNoise;
    if (this.load.isDone && !isStill) this.empty();
    if (!isStill) {
      this.grams = grams;
      if (this.load.lesson) this.load.lesson.isOver = true;
    }
    if (grams < Math.max(1, setting('ai_trigger_weight'))) {
      this.grams = grams;
      if (this.state !== 'empty' || this.stillTimer || this.load.isTouched || !this.load.isNew) this.empty();
      // Some scales say nothing while nothing changes.
      this.load.isNew ||= isHeard;
    } else if (isPaused || grams < this.triggerWeight) {
      if (this.state !== 'handled') this.rest();
    } else if (this.state === 'empty') {
      if (isReady && !isCovered && (!isStill || !this.stillTimer)) this.lookAfter(Math.max(stillFor, this.restUntil - performance.now()));
    } else if (!isStill) {
      // Other goods may lie there now: nobody learns from what was seen before.
      this.forgetLook();
      if (this.state !== 'handled') this.lookAfter(stillFor);
    }
  }

  /** A payment began: what lies there is looked at anew once it has ended. What was on offer before is not taken by itself then. */
  private rest(): void {
    if (this.state !== 'empty') this.load.isNew = false;
    this.stopTimers();
    this.forgetLook();
    this.state = 'empty';
    this.results = [];
  }

  private forgetLook(): void {
    this.look += 1;
    this.load.picture = undefined;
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
    if (only && !others.length && delay !== null) this.takingTimer = setTimeout(() => this.takeByItself(only), delay);
  }

  private takeByItself(only: AiRecognitionResult): void {
    const { load, place } = this;
    const mayBeTaken = load.isNew && !load.isTouched && !place?.isCovered?.();
    load.isNew = false;
    if (mayBeTaken) place?.take?.(only);
  }

  /** Ends the questions about this load. */
  private settle(): void {
    this.stopTimers();
    this.look += 1;
    this.load.isTouched = true;
    this.load.isSold = isTill(this.place);
    this.state = 'handled';
    this.results = [];
  }

  /** Begins anew: the next load is another one. */
  private empty(): void {
    const { lesson } = this.load;
    if (lesson?.product) {
      this.recogniser?.judge(lesson.offered, lesson.product);
      if (lesson.picture) this.learning = this.learn(lesson.product, lesson.picture);
    }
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
