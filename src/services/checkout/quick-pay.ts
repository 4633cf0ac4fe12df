import { Member } from '../../models/member';
import { shared } from '../../utils/registry';
import { chooseMember } from '../cart/choose-member';
import type { SaleService } from '../cart/sale-service';
import { walletOf } from '../cart/scanned-code';
import { balanceLimits } from '../members/terms/balance-rules';
import { MemberService } from '../members/member-service';
import { refreshMembersFromCloud } from '../members/server-member';
import { paidFromCard } from '../members/terms/paid-from-card';
import { prepareBalancePayment } from '../members/terms/prepare-balance-payment';
import { PayerOpenidService } from '../payments/payer-openid-service';
import { AuthService } from '../session/auth-service';
import { setting } from '../shell/stored-settings';

/**
 * Who owns a WeChat payment code, with the balance and the terms as the server has them; null where nobody can say.
 * `fetches`: also one whom this till does not know yet; throws where it can't be found out on which terms such a member buys.
 */
export async function memberBehindCode(code: string, { timeout, fetches = false }: { timeout?: number; fetches?: boolean } = {}): Promise<Member | null> {
  const merchantId = shared(AuthService).currentMerchantId;
  if (walletOf(code) !== 'WECHAT' || merchantId === null) return null;
  const { member } = await shared(PayerOpenidService).getOpenidByAuthCode(code, String(merchantId), { timeout });
  if (!member?.memberNo) return null;
  const { memberNo, balance } = member;
  const find = (): Promise<Member | null> => shared(MemberService).getMemberByCardNo(memberNo);
  const known = (await find()) ?? (fetches ? await fetchPayer(member, find) : null);
  return known && { ...(setting('group_price_enabled') ? Member.judgedLike(known, member) : known), balance };
}

/** The server's whole record; where it gives none, what it said of the code's owner has to do. */
async function fetchPayer(told: Member, find: () => Promise<Member | null>): Promise<Member | null> {
  if (await refreshMembersFromCloud(told.memberNo!)) return find();
  if (told.levelId === null && !Member.hasGroupPrice(told)) throw new Error(`会员资料未知: ${told.memberNo}`);
  return told;
}

/** Finds the customer's card by the code, puts it on the sale, and answers what the card may pay of it, in cents. */
export async function balanceBehindCode(service: SaleService, code: string): Promise<number> {
  const { id } = service.sale;
  const found = await memberBehindCode(code).catch(() => null);
  // Whoever may not buy as a member pays by the code alone, and never from the card that was on the sale.
  if (found && service.sale.id === id && (await chooseMember(service, found, 'memberFollows')) !== null) return 0;
  const { member, level } = service.sale;
  const paid = await paidFromCard(service.payments);
  const cents = member?.memberNo ? balanceLimits(member, level, service.totals.left, paid).most : 0;
  if (!member || cents <= 0) return 0;
  const { member: now, refusal, needsPassword } = await prepareBalancePayment(member, level, cents);
  // Only the member's own code takes the place of the password.
  return refusal || (needsPassword && !found) ? 0 : balanceLimits(now, level, service.totals.left, paid).most;
}

