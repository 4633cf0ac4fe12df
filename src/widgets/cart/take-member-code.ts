/*
 * Puts a member on the sale from a live code or from a phone or card number, and can take payment
 * from that member's balance. takeMemberCode looks up the code's owner, waits for other look-ups,
 * and then offers the balance; an accepted amount goes to payAll if the card covers it, or else
 * through payFromBalance. takeMemberNumber tries a known member first, then goods, and signs
 * somebody up last. Both note the sale's id before they wait and compare it afterwards, as another
 * sale may have begun. Amounts to pay are in cents, members' balances in yuan.
 */
import { when } from 'mobx';
import { S } from '../../l10n/localization-service';
import type { Member } from '../../models/member';
import type { Till } from '../../models/sale';
import { codeSources } from '../../services/cart/code-sources';
import { readGoods, type ScannedCode } from '../../services/cart/scanned-code';
import { tillRules } from '../../services/cart/till-rules';
import { payFor, type PayOutcome } from '../../services/checkout/pay-sale';
import { findMembers } from '../../services/members/find-members';
import { MemberService } from '../../services/members/member-service';
import { addMember } from '../../services/members/new-member';
import { balanceLimits } from '../../services/members/terms/balance-rules';
import { paidFromCard } from '../../services/members/terms/paid-from-card';
import { prepareBalancePayment } from '../../services/members/terms/prepare-balance-payment';
import { nameOffSale } from '../../services/products/product-lookups';
import { welcomeAloud } from '../../services/voice/till-voice';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { conclude } from '../checkout/conclude';
import { payFromBalance } from '../checkout/pay-from-card';
import { takeCodeOwner, takeMember } from '../members/choose-member';
import { MemberPayCodeDialog } from '../members/member-pay-code-dialog';
import { showPaying } from '../payments/show-paying';
import { navigator } from '../shell/layers/navigator';
import { speak } from '../wholesale/voice';
import type { Counter } from './counter';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

interface Words {
  refuse: (reason: string) => void;
  greet: (member: Member) => void;
}

const byTouch: Words = {
  // An empty reason counts as none, so the general text for an invalid code takes its place inside
  // the sentence.
  refuse: (reason) => tillMessages.center(S('cashier.member_code_refused', { reason: reason || S('cashier.member_code_invalid') }), 'orange'),
  greet: ({ name, balance, points }) => tillMessages.center(S('cashier.member_greeting', { name, balance: balance.toFixed(2), points: points.toFixed(1) }), 'green'),
};

/** Each till says it in its own way. */
const words: Readonly<Record<Till, Words>> = {
  touch: byTouch,
  keyboard: {
    refuse: (reason) => tillMessages.center(reason || S('keyboard.pay_code_failed'), 'red'),
    greet: ({ name, balance }) => tillMessages.center(S('keyboard.member_welcome', { name, balance: Money.format(balance) }), 'green'),
  },
  wholesale: {
    ...byTouch,
    // Has to stand after the spread, or the refusal by touch would replace it; greet stays as
    // byTouch has it.
    refuse: (reason) => {
      speak(reason || '会员付款码无效');
      byTouch.refuse(reason);
    },
  },
};

/** A member who shows a live code is on the sale, and can pay it from the balance at once, where the till offers that. */
export async function takeMemberCode(counter: Counter, code: string): Promise<void> {
  const { service } = counter;
  // Read before the first wait: the id is what offer later compares with the sale then at the
  // till.
  const { id, till } = service.sale;
  const { refuse, greet: show } = words[till];
  const greet = (member: Member): void => {
    show(member);
    welcomeAloud(service, member.name);
  };
  const { during, whenReady, whenFree } = lookUpsOf(service);
  // A failed look-up is told in red and leaves member undefined, so the next line ends the work as
  // it does for a code without an owner.
  const member = await during(takeCodeOwner(service, code, refuse), 'member').catch(() => tillMessages.center(S('cashier.member_code_unchecked'), 'red'));
  if (!member) return;
  if (!tillRules[till].offersBalance) return greet(member);
  await whenReady();
  // Checked after the wait, because the cart and the amount left can change during it. With
  // nothing left to pay the member is still greeted.
  if (!service.isAllowed('pay') || service.isEmpty || service.totals.left <= 0) return greet(member);

  // Gives the cents that the member agreed to pay, or 0. whenFree may run it later, so the sale,
  // the payment state and the amount are all read again here.
  const offer = async (): Promise<number> => {
    const cents = service.totals.left;
    if (service.sale.id !== id || service.isPaying || cents <= 0) return 0;
    const dialog = navigator().openDialog(MemberPayCodeDialog, { member, amount: cents }, { dismissible: false });
    // A payment code can have paid meanwhile.
    const stopFollowing = when(() => service.sale.id !== id, () => dialog.close());
    // Stops the reaction however the dialog ends, so that a later change of sale doesn't try to
    // close it again.
    const answer = await dialog.result.finally(stopFollowing);
    return answer === 'balance' ? cents : 0;
  };
  const cents = await whenFree(offer);
  if (!cents) return;
  // With 5000 cents agreed, a limit of 5000 or more pays everything here; a limit of 3000 goes on
  // to the part payment below.
  if (balanceLimits(member, service.sale.level, cents, await paidFromCard(service.payments)).most >= cents) return payAll(counter, member, cents);
  // The level lets the card pay a part: how much is asked, and the rest is paid at the checkout.
  const outcome = await payFromBalance(service, { codeShown: true });
  if (outcome) await conclude(service, outcome);
}

/** The whole sale, as it was offered. Nothing can be added meanwhile: the payment's dialog takes all keys. */
async function payAll({ service, showPayer }: Counter, member: Member, cents: number): Promise<void> {
  const { memberNo: memberCardNo } = member;
  // A refusal while preparing becomes an ordinary refused outcome, and payFor is not called: one
  // branch below tells both kinds of refusal.
  const pay = async (): Promise<PayOutcome> => {
    const { refusal } = await prepareBalancePayment(member, service.sale.level, cents);
    if (refusal) return { state: 'refused', message: refusal };
    return payFor(service, { method: 'balance', cents, memberCardNo, prefix: 'KB', place: 'till' });
  };
  const outcome = await showPaying(service, { method: 'balance', place: 'till', cents }, pay);
  if (outcome.state === 'refused') return tillMessages.center(outcome.message || S('keyboard.balance_failed'), 'red');
  // Any outcome that is neither refused nor settled is left to conclude; the lines below can rely
  // on a settled payment.
  if (outcome.state !== 'settled') return void (await conclude(service, outcome));
  const now = memberCardNo ? await shared(MemberService).getMemberByCardNo(memberCardNo) : null;
  // Without a fresh record the new balance is worked out in whole cents: 50.00 yuan less 1200
  // cents is 5000 - 1200 = 3800, so 38.00. A fresh balance of 0 is kept, as ?? replaces just null
  // and undefined.
  const balance = now?.balance ?? Money.centsToYuan(Money.yuanToCents(member.balance) - cents);
  // The old record is copied with the new balance. Where goods are in the cart again, the payer is
  // not shown.
  if (service.isEmpty) showPayer?.({ ...member, balance });
  tillMessages.center(S('keyboard.balance_paid', { amount: Money.display(cents), balance: Money.format(balance) }), 'green');
}

/** A mobile number or a card's, unless it is the code of goods; whoever is not known yet becomes a member. */
export async function takeMemberNumber({ service }: Counter, code: string, byPhone: boolean, sell: (goods: ScannedCode) => Promise<void>): Promise<void> {
  const { id, till } = service.sale;
  const members = shared(MemberService);
  const find = (): Promise<Member | null> => (byPhone ? members.getMemberByPhone(code) : members.getMemberByCardNo(code));
  /** Whoever is known by now is on the sale that the code was shown for, and on no later one. */
  const welcome = async (member: Member, message: string, isNew = false): Promise<void> => {
    // The id is compared first, so takeMember isn't called for a later sale; where it takes
    // nobody, no greeting follows.
    if (service.sale.id !== id || !(await takeMember(service, member))) return;
    tillMessages.center(message, isNew ? 'blue' : 'green');
    welcomeAloud(service, member.name, isNew);
  };
  const greet = (member: Member): Promise<void> => welcome(member, S('cashier.welcome_member', { name: member.name, balance: member.balance.toFixed(2) }));
  const join = async (): Promise<void> => {
    // Drops the first seven digits of a phone number: eleven digits that end in 1234 give 会员1234.
    // A card number is used whole.
    const name = `会员${byPhone ? code.slice(7) : code}`;
    const refused = await addMember({ name, phone: byPhone ? code : '', memberNo: byPhone ? '' : code });
    // Another till may have added the same member a moment ago.
    const there = refused && (await findMembers(code)).members.find(({ phone, memberNo }) => (byPhone ? phone : memberNo) === code);
    // A refused sign-up is no failure if a member with exactly this number is found: that member
    // is greeted as a known one.
    if (there) return greet(there);
    if (refused) return tillMessages.center(`${S('cashier.create_member_failed')}: ${refused}`, 'red');
    // addMember gives back just a reason for refusal, so the new member's record has to be looked
    // up before it can go on the sale.
    const created = await find();
    if (created) await welcome(created, S('cashier.new_member_created', { name }), true);
  };
  const { during } = lookUpsOf(service);
  const known = await during(find());
  if (known) return greet(known);
  const goods = readGoods(code, codeSources(till));
  // Goods come before a sign-up, or a product's barcode could become a member's number. Names off
  // sale are asked for only when the code reads as unknown.
  if (goods.kind !== 'unknown' || (await during(nameOffSale(code))) !== null) return sell(goods);
  await during(join(), 'member');
}
