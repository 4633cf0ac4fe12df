import { useEffect } from 'react';
import { currentId } from '../../../database/database-helper';
import type { Member } from '../../../models/member';
import { getMemberById } from '../../../services/members/member-lookups';
import { refreshMembersFromCloud } from '../../../services/members/server-member';
import { useStored } from '../../kit/use-stored';

/** A customer's account as it is by now. The server is asked at once, since other tills take money too; every later change is followed. */
export function useAccount(given: Member): Member {
  const { latest } = useStored(['members'], async () => (given.id === null ? given : ((await getMemberById(currentId('members', given.id))) ?? given)));
  useEffect(() => void refreshMembersFromCloud(given.memberNo ?? ''), [given.memberNo]);
  return latest.answer ?? given;
}
