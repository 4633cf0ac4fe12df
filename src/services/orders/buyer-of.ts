import type { Member } from '../../models/member';
import type { MemberLevel } from '../../models/member-level';
import type { Order } from '../../models/order';
import { shared } from '../../utils/registry';
import { MemberService } from '../members/member-service';
import { MemberLevelService } from '../members/terms/member-level-service';

/** The member of a stored order and the level they have by now, for whoever prints its receipt once more. */
export async function buyerOf({ memberId }: Order): Promise<{ member: Member | null; level: MemberLevel | null }> {
  const member = memberId === null ? null : await shared(MemberService).getMemberById(memberId);
  return { member, level: member?.levelId ? await shared(MemberLevelService).getMemberLevelById(member.levelId) : null };
}
