import { makeAutoObservable, when } from 'mobx';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/navigator';

/** Milliseconds for which a checkout waits. */
const patience = 3000;

/** What was scanned and is still looked up, somewhere else: a checkout waits for it, and its questions wait for the checkout. */
export class LookUps {
  /** Whether the till is the page on screen. */
  isPageShown = true;
  private readonly running = new Set<Promise<unknown>>();
  private questions: Promise<unknown> = Promise.resolve();

  constructor() {
    makeAutoObservable<this, 'running' | 'questions'>(this, { running: false, questions: false }, { autoBind: true });
  }

  /** For `usePageShown`. */
  showPage(): () => void {
    this.isPageShown = true;
    return () => (this.isPageShown = false);
  }

  isRunning(): boolean {
    return this.running.size > 0;
  }

  /** Keeps the checkout waiting until the look-up has ended. */
  async during<T>(lookUp: Promise<T>): Promise<T> {
    this.running.add(lookUp);
    try {
      return await lookUp;
    } finally {
      this.running.delete(lookUp);
    }
  }

  /** What was scanned is in the cart, at the price of the day; after three seconds the sale goes on without. */
  async whenReady(): Promise<void> {
    const promotions = shared(PromotionCalculatorService);
    const activities = promotions.activities ? [] : [promotions.load()];
    const waiting = [...this.running, ...activities];
    if (!waiting.length) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    await Promise.race([Promise.allSettled(waiting), new Promise((resolve) => (timer = setTimeout(resolve, patience)))]);
    clearTimeout(timer);
  }

  /** Opens a dialog that nobody has called for: once no other is open, and the page is on screen. */
  whenFree<T>(open: () => Promise<T>): Promise<T> {
    const opened = this.questions.then(() => when(() => this.isPageShown && navigator().top?.kind === 'page')).then(open);
    this.questions = opened.catch(() => undefined);
    return opened;
  }
}
