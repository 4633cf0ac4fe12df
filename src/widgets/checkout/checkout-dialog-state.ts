import { makeAutoObservable } from 'mobx';
import type { SaleService } from '../../services/cart/sale-service';
import { isOpen } from '../../services/payments/open-payments';
import { setting } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';

export type CheckoutMethod = 'scan' | 'cash' | 'member' | 'points';

/** What the shop's rounding goes by. */
const paymentMethods: Readonly<Record<CheckoutMethod, string>> = { scan: 'scan', cash: 'cash', member: 'balance', points: 'points' };

/** More than this in change is a slip of the finger. */
export const mostChange = 10_000;

/** Milliseconds in which a second tap on the key that took a part still means that part. */
const doubleTap = 500;

/** The method that is chosen and the amount that is typed; everything else is the sale's. */
export class CheckoutDialogState {
  method: CheckoutMethod;
  /** What was typed; null while the amount still owed is proposed. */
  private typed: string | null = null;
  private restProposedAt = -Infinity;

  constructor(
    private readonly service: SaleService,
    method?: CheckoutMethod,
  ) {
    this.method = method ?? this.usualMethod;
    makeAutoObservable<this, 'service' | 'usualMethod' | 'restProposedAt'>(this, { service: false, usualMethod: false, restProposedAt: false, isSeen: false }, { autoBind: true });
  }

  /** Cents. */
  get entered(): number {
    return this.typed === null ? Math.max(0, this.service.totals.left) : Money.yuanToCents(Number(this.typed) || 0);
  }

  /** What would be handed back for the amount that is typed. */
  get change(): number {
    const { left, paid } = this.service.totals;
    if (left <= 0 && paid > 0) return -left;
    return this.method === 'cash' ? Math.max(0, this.entered - left) : 0;
  }

  /** Whether nothing more is owed, though something was paid or the goods are free. */
  get isCovered(): boolean {
    const { totals, payments } = this.service;
    return totals.left <= 0 && (payments.length > 0 || totals.due === 0) && !payments.some(isOpen);
  }

  /** Cents that a code is charged, or is being charged at the moment. */
  get owed(): number {
    const { totals, payments } = this.service;
    return totals.left + payments.filter(isOpen).reduce((sum, { amount }) => sum + Money.yuanToCents(amount), 0);
  }

  /** Whether the cashier can have seen what is proposed. */
  isSeen(): boolean {
    return performance.now() - this.restProposedAt > doubleTap;
  }

  choose(method: CheckoutMethod): void {
    this.method = method;
    this.service.payWith(paymentMethods[method]);
  }

  /** Proposes again what is owed; the next key replaces it. */
  propose(): void {
    this.typed = null;
  }

  /** The rest is mostly paid in cash. */
  proposeRest(): void {
    this.restProposedAt = performance.now();
    this.propose();
    this.choose('cash');
  }

  clear(): void {
    this.typed = '';
  }

  backspace(): void {
    this.typed = (this.typed ?? Money.display(this.entered)).slice(0, -1);
  }

  /** Takes "0" to "9", "00" or "."; answers false where the change would be too much. */
  press(key: string): boolean {
    const before = this.typed ?? '';
    const decimals = before.split('.')[1];
    if (key === '.' ? before.includes('.') : decimals !== undefined && decimals.length + key.length > 2) return true;
    return this.enter(key === '.' ? `${before || '0'}.` : before === '0' ? key : before + key);
  }

  /** A whole note, in yuan. */
  pressNote(yuan: number): boolean {
    return this.enter(String(yuan));
  }

  private get usualMethod(): CheckoutMethod {
    const { sale, totals } = this.service;
    const paysFromBalance = sale.member !== null && Money.yuanToCents(sale.member.balance) >= totals.left;
    return !paysFromBalance && setting('default_scan_pay_enabled') ? 'scan' : 'cash';
  }

  private enter(text: string): boolean {
    if (Money.yuanToCents(Number(text)) - Math.max(0, this.service.totals.left) > mostChange) return false;
    this.typed = text;
    return true;
  }
}
