import { makeAutoObservable } from 'mobx';
import type { Order } from '../../models/order';
import { Sale, type Till } from '../../models/sale';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { PendingPaymentService } from '../payments/pending-payment-service';
import { isOpen, paymentsOfSale } from '../payments/sale-payments';
import { PromotionCalculatorService } from '../promotions/promotion-calculator-service';
import { PermissionService } from '../session/permission-service';
import { priceLines } from './price-lines';
import { ruleOf, type SaleAction } from './sale-actions';
import { SaleStore } from './sale-store';
import { type Totals, totalsOf } from './totals';

/** Milliseconds after a change until the sale is stored. */
const saveAfter = 300;

/** "right": the cashier may not. "paying": money moves, or the sale is being stored. "paid": money was taken for what stands. */
export type RefusalReason = 'right' | 'paying' | 'paid';

export class SaleRefused extends Error {
  override name = 'SaleRefused';
  constructor(
    readonly reason: RefusalReason,
    readonly action: SaleAction,
  ) {
    super(`${action}: ${reason}`);
  }
}

/** The one that sells at this till; `shared(SaleService)` is that of the touch till. */
export const saleAt = (till: Till): SaleService => shared(SaleService, till === 'touch' ? '' : till);

/**
 * The sale at a till. `change` is the only way to change it: scans, keys, dialogs and the checkout all come through
 * here, and every screen, display and receipt reads what stands here. Each till has its own, by its tag.
 */
export class SaleService {
  sale: Sale;
  /** The line that was touched last. */
  selectedLineId: string | null = null;
  /** What this till sold last, for whoever wants to see or print it again. */
  lastOrder: Order | null = null;
  /** Set while the sale becomes an order. */
  storing = false;
  private saving: ReturnType<typeof setTimeout> | undefined;
  private written: Promise<unknown> = Promise.resolve();
  private stored = false;

  constructor(tag = '') {
    this.sale = Sale.begin((tag || 'touch') as Till);
    makeAutoObservable<this, 'saving' | 'written' | 'stored'>(this, { saving: false, written: false, stored: false }, { deep: false, autoBind: true });
  }

  get payments(): ReturnType<typeof paymentsOfSale> {
    return paymentsOfSale(shared(PendingPaymentService).payments, this.sale.id);
  }

  get totals(): Totals {
    return totalsOf(this.sale, this.payments);
  }

  get isEmpty(): boolean {
    return this.sale.lines.length === 0;
  }

  /** Null where the sale may be changed so; buttons ask it, `change` decides by it. */
  refusal(action: SaleAction): RefusalReason | null {
    const { allowed, afterPayment } = ruleOf(action);
    if (allowed && !allowed(shared(PermissionService))) return 'right';
    if (this.storing || this.payments.some(isOpen)) return 'paying';
    return !afterPayment && this.payments.length > 0 ? 'paid' : null;
  }

  /** Changes the sale, prices it and adds it up, or throws `SaleRefused`. */
  change(action: SaleAction, edit: (sale: Sale) => Sale): void {
    const reason = this.refusal(action);
    if (reason) throw new SaleRefused(reason, action);
    const before = this.sale;
    const edited = edit(before);
    if (edited === before) return;
    this.sale = priced(endedWith(before, edited));
    this.select(before, edited);
    this.saveSoon();
  }

  /** The activities came or changed; what money was taken for keeps its price. */
  priceAgain(): void {
    if (this.payments.length > 0 || this.storing || this.isEmpty) return;
    this.sale = priced(this.sale);
    this.saveSoon();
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

  /** After a start: the sale that was at the till comes back, unless somebody has begun another. */
  async restore(): Promise<void> {
    const sale = await shared(SaleStore).current(this.sale.till);
    if (!sale?.lines.length || !this.isEmpty) return;
    this.stored = true;
    this.sale = this.payments.length > 0 ? sale : priced(sale);
    console.log(`🛟 [恢复] 已从恢复槽还原购物车: ${sale.lines.length} 项`);
  }

  /** Puts another sale in the place of this one. What became an order, is held or set aside stays what it is; all else is forgotten. */
  begin(next: Sale = Sale.begin(this.sale.till)): void {
    clearTimeout(this.saving);
    this.saving = undefined;
    const { id } = this.sale;
    if (this.stored) this.written = this.written.then(() => shared(SaleStore).forget(id)).catch((error: unknown) => debugLog(`⚠️ 清除当前购物车失败: ${String(error)}`));
    this.stored = false;
    this.sale = next.lines.length ? priced(next) : next;
    this.selectedLineId = next.lines.at(-1)?.id ?? null;
    if (next.lines.length) this.saveSoon();
  }

  dispose(): void {
    clearTimeout(this.saving);
  }

  private select(before: Sale, edited: Sale): void {
    const old = new Set(before.lines);
    const touched = edited.lines.findLast((line) => !old.has(line));
    const id = touched?.id ?? (edited.lines.length < before.lines.length ? null : this.selectedLineId);
    const { lines } = this.sale;
    this.selectedLineId = lines.some((line) => line.id === id) ? id : (lines.find(({ product }) => product.id === touched?.product.id)?.id ?? lines.at(-1)?.id ?? null);
  }

  private saveSoon(): void {
    this.saving ??= setTimeout(() => void this.save().catch((error: unknown) => debugLog(`❌ 保存当前购物车失败: ${String(error)}`)), saveAfter);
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

const priced = (sale: Sale): Sale => priceLines(sale, shared(PromotionCalculatorService));

/** The amount that was set by hand was meant for these lines and this member, a coupon for its own member. */
function endedWith(before: Sale, edited: Sale): Sale {
  const changedMember = edited.member?.memberNo !== before.member?.memberNo;
  const keepsAmount = edited.amount !== before.amount || (edited.lines === before.lines && !changedMember);
  return { ...edited, amount: keepsAmount ? edited.amount : null, coupon: changedMember && edited.coupon === before.coupon ? null : edited.coupon };
}
