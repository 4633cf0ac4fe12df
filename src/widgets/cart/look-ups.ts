import { makeAutoObservable, when } from 'mobx';
import type { Till } from '../../models/sale';
import { saleAt, type SaleService } from '../../services/cart/sale-service';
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

interface LookUp {
  sought: 'goods' | 'member';
  /** The one that it began with: no later one waits for it. */
  saleId: string;
}

/** What was scanned and is still looked up, somewhere else: a checkout waits for it, and its questions wait for the checkout. */
class LookUps {
  /** Whether the till is the page on screen. */
  isPageShown = true;
  private running: readonly LookUp[] = [];
  private readonly questions = new Turns();

  constructor(private readonly till: string) {
    makeAutoObservable<this, 'till' | 'questions'>(this, { till: false, questions: false }, { deep: false, autoBind: true });
  }

  /** For `usePageShown`. */
  showPage(): () => void {
    this.isPageShown = true;
    return () => (this.isPageShown = false);
  }

  get isRunning(): boolean {
    return this.isSeeking('goods') || this.isSeeking('member');
  }

  /** Keeps the checkout waiting until the look-up has ended, and what it found is in the cart or looked up further. */
  async during<T>(found: Promise<T>, sought: LookUp['sought'] = 'goods'): Promise<T> {
    const lookUp = { sought, saleId: this.saleId };
    this.running = [...this.running, lookUp];
    try {
      return await found;
    } finally {
      void pause().then(() => this.end(lookUp));
    }
  }

  /**
   * What was scanned is in the cart, at the price of the day; after three seconds the sale goes on without. False where
   * a question about it is open by then, or the cart has gone. `forGoods` waits for no member.
   */
  async whenReady({ forGoods = false } = {}): Promise<boolean> {
    const { saleId } = this;
    const isReady = (): boolean => !(forGoods ? this.isSeeking('goods') : this.isRunning);
    const promotions = shared(PromotionCalculatorService);
    if (!promotions.activities) this.during(promotions.load()).catch(() => undefined);
    if (isReady()) return true;
    await when(() => isReady() || !this.isFree, { timeout: patience }).catch(() => undefined);
    return this.isFree && this.saleId === saleId;
  }

  /** Opens a dialog that nobody has called for: once no other is open, the page is on screen, and nobody is typing. */
  whenFree<T>(open: () => Promise<T>): Promise<T> {
    return this.questions.take(() => this.pause().then(open));
  }

  private get saleId(): string {
    return saleAt(this.till as Till).sale.id;
  }

  private isSeeking(kind: LookUp['sought']): boolean {
    return this.running.some(({ sought, saleId }) => sought === kind && saleId === this.saleId);
  }

  private end(ended: LookUp): void {
    this.running = this.running.filter((lookUp) => lookUp !== ended);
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
