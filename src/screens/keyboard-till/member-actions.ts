import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import { payFor, type PayOutcome } from '../../services/checkout/pay-sale';
import { balanceLimits } from '../../services/members/terms/balance-rules';
import { MemberService } from '../../services/members/member-service';
import { prepareBalancePayment } from '../../services/members/terms/prepare-balance-payment';
import { PermissionService } from '../../services/session/permission-service';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { lookUpsOf } from '../../widgets/cart/look-ups';
import { tillMessages } from '../../widgets/cart/till-messages';
import { conclude } from '../../widgets/checkout/conclude';
import { payFromBalance } from '../../widgets/checkout/pay-from-card';
import { MemberInfoDialog } from '../../widgets/keyboard-till/member-info-dialog';
import { MemberSearchDialog } from '../../widgets/keyboard-till/member-search-dialog';
import { leaveMember, takeCodeOwner, takeMember } from '../../widgets/members/choose-member';
import { MemberPayCodeDialog } from '../../widgets/members/member-pay-code-dialog';
import { showPaying } from '../../widgets/payments/show-paying';
import { ask } from '../../widgets/shell/layers/navigator';
import type { KeyboardTillState } from './keyboard-till-state';

/** One key for both: finds a member, or takes off the one who is there. */
export async function toggleMember(state: KeyboardTillState): Promise<void> {
  if (state.member) return clearMember(state);
  if (!shared(PermissionService).hasPosPermission('cashier', 'member_sale')) return tillMessages.noPermission('会员销售');
  const member = await ask(MemberSearchDialog, {});
  if (member && (await takeMember(state.service, member))) tillMessages.center(S('keyboard.member_in', { name: member.name }), 'green');
}

export async function showMember(state: KeyboardTillState): Promise<void> {
  const { member } = state;
  if (member && (await ask(MemberInfoDialog, { member })) === 'clear') await clearMember(state);
}

async function clearMember(state: KeyboardTillState): Promise<void> {
  state.payer = null;
  if (!state.service.sale.member || (await leaveMember(state.service))) tillMessages.center(S('keyboard.member_cleared'), 'green');
}

/** A member who shows a live code is on the sale, and can pay it from the balance at once. */
export async function takeMemberCode(state: KeyboardTillState, code: string): Promise<void> {
  const { service } = state;
  const { id } = service.sale;
  const { during, whenReady, whenFree } = lookUpsOf(service);
  const member = await during(takeCodeOwner(service, code, (reason) => tillMessages.center(reason || S('keyboard.pay_code_failed'), 'red')));
  if (!member) return;
  await whenReady();
  const greet = (): void => tillMessages.center(S('keyboard.member_welcome', { name: member.name, balance: Money.format(member.balance) }), 'green');
  const maySell = shared(PermissionService).hasPosPermission('cashier', 'process_sale');
  if (!maySell || service.isEmpty || service.totals.left <= 0) return greet();

  const offer = async (): Promise<number> => {
    const cents = service.totals.left;
    if (service.sale.id !== id || cents <= 0) return 0;
    return (await ask(MemberPayCodeDialog, { member, amount: cents }, { dismissible: false })) === 'balance' ? cents : 0;
  };
  const cents = await whenFree(offer);
  if (!cents) return;
  if (balanceLimits(member, service.sale.level, cents).most >= cents) return payAll(state, member, cents);
  // The level lets the card pay a part: how much is asked, and the rest is paid at the checkout.
  const outcome = await payFromBalance(service, { codeShown: true });
  if (outcome) await conclude(service, outcome);
}

/** The whole sale, as it was offered. Nothing can be added meanwhile: the payment's dialog takes all keys. */
async function payAll(state: KeyboardTillState, member: Member, cents: number): Promise<void> {
  const { service } = state;
  const { memberNo: memberCardNo } = member;
  const pay = async (): Promise<PayOutcome> => {
    const { refusal } = await prepareBalancePayment(member, service.sale.level, cents);
    if (refusal) return { state: 'refused', message: refusal };
    return payFor(service, { method: 'balance', cents, memberCardNo, prefix: 'KB', place: 'till' });
  };
  const outcome = await showPaying(service, { method: 'balance', place: 'till', cents }, pay);
  if (outcome.state === 'refused') return tillMessages.center(outcome.message || S('keyboard.balance_failed'), 'red');
  if (outcome.state !== 'settled') return void (await conclude(service, outcome));
  const now = memberCardNo ? await shared(MemberService).getMemberByCardNo(memberCardNo) : null;
  const balance = now?.balance ?? Money.centsToYuan(Money.yuanToCents(member.balance) - cents);
  if (service.isEmpty) state.payer = { ...member, balance };
  tillMessages.center(S('keyboard.balance_paid', { amount: Money.display(cents), balance: Money.format(balance) }), 'green');
}
