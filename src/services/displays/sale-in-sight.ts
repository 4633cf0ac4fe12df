import { makeAutoObservable, reaction } from 'mobx';
import type { CartItem } from '../../models/cart-item';
import type { Order } from '../../models/order';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { saleAt, type SaleService } from '../cart/sale-service';

/** Milliseconds that change, or what was paid, stays in sight while no new sale begins. */
const outcomeShown = 5000;

/** What a sale came to, in yuan. */
export interface SaleOutcome {
  due: number;
  paid: number;
  /** What the customer gets from the drawer. */
  change: number;
}

/** What customers may see of the tills: the sale that was changed last and, for a while, what the one before it came to. */
export class SaleInSight {
  till: SaleService = saleAt('touch');
  /** The line that came last, or grew. */
  lastAdded: CartItem | null = null;
  outcome: SaleOutcome | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly stops: (() => void)[];

  constructor() {
    makeAutoObservable<this, 'timer' | 'stops'>(this, { timer: false, stops: false }, { deep: false, autoBind: true });
    this.stops = (['touch', 'keyboard', 'wholesale'] as const).map(saleAt).flatMap((till) => [
      reaction(() => till.sale, (sale, before) => this.follow(till, sale, before)),
      reaction(() => till.lastOrder, (order) => order && this.showOutcome(till, order)),
    ]);
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    clearTimeout(this.timer);
  }

  private follow(till: SaleService, sale: Sale, before: Sale): void {
    this.till = till;
    this.lastAdded = lastAdded(before.lines, sale.lines, this.lastAdded);
    if (sale.lines.length > 0) this.forgetOutcome();
  }

  private showOutcome({ lastChange }: SaleService, { finalAmount, paidAmount }: Order): void {
    clearTimeout(this.timer);
    this.outcome = { due: finalAmount, paid: paidAmount, change: Money.centsToYuan(Math.max(0, lastChange)) };
    this.timer = setTimeout(this.forgetOutcome, outcomeShown);
  }

  private forgetOutcome(): void {
    this.outcome = null;
  }
}

/** What an activity gives along with the goods is not what was scanned. */
function lastAdded(before: readonly CartItem[], after: readonly CartItem[], former: CartItem | null): CartItem | null {
  const quantities = new Map(before.map(({ id, quantity }) => [id, quantity]));
  const grown = after.filter(({ id, quantity }) => quantity > (quantities.get(id) ?? 0));
  return grown.findLast(({ isGift }) => !isGift) ?? grown.at(-1) ?? after.find(({ id }) => id === former?.id) ?? null;
}

export const saleInSight = (): SaleInSight => shared(SaleInSight);
