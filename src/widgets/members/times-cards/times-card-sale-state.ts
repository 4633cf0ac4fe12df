/*
 * Sells one times card at a time to one member. confirm() carries out the choice made in the
 * dialog and charge() a code that was shown; both pass through once(), which admits a single sale.
 * A payment from the balance goes through payFromBalance() first, and whatever isn't refused or
 * given up ends in take(), which makes the purchase. Refusals travel back as an Ending: confirm()
 * writes them to `error`, while charge() hands them to its caller.
 */
import { makeAutoObservable, observableRef } from 'mobx';
import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { methodOfWallet } from '../../../models/payment-methods';
import type { TimesCardTemplate } from '../../../models/times-card-template';
import { isMemberPayCode, walletOf } from '../../../services/cart/scanned-code';
import { newMoveNo } from '../../../services/members/money/member-figures';
import { verifyMemberPayCode } from '../../../services/members/pay-codes';
import { outcomeOfPurchase, prepareBalanceFor, type TimesCardPurchase } from '../../../services/members/times-cards/purchase-times-card';
import { TimesCardConsumptionService } from '../../../services/members/times-cards/times-card-consumption-service';
import { TtsService } from '../../../services/voice/tts-service';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { showPreparing } from '../../payments/show-paying';
import { showTaking } from '../../payments/show-taking';
import { ask } from '../../shell/layers/navigator';
import { MessageBar } from '../../shell/messages/message-bar';
import { PayPasswordDialog } from '../pay-password-dialog';

type Method = TimesCardPurchase['method'];

/** How a sale ended: "open" once it is followed with nobody waiting, null where it did not begin. */
type Ending = 'done' | 'open' | { refusal: string } | null;

/** Which card a member buys, and how it is paid. */
export class TimesCardSaleState {
  template: TimesCardTemplate | null = null;
  method: Method = 'balance';
  /** Why it was not sold, as it stands in the dialog. */
  error: string | null = null;
  /** What the customer is about to pay by code. */
  scanning: TimesCardTemplate | null = null;
  /**
   * Held by once() for the whole sale, including the time spent on the password and the payment.
   */
  isBusy = false;

  constructor(readonly member: Member) {
    // Templates are observed by reference: putting another one in place is noticed, a change
    // inside one is not. autoBind lets the methods be passed on as plain callbacks.
    makeAutoObservable(this, { member: false, template: observableRef, scanning: observableRef }, { deep: false, autoBind: true });
  }

  choose(template: TimesCardTemplate): void {
    this.template = template;
  }

  payWith(method: Method): void {
    this.method = method;
    this.error = null;
  }

  leaveScan(): void {
    this.scanning = null;
  }

  /** Answers whether nobody has to stay for it: the card is sold, or its payment is followed. */
  async confirm(): Promise<boolean> {
    const { template, method } = this;
    // once() tests isBusy too, but only after this method would have cleared `error` or set
    // `scanning` in the middle of a running sale.
    if (!template || this.isBusy) return false;
    this.error = null;
    // Nothing is sold yet: the code arrives later through charge(). A card with a price of 0 needs
    // no code and goes on to take() with the method 'scan'.
    if (method === 'scan' && template.salePrice > 0) {
      this.scanning = template;
      return false;
    }
    const ending = await this.once(() => (method === 'balance' ? this.payFromBalance(template) : this.take(template, method)));
    // typeof null is 'object' as well, hence the first test. A sale that didn't begin leaves no
    // error and answers false.
    if (ending && typeof ending === 'object') this.error = ending.refusal;
    return ending === 'done' || ending === 'open';
  }

  /** A code that the customer shows: of a wallet, or of the member's own card. */
  async charge(template: TimesCardTemplate, code: string): Promise<Ending> {
    return this.once(() => (isMemberPayCode(code) ? this.payByMemberCode(template, code) : this.take(template, 'scan', code)));
  }

  private async once(sell: () => Promise<Ending>): Promise<Ending> {
    // No await stands between this test and the next line, so two calls can't both get past it.
    if (this.isBusy) return null;
    this.isBusy = true;
    try {
      return await sell();
    } finally {
      // Also runs when the sale throws; otherwise isBusy would stay set and block later sales.
      this.isBusy = false;
    }
  }

  private async payByMemberCode(template: TimesCardTemplate, code: string): Promise<Ending> {
    const verified = await verifyMemberPayCode(code);
    if (!verified.success) return { refusal: verified.message };
    // The card goes to this.member, so a valid code of somebody else is refused before any balance
    // is prepared.
    if (verified.member.memberNo !== this.member.memberNo) return { refusal: S('times_cards.other_code', { name: verified.member.name }) };
    return this.payFromBalance(template, { codeShown: true });
  }

  private async payFromBalance(template: TimesCardTemplate, { codeShown = false } = {}): Promise<Ending> {
    const cents = Money.yuanToCents(template.salePrice);
    if (cents > 0) {
      // A free card skips this block, password included. The member answered here only serves the
      // password question; take() still buys for this.member.
      const { member, refusal, needsPassword } = await showPreparing({ method: 'balance', place: 'panel', cents }, () => prepareBalanceFor(this.member, cents));
      if (refusal !== null) return { refusal };
      const password = { memberName: member.name, payPassword: member.payPassword ?? '', amount: template.salePrice };
      // A code that was just verified stands in for the password. Giving up the question ends in
      // null, so no refusal is shown.
      if (needsPassword && !codeShown && !(await ask(PayPasswordDialog, password, { dismissible: false }))) return null;
    }
    return this.take(template, 'balance');
  }

  /** The cashier hears how it ended, whether the dialog is still there or not. */
  private async take(template: TimesCardTemplate, method: Method, code?: string): Promise<Ending> {
    const payOrderNo = newMoveNo('TC');
    // `expected` is for the display and the voice, while the purchase keeps the plain method. With
    // the code 134567890123456781 from the test, the voice gets 'wechat' and purchase.method
    // remains 'scan'.
    const expected = method === 'scan' ? methodOfWallet(walletOf(code ?? '')) : method;
    const purchase = { member: this.member, template, method, code };
    const outcome = await showTaking(
      { payOrderNo, method: expected, cents: Money.yuanToCents(template.salePrice) },
      () => shared(TimesCardConsumptionService).purchaseTimesCard(purchase, payOrderNo),
      async (payment) => outcomeOfPurchase(payment),
    );
    if (outcome?.state === 'refused') return { refusal: outcome.message };
    // Whatever is neither refused nor done, a missing outcome included, counts as under way. It
    // ends as 'open', for which confirm() answers true.
    const isDone = outcome?.state === 'done';
    if (isDone && code) void shared(TtsService).speakCheckoutSuccess(expected, template.salePrice);
    MessageBar.show(isDone ? S('times_cards.bought_name', { name: template.cardName }) : S('times_cards.under_way'), { kind: isDone ? 'success' : 'warning' });
    return isDone ? 'done' : 'open';
  }
}
