import { makeAutoObservable, observableRef } from 'mobx';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';

export type NoticeKind = 'info' | 'success' | 'warning' | 'error';

export interface NoticeOptions {
  kind?: NoticeKind;
  /** How long it stands. Long enough to be read when absent; one with an action stands until it is answered. */
  seconds?: number;
  /** The one thing that the cashier can do about it; the notice goes with the tap. */
  action?: { text: string; run: () => unknown };
  /** A notice takes the place of the last one on the same topic; without a topic, of the last one of its kind. */
  topic?: string;
  /** It is told again until the trouble is over: whoever has read it can put it away, until its topic is taken back. */
  isRepeated?: boolean;
}

export interface Notice {
  id: number;
  topic: string;
  kind: NoticeKind;
  message: string;
  action: NoticeOptions['action'];
  isRepeated: boolean;
  /** To whom it was told; null before anybody has worked here. */
  merchant: string | null;
}

/** What the till tells its cashier in passing, from wherever; `widgets/shell/messages/notice-bars.tsx` draws it above every page. */
export class Notices {
  private told: readonly Notice[] = [];
  private readonly putAwayTopics = new Set<string>();
  private lastId = 0;
  private readonly timers = new Map<number, ReturnType<typeof setTimeout>>();

  constructor() {
    makeAutoObservable<this, 'told' | 'putAwayTopics' | 'lastId' | 'timers'>(this, { told: observableRef, putAwayTopics: false, lastId: false, timers: false }, { deep: false, autoBind: true });
  }

  /** Another merchant's wait until they work here again. */
  get current(): readonly Notice[] {
    return this.told.filter(({ merchant }) => merchant === null || merchant === database().currentMerchantIdStr);
  }

  add(message: string, { kind = 'info', action, topic = kind, isRepeated = false, seconds = action ? Infinity : Math.max(4, message.length / 10) }: NoticeOptions): () => void {
    if (this.putAwayTopics.has(topic)) return () => undefined;
    this.takeBack(topic);
    const notice: Notice = { id: ++this.lastId, topic, kind, message, action, isRepeated, merchant: database().currentMerchantIdStr };
    this.told = [...this.told, notice];
    const remove = (): void => this.remove(notice);
    if (Number.isFinite(seconds)) this.timers.set(notice.id, setTimeout(remove, seconds * 1000));
    return remove;
  }

  /** Before its time is over: when it no longer holds. */
  takeBack(topic: string): void {
    this.putAwayTopics.delete(topic);
    for (const notice of this.current) if (notice.topic === topic) this.remove(notice);
  }

  putAway(notice: Notice): void {
    this.remove(notice);
    this.putAwayTopics.add(notice.topic);
  }

  /** Takes it away first: what it runs may tell something on the same topic. */
  answer(notice: Notice): void {
    this.remove(notice);
    notice.action?.run();
  }

  dispose(): void {
    this.timers.forEach(clearTimeout);
  }

  private remove(notice: Notice): void {
    clearTimeout(this.timers.get(notice.id));
    this.timers.delete(notice.id);
    this.told = this.told.filter((other) => other !== notice);
  }
}

/**
 * Tells the cashier something: `tell(S('printing.no_paper'), { kind: 'warning', topic: 'printer' })`. Answers how to take
 * it back. It stops nobody: what must be decided before work goes on is a dialog, and what failed belongs into the log too.
 */
export const tell = (message: string, options: NoticeOptions = {}): (() => void) => shared(Notices).add(message, options);
