import { compareShallow, makeAutoObservable, reaction } from 'mobx';
import { DatabaseError } from '../../database/database-error';
import type { CartItem } from '../../models/cart-item';
import type { Member } from '../../models/member';
import type { Order } from '../../models/order';
import type { PendingPayment } from '../../models/payment-record';
import { type Rounding, Sale, type Till } from '../../models/sale';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { currentTime } from '../../utils/clock';
import { debugLog } from '../../utils/debug-logger';
import { Money } from '../../utils/money';
import { findShared, shared } from '../../utils/registry';
import { isOpen, OpenPayments } from '../payments/open-payments';
import { isRunning } from '../promotions/activity';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { PermissionService } from '../session/permission-service';
import { Interruption } from '../shell/interruption';
import { tell } from '../shell/notices';
import { setting } from '../shell/stored-settings';
import { withCurrentNumbers } from './current-numbers';
import { priceLines } from './price-lines';
import { ruleOf, type SaleAction } from './sale-actions';
import { SaleStore } from './sale-store';
import { hasStandingRounding, roundingFor } from './standing-rounding';
import { tillRules } from './till-rules';
import { overpaidWith, type Totals, totalsOf } from './totals';

/** Milliseconds after a change until the sale is stored. */
const saveAfter = 300;

/** "right": the cashier may not. "paying": money moves, or the sale is being stored. "paid": money was taken for what stands. "overpaid": card or codes have paid more than would be due. "prepaid": a coupon has paid for the line. */
export type RefusalReason = 'right' | 'paying' | 'paid' | 'overpaid' | 'prepaid';

/** What a member's card holds. */
export type CardFigures = Pick<Member, 'balance' | 'principalBalance' | 'giftBalance' | 'points'>;

export class SaleRefused extends Error {
  override name = 'SaleRefused';
  constructor(
    readonly reason: RefusalReason,
    readonly action: SaleAction,
    /** The one that has to be given back first. */
    readonly payment: PendingPayment | null = null,
  ) {
    super(`${action}: ${reason}`);
  }
}

/** The one that sells at this till; `shared(SaleService)` is that of the touch till. */
export const saleAt = (till: Till): SaleService => shared(SaleService, tagOf(till));

/** The one on the screen: what was left in the cart of another is nobody's who stands here. */
export const tillOnScreen = (): Till => (platform.preferences.getBool('last_mode_wholesale') ? 'wholesale' : setting('operation_mode'));

const tagOf = (till: Till): string => (till === 'touch' ? '' : till);

/** Those that somebody has sold at since the start. */
const tillsInUse = (): SaleService[] => (['touch', 'keyboard', 'wholesale'] as const).flatMap((till) => findShared(SaleService, tagOf(till)) ?? []);

/** A sale that stands at one of the tills. */
export const saleInHand = (id: string): Sale | undefined => tillsInUse().find(({ sale }) => sale.id === id)?.sale;

/** Before another merchant's file is opened: nothing of these sales may reach it. */
export async function leaveSales(): Promise<void> {
  await Promise.all(tillsInUse().map((till) => till.leave()));
}

/** Once another file has taken the place of a damaged one, which may have lost them. */
export async function saveSales(): Promise<void> {
  await Promise.all(tillsInUse().map((till) => till.save()));
}

/**
 * The sale at a till. `change` is the only way to change it: scans, keys, dialogs and the checkout all come through
 * here, and every screen, display and receipt reads what stands here. Each till has its own, by its tag.
 */
export class SaleService {
  sale: Sale;
  /** What was taken out of it again, or had another weight or number before. */
  takenOut: readonly CartItem[] = [];
  /** All that the last customer had in the cart: it may still stand at the till. */
  lastCart: readonly CartItem[] = [];
  /** The line that was touched last. */
  selectedLineId: string | null = null;
  /** What this till sold last, for whoever wants to see or print it again. */
  lastOrder: Order | null = null;
  /** When it was settled, by `performance.now()`: a terminal's clock can be put right meanwhile. */
  lastSettled = 0;
  /** Cents that its customer gets from the drawer. */
  lastChange = 0;
  /** Set while the sale becomes an order. */
  storing = false;
  /** Set while a payment is prepared, which locks the sale by itself once it is stored, and while payments are given back. */
  preparing = false;
  /** How the customer is going to pay, as the open checkout has it; null outside of it. */
  private method: string | null = null;
  private saving: ReturnType<typeof setTimeout> | undefined;
  private written: Promise<unknown> = Promise.resolve();
  private stored = false;
  private readonly withdraw: () => void;
  private readonly stopFollowing: () => void;

  constructor(tag = '') {
    this.sale = Sale.begin((tag || 'touch') as Till);
    makeAutoObservable<this, 'saving' | 'written' | 'stored' | 'withdraw' | 'stopFollowing'>(this, { saving: false, written: false, stored: false, withdraw: false, stopFollowing: false }, { deep: false, autoBind: true });
    // A new list prices anew whatever runs.
    this.stopFollowing = reaction(() => [shared(PromotionCalculatorService).activities, ...activitiesAt(currentTime())], (_, [former]) => this.followActivities(former !== null), { equals: compareShallow });
    this.withdraw = shared(Interruption).register(() => {
      if (this.storing) return 'storing';
      if (this.isPaying) return 'paying';
      return this.isEmpty ? null : 'selling';
    });
  }

  /** What was taken for this sale, and what is on its way. */
  get payments(): readonly PendingPayment[] {
    return shared(OpenPayments).ofSale(this.sale.id);
  }

  get totals(): Totals {
    return totalsOf(this.sale, this.payments);
  }

  get isEmpty(): boolean {
    return this.sale.lines.length === 0;
  }

  /** Whether its money moves, or it is being stored: until that has ended nothing else is taken, and nothing changes. */
  get isPaying(): boolean {
    return this.storing || this.preparing || this.payments.some(isOpen);
  }

  /** Whether whoever works here has the right to it. */
  isAllowed(action: SaleAction): boolean {
    const { right, isForAll } = ruleOf(action);
    const isAsked = right && (isForAll || tillRules[this.sale.till].asksRights);
    return !isAsked || right.isHeld(shared(PermissionService));
  }

  /** Null where the sale may be changed so; buttons ask it, `change` decides by it. */
  refusal(action: SaleAction): RefusalReason | null {
    const { afterPayment, endsPayments } = ruleOf(action);
    if (!this.isAllowed(action)) return 'right';
    if (endsPayments ? this.storing || this.preparing : this.isPaying) return 'paying';
    return !afterPayment && this.payments.length > 0 ? 'paid' : null;
  }

  /** Throws `SaleRefused` where the sale may not be changed so. */
  check(action: SaleAction): void {
    const reason = this.refusal(action);
    if (reason) throw new SaleRefused(reason, action);
  }

  /** Changes the sale, prices it and adds it up, or throws `SaleRefused`. */
  change(action: SaleAction, edit: (sale: Sale) => Sale): void {
    this.check(action);
    const before = this.sale;
    const edited = edit(before);
    if (edited === before) return;
    const next = this.priced(endedWith(before, edited), action);
    const { due } = totalsOf(next, []);
    const overpaid = due < this.totals.due ? overpaidWith(this.payments, due) : null;
    if (overpaid) throw new SaleRefused('overpaid', action, overpaid);
    // What was paid for an emptied cart would count for the next customer: clearing it gives the money back.
    if (!next.lines.length && this.payments.length > 0) throw new SaleRefused('paid', action);
    this.sale = next;
    const kept = new Map(edited.lines.map(({ id, quantity }) => [id, quantity]));
    this.takenOut = this.takenOut.concat(before.lines.filter(({ id, quantity }) => kept.get(id) !== quantity));
    this.select(before, edited);
    this.saveSoon();
  }

  /** What the member's card holds by now: it prices nothing. Throws `SaleRefused` as `change` does. */
  changeCard(figures: CardFigures): void {
    this.check('memberFollows');
    const { member } = this.sale;
    if (!member) return;
    this.sale = { ...this.sale, member: { ...member, ...figures } };
    this.saveSoon();
  }

  /** The activities came, changed or ended; what money was taken for keeps its price. */
  priceAgain(): void {
    if (this.payments.length > 0 || this.isPaying || this.isEmpty) return;
    this.sale = this.priced(this.sale);
    this.saveSoon();
  }

  /** The customer who stands here knows the amount, and may be counting it out. At the start, before the activities are known, only an open checkout has named one. */
  private followActivities(wereKnown: boolean): void {
    const { due } = this.totals;
    this.priceAgain();
    const now = this.totals.due;
    const isNamed = this.method !== null || (wereKnown && this.sale.till === tillOnScreen());
    if (isNamed && now !== due) tell(S('checkout.activities_changed', { amount: Money.display(now) }), { kind: 'warning', topic: 'activities', seconds: 10 });
  }

  /** The shop's rounding follows the way to pay, until money was taken. */
  payWith(method: string | null): void {
    this.method = method;
    this.priceAgain();
  }

  /** What was set by hand for the whole order, and the coupon, end with a checkout that nobody paid in. */
  leaveCheckout(): void {
    this.method = null;
    if (this.payments.length > 0 || this.isPaying) return;
    this.sale = { ...this.sale, amount: null, coupon: null, rounding: { mode: 'none', by: 'shop' } };
    this.priceAgain();
  }

  selectLine(id: string | null): void {
    this.selectedLineId = id;
  }

  /** Stored for good when this ends: no money moves before. */
  async save(): Promise<void> {
    clearTimeout(this.saving);
    this.saving = undefined;
    const { sale } = this;
    // One after another: an older state must not replace a newer one.
    const written = this.written.then(() => (sale.lines.length || this.payments.length ? this.write(sale) : this.forget(sale)));
    this.written = written.catch(() => undefined);
    await written;
  }

  /** The same, where it may be stored already: nothing is on its way to the store when this ends. */
  saveChanges(): Promise<unknown> {
    return this.saving || !this.stored ? this.save() : this.written;
  }

  /** After a start: the sale that was at the till comes back, unless somebody has begun another. */
  async restore(): Promise<void> {
    // What money was taken for keeps its price.
    await shared(OpenPayments).load();
    const sale = await shared(SaleStore).current(this.sale.till);
    if (!sale || !this.isEmpty || this.payments.length > 0) return;
    this.stored = true;
    this.take(sale);
    console.log(`🛟 [恢复] 已从恢复槽还原购物车: ${sale.lines.length} 项`);
  }

  /** Puts another sale in the place of this one. What became an order, is held or set aside stays what it is; all else is forgotten. */
  begin(next: Sale = Sale.begin(this.sale.till)): void {
    clearTimeout(this.saving);
    this.saving = undefined;
    const { id, lines } = this.sale;
    const had = [...lines, ...this.takenOut];
    if (had.length) this.lastCart = had;
    this.takenOut = [];
    if (this.stored) this.written = this.written.then(() => shared(SaleStore).forget(id)).catch((error: unknown) => debugLog(`⚠️ 清除当前购物车失败: ${String(error)}`));
    this.stored = false;
    this.method = null;
    this.take(next);
    if (next.lines.length) this.saveSoon();
  }

  /** Frees the till for the next customer; the sale becomes an order when its money is certain. */
  async setAside(): Promise<void> {
    const { id } = this.sale;
    await this.save();
    // It may have become an order in this very moment.
    if ((await shared(SaleStore).setAside(id)) && this.sale.id === id) this.begin();
  }

  /** The sale stays in its merchant's file, and comes back from there. */
  async leave(): Promise<void> {
    try {
      await this.save();
    } finally {
      this.stored = false;
      this.lastOrder = null;
      this.begin();
      this.lastCart = [];
    }
  }

  dispose(): void {
    clearTimeout(this.saving);
    this.withdraw();
    this.stopFollowing();
  }

  /** What money was taken for keeps its price. */
  private take(sale: Sale): void {
    this.sale = sale;
    this.selectedLineId = sale.lines.at(-1)?.id ?? null;
    if (sale.lines.length && !this.payments.length) this.sale = this.priced(sale);
  }

  private priced(sale: Sale, action?: SaleAction): Sale {
    return endedIfNoLower(priceLines({ ...withCurrentNumbers(sale), rounding: this.roundingOf(sale, action) }, shared(PromotionCalculatorService)));
  }

  /** What the shop rounds in every sale takes the place of what the cashier has pressed, from the next change on. */
  private roundingOf({ till, rounding }: Sale, action?: SaleAction): Rounding {
    if (!tillRules[till].standingRounding) return rounding;
    const isTheShops = rounding.by === 'shop' || (action !== 'round' && hasStandingRounding());
    return isTheShops && !this.payments.length ? roundingFor(this.method) : rounding;
  }

  private select(before: Sale, edited: Sale): void {
    const old = new Set(before.lines);
    const touched = edited.lines.findLast((line) => !old.has(line));
    const { lines } = this.sale;
    const removedAt = before.lines.findIndex((line) => !edited.lines.includes(line));
    if (!touched && removedAt >= 0) {
      const next = tillRules[edited.till].selectsNext ? lines[removedAt] : undefined;
      this.selectedLineId = (next ?? lines.at(-1))?.id ?? null;
      return;
    }
    const id = touched?.id ?? this.selectedLineId;
    this.selectedLineId = lines.some((line) => line.id === id) ? id : (lines.find(({ product }) => product.id === touched?.product.id)?.id ?? lines.at(-1)?.id ?? null);
  }

  private saveSoon(): void {
    this.saving ??= setTimeout(() => void this.save().catch(tellUnsaved), saveAfter);
  }

  private async write(sale: Sale): Promise<void> {
    if (sale.id !== this.sale.id) return;
    await shared(SaleStore).save(sale, 'current');
    this.stored = true;
  }

  private async forget(sale: Sale): Promise<void> {
    if (!this.stored) return;
    await shared(SaleStore).forget(sale.id);
    this.stored = false;
  }
}

const activitiesAt = (time: number) => (shared(PromotionCalculatorService).activities ?? []).filter((activity) => isRunning(activity, new Date(time)));

/** The cashier hears of a full disk before the customer has paid. */
function tellUnsaved(error: unknown): void {
  debugLog(`❌ 保存当前购物车失败: ${String(error)}`);
  if (error instanceof DatabaseError) tell(error.message, { kind: 'error', topic: 'database' });
}

/** The amount that was set by hand was meant for these lines, and for this member where members have prices of their own; a coupon for its own member. Whoever shows a card afterwards still pays what was agreed. */
function endedWith(before: Sale, edited: Sale): Sale {
  const changedMember = edited.member?.memberNo !== before.member?.memberNo;
  const hasLeft = changedMember && before.member !== null;
  const keepsAmount = edited.amount !== before.amount || (edited.lines === before.lines && !(hasLeft && tillRules[edited.till].memberPrices));
  return { ...edited, amount: keepsAmount ? edited.amount : null, coupon: changedMember && edited.coupon === before.coupon ? null : edited.coupon };
}

/** What the member's prices and the activities leave is paid at the most: an amount that is no lower sets nothing. */
function endedIfNoLower(sale: Sale): Sale {
  if (sale.amount === null) return sale;
  const { goods, promotions } = totalsOf({ ...sale, amount: null }, []);
  return Money.yuanToCents(sale.amount) < goods - promotions ? sale : { ...sale, amount: null };
}
