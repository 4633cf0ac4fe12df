import { makeAutoObservable, when } from 'mobx';
import type { SaleService } from '../../services/cart/sale-service';
import { PromotionCalculatorService } from '../../services/promotions/promotion-calculator-service';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { KeyPace } from '../shell/keys/key-pace';
import { navigator } from '../shell/layers/navigator';

/** Milliseconds for which a checkout waits. */
const patience = 3000;

/** Those of the till that has this sale. */
export const lookUpsOf = ({ sale }: SaleService): LookUps => shared(LookUps, sale.till);

/** What was scanned and is still looked up, somewhere else: a checkout waits for it, and its questions wait for the checkout. */
class LookUps {
  /** Whether the till is the page on screen. */
  isPageShown = true;
  private running = 0;
  private readonly questions = new Turns();

  constructor() {
    makeAutoObservable<this, 'questions'>(this, { questions: false }, { autoBind: true });
  }

  /** For `usePageShown`. */
  showPage(): () => void {
    this.isPageShown = true;
    return () => (this.isPageShown = false);
  }

  get isRunning(): boolean {
    return this.running > 0;
  }

  /** Keeps the checkout waiting until the look-up has ended, and what it found is in the cart or looked up further. */
  async during<T>(lookUp: Promise<T>): Promise<T> {
    this.running += 1;
    try {
      return await lookUp;
    } finally {
      void pause().then(this.end);
    }
  }

  /**
   * What was scanned is in the cart, at the price of the day; after three seconds the sale goes on without. False where
   * a question about it is open by then.
   */
  async whenReady(): Promise<boolean> {
    const promotions = shared(PromotionCalculatorService);
    if (!promotions.activities) this.during(promotions.load()).catch(() => undefined);
    if (!this.isRunning) return true;
    await when(() => !this.isRunning || !this.isFree, { timeout: patience }).catch(() => undefined);
    return this.isFree;
  }

  /** Opens a dialog that nobody has called for: once no other is open, the page is on screen, and no code is being scanned. */
  whenFree<T>(open: () => Promise<T>): Promise<T> {
    return this.questions.take(() => this.pause().then(open));
  }

  private end(): void {
    this.running -= 1;
  }

  private get isFree(): boolean {
    return this.isPageShown && navigator().top?.kind === 'page';
  }

  private async pause(): Promise<void> {
    do {
      await when(() => this.isFree);
      await shared(KeyPace).pause();
    } while (!this.isFree);
  }
}
