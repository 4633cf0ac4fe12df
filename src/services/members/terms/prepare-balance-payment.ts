import { database } from '../../../database/database-helper';
import { Member } from '../../../models/member';
import type { MemberLevel } from '../../../models/member-level';
import { debugLog } from '../../../utils/debug-logger';
import { epochSeconds } from '../../../utils/local-time';
import { balanceRefusal, limitPeriod } from './balance-rules';
import { memberOnServer } from '../server-member';
import { traceLimits } from './trace-limits';

export interface BalancePaymentCheck {
  /** As the server has the member now; as the till knows it where the server does not answer. */
  member: Member;
  /** Why the card cannot pay, in words for the cashier. */
  refusal: string | null;
  /** Whether the member has to type a password. A live code of the member's own takes its place. */
  needsPassword: boolean;
}

/** To be asked before a card pays: another till, or the member, may have changed everything since it was looked up. */
export async function prepareBalancePayment(known: Member, level: MemberLevel | null, cents: number): Promise<BalancePaymentCheck> {
  const [record, purchases] = await Promise.all([known.memberNo ? memberOnServer(known.memberNo.trim()).catch(() => null) : null, countPurchases(known, level)]);
  const { balance, principalBalance, giftBalance, status, cardExpiryDate, payPassword, payPasswordEnabled } = record ? Member.fromJson({ ...Member.toJson(known), ...record }) : known;
  const member = { ...known, balance, principalBalance, giftBalance, status, cardExpiryDate, payPassword, payPasswordEnabled };
  traceLimits(member, level, cents, purchases);
  return { member, refusal: balanceRefusal(member, level, cents, purchases), needsPassword: payPasswordEnabled && !!payPassword };
}

/** The member's paid orders of the level's period. A count that fails stops nobody. */
async function countPurchases({ id }: Member, level: MemberLevel | null): Promise<number> {
  if (level?.consumptionLimitEnabled !== 1 || level.dailyFreeTimes <= 0 || id === null) return 0;
  const { start, end } = limitPeriod(level);
  try {
    const [counted] = await database().query<{ count: number }>("SELECT COUNT(*) AS count FROM orders WHERE member_id = ? AND payment_status = 'paid' AND created_at >= ? AND created_at < ?", [id, epochSeconds(start), epochSeconds(end)]);
    return counted?.count ?? 0;
  } catch (error) {
    debugLog(`❌ 获取周期消费次数失败: ${String(error)}`);
    return 0;
  }
}
