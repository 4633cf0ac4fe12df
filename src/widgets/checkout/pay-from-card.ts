/*
 * Takes payments from a member's card, either from the balance or with points, and starts a
 * balance payment from a code the member shows. Both kinds run inside one wrapper that holds the
 * dialog guard, makes sure there is a member with a card number, and brings the shown figures up
 * to date afterwards. Inside it, the amount is asked for first, then checked, and only then
 * charged. Null means that nothing was charged and that the cashier has been told whatever there
 * was to tell; an outcome is left for the caller to report.
 */
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { SaleService } from '../../services/cart/sale-service';
import { refreshBalance, showFigures } from '../../services/checkout/card-figures';
import { type PayOutcome, payFor } from '../../services/checkout/pay-sale';
import { paidFromCard } from '../../services/members/terms/paid-from-card';
import { getPointsConfig, pointsRefusal, pointsWorth } from '../../services/members/terms/points-rules';
import { verifyMemberPayCode } from '../../services/members/pay-codes';
import { prepareBalancePayment } from '../../services/members/terms/prepare-balance-payment';
import { Money } from '../../utils/money';
import { OperationGuard } from '../../utils/operation-guard';
import { shared } from '../../utils/registry';
import { sum } from '../../utils/sum';
import { tillMessages } from '../cart/till-messages';
import { BalancePaymentDialog } from '../members/balance-payment-dialog';
import { selectMember, takeMember } from '../members/choose-member';
import { PayPasswordDialog } from '../members/pay-password-dialog';
import { PointsPaymentDialog } from '../members/points-payment-dialog';
import { showMemberOfSale } from '../members/top-up';
import { showPaying, showPreparing } from '../payments/show-paying';
import { ask } from '../shell/layers/navigator';

/** What points have paid of the sale already, in cents. */
const paidWithPoints = ({ payments }: SaleService): number => sum(payments, ({ method, amount }) => (method === 'points' ? Money.yuanToCents(amount) : 0));

/** One dialog of this kind at a time, and never without a member. Null where nothing was taken. */
async function withCard(service: SaleService, pay: (member: Member, cardNo: string) => Promise<PayOutcome | null>): Promise<PayOutcome | null> {
  // The guard is shared, so a second press while a dialog is open returns null at once. From here
  // on each way out passes through finally, or no further dialog could open.
  const guard = shared(OperationGuard);
  if (!guard.tryAcquireDialog()) return null;
  try {
    if (!service.sale.member && !(await selectMember(service))) return null;
    // Read again after the selection, since selectMember changes the sale and not a local value.
    const { member } = service.sale;
    if (!member) return null;
    const cardNo = member.memberNo?.trim();
    if (!cardNo) return tillMessages.error(S('members.pay_no_card')), null;
    const outcome = await pay(member, cardNo);
    // Awaited, so that the card's figures are refreshed before the caller reports the part
    // payment; after a refusal the refresh runs on its own and does not delay the message.
    if (outcome?.state === 'part') await showFigures(service);
    // Another till may have taken what is still shown here.
    if (outcome?.state === 'refused') void refreshBalance(service);
    return outcome;
  } finally {
    guard.releaseDialog();
  }
}

/** Asks for an amount, and for the member's password where it is needed, and takes it from the balance. */
export const payFromBalance = (service: SaleService, { codeShown = false } = {}): Promise<PayOutcome | null> =>
  withCard(service, async (member, memberCardNo) => {
    const { level } = service.sale;
    // Cannot be dismissed by accident. What the card has paid already is fetched before the dialog
    // opens, and the member can be topped up from within it.
    const cents = await ask(BalancePaymentDialog, { member, level, owed: service.totals.left, paid: await paidFromCard(service.payments), recharge: (card: Member) => showMemberOfSale(service, card) }, { dismissible: false });
    if (!cents) return null;
    // Checks the amount before any password is asked for. The member that comes back, not the one
    // captured earlier, supplies the name and password for the next step.
    const { member: now, refusal, needsPassword } = await showPreparing({ method: 'balance', place: 'checkout', cents }, () => prepareBalancePayment(member, level, cents));
    if (refusal) {
      tillMessages.error(refusal);
      void refreshBalance(service);
      return null;
    }
    const password = { memberName: now.name, payPassword: now.payPassword ?? '', amount: Money.centsToYuan(cents) };
    // A code shown by the member replaces the password, even where one would be needed. Giving up
    // the password dialog charges nothing.
    if (needsPassword && !codeShown && !(await ask(PayPasswordDialog, password, { dismissible: false }))) return null;
    return showPaying(service, { method: 'balance', place: 'checkout', cents }, () => payFor(service, { method: 'balance', cents, memberCardNo }));
  });

/** A live code of the member's own stands for card and password. */
export async function payByMemberCode(service: SaleService, code: string): Promise<PayOutcome | null> {
  const { id } = service.sale;
  // A failed request becomes null and is then treated like a code that was turned down, with the
  // general message.
  const verified = await showPreparing({ method: 'balance', place: 'checkout', cents: service.totals.left }, () => verifyMemberPayCode(code)).catch(() => null);
  // It was paid otherwise meanwhile: the next customer's goods are none of this member's.
  if (service.sale.id !== id) return null;
  if (!verified?.success) return { state: 'refused', message: verified?.message || S('checkout.member_code_verify_failed') };
  const { member } = verified;
  // The member must be on the sale before payFromBalance runs, because withCard takes the member
  // from there and would otherwise ask for one.
  if (!(await takeMember(service, member, 'memberFollows'))) return null;
  if (member.balance > 0) return payFromBalance(service, { codeShown: true });
  tillMessages.center(S('checkout.member_without_balance', { name: member.name }), 'orange');
  return null;
}

/**
 * Charges the sale with points. The terms are loaded first, then the cashier enters the points,
 * and the entry is checked against the terms again before the charge.
 */
export const payWithPoints = (service: SaleService): Promise<PayOutcome | null> =>
  withCard(service, async (member, memberCardNo) => {
    const config = await getPointsConfig();
    // Read once, so that the dialog, the check after it and the cap on the amount work with the
    // same figures.
    const [owed, paid] = [service.totals.left, paidWithPoints(service)];
    // Asks about a single point merely to get the wording of the refusal; without one, a general
    // text is shown.
    if (!config?.redeemEnabled) return tillMessages.error(pointsRefusal(config, 1, owed, paid) ?? S('members.points_off')), null;
    const pointsUsed = await ask(PointsPaymentDialog, { member, level: service.sale.level, config, owed, paid });
    if (!pointsUsed) return null;
    const refusal = pointsRefusal(config, pointsUsed, owed, paid);
    if (refusal) return tillMessages.error(refusal), null;
    // Points never pay more than is owed: if 1000 cents are left and the points are worth 1200,
    // 1000 are charged.
    const cents = Math.min(owed, pointsWorth(config, pointsUsed));
    return showPaying(service, { method: 'points', place: 'checkout', cents }, () => payFor(service, { method: 'points', cents, memberCardNo, pointsUsed }));
  });
