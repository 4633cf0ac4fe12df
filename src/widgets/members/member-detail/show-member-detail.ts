import type { Member } from '../../../models/member';
import { getMemberByCardNo, getMemberById } from '../../../services/members/member-lookups';
import { currentId } from '../../../database/database-helper';
import { ask } from '../../shell/layers/navigator';

/**
 * Opens a member's own dialog: profile, records, gifts and recharge. Answers the member as stored once it is closed; null
 * where the till has none any more, as when the card was cancelled.
 *
 *     const now = await showMemberDetail(member);
 */
export async function showMemberDetail(member: Member): Promise<Member | null> {
  const { MemberDetailDialog } = await import('./member-detail-dialog');
  await ask(MemberDetailDialog, { member }, { dismissible: false, name: 'MemberDetailDialog' });
  return copyOf(member);
}

/** The till's own copy of a member; null where it has none that is in force. It may still lack the server's number. */
export const copyOf = async ({ id, memberNo }: Member): Promise<Member | null> =>
  id === null ? null : ((await getMemberById(currentId('members', id))) ?? getMemberByCardNo(memberNo ?? ''));
