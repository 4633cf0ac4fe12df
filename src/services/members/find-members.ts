import { Member } from '../../models/member';
import { readList } from '../../models/read-json';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { ApiService } from '../sync/api-service';
import { NetworkManager } from '../sync/network-manager';
import { searchMembers } from './member-lookups';

export interface FoundMembers {
  members: readonly Member[];
  /** False where the till's own copies had to do. */
  fromServer: boolean;
}

/** By a part of phone, card or name: from the server, since other tills move balances too, else from this till. */
export async function findMembers(text: string): Promise<FoundMembers> {
  const members = shared(NetworkManager).isOnline ? await askServer(text).catch(() => null) : null;
  return members ? { members, fromServer: true } : { members: await searchMembers(text), fromServer: false };
}

async function askServer(search: string): Promise<Member[] | null> {
  const answer = await new ApiService().get('/backend/merchant-backend/api/members.php', { params: { action: 'list', search, page_size: '50' } });
  const { members } = objectOf(answer.data) ?? {};
  return answer.success === true ? readList(members, Member.fromJson, '会员') : null;
}
