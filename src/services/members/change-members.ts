import type { Member } from '../../models/member';
import { shared } from '../../utils/registry';
import { NotAllowed } from '../session/not-allowed';
import { PermissionService } from '../session/permission-service';
import { LongJob } from '../shell/long-job';
import { saveMember } from './save-member';

export interface MemberChanges {
  /** With its name, as members carry it. */
  level?: Pick<Member, 'levelId' | 'levelName'>;
  status?: number;
}

/** How far the change of many members has come. */
export const memberBatch = (): LongJob<Member> => shared(LongJob<Member>, 'members');

/** Gives each of them the same level, status or both. Answers who has it; `memberBatch()` tells why others have not. */
export async function changeMembers(members: readonly Member[], { level, status }: MemberChanges): Promise<readonly Member[]> {
  if (!shared(PermissionService).canEditMember) throw new NotAllowed('rights.edit_members');
  const changed: Member[] = [];
  await memberBatch().start(members, async (part) => {
    const member = part[0]!;
    const edited = { ...member, ...level, status: status ?? member.status };
    // Another till may have changed what this one remembers: what was chosen is sent in any case.
    const before = { ...member, ...(level && { levelId: null }), ...(status !== undefined && { status: -1 }) };
    const reason = await saveMember(edited, before);
    if (reason !== null) return [{ item: member, reason }];
    changed.push(member);
    return [];
  });
  return changed;
}
