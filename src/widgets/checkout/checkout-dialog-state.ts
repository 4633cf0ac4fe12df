import { compareStructural, makeAutoObservable, reaction, when } from 'mobx';
import { S } from '../../l10n/localization-service';
import { methodOfWallet } from '../../models/payment-methods';
import { codeSources } from '../../services/cart/code-sources';
import type { SaleService } from '../../services/cart/sale-service';
import { isMemberPayCode, readCode, walletOf } from '../../services/cart/scanned-code';
import { tillRules } from '../../services/cart/till-rules';
import { refreshBalance, showChanges } from '../../services/checkout/card-figures';
import { completeSale, payByCode, payInCash, type PayOutcome } from '../../services/checkout/pay-sale';
import { isOpen } from '../../services/payments/open-payments';
import { setting } from '../../services/shell/stored-settings';
import { Money } from '../../utils/money';
import { tillMessages } from '../cart/till-messages';
import { leaveMember, memberOnTheWay, selectMember } from '../members/choose-member';
import { showPaying } from '../payments/show-paying';
import { refuseScan } from '../shell/keys/refuse-scan';
import { navigator } from '../shell/layers/navigator';
import { conclude } from './conclude';
import { payByMemberCode, payFromBalance, payWithPoints } from './pay-from-card';
import { PayerSearch } from './payer-search';
import { tellTooMuchChange } from './too-much-change';

export type CheckoutMethod = 'scan' | 'cash' | 'member' | 'points';

/** What the shop's rounding goes by. */
const paymentMethods: Readonly<Record<CheckoutMethod, string>> = { scan: 'scan', cash: 'cash', member: 'balance', points: 'points' };

/** Milliseconds in which a second tap on the key that took a part still means that part. */
const doubleTap = 500;

/** Milliseconds after which a card that can pay everything is offered. */
const offerAfter = 300;

/** How a checkout begins. */
export interface CheckoutStart {
  method?: CheckoutMethod;
  /** A code that the customer showed before; charged when the cashier says so. */
  pendingCode?: string;
  /** Whether to look for its owner first, and then to charge it unless the cashier does something else meanwhile. */
  findsPayer?: boolean;
}

/** Takes the money for the sale at a till, in one payment or in several, wherever that is shown: the method that is chosen, the amount that is typed, and what follows from both. */
export class CheckoutDialogState {
  method: CheckoutMethod;
  readonly payer: PayerSearch;
  /** What was typed; null while the amount still owed is proposed. */
  private typed: string | null = null;
  /** Whether the next key takes the place of what was typed: the last one would have made it too much. */
  private beginsAnew = false;
  private restProposedAt = -Infinity;
  /** How often the cashier has decided something. */
  private decisions = 0;
  /** How often it was to be paid, otherwise, or no more: only the latest wish counts. */
  private wishes = 0;
  /** Whether it is on screen, with nothing above it. */
  private isInFront = (): boolean => false;

  constructor(
    private readonly service: SaleService,
    private readonly start: CheckoutStart = {},
    /** Closes the dialog that shows it. */
    private readonly leave: () => void = () => undefined,
  ) {
    this.method = start.method ?? this.usualMethod;
    this.payer = new PayerSearch(service);
    const fixed = { service: false, start: false, leave: false, payer: false, usualMethod: false, restProposedAt: false, decisions: false, wishes: false, isInFront: false } as const;
    makeAutoObservable<this, 'service' | 'start' | 'leave' | 'usualMethod' | 'restProposedAt' | 'decisions' | 'wishes' | 'isInFront'>(this, fixed, { autoBind: true });
  }

  /** To be called once the checkout is on screen. Answers what ends it. */
  open(): () => void {
    const { service, start } = this;
    const { top } = navigator();
    this.isInFront = () => navigator().top === top;
    this.choose(this.method);
    const stopCounting = this.countDecisions();
    void refreshBalance(service);
    const stopShowing = showChanges(service);
    if (start.pendingCode && start.findsPayer) void this.chargeFoundPayer(start.pendingCode);
    const isUndecided = this.undecided();
    const offering = start.pendingCode ? undefined : setTimeout(() => this.offerBalance(isUndecided), offerAfter);
    const stopProposing = this.follow();
    const stay = this.leaveWithSale();
    return () => {
      this.wishes += 1;
      this.isInFront = () => false;
      stopCounting();
      stopShowing();
      stopProposing();
      stay();
      this.payer.giveUp();
      clearTimeout(offering);
      service.leaveCheckout();
    };
  }

  /** The dialog goes once its sale has left the till, whoever has taken it from there. Answers what ends that. */
  leaveWithSale(): () => void {
    const { id } = this.service.sale;
    return when(() => this.service.sale.id !== id, this.leave);
  }

  /** What was typed ends with its sale, and with every change of what is owed. For a checkout that is never closed. Answers what ends it. */
  follow(): () => void {
    return reaction(() => [this.service.sale.id, this.service.totals.left], this.propose, { equals: compareStructural });
  }

  /** Cents. */
  get entered(): number {
    return this.typed === null ? Math.max(0, this.service.totals.left) : Money.yuanToCents(Number(this.typed) || 0);
  }

  /** The amount as it was typed. */
  get text(): string {
    return this.typed ?? Money.display(this.entered);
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

  /** Whether `settle` is what goes on now. */
  get canSettle(): boolean {
    return this.method === 'cash' || this.isCovered;
  }

  /** Cents that a code is charged, or is being charged at the moment. */
  get owed(): number {
    const { totals, payments } = this.service;
    return totals.left + payments.filter(isOpen).reduce((sum, { amount }) => sum + Money.yuanToCents(amount), 0);
  }

  /** Cards are asked at once; cash and codes have a panel of their own. */
  pick(method: CheckoutMethod): void {
    // Also where it stands there already.
    if (method === 'cash') this.decisions += 1;
    if (method === 'member' || method === 'points') void this.payByCard(method);
    else this.choose(method);
  }

  /** Takes the amount that is typed in cash, or ends a sale of which nothing more is owed. */
  async settle(): Promise<void> {
    const { service } = this;
    // The cashier can't have seen what is proposed yet.
    if (service.isPaying || performance.now() - this.restProposedAt < doubleTap) return;
    if (memberOnTheWay(service)) {
      const { text } = this;
      if (!(await this.memberHasCome())) return;
      // The customer has handed over what stood there, whatever is owed by now.
      this.retype(text);
    }
    const { entered } = this;
    if (this.isCovered) return this.end(await completeSale(service));
    if (entered <= 0) return tillMessages.error(S('checkout.enter_amount'));
    return this.end(await payInCash(service, entered));
  }

  async payByCard(way: 'member' | 'points'): Promise<void> {
    const { service, method } = this;
    if (service.isPaying || (memberOnTheWay(service) && !(await this.memberHasCome()))) return;
    this.choose(way);
    const outcome = await (way === 'member' ? payFromBalance(service) : payWithPoints(service));
    // Another way can have been chosen instead.
    await this.end(outcome, this.method === way ? method : this.method);
  }

  /** The key of the balance asks for nobody's card. */
  payByMember(): void {
    const { member } = this.service.sale;
    if (member && member.balance > 0) void this.payByCard('member');
    else tillMessages.center(S('checkout.select_member_or_insufficient'), 'orange');
  }

  /** Answers what went wrong, for the panel that has read the code. */
  async charge(code: string): Promise<string | null> {
    const { kind } = this.read(code);
    if (kind === 'product' || kind === 'label' || kind === 'coupon') return refuseScan(), null;
    const outcome = await this.payByCode(code);
    if (outcome?.state === 'refused') return outcome.message;
    if (outcome?.state === 'noChannel') return S('checkout.payment_channel_not_configured');
    await this.end(outcome);
    return null;
  }

  /** A customer's code pays, whatever was chosen. Goods that come now belong to the next sale. */
  async takeScan(code: string): Promise<void> {
    const { kind } = this.read(code);
    if (this.isCovered || (kind !== 'payment' && kind !== 'memberPayCode')) return refuseScan();
    this.choose('scan');
    await this.end(await this.payByCode(code));
  }

  async selectMember(): Promise<void> {
    const isUndecided = this.undecided();
    if (!(await selectMember(this.service))) return;
    // Where the shop keeps whoever pays by code from the balance, it is only taken when it is asked for.
    if (!this.start.findsPayer || !setting('group_price_no_balance')) this.offerBalance(isUndecided);
  }

  async toggleMember(): Promise<void> {
    if (!this.service.sale.member) await this.selectMember();
    else if (await leaveMember(this.service)) tillMessages.success(S('checkout.member_cleared'));
  }

  clear(): void {
    this.retype('');
  }

  backspace(): void {
    this.retype((this.typed ?? Money.display(this.entered)).slice(0, -1));
  }

  /** Takes "0" to "9", "00" or ".". What can be a scanner's key raises no question. */
  press(key: string, { ofScan = false } = {}): void {
    const before = this.beginsAnew ? '' : (this.typed ?? '');
    const decimals = before.split('.')[1];
    if (key === '.' ? before.includes('.') : decimals !== undefined && decimals.length + key.length > 2) return;
    this.enter(key === '.' ? `${before || '0'}.` : before === '0' ? key : before + key, ofScan);
  }

  /** A whole note, in yuan. */
  pressNote(yuan: number): void {
    this.enter(String(yuan));
  }

  /** So many yuan more than what stands there. */
  pressMore(yuan: number): void {
    this.enter(Money.display(this.entered + Money.yuanToCents(yuan)));
  }

  /** Answers how to bring back what is typed now. */
  remember(): () => void {
    const { typed } = this;
    return () => this.retype(typed);
  }

  private get usualMethod(): CheckoutMethod {
    const { sale, totals } = this.service;
    const paysFromBalance = sale.member !== null && Money.yuanToCents(sale.member.balance) >= totals.left;
    return !paysFromBalance && setting('default_scan_pay_enabled') ? 'scan' : 'cash';
  }

  private read(code: string): ReturnType<typeof readCode> {
    return readCode(code, codeSources(this.service.sale.till));
  }

  private choose(method: CheckoutMethod): void {
    this.wishes += 1;
    this.method = method;
    this.propose();
    this.service.payWith(paymentMethods[method]);
  }

  /** What is owed, whenever that or the way to pay has changed; the next key replaces it. */
  private propose(): void {
    this.retype(null);
  }

  private retype(typed: string | null): void {
    this.typed = typed;
    this.beginsAnew = false;
  }

  private enter(text: string, ofScan = false): void {
    const entered = Money.yuanToCents(Number(text));
    const { totals, sale } = this.service;
    const left = Math.max(0, totals.left);
    if (entered - left <= tillRules[sale.till].mostChange) return this.retype(text);
    if (ofScan) return;
    this.beginsAnew = true;
    void tellTooMuchChange(entered, left, this.takeScan);
  }

  private countDecisions(): () => void {
    const decided = () => {
      const { sale, payments } = this.service;
      const { amount, coupon, rounding } = sale;
      return [sale.id, this.method, this.typed, payments.length || null, amount, coupon?.id ?? null, rounding.by === 'cashier' ? rounding.mode : null];
    };
    // What only ends, as with a former member, was not decided.
    const count = (now: readonly unknown[], before: readonly unknown[]): void => {
      if (now.some((value, index) => value !== null && value !== before[index])) this.decisions += 1;
    };
    return reaction(decided, count, { equals: compareStructural });
  }

  /** To be asked before the checkout does anything by itself: is it in front, and has the cashier decided nothing since now? */
  private undecided(): () => boolean {
    const { decisions } = this;
    return () => this.isInFront() && this.decisions === decisions && !this.service.isPaying;
  }

  private offerBalance(isUndecided: () => boolean): void {
    const { sale, totals } = this.service;
    if (isUndecided() && sale.member && totals.left > 0 && Money.yuanToCents(sale.member.balance) >= totals.left) void this.payByCard('member');
  }

  private async chargeFoundPayer(code: string): Promise<void> {
    const isUndecided = this.undecided();
    const verdict = await this.payer.find(code);
    if (verdict === 'balance') this.offerBalance(isUndecided);
    else if (verdict === 'charge' && isUndecided()) await this.end(await this.payByCode(code));
  }

  /** Whoever was chosen brings other prices: money is taken afterwards. Answers whether it still is: not where nobody came, or another wish did. */
  private async memberHasCome(): Promise<boolean> {
    const { service } = this;
    const { id } = service.sale;
    const wish = ++this.wishes;
    this.decisions += 1;
    const hasCome = await memberOnTheWay(service);
    return hasCome !== false && wish === this.wishes && service.sale.id === id && !service.isPaying;
  }

  private async payByCode(code: string): Promise<PayOutcome | null> {
    const { service } = this;
    if (memberOnTheWay(service) && !(await this.memberHasCome())) return null;
    if (isMemberPayCode(code)) return payByMemberCode(service, code);
    return showPaying(service, { method: methodOfWallet(walletOf(code) ?? 'WECHAT'), place: 'panel' }, () => payByCode(service, code, 'panel'));
  }

  /** Tells how a payment ended. The rest is mostly paid in cash; where nothing was taken, the cashier goes on as before. */
  private async end(outcome: PayOutcome | null, before = this.method): Promise<void> {
    if (outcome && (await conclude(this.service, outcome))) return;
    const isPart = outcome?.state === 'part';
    if (isPart) this.restProposedAt = performance.now();
    const next = isPart ? 'cash' : before;
    if (next !== this.method) this.choose(next);
  }
}
