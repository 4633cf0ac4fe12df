import type { Member } from '../../models/member';
import { shared } from '../../utils/registry';
import { blockedReason } from '../members/card-validity';
import { MemberLevelService } from '../members/member-level-service';
import type { SaleService } from './sale-service';

/** The newest choice counts: an earlier one that still waits for its level changes nothing. */
let latest = 0;

/** Puts a member on the sale, with the terms of the level. Answers why not, in words for the cashier. */
export async function chooseMember(service: SaleService, member: Member): Promise<string | null> {
  const refused = blockedReason(member);
  if (refused) return refused;
  const choice = ++latest;
  const { id } = service.sale;
  const level = member.levelId ? await shared(MemberLevelService).getMemberLevelById(member.levelId) : null;
  if (choice !== latest || service.sale.id !== id) return null;
  service.change('member', (sale) => ({ ...sale, member, level }));
  return null;
}

export function removeMember(service: SaleService): void {
  latest += 1;
  service.change('memberFollows', (sale) => (sale.member ? { ...sale, member: null, level: null } : sale));
}
