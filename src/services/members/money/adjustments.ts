import type { MemberMove } from '../../../models/member-move';
import { Money } from '../../../utils/money';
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
const corrections: Readonly<Record<Correction, { done: string; part: 'principal' | 'gift' | 'points'; name: string }>> = {
  adjustPrincipal: { done: '本金调整成功', part: 'principal', name: '当前本金: ¥' },
  adjustGift: { done: '赠送调整成功', part: 'gift', name: '当前赠送: ¥' },
  adjustPoints: { done: '积分调整成功', part: 'points', name: '当前积分: ' },
};

// Staff correct a member's figures by hand; the change is negative where something is taken away.
export const adjustPrincipalBalance = (amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustPrincipal', amount, cardNo, remark);
export const adjustGiftBalance = (amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustGift', amount, cardNo, remark);
export const adjustPoints = (points: number, cardNo: string, remark: string): Promise<AdjustmentResult> => correct('adjustPoints', points, cardNo, remark);

async function correct(kind: Correction, amount: number, cardNo: string, remark: string): Promise<AdjustmentResult> {
  const { done, part, name } = corrections[kind];
  const move: MemberMove = { kind, cardNo, amount, bonus: 0, packageId: null, orderNo: null, paidBy: null, remark };
  const free = { amount: 0, method: 'cash', channel: null, transactionId: null, sxfUuid: null, pointsUsed: null } as const;
  const { status, message } = await takeForMember({ ...free, payOrderNo: newMoveNo('TZ'), memberCardNo: cardNo, purpose: { kind: 'member', move } }, 'till');
  if (status === 'confirmed') return { success: true, message: done };
  // Nobody knows yet whether it was done: the server's own figure keeps staff from doing it twice.
  const now = status === 'paid' && (await memberOnServer(cardNo.trim()).catch(() => null));
  if (!now) return { success: false, message };
  const figure = figuresOf(now)[part];
  return { success: false, message: `${message}（${name}${part === 'points' ? figure.toFixed(0) : Money.format(figure)}）` };
}
