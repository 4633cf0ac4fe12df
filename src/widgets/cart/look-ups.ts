import { makeAutoObservable, when } from 'mobx';
import type { SaleService } from '../../services/cart/sale-service';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { shared } from '../../utils/registry';
import { KeyPace } from '../shell/key-pace';
import { navigator } from '../shell/navigator';

/** Milliseconds for which a checkout waits. */
const patience = 3000;

/** Those of the till that has this sale. */
export const lookUpsOf = ({ sale }: SaleService): LookUps => shared(LookUps, sale.till);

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

  /**
   * What was scanned is in the cart, at the price of the day; after three seconds the sale goes on without. False where
   * a question of what was looked up is open by then.
   */
  async whenReady(): Promise<boolean> {
    const promotions = shared(PromotionCalculatorService);
    if (!promotions.activities) this.during(promotions.load()).catch(() => undefined);
    if (!this.isRunning()) return true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    await Promise.race([this.allEnded(), new Promise((resolve) => (timer = setTimeout(resolve, patience)))]);
    clearTimeout(timer);
    return this.isFree;
  }

  /** Opens a dialog that nobody has called for: once no other is open, the page is on screen, and no code is being scanned. */
  whenFree<T>(open: () => Promise<T>): Promise<T> {
    const opened = this.questions.then(this.pause).then(open);
    this.questions = opened.catch(() => undefined);
    return opened;
  }

  private get isFree(): boolean {
    return this.isPageShown && navigator().top?.kind === 'page';
  }

  /** Those that begin meanwhile included. */
  private async allEnded(): Promise<void> {
    while (this.isRunning()) await Promise.allSettled(this.running);
  }

  private async pause(): Promise<void> {
    do {
      await when(() => this.isFree);
      await shared(KeyPace).pause();
    } while (!this.isFree);
  }
}
