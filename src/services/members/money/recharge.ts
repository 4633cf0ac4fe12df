import type { Member } from '../../../models/member';
import type { MemberMove } from '../../../models/member-move';
import { methodOfWallet } from '../../../models/payment-methods';
import type { PendingPayment, Wallet } from '../../../models/payment-record';
import { S } from '../../../l10n/localization-service';
import { shared } from '../../../utils/registry';
import { isMemberPayCode, walletOf } from '../../cart/scanned-code';
import type { Charge } from '../../payments/payment-channel';
import { UnifiedPaymentService } from '../../payments/unified-payment-service';
import { AuthService } from '../../session/auth-service';
import { NetworkManager } from '../../sync/network-manager';
import { blockedReason } from '../card-validity';
import { getMemberByCardNo } from '../member-lookups';
import { moveRules } from './member-moves';
import { takeForMember } from '../take-for-member';

/** What a member puts on the card, in yuan. */
export interface Recharge {
  member: Member;
  amount: number;
  /** Given on top by the shop. */
  bonus: number;
  packageId: number | null;
  packageName?: string;
}

export type RechargeOutcome =
  /** The member with the new balance. */
  | { state: 'done'; member: Member; payment: PendingPayment }
  /** Nothing was taken, or it goes back. */
  | { state: 'refused'; message: string }
  /** Taken, or perhaps taken: it is followed, and credited or given back by itself. */
  | { state: 'open'; payment: PendingPayment };

/** Why no money must be taken for this card, in words for the cashier. */
export function rechargeRefusal(member: Member): string | null {
  const { noCard, offline } = moveRules.recharge.words;
  if (!member.memberNo?.trim()) return S(noCard);
  return blockedReason(member) ?? (shared(NetworkManager).isOnline ? null : S(offline));
}

/** Takes the money, in cash or from the code that the customer shows, and credits it: under one number, however often it is tried. */
export async function recharge(wanted: Recharge, payOrderNo: string, code?: string): Promise<RechargeOutcome> {
  const { member, amount, bonus, packageId, packageName } = wanted;
  const refusal = rechargeRefusal(member);
  if (refusal) return { state: 'refused', message: refusal };
  // Whoever pays a recharge from the card's own balance would earn its gift for nothing.
  if (code && isMemberPayCode(code)) return { state: 'refused', message: S('members.no_balance_for_recharge') };
  const channel = code ? await shared(UnifiedPaymentService).chooseChannel() : null;
  if (code && !channel) return { state: 'refused', message: S('members.channel_missing') };
  const wallet: Wallet | null = code ? (walletOf(code) ?? 'WECHAT') : null;
  const charge: Charge | undefined = code ? { code, wallet, subject: '会员充值' } : undefined;
  const move: MemberMove = { kind: 'recharge', cardNo: member.memberNo!, amount, bonus, packageId, orderNo: null, paidBy: null, remark: packageName ? `套餐: ${packageName}` : null, operatorId: shared(AuthService).operatorNumber };
  const payment = await takeForMember(
    { payOrderNo, amount, method: code ? methodOfWallet(wallet) : 'cash', channel, transactionId: null, sxfUuid: null, memberCardNo: null, pointsUsed: null, wallet, purpose: { kind: 'member', move, waits: 'staff' } },
    'panel',
    charge,
  );
  return outcomeOfRecharge(wanted, payment);
}

export async function outcomeOfRecharge({ member }: Recharge, payment: PendingPayment): Promise<RechargeOutcome> {
  if (payment.status === 'confirmed') {
    const now = await getMemberByCardNo(member.memberNo!);
    return { state: 'done', payment, member: now ? { ...member, balance: now.balance, principalBalance: now.principalBalance, giftBalance: now.giftBalance } : member };
  }
  if (['failed', 'returning', 'cancelled'].includes(payment.status)) return { state: 'refused', message: payment.message || S(moveRules.recharge.words.refused) };
  return { state: 'open', payment };
}
