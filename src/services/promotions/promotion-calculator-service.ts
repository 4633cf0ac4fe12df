/*
 * Keeps the shop's activities in memory and works out what they give a cart. A read of the
 * promotions table fills the activities and the gift products together, and a watcher on that
 * table has them read again shortly after a change. Pricing is synchronous and has two paths: one
 * tries the rules that exclude each other and keeps the best, the other collects order reductions
 * and gifts side by side. Both filter by time, member, scope and minimum first, and give nothing
 * until a first load has finished. Shares are in cents, a result's discountAmount in yuan.
 */
import { makeAutoObservable } from 'mobx';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { CartItem } from '../../models/cart-item';
import type { ByActivityType } from '../../models/marketing-activity';
import type { Member } from '../../models/member';
import { Product } from '../../models/product';
import type { PromotionResult, PromotionType } from '../../models/promotion-result';
import { places } from '../../database/executor';
import { debugLog } from '../../utils/debug-logger';
import { Money } from '../../utils/money';
import { sum } from '../../utils/sum';
import { type Activity, isRunning, productId, readActivity, reductionSteps, ruleList, ruleNumber, scopedLines } from './activity';
import { exclusiveTypes, type Gain, type StackableType } from './promotion-types';

/** What pieces of a line cost without any activity, in cents. */
export type PriceApart = (line: CartItem, quantity: number) => number;

/** What counts of an activity where goods have another list price than the retail price that it starts from; null where nothing does. */
export type CountGain = (result: PromotionResult) => PromotionResult | null;

/** Milliseconds; a download writes many at once. */
const rereadAfter = 300;

/** The shop's activities, in memory: a scan shows its final price at once. */
export class PromotionCalculatorService {
  /** The most important first. Null until they were read. */
  activities: readonly Activity[] | null = null;
  private gifts: ReadonlyMap<number, Product> = new Map();
  private loading: Promise<void> | null = null;
  private rereading: ReturnType<typeof setTimeout> | undefined;
  private readonly stopWatching: () => void;

  constructor() {
    // autoBind lets reread go to setTimeout and giveGoods into a table of functions without losing
    // this. With deep off, observers notice a new activities array, not a change inside it.
    makeAutoObservable<this, 'gifts' | 'loading' | 'rereading' | 'stopWatching'>(this, { gifts: false, loading: false, rereading: false, stopWatching: false }, { deep: false, autoBind: true });
    this.stopWatching = database().watch(['promotions'], () => {
      // Nothing is read again before a first load. ??= keeps a timer that is already waiting, so
      // further writes in its 300 ms share one reread.
      if (this.activities) this.rereading ??= setTimeout(this.reread, rereadAfter);
    });
  }

  dispose(): void {
    // The watcher goes first, so that it cannot start another timer after the clearing.
    this.stopWatching();
    clearTimeout(this.rereading);
  }

  /** Reads the activities anew; they belong to the merchant whose file is open. */
  load(): Promise<void> {
    // Callers during a read share its promise. The field is freed after a failure too, so the next
    // call can try again.
    this.loading ??= this.read().finally(() => (this.loading = null));
    return this.loading;
  }

  /** Of the activities that exclude each other, the one that gives most. The lines are at their list prices. */
  exclusive(lines: readonly CartItem[], member: Member | null, apart: PriceApart, counted: CountGain = (result) => result, now = new Date()): PromotionResult | null {
    let best: PromotionResult | null = null;
    for (const activity of this.running(member, now)) {
      const compute = exclusiveTypes[activity.type];
      const scoped = compute ? scopedLines(activity, lines) : [];
      // The minimum is measured on all lines in scope, before those priced by hand or locked are
      // taken out: they help to reach it but get no share.
      if (!compute || !scoped.length || isBelowMinimum(activity, scoped)) continue;
      const open = scoped.filter(({ isPriceModified, isPromotionLocked }) => !isPriceModified && !isPromotionLocked);
      const gained = guarded(activity, () => resultOf(activity, open, compute({ activity, lines: open, member, apart })));
      // Runs after the cap and outside the guard; the comparison below uses what counted returns,
      // not the gain before it.
      const result = gained && counted(gained);
      // Strictly more, so between equal discounts the earlier activity stays, and one that gives
      // nothing is never chosen.
      if (result && result.discountAmount > (best?.discountAmount ?? 0)) best = result;
    }
    return best;
  }

  /** Reductions of the whole order, and goods given on top. They join every other activity, and count what is really charged. */
  stackable(lines: readonly CartItem[], member: Member | null, now = new Date()): PromotionResult[] {
    const stackableTypes: ByActivityType<(activity: Activity, lines: readonly CartItem[]) => PromotionResult | null, StackableType> = { full_reduction: fullReduction, buy_gift: this.giveGoods };
    return this.running(member, now).flatMap((activity) => {
      const compute = stackableTypes[activity.type];
      const scoped = compute ? scopedLines(activity, lines) : [];
      // The minimum looks at list prices, while the thresholds inside both rules look at the
      // subtotals charged.
      if (!compute || !scoped.length || isBelowMinimum(activity, scoped)) return [];
      return guarded(activity, () => compute(activity, scoped)) ?? [];
    });
  }

  private running(member: Member | null, now: Date): Activity[] {
    // Filtering keeps the order by priority. Time is tested at each pricing, so an activity can
    // start or end without a new read.
    return (this.activities ?? []).filter((activity) => isRunning(activity, now) && activity.members(member));
  }

  private giveGoods(activity: Activity, lines: readonly CartItem[]): PromotionResult | null {
    const { rule } = activity;
    const amount = ruleNumber(rule, ['fullAmount', 'full_amount', 'minAmount'], 100);
    const named = giftIds(rule);
    const products = named.map((id) => this.gifts.get(id)).filter((product) => product !== undefined);
    if (chargedCents(lines) < Money.yuanToCents(amount) || !products.length) return null;
    // The id is made of activity and product: pricing again yields the same one, and two
    // activities that give the same product yield different ones.
    const giftItems = products.map((product) =>
      CartItem.create({ id: `gift-${activity.id}-${product.id}`, product, quantity: 1, price: 0, subtotal: 0, isGift: true, discount: 0, promotionName: S('marketing.dialog.gift_from_desc', { amount }) }),
    );
    const description = S('marketing.dialog.buy_gift_desc', { amount, count: named.length });
    return { ...blankResult(activity, lines), description, giftItems };
  }

  private reread(): void {
    // Cleared before loading, so a change from here on can set a new timer.
    this.rereading = undefined;
    void this.load().catch((error: unknown) => debugLog(`❌ 加载营销活动失败: ${String(error)}`));
  }

  private async read(): Promise<void> {
    // This order decides between equal discounts later; id settles equal priorities.
    const rows = await database().query('SELECT * FROM promotions WHERE status = 1 ORDER BY priority DESC, id');
    const activities = rows.flatMap((row) => guarded({ name: String(row.promotion_name) }, () => readActivity(row)) ?? []);
    const ids = [...new Set(activities.filter(({ type }) => type === 'buy_gift').flatMap(({ rule }) => giftIds(rule)))];
    const products = ids.length ? await database().query(`SELECT * FROM products WHERE id IN (${places(ids)})`, ids) : [];
    // Both fields are set after the last await, so a failed read leaves the old pair. Gifts go
    // first, because setting activities is what notifies observers, and they may price at once.
    this.gifts = new Map(Product.fromRows(products).map((product) => [product.id!, product]));
    this.activities = activities;
  }
}

const giftIds = (rule: Activity['rule']): number[] => ruleList(rule, ['giftProducts', 'gift_products']).map(productId);

const chargedCents = (lines: readonly CartItem[]): number => sum(lines, ({ subtotal }) => Money.yuanToCents(subtotal));

const isBelowMinimum = ({ minAmount }: Activity, lines: readonly CartItem[]): boolean =>
  sum(lines, ({ product, quantity }) => Money.subtotalCents(Money.yuanToCents(product.price), quantity)) < Money.yuanToCents(minAmount);

/** One activity that cannot be computed costs only itself. */
function guarded<T>({ name }: { name: string }, compute: () => T): T | null {
  try {
    // Catches synchronous failures only. To callers the null looks the same as a rule that gives
    // nothing.
    return compute();
  } catch (error) {
    debugLog(`⚠️ [促销计算] 活动"${name}"无法计算，已跳过: ${String(error)}`);
    return null;
  }
}

const blankResult = ({ id, name, type }: Activity, lines: readonly CartItem[]): PromotionResult => ({
  activityId: id,
  activityName: name,
  activityType: type as PromotionType,
  discountAmount: 0,
  description: '',
  productIds: [...new Set(lines.flatMap(({ product }) => product.id ?? []))],
  shares: [],
  giftItems: [],
  lockedQuantity: 0,
});

function resultOf(activity: Activity, lines: readonly CartItem[], gain: Gain | null): PromotionResult | null {
  if (!gain) return null;
  const total = gain.shares.reduce((cents, share) => cents + share.cents, 0);
  // A discount of 1200 cents under a maxDiscount of 3 yuan becomes 300. A gain with capped false
  // keeps its total, and null means there is no cap.
  const cap = gain.capped === false || activity.maxDiscount === null ? total : Math.min(total, Money.yuanToCents(activity.maxDiscount));
  const shares = cap === total ? gain.shares : shrink(gain.shares, total, cap);
  const reduced = new Set(shares.map(({ lineId }) => lineId));
  const result = blankResult(activity, lines.filter(({ id }) => reduced.has(id)));
  return { ...result, discountAmount: Money.centsToYuan(cap), description: gain.description, shares, lockedQuantity: gain.locked ?? 0 };
}

/** The same discount, less of it: to the cent, with what is left over in the largest share. */
function shrink(shares: Gain['shares'], total: number, cap: number): Gain['shares'] {
  // Copies, since the leftover is added in place below. Shares of 700 and 500 cut to 100 become 58
  // and 41; the missing cent makes the first 59.
  const smaller = shares.map((share) => ({ ...share, cents: Math.floor((share.cents * cap) / total) }));
  const largest = smaller.reduce((best, share) => (share.cents > best.cents ? share : best));
  largest.cents += cap - smaller.reduce((cents, share) => cents + share.cents, 0);
  return smaller;
}

/** Granted once, by the best step that is reached. */
function fullReduction(activity: Activity, lines: readonly CartItem[]): PromotionResult | null {
  const charged = Money.centsToYuan(chargedCents(lines));
  const reached = reductionSteps(activity.rule).filter(({ threshold }) => threshold <= charged);
  if (!reached.length) return null;
  // Chosen by reduction, not by threshold. With 24 charged, of the steps 100 for 10 and 20 for 1
  // only the second is reached, so 1 comes off.
  const { threshold, reduction } = reached.reduce((best, step) => (step.reduction > best.reduction ? step : best));
  const discountAmount = Math.min(reduction, activity.maxDiscount ?? reduction, charged);
  return { ...blankResult(activity, lines), discountAmount, description: S('marketing.dialog.full_reduction_desc', { threshold, reduction }) };
}
