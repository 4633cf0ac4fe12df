import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Order, OrderItem } from '../../models/order';
import type { Product } from '../../models/product';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { isSameWeight, tremor } from '../scales/till-scale';
import { TtsService } from '../voice/tts-service';
import { isProductOf, isSameLine, isWeighedLine, judgeWeight, quantityText } from './order-lines';

/** By the place of each line in its order, in its own unit. 0 stands for a line that was skipped. */
export type Recorded = ReadonlyMap<number, number>;

/** What only a person can say: whether a weight will do, or how many pieces there are. */
export interface SortingQuestion {
  kind: 'weight' | 'count';
  line: number;
}

export type SortingStatus = 'waiting' | 'weighing' | 'underweight' | 'overweight' | 'matched' | 'input_quantity';

const statuses = { none: 'waiting', short: 'underweight', met: 'matched', over: 'overweight' } as const;

const nothing: Recorded = new Map();

/** Kilograms. A scale is never quite still, nor quite empty. */
const [noise, emptyPan] = [0.001, 0.01];

/** In milliseconds: so long a weight that will do must lie still before it is taken. */
const takenAfter = 500;

const say = (text: string): void => void shared(TtsService).speak(text);

/**
 * The order whose goods are picked, line by line. It knows no screen: scale, recogniser and taps feed it, and the screen
 * draws it and asks the question. What was picked of other orders stays with them.
 */
export class SortingRun {
  order: Order | null = null;
  recorded = nothing;
  /** The place of the line that is picked; behind the last one when none is left. */
  current = 0;
  status: SortingStatus = 'waiting';
  message = S('sorting.choose_order');
  question: SortingQuestion | null = null;
  /** Whether a recogniser tells which goods lie on the scale: their weight alone then says nothing. */
  isGuided = false;
  private readonly begun = new Map<string, { items: readonly OrderItem[]; recorded: Recorded }>();
  /** The goods on the pan belong to a line already, or to whoever used the scale before. */
  private isPanTaken: boolean;
  /** Kilograms before the last change. */
  private before = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** `onPicked`: the last line was picked. After a skipped one somebody has to say that this is all. */
  constructor(
    private readonly onPicked: () => void,
    private kilograms = 0,
  ) {
    this.isPanTaken = kilograms >= emptyPan;
    makeAutoObservable<this, 'onPicked' | 'begun' | 'before' | 'timer'>(
      this,
      { order: observableRef, recorded: observableRef, question: observableRef, onPicked: false, begun: false, before: false, timer: false },
      { deep: false, autoBind: true },
    );
  }

  dispose(): void {
    clearTimeout(this.timer);
  }

  get line(): OrderItem | null {
    return this.order?.items[this.current] ?? null;
  }

  get isPicked(): boolean {
    return this.order !== null && this.recorded.size >= this.order.items.length;
  }

  /** Whether something lies there that can be for the line, be it too little. */
  get isFilled(): boolean {
    return this.line !== null && isWeighedLine(this.line) && !this.isPanTaken && this.kilograms >= emptyPan;
  }

  /** Goes on where the order was left. */
  begin(order: Order): void {
    // An empty crate can stand there.
    if (order.orderNo !== this.order?.orderNo && !this.isGuided) this.isPanTaken = this.kilograms >= emptyPan;
    this.question = null;
    this.order = order;
    this.recorded = this.pickedOf(order);
    this.turnTo(this.firstOpen, 'sorting.begin');
    if (this.line) say(`${this.recorded.size ? '' : '第一个，'}${this.needed}`);
    // Whoever left the order comes back to goods that count for nothing.
    if (this.line && this.isPanTaken && !this.question) this.stand('weighing', S('sorting.clear_pan'));
  }

  /** Its goods are on their way: nothing of it is kept. */
  end({ orderNo }: Order): void {
    this.begun.delete(orderNo);
    if (this.order?.orderNo !== orderNo) return;
    this.order = null;
    this.question = null;
    this.recorded = nothing;
    this.stand('waiting', S('sorting.choose_next'));
  }

  /** Takes what the scale shows, in kilograms, as often as it likes. */
  weigh(kilograms: number): void {
    const { before, kilograms: last } = this;
    const change = kilograms - last;
    if (Math.abs(change) <= noise) return;
    this.before = last;
    this.kilograms = kilograms;
    if (kilograms < emptyPan) this.isPanTaken = false;
    if (!this.line || this.question) return;
    // A scale can go to and fro between two of its steps; what is poured onto it goes on.
    if (this.status === 'matched' && !isSameWeight(kilograms, before, tremor)) this.takeSoon();
    if (this.isPanTaken) {
      if (change > 0) this.stand('weighing', S('sorting.clear_pan'));
    } else if (!this.isGuided) this.compare(this.line);
    else if (this.status === 'weighing') this.stand('waiting', S('sorting.put_on_scale', { name: this.line.productName }));
  }

  /** Takes what may lie on the scale, the likeliest first, and asks about the line that it is for. Answers whether it did. */
  recognise(products: readonly Product[]): boolean {
    if (!this.order || this.question || this.isPanTaken) return false;
    const { items } = this.order;
    const open = [this.current, ...items.keys()].filter((line) => line < items.length && !this.recorded.has(line));
    for (const product of products) {
      const line = open.find((place) => isProductOf(items[place]!, product));
      if (line === undefined) continue;
      this.turnTo(line, 'sorting.chosen');
      say(this.needed);
      this.question ??= { kind: 'weight', line };
      return true;
    }
    return false;
  }

  /** Whether goods are still to be picked for the order. */
  needs(product: Product): boolean {
    return this.order?.items.some((line, place) => !this.recorded.has(place) && isProductOf(line, product)) ?? false;
  }

  /** A tap on a line. Pieces are asked for at once. */
  choose(line: number): void {
    if (!this.order?.items[line] || this.question) return;
    if (this.recorded.has(line)) return say('该商品已分拣完成');
    this.turnTo(line, 'sorting.chosen');
    say(this.needed);
    // The recogniser did not know them: their weight is asked for as if it had.
    if (this.isGuided && !this.isPanTaken && this.kilograms >= emptyPan) this.question ??= { kind: 'weight', line };
  }

  /** A tap on goods: the first line that they are for, if any. */
  chooseProduct(product: Product): void {
    this.choose(this.order?.items.findIndex((line) => isProductOf(line, product)) ?? -1);
  }

  /** Takes the weight at once that would be taken a moment later, and asks about any other. */
  confirm(): void {
    if (!this.isFilled || this.question) return;
    if (this.status === 'matched') this.pick(this.weight);
    else this.ask('weight');
  }

  /** Answers the question, in the unit of its line. */
  answer(quantity: number): void {
    const { question, line } = this;
    if (!question || !line) return;
    this.question = null;
    const isTold = question.kind === 'count' || this.isGuided;
    this.pick(Math.max(0, quantity), isTold ? `${line.productName}，${quantityText(line, quantity)}，完成` : undefined);
  }

  /** Leaves the question open: the line stays as it was. */
  dismiss(): void {
    const { question, line } = this;
    this.question = null;
    if (question?.kind !== 'weight' || !line) return;
    if (this.isGuided) this.stand('waiting', S('sorting.cancelled'));
    else this.stand('weighing', S('sorting.adjust', { name: line.productName }));
  }

  skip(): void {
    const { line } = this;
    if (!line || this.question) return;
    this.record(0);
    if (this.line) say(`跳过${line.productName}，下一个${this.line.productName}`);
  }

  /** Takes back the last of the lines that were picked or skipped, in the order's own sequence. */
  undo(): void {
    if (!this.order || this.question) return;
    const line = Math.max(...this.recorded.keys());
    if (!Number.isFinite(line)) return say('没有可撤销的分拣');
    const left = new Map(this.recorded);
    left.delete(line);
    this.keep(left);
    this.current = line;
    const { productName: name } = this.order.items[line]!;
    this.stand('waiting', S('sorting.undone', { name }));
    say(`已撤销${name}，请重新分拣`);
  }

  private get weight(): number {
    return Math.max(0, fromKilograms(this.kilograms, this.line?.unit));
  }

  private get firstOpen(): number {
    const { items } = this.order!;
    const open = items.findIndex((_, line) => !this.recorded.has(line));
    return open < 0 ? items.length : open;
  }

  private get needed(): string {
    return this.line ? `${this.line.productName}，需要${quantityText(this.line, this.line.quantity)}` : '';
  }

  private compare(line: OrderItem): void {
    if (!isWeighedLine(line)) {
      if (this.status === 'input_quantity') return;
      this.stand('input_quantity', S('sorting.enter_count', { name: line.productName }));
      return this.ask('count');
    }
    const { state, difference } = judgeWeight(line, this.weight);
    const status = statuses[state];
    if (status === this.status) return;
    const by = Math.abs(difference).toFixed(2) + line.unit;
    if (state === 'none') return this.stand(status, S('sorting.put_on_scale', { name: line.productName }));
    if (state === 'short') {
      this.stand(status, S('sorting.short_by', { quantity: by }));
      return say(`重量不足${Math.abs(difference).toFixed(1)}${line.unit}`);
    }
    if (state === 'over') {
      this.stand(status, S('sorting.over_by', { quantity: by }));
      say(`重量超出${by}，请确认`);
      return this.ask('weight');
    }
    this.stand(status, S('sorting.met'));
    say(`${line.productName}，完成`);
    this.takeSoon();
  }

  private takeSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(this.confirm, takenAfter);
  }

  private pick(quantity: number, told?: string): void {
    this.record(quantity);
    if (this.isPicked) return this.onPicked();
    say(told ?? `下一个，${this.needed}`);
  }

  /** The first open line is next, wherever it stands. */
  private record(quantity: number): void {
    this.keep(new Map(this.recorded).set(this.current, quantity));
    this.isPanTaken = this.kilograms >= emptyPan;
    this.turnTo(this.firstOpen, 'sorting.next');
  }

  private keep(recorded: Recorded): void {
    this.recorded = recorded;
    this.begun.set(this.order!.orderNo, { items: this.order!.items, recorded });
  }

  /** What was picked of it before, by the places that its lines have now: goods that were returned meanwhile are gone from it. */
  private pickedOf({ orderNo, items }: Order): Recorded {
    const { items: former, recorded } = this.begun.get(orderNo) ?? { items: [], recorded: nothing };
    const left = [...recorded];
    const picked = new Map<number, number>();
    for (const [line, item] of items.entries()) {
      const found = left.findIndex(([before]) => isSameLine(former[before]!, item));
      if (found >= 0) picked.set(line, left.splice(found, 1)[0]![1]);
    }
    return picked;
  }

  private turnTo(place: number, message: TextKey): void {
    this.current = place;
    const { line } = this;
    this.stand('waiting', line ? S(message, { name: line.productName, quantity: quantityText(line, line.quantity) }) : S('sorting.all_picked'));
    if (line && !isWeighedLine(line)) return this.ask('count');
    // A scale that stands still tells nothing more of what lies there already.
    if (line && !this.isGuided && !this.isPanTaken && this.kilograms >= emptyPan) this.compare(line);
  }

  /** Whatever is new ends the wait for a weight that would have done. */
  private stand(status: SortingStatus, message: string): void {
    clearTimeout(this.timer);
    this.status = status;
    this.message = message;
  }

  private ask(kind: SortingQuestion['kind']): void {
    this.question = { kind, line: this.current };
  }
}
