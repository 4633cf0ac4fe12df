import { Member } from '../../models/member';
import { readList } from '../../models/read-json';
import { objectOf } from '../../utils/json';
import { shared } from '../../utils/registry';
import { NetworkManager } from '../sync/network-manager';
import { meantFirst } from './meant-first';
import { searchMembers } from './member-lookups';
import { askMembers, memberScript } from './server-member';

export interface FoundMembers {
  members: readonly Member[];
  /** False where the till's own copies had to do. */
  fromServer: boolean;
}

/** By a part of phone, card or name: from the server, since other tills move balances too, else from this till. */
export async function findMembers(text: string): Promise<FoundMembers> {
  const members = await membersOnServer(text);
  return members ? { members, fromServer: true } : { members: await searchMembers(text), fromServer: false };
}

/**
 * The first of the server's own list, disabled ones too; null where it gives none. It has an order of its own: in a large shop
 * the one who is meant stands behind dozens whose numbers hold the same digits.
 */
export async function membersOnServer(search: string, count = 100): Promise<Member[] | null> {
  if (!shared(NetworkManager).isOnline) return null;
  // A customer stands at the till: the till's own copies are better than a server that lets them wait.
  const { verdict, body } = await askMembers({ path: memberScript, query: { action: 'list', search, page_size: String(count) }, timeouts: { connect: 5000, receive: 5000 } });
  return verdict === 'accepted' ? meantFirst(readList(objectOf(body.data)?.members, Member.fromJson, '会员'), search) : null;
}
