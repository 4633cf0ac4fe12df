import { currentId, database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { Member, memberFields, normalizeGender } from '../../models/member';
import { given, integer, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { NetworkManager } from '../sync/network-manager';
import type { ServerAnswer } from '../sync/server-client';
import { MemberService } from './member-service';
import { askMembers, findOnServer, memberScript } from './server-member';

/**
 * Adds a member, or changes the one with this id: on the server first. Answers why not, in words for the user; null when it
 * is saved. An answer that comes after the end of the login changes nothing here: by then another merchant's file is open.
 */
export async function saveMember(member: Member): Promise<string | null> {
  const isNew = member.id === null;
  if (!shared(NetworkManager).isOnline) return isNew ? '网络不可用，新增会员需要联网' : '网络不可用，会员编辑需要联网';
  const refused = await (isNew ? add(member) : update(member));
  if (refused === null) shared(MemberService).notifySingleMemberChanged(null);
  return refused;
}

async function update(member: Member): Promise<string | null> {
  const books = await database().database();
  const { verdict, message } = await askMembers({ method: 'PUT', path: memberScript, query: { action: 'update' }, body: { id: currentId('members', member.id), ...changesOf(member) } });
  if (verdict !== 'accepted') return verdict === 'refused' ? message || '云端更新失败' : `网络异常，会员更新失败: ${message}`;
  if (!books.isOpen) return null;
  const gender = member.gender && { gender: normalizeGender(member.gender) };
  await stored(member.name, () => books.update('members', { ...changesOf(member), ...gender, updated_at: epochSeconds() }, 'id = ?', [currentId('members', member.id)]));
  void shared(OperationLogService).logMemberEdit(member.name);
  return null;
}

async function add(member: Member): Promise<string | null> {
  const books = await database().database();
  const answer = await askMembers({ method: 'POST', path: memberScript, query: { action: 'add' }, body: additionOf(member) });
  const { verdict, message } = answer;
  if (verdict === 'refused') return message || '未知错误';
  const isAccepted = verdict === 'accepted';
  const told = isAccepted ? objectOf(answer.body.data) : null;
  const data = told ?? (isAccepted || verdict === 'unclear' ? await lookFor(member) : null);
  if (!data && !isAccepted) return `网络异常，创建会员失败: ${message}`;
  // Without its number, the new member comes with the next download.
  if (!data || !books.isOpen) return null;
  const row = { ...rowOf(member), ...given({ id: integer(data.member_id ?? data.id), member_no: text(data.member_no) }), created_at: epochSeconds() };
  await stored(member.name, () => books.insert('members', row, 'replace'));
  void shared(OperationLogService).logMemberAdd(member);
  return null;
}

/** A member whose request was not answered may be there: a second attempt would make a second card. */
async function lookFor({ phone, memberNo }: Member): Promise<ServerAnswer['body'] | null> {
  const known = phone || memberNo;
  if (!known) return null;
  return findOnServer('list', { search: known, pageSize: '50' }, (record) => (phone ? text(record.phone) === phone : text(record.member_no) === memberNo)).catch(() => null);
}

/** What the server has accepted is saved; the till's copy comes with the next download where it fails here. */
async function stored(name: string, write: () => Promise<unknown>): Promise<void> {
  await write().catch((error: unknown) => debugLog(`⚠️ 会员已保存到云端，本地保存失败: ${name}: ${errorText(error)}`));
}

/** A phone names one member: without one, the card does. */
const rowOf = (member: Member): Values => ({ ...Member.toJson(member), merchant_id: database().currentMerchantIdStr, phone: member.phone?.trim() || member.memberNo || String(Date.now()), updated_at: epochSeconds() });

/**
 * Neither money nor debt: another till may have moved them. What the record lacks is left out, so that nothing is blanked
 * that its editor did not show.
 */
const changesOf = (member: Member) => given(memberFields.toRow(member));

const additionOf = (member: Member) => ({
  member_no: '',
  phone: '',
  gender: 'unknown',
  member_level: 'ordinary',
  address: '',
  card_expiry_date: '',
  ...changesOf(member),
  principal_balance: member.principalBalance,
  gift_balance: member.giftBalance,
  total_points: member.points,
  source: 'pos',
});
