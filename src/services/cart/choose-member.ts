import type { Member } from '../../models/member';
import { MemberLevel } from '../../models/member-level';
import { shared } from '../../utils/registry';
import { blockedReason } from '../members/card-validity';
import { withGroupPrice } from '../members/terms/group-price-login';
import { MemberLevelService, readMemberLevels } from '../members/terms/member-level-service';
import { getMemberByCardNo, usableCoupons } from '../members/member-lookups';
import { keepMember } from '../members/server-member';
import { setting } from '../shell/stored-settings';
import type { SaleAction } from './sale-actions';
import type { SaleService } from './sale-service';
import { tillRules } from './till-rules';

/** The newest choice counts: an earlier one that still waits for its level changes nothing. */
let latest = 0;

/**
 * Puts a member on the sale, with the terms of the level. Answers why not, in words for the cashier; there are none
 * where somebody else was chosen meanwhile, or the sale has ended. Null where the member is on the sale.
 */
export async function chooseMember(service: SaleService, chosen: Member, action: SaleAction = 'member'): Promise<string | null> {
  const refused = blockedReason(chosen);
  if (refused) return refused;
  const choice = ++latest;
  const { id, till } = service.sale;
  const member = tillRules[till].memberPrices && setting('group_price_enabled') ? await withGroupPrice(chosen) : chosen;
  if ('refused' in member) return member.refused;
  void keepMember(member);
  const levelIds = await levelIdsOf(member);
  const level = (await Promise.all(levelIds.map((id) => shared(MemberLevelService).getMemberLevelById(id)))).find((known) => known !== null) ?? null;
  const terms = level ?? (levelIds.length || (await hasLevels()) ? null : withoutLevels);
  // Whom the server has found comes without.
  const coupons = member.coupons ?? (member.id ? await usableCoupons(member.id) : []);
  if (choice !== latest || service.sale.id !== id) return '';
  service.change(action, (sale) => ({ ...sale, member: { ...withLevel(member, level), coupons }, level: terms }));
  return null;
}

/** Where the server names none that is known here, the till's copy has the one that its download gave. */
async function levelIdsOf({ levelId, memberNo }: Member): Promise<number[]> {
  const copy = await getMemberByCardNo(memberNo ?? '');
  return [levelId, copy?.levelId].flatMap((id) => id || []);
}

/** A shop without levels charges every member alike: its member prices, and nothing else. Where a member has one, they have yet to be fetched. */
const withoutLevels = MemberLevel.fromJson({ level_name: '', enable_member_price: 1 });

const hasLevels = async (): Promise<boolean> => (await readMemberLevels().catch(() => null))?.length !== 0;

/** The server lists members without what their level gives. Whoever is barred from the group's price gets none of it. */
function withLevel(member: Member, level: MemberLevel | null): Member {
  const isBarred = member.groupPriceState !== 'NONE' && !member.groupPriceCanEnjoy;
  if (!level || isBarred) return member;
  const { levelName, discountRate, enableMemberPrice } = member;
  return { ...member, levelId: level.id, levelName: levelName ?? level.levelName, discountRate: discountRate ?? level.discountRate / 100, enableMemberPrice: enableMemberPrice ?? level.enableMemberPrice };
}

export function removeMember(service: SaleService): void {
  latest += 1;
  service.change('memberFollows', (sale) => (sale.member ? { ...sale, member: null, level: null } : sale));
}
