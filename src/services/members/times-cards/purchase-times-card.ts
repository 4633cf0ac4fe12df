import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { methodOfWallet } from '../../../models/payment-methods';
import type { PendingPayment, TimesCardSale } from '../../../models/payment-record';
import type { TimesCardTemplate } from '../../../models/times-card-template';
import { localTimeText } from '../../../utils/local-time';
import { Money } from '../../../utils/money';
import { shared } from '../../../utils/registry';
import { walletOf } from '../../cart/scanned-code';
import { UnifiedPaymentService } from '../../payments/unified-payment-service';
import { isKnownToServer } from '../../sync/known-to-server';
import { NetworkManager } from '../../sync/network-manager';
import { takeForMember } from '../take-for-member';
import { balanceLimits } from '../terms/balance-rules';
import { MemberLevelService } from '../terms/member-level-service';
import { prepareBalancePayment } from '../terms/prepare-balance-payment';

export interface TimesCardPurchase {
  member: Member;
  template: TimesCardTemplate;
  method: 'balance' | 'cash' | 'other' | 'scan';
  /** That the customer shows, for "scan". */
  code?: string;
}

export type PurchaseOutcome =
  | { state: 'done' }
  /** Nothing was taken, or it goes back. */
  | { state: 'refused'; message: string }
  /** Taken, or perhaps taken: it is followed, and becomes a card or goes back by itself. */
  | { state: 'open'; payment: PendingPayment };

/** Why no money must be taken for this card now, in words for the cashier. */
async function purchaseRefusal({ id: memberId }: Member, { id: templateId }: TimesCardTemplate): Promise<string | null> {
  if (!shared(NetworkManager).isOnline) return S('times_cards.sale_offline');
  const isKnown = await isKnownToServer([{ table: 'member_times_card_config', id: templateId }, { table: 'members', id: memberId }]);
  return isKnown ? null : S('times_cards.not_uploaded');
}

/** Whether the member's balance pays for a card, by what the server says of it now, and whether the member has to type the password. */
export async function prepareBalanceFor(known: Member, cents: number): Promise<{ member: Member; needsPassword: boolean; refusal: string | null }> {
  const level = known.levelId ? await shared(MemberLevelService).getMemberLevelById(known.levelId) : null;
  const { member, refusal, needsPassword } = await prepareBalancePayment(known, level, cents);
  const { most, single } = balanceLimits(member, level, cents);
  const tooLittle = (): string => {
    if (Money.yuanToCents(member.balance) < cents) return S('times_cards.balance_too_low', { balance: Money.format(member.balance) });
    return S(single === most ? 'dialogs.balance_payment.single_limit' : 'dialogs.balance_payment.share_limit', { amount: Money.display(most) });
  };
  return { member, needsPassword, refusal: refusal ?? (member.memberNo?.trim() ? (most < cents ? tooLittle() : null) : S('members.pay_no_card')) };
}

/** Takes the money and has the server make the card: all under one number, which is the card's own. */
export async function purchaseTimesCard({ member, template, method, code }: TimesCardPurchase, payOrderNo: string): Promise<PurchaseOutcome> {
  const refusal = await purchaseRefusal(member, template);
  if (refusal !== null) return { state: 'refused', message: refusal };
  const amount = template.salePrice;
  const wallet = code ? (walletOf(code) ?? 'WECHAT') : null;
  const channel = code ? await shared(UnifiedPaymentService).chooseChannel() : null;
  if (code && !channel) return { state: 'refused', message: S('members.channel_missing') };
  const payment = await takeForMember(
    {
      payOrderNo,
      amount,
      // What costs nothing is nobody's to charge.
      method: amount <= 0 ? 'cash' : method === 'scan' ? methodOfWallet(wallet) : method,
      channel,
      transactionId: null,
      sxfUuid: null,
      memberCardNo: method === 'balance' ? member.memberNo : null,
      pointsUsed: null,
      wallet,
      purpose: { kind: 'timesCard', sale: saleOf(member, template) },
    },
    'panel',
    code ? { code, wallet, subject: template.cardName } : undefined,
  );
  return outcomeOfPurchase(payment);
}

export function outcomeOfPurchase(payment: PendingPayment): PurchaseOutcome {
  const { status, message } = payment;
  if (status === 'confirmed') return { state: 'done' };
  return ['failed', 'returning', 'cancelled'].includes(status) ? { state: 'refused', message: message || S('times_cards.sale_refused') } : { state: 'open', payment };
}

function saleOf({ id, memberNo }: Member, template: TimesCardTemplate): TimesCardSale {
  const { totalTimes, bonusTimes, validityType, validityDays } = template;
  const now = new Date();
  const expiresAt = validityType === 'from_purchase' && validityDays && validityDays > 0 ? localTimeText(new Date(now.getTime() + validityDays * 86_400_000)) : null;
  return { memberId: id!, memberNo, templateId: template.id!, cardName: template.cardName, times: totalTimes + bonusTimes, soldAt: localTimeText(now), expiresAt, askedAt: null };
}
