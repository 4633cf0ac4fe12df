import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import type { MemberMove } from '../../../models/member-move';
import { Money } from '../../../utils/money';
import { isOpen } from '../../payments/open-payments';
import { figuresOf, newMoveNo } from './member-figures';
import { memberOnServer } from '../server-member';
import { takeForMember } from '../take-for-member';

type Correction = Extract<MemberMove['kind'], 'adjustPrincipal' | 'adjustGift' | 'adjustPoints'>;

export interface AdjustmentResult {
  success: boolean;
  /** For the user. */
  message: string;
  /** Nobody knows yet: the till goes on trying, and what was received for it stays in the drawer. */
  isUndecided?: boolean;
}

/** What is corrected, as the messages and the log speak of it. */
const corrections: Readonly<Record<Correction, { part: 'principal' | 'gift' | 'points'; done: TextKey; now: TextKey }>> = {
  adjustPrincipal: { part: 'principal', done: 'members.principal_adjusted', now: 'members.principal_now' },
  adjustGift: { part: 'gift', done: 'members.gift_adjusted', now: 'members.gift_now' },
  adjustPoints: { part: 'points', done: 'members.points_adjusted', now: 'members.points_now' },
};

// Staff correct a member's figures by hand; the change is negative where something is taken away.
export const adjustPrincipalBalance = (amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustPrincipal', amount, cardNo, remark);
export const adjustGiftBalance = (amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustGift', amount, cardNo, remark);
export const adjustPoints = (points: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustPoints', points, cardNo, remark);

async function correct(kind: Correction, amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> {
  const { part, done, now: withFigure } = corrections[kind];
  const move: MemberMove = { kind, cardNo, amount, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark };
  const free = { amount: 0, method: 'cash', channel: null, transactionId: null, sxfUuid: null, pointsUsed: null } as const;
  const payment = await takeForMember({ ...free, payOrderNo: newMoveNo('TZ'), memberCardNo: cardNo, purpose: { kind: 'member', move, waits: 'staff' } }, 'till');
  const { status, message } = payment;
  if (status === 'confirmed') return { success: true, message: S(done) };
  // Nobody knows yet whether it was done: the server's own figure keeps staff from doing it twice.
  const now = status === 'paid' && (await memberOnServer(cardNo.trim()).catch(() => null));
  const isUndecided = isOpen(payment) || status === 'paid';
  if (!now) return { success: false, message, isUndecided };
  const figure = figuresOf(now)[part];
  return { success: false, message: S(withFigure, { message, figure: part === 'points' ? figure.toFixed(0) : Money.format(figure) }), isUndecided };
}
