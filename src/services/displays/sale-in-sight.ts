import { makeAutoObservable, reaction } from 'mobx';
import type { CartItem } from '../../models/cart-item';
import type { Order } from '../../models/order';
import type { Sale } from '../../models/sale';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { fromKilograms } from '../../utils/weight-units';
import { saleAt, type SaleService, tillOnScreen } from '../cart/sale-service';
import { PaymentAnnouncer } from '../payments/announce-payments';
import { TillScale } from '../scales/till-scale';
import { SettingsService } from '../shell/settings-service';

/** Milliseconds that change, or what was paid, stays in sight while no new sale begins. */
const outcomeShown = 5000;

/** What a sale came to, in yuan. */
export interface SaleOutcome {
  due: number;
  paid: number;
  /** What the customer gets from the drawer. */
  change: number;
}

/** What customers may see of the tills: the sale at the one in use and, for a while, what the one before it came to. */
class SaleInSight {
  /** The line that came last, or grew. */
  lastAdded: CartItem | null = null;
  outcome: SaleOutcome | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly stops: (() => void)[];

  constructor() {
    makeAutoObservable<this, 'timer' | 'stops'>(this, { timer: false, stops: false }, { deep: false, autoBind: true });
    const tills = (['touch', 'keyboard', 'wholesale'] as const).map(saleAt);
    this.stops = [reaction(() => this.till.sale, this.follow), ...tills.map((till) => reaction(() => till.lastOrder, (order) => order && this.showOutcome(till, order)))];
  }

  get till(): SaleService {
    return saleAt(tillOnScreen());
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    clearTimeout(this.timer);
  }

  private follow(sale: Sale, before: Sale): void {
    this.lastAdded = lastAdded(before.lines, sale.lines, this.lastAdded);
    if (!sale.lines.length) return;
    this.forgetOutcome();
    if (!before.lines.length) shared(PaymentAnnouncer).forgetOutcome();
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

/** What lies on the scale, in the unit in which the cashier sees it. */
export function shownWeight(): { weight: number; isUnitJin: boolean } {
  const isUnitJin = shared(SettingsService).showsJin;
  return { weight: Number(fromKilograms(shared(TillScale).weight, isUnitJin ? '斤' : 'kg').toFixed(3)), isUnitJin };
}
