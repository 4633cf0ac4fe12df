import { makeAutoObservable, runInAction } from 'mobx';
import type { Product } from '../../models/product';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { setting } from '../shell/stored-settings';
import { GlmService } from './glm-service';
import { announcementOf } from './promo-texts';
import { Speech } from './speech';

export interface BroadcastItem {
  id: string;
  type: 'auto' | 'manual' | 'custom';
  text: string;
  /** Names it in the queue. */
  label: string;
  /** What its text tells of, with the prices that it tells. */
  products: readonly Product[];
  /** Whether it was spoken in this pass. */
  played: boolean;
}

const freshWords = [
  '水果', '蔬菜', '肉类', '生鲜', '精品水果', '蔬菜肉类', '散称', '干菜', '干货', '海鲜',
  '冷鲜', '熟食', '卤味', '糕点', '面点', '坚果', '炒货', '炒货干果', '海鲜水产',
];

/** Milliseconds after an entry. */
const breath = 500;
const beforeRepeating = 1000;

const isFresh = ({ isWeighed, categoryName: name }: Product): boolean => isWeighed === 1 && !!name && freshWords.some((word) => name.includes(word) || word.includes(name));

/** Tells the shop aloud what is sold, entry by entry. It lives as long as the session, whatever page is shown. */
export class PromoBroadcastService {
  queue: readonly BroadcastItem[] = [];
  isPlaying = false;
  isPaused = false;
  /** Past the end while it waits for the next pass. */
  index = 0;
  /** Ends the sequence under way: there is never more than one. */
  private sequence = new AbortController();
  /** Changes whenever texts that are still being written are no longer wanted. */
  private wanted = {};

  constructor() {
    makeAutoObservable<this, 'sequence' | 'wanted'>(this, { sequence: false, wanted: false }, { deep: false, autoBind: true });
  }

  /** In words of the shop's own, if it gives any: they hold as long as the price does. */
  async addProduct(product: Product, text = ''): Promise<void> {
    this.add({ type: 'manual', text: text.trim() || (await this.generateVoiceText(product)), label: product.name, products: [product] });
  }

  async generateVoiceText(product: Product): Promise<string> {
    await shared(GlmService).init();
    return announcementOf([product]);
  }

  addCustomText(text: string): void {
    this.add({ type: 'custom', text, label: '自定义播报', products: [] });
  }

  /** All fresh goods that are weighed, a few in each entry. Answers how many products they are; null where it was given up meanwhile. */
  async addAllWeighedProducts(): Promise<number | null> {
    const wanted = (this.wanted = {});
    await Promise.all([shared(GlmService).init(), shared(ProductCatalogue).load()]);
    const products = shuffled(shared(ProductCatalogue).products.filter(isFresh));
    const size = Math.max(1, setting('promo_items_per_broadcast'));
    for (let start = 0; start < products.length; start += size) {
      const group = products.slice(start, start + size);
      const text = await announcementOf(group);
      if (this.wanted !== wanted) return null;
      this.add({ type: 'auto', text, label: group.map(({ name }) => name).join('、'), products: group });
    }
    return products.length;
  }

  removeItem(id: string): void {
    this.queue = this.queue.filter((item) => item.id !== id);
    // Elsewhere the pass is over then: nothing is told twice.
    if (setting('promo_loop_mode') === 1) this.index = Math.max(0, Math.min(this.index, this.queue.length - 1));
  }

  clearQueue(): void {
    this.stopPlaying();
    this.wanted = {};
    this.queue = [];
    this.index = 0;
  }

  startPlaying(): void {
    if (!this.queue.length) return;
    this.end();
    this.rewind();
    Object.assign(this, { isPlaying: true, isPaused: false });
    void this.play(this.sequence.signal);
  }

  pause(): void {
    if (!this.isPlaying) return;
    this.isPaused = true;
    this.end();
  }

  resume(): void {
    if (!this.isPlaying) return;
    this.end();
    this.isPaused = false;
    void this.play(this.sequence.signal);
  }

  stopPlaying(): void {
    Object.assign(this, { isPlaying: false, isPaused: false });
    this.end();
  }

  /** Everything fresh, at once. */
  async oneClickPlay(): Promise<number | null> {
    this.clearQueue();
    const count = await this.addAllWeighedProducts();
    if (count !== 0) this.startPlaying();
    return count;
  }

  dispose(): void {
    this.sequence.abort();
  }

  private add(item: Omit<BroadcastItem, 'id' | 'played'>): void {
    this.queue = [...this.queue, { ...item, id: crypto.randomUUID(), played: false }];
  }

  private rewind(): void {
    this.index = 0;
    this.queue = this.queue.map((item) => ({ ...item, played: false }));
  }

  private end(): void {
    this.sequence.abort();
    this.sequence = new AbortController();
  }

  private async play(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      const next = this.queue[this.index];
      if (!next) {
        if (setting('promo_loop_mode') !== 2 || !this.queue.length) return this.stopPlaying();
        await pause(Math.max(1, setting('promo_loop_interval')) * 60_000, signal);
        if (!signal.aborted) this.rewind();
        continue;
      }
      const item = await this.freshen(next);
      if (signal.aborted) return;
      if (item) await speak(item.text, signal);
      else this.removeItem(next.id);
      if (signal.aborted) return;
      const repeats = setting('promo_loop_mode') === 1;
      this.finish(next.id, repeats);
      await pause(repeats ? beforeRepeating : breath, signal);
    }
  }

  private finish(id: string, repeats: boolean): void {
    this.queue = this.queue.map((item) => (item.id === id ? { ...item, played: true } : item));
    if (!repeats && this.queue[this.index]?.id === id) this.index += 1;
  }

  /** What tells an old price is written anew; null where none of its goods are sold any longer. */
  private async freshen(item: BroadcastItem): Promise<BroadcastItem | null> {
    const now = item.products.map(({ id }) => shared(ProductCatalogue).findById(id!)).filter((product) => product !== null);
    if (now.length === item.products.length && now.every(({ price }, place) => price === item.products[place]!.price)) return item;
    if (!now.length) return null;
    const fresh = { ...item, products: now, text: await announcementOf(now) };
    runInAction(() => (this.queue = this.queue.map((other) => (other.id === item.id ? fresh : other))));
    return fresh;
  }
}

/** Ends with the text, or when it is cut off. What the till tells its cashier is heard out first. */
async function speak(text: string, signal: AbortSignal): Promise<void> {
  const voice = shared(Speech);
  await voice.silence;
  if (signal.aborted) return;
  const stop = (): void => voice.stop();
  signal.addEventListener('abort', stop);
  await voice.say(text).ended;
  signal.removeEventListener('abort', stop);
}

function shuffled<Item>(items: readonly Item[]): Item[] {
  const all = [...items];
  for (let last = all.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [all[last], all[other]] = [all[other]!, all[last]!];
  }
  return all;
}
