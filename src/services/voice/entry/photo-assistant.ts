import { makeAutoObservable, observableRef, reaction } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { Product } from '../../../models/product';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { ProductCatalogue } from '../../products/search/product-catalogue';
import { chosenRecogniser } from '../../recognition/chosen-recogniser';
import { Placement } from '../../recognition/placement';
import { isSameWeight, TillScale } from '../../scales/till-scale';
import { setting } from '../../shell/stored-settings';
import { GlmService, type ProposedGoods } from '../glm-service';
import { productMatcher } from './spoken-items';

export type AssistantState = 'waiting' | 'capturing' | 'analyzing' | 'success' | 'error';

/** Kilograms from which on something lies on the scale. */
const least = 0.01;
/** It lies still when this many readings, so many milliseconds apart, can be of the same load. */
const readings = 3;
const pace = 300;

const mostSimilar = 5;

/** Goods of these kinds are weighed, whatever the model says. */
const weighedKinds = '水果 蔬菜 肉类 生鲜 精品水果 蔬菜肉类 散称 干菜 干货 海鲜 冷鲜 熟食 卤味 糕点 面点 坚果 炒货 炒货干果 卤肉 炸鸡 鸭货 烧烤 凉菜'.split(' ');

/** What the form for new goods begins with. */
export function productFrom({ name, category, unit, isWeighed, description }: ProposedGoods): Product {
  const isByWeight = isWeighed || (category !== '' && weighedKinds.some((kind) => kind.includes(category) || category.includes(kind)));
  return Product.create({ name, categoryName: category, unit: isByWeight ? '斤' : unit, isWeighed: Number(isByWeight), description, price: 0 });
}

/** Goods on the scale become a proposal for a product, by a photograph and the language model. */
export class PhotoAssistant {
  state: AssistantState = 'waiting';
  message = S('dialogs.tamsu_assistant.place_on_scale');
  photograph: Blob | null = null;
  proposal: Product | null = null;
  /** Ids of products that are called much the same. */
  similar: readonly number[] = [];
  /** Whether somebody works on the proposal: it stays, though the goods are taken off. */
  private isTouched = false;
  private weights: readonly number[] = [];
  /** Grows whenever it begins anew: what was begun before answers nobody. */
  private turn = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private ends: readonly (() => void)[] = [];

  constructor() {
    type Inner = 'isTouched' | 'weights' | 'turn' | 'timer' | 'ends';
    makeAutoObservable<this, Inner>(this, { photograph: observableRef, proposal: observableRef, isTouched: false, weights: false, turn: false, timer: false, ends: false }, { deep: false, autoBind: true });
  }

  get isOpen(): boolean {
    return this.ends.length > 0;
  }

  get isLoaded(): boolean {
    return shared(TillScale).weight >= least;
  }

  /** Nobody else looks at the pan until it is closed. */
  open(): void {
    this.ends = [shared(Placement).use({ triggerWeight: () => Infinity }), reaction(() => `${this.isLoaded} ${shared(TillScale).isConnected}`, this.turnToScale)];
    void this.begin();
  }

  close(): void {
    this.turn += 1;
    clearInterval(this.timer);
    for (const end of this.ends) end();
    this.ends = [];
    // What still lies there was laid there to be entered, not to be sold.
    if (this.isLoaded) shared(Placement).takeNothing();
  }

  /** With the next goods, or the same once more. */
  async begin(): Promise<void> {
    if (!this.isOpen) return;
    this.reset();
    clearInterval(this.timer);
    const { turn } = this;
    await Promise.all([shared(GlmService).init(), shared(ProductCatalogue).load()]);
    if (turn !== this.turn) return;
    if (!shared(GlmService).isConfigured) return this.show('error', S('dialogs.tamsu_assistant.config_glm_key'));
    if (!shared(TillScale).isConnected) return this.show('error', S('dialogs.tamsu_assistant.no_scale_detected'));
    this.timer = setInterval(this.weigh, pace);
  }

  async capture(): Promise<void> {
    clearInterval(this.timer);
    const turn = ++this.turn;
    // Where the last attempt failed, its message stays until one succeeds.
    if (this.state === 'waiting') this.show('capturing', S('dialogs.tamsu_assistant.capturing'));
    const photograph = await takePhotograph();
    if (turn !== this.turn) return;
    if (!photograph) return this.missPhotograph();
    this.photograph = photograph;
    this.show('analyzing', S('dialogs.tamsu_assistant.analyzing'));
    const result = await shared(GlmService).analyzeProduct(photograph);
    if (turn !== this.turn) return;
    if (result.success) this.propose(result);
    else this.show('error', result.errorMessage);
  }

  touch(): void {
    if (this.proposal) this.isTouched = true;
  }

  private weigh(): void {
    if (!this.isLoaded) return void (this.weights = []);
    this.weights = [...this.weights, shared(TillScale).weight].slice(-readings);
    if (this.state === 'waiting') this.message = S('dialogs.tamsu_assistant.detecting_product');
    if (this.weights.length === readings && isSameWeight(Math.max(...this.weights), Math.min(...this.weights))) void this.capture();
  }

  /** Once goods are taken off, others lie there, or the scale answers at last; what is under way by then is finished. */
  private turnToScale(): void {
    const isAtWork = this.state === 'capturing' || this.state === 'analyzing' || (this.state === 'waiting' && this.isLoaded);
    if (!this.isTouched && !isAtWork) void this.begin();
  }

  /** The camera may only be slow to open. */
  private missPhotograph(): void {
    this.show('error', S('dialogs.tamsu_assistant.capture_failed'));
    this.weights = [];
    this.timer = setInterval(this.weigh, pace);
  }

  private propose(goods: ProposedGoods): void {
    this.similar = productMatcher(shared(ProductCatalogue).products, mostSimilar)(goods.name.trim()).map(({ id }) => id!);
    this.proposal = productFrom(goods);
    this.show('success', S('dialogs.tamsu_assistant.recognition_complete'));
  }

  private reset(): void {
    this.turn += 1;
    this.weights = [];
    this.isTouched = false;
    Object.assign(this, { photograph: null, proposal: null, similar: [] });
    this.show('waiting', S('dialogs.tamsu_assistant.place_on_scale'));
  }

  private show(state: AssistantState, message: string): void {
    Object.assign(this, { state, message });
  }
}

async function takePhotograph(): Promise<Blob | null> {
  if (!setting('ai_recognition_enabled')) return null;
  try {
    const recogniser = await chosenRecogniser();
    return (await recogniser.begin()) ? await recogniser.captureFrameWithRoi() : null;
  } catch (error) {
    debugLog(`❌ 拍照失败: ${String(error)}`);
    return null;
  }
}

/** Teaches the camera the goods that were saved, by the photograph that was taken of them. */
export async function learnNewProduct(product: Product, photograph: Blob): Promise<boolean> {
  try {
    return await (await chosenRecogniser()).learn(product, photograph);
  } catch (error) {
    debugLog(`❌ AI预学习失败: ${String(error)}`);
    return false;
  }
}
