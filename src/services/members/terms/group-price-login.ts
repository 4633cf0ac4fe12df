import { S } from '../../../l10n/localization-service';
import type { Member } from '../../../models/member';
import { debugLog } from '../../../utils/debug-logger';
import { shared } from '../../../utils/registry';
import { OrderNumberGenerator } from '../../orders/order-number-generator';
import { NetworkManager } from '../../sync/network-manager';
import { type GroupPassResult, GroupPriceService, GroupQualification } from './group-price-service';

/** A member with what the server says of the group price; or why nobody can be charged as a member now. */
export async function withGroupPrice(member: Member): Promise<Member | { refused: string }> {
  if (member.groupPriceState !== 'NONE') return member;
  if (!shared(NetworkManager).isOnline) return refuse(member, S('members.group_needs_network'));
  if (!member.id || member.id <= 0) return refuse(member, S('members.group_bad_record'));
  const said = await shared(GroupPriceService).checkQualification(member.id);
  if (!said) return refuse(member, S('members.group_unchecked'));
  if (!said.playActive) return member;
  // Whoever belongs to a group and may not have its price now pays the shelf's.
  const isShut = GroupQualification.hasRecord(said) && !said.canEnjoy;
  return {
    ...member,
    groupPriceState: said.state,
    groupPriceCanEnjoy: said.canEnjoy,
    groupPriceNeedVerify: said.needVerify,
    groupPriceAlias: said.groupAlias,
    groupPriceExpiry: said.expireDate || null,
    groupPriceMessage: said.message || null,
    groupPriceIsOfficial: said.isOfficial,
    groupPriceInOfficialGroup: said.inOfficialGroup,
    groupPriceOfficialGroupAlias: said.officialGroupAlias,
    ...(isShut && { discountRate: null, enableMemberPrice: 0 }),
  };
}

/** The cashier vouches, for one sale, for a member whose group is still being verified. Answers the member as that sale may charge them. */
export async function letPass(member: Member, saleId: string): Promise<GroupPassResult & { passed: Member | null }> {
  const answer = await shared(GroupPriceService).cashierPass(member.id ?? 0, shared(OrderNumberGenerator).promise(saleId));
  const group = { groupPriceState: 'VALID', groupPriceCanEnjoy: true, groupPriceNeedVerify: false, groupPriceMessage: S('members.group_passed', { name: member.groupPriceAlias ?? S('members.group_member') }) };
  // What the level gives was withheld; it comes with the member once more.
  return { ...answer, passed: answer.success ? { ...member, ...group, discountRate: null, enableMemberPrice: null } : null };
}

function refuse({ name }: Member, refused: string): { refused: string } {
  debugLog(`⚠️ [群友价] 拒绝会员登录: ${name}，${refused}`);
  return { refused };
}
