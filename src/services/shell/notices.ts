import { makeAutoObservable, observableRef } from 'mobx';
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
}

export interface Notice {
  id: number;
  topic: string;
  kind: NoticeKind;
  message: string;
  action: NoticeOptions['action'];
}

/** What the till tells its cashier in passing, from wherever; `widgets/shell/messages/notice-bars.tsx` draws it above every page. */
export class Notices {
  current: readonly Notice[] = [];
  private lastId = 0;
  private readonly timers = new Map<number, ReturnType<typeof setTimeout>>();

  constructor() {
    makeAutoObservable<this, 'lastId' | 'timers'>(this, { current: observableRef, lastId: false, timers: false }, { deep: false, autoBind: true });
  }

  add(message: string, { kind = 'info', action, topic = kind, seconds = action ? Infinity : Math.max(4, message.length / 10) }: NoticeOptions): () => void {
    this.takeBack(topic);
    const notice: Notice = { id: ++this.lastId, topic, kind, message, action };
    this.current = [...this.current, notice];
    const remove = (): void => this.remove(notice);
    if (Number.isFinite(seconds)) this.timers.set(notice.id, setTimeout(remove, seconds * 1000));
    return remove;
  }

  /** Before its time is over: when it no longer holds. */
  takeBack(topic: string): void {
    for (const notice of this.current) if (notice.topic === topic) this.remove(notice);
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
    this.current = this.current.filter((other) => other !== notice);
  }
}

/**
 * Tells the cashier something: `tell(S('printing.no_paper'), { kind: 'warning', topic: 'printer' })`. Answers how to take
 * it back. It stops nobody: what must be decided before work goes on is a dialog, and what failed belongs into the log too.
 */
export const tell = (message: string, options: NoticeOptions = {}): (() => void) => shared(Notices).add(message, options);
