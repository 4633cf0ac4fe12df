import { localFrom } from '../../database/adopt-server-id';
import { currentId, database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import { Member, memberFields, normalizeGender } from '../../models/member';
import { given, integer, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf } from '../../utils/json';
import { epochSeconds, localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { OperationLogService } from '../logs/operation-log-service';
import { NetworkManager } from '../sync/network-manager';
import type { ServerAnswer } from '../sync/server-client';
import { MemberService } from './member-service';
import { askMembers, findOnServer, memberScript } from './server-member';

/**
 * Adds a member, or stores an edited one: on the server first. `before` is the member as the edit found it: what the edit
 * left alone stays as others have changed it since. Answers why not, in words for the user; null when it is saved. An answer
 * that comes after the end of the login changes nothing here: by then another merchant's file is open.
 */
export async function saveMember(edited: Member, before: Member | null = null): Promise<string | null> {
  if (!shared(NetworkManager).isOnline) return S(before ? 'members.edit_needs_network' : 'members.new_needs_network');
  const refused = await (before ? update(edited, before) : add(edited));
  if (refused === null) shared(MemberService).notifySingleMemberChanged(isSameCard(edited, before) ? edited.memberNo : null);
  return refused;
}

/** Then lists keep their rows, and change this one. */
const isSameCard = ({ memberNo, status }: Member, before: Member | null): boolean => memberNo === before?.memberNo && status === before.status;

async function update(edited: Member, before: Member): Promise<string | null> {
  const changes = changesOf(edited, before);
  if (!Object.keys(changes).length) return null;
  if ('level_id' in changes) changes.level_id = currentId('member_levels', edited.levelId);
  if (isUnsent(changes.level_id)) return S('members.level_unsent', { name: edited.levelName ?? '' });
  const books = await database().database();
  const { verdict, message } = await askMembers({ method: 'PUT', path: memberScript, query: { action: 'update' }, body: { id: currentId('members', edited.id), ...changes } });
  if (verdict !== 'accepted') return verdict === 'refused' ? message || S('members.not_changed') : S('members.change_unanswered', { reason: message });
  if (!books.isOpen) return null;
  await stored(edited.name, () => books.update('members', { ...changes, updated_at: epochSeconds() }, 'id = ?', [currentId('members', edited.id)]));
  void shared(OperationLogService).logMemberEdit(edited.name);
  return null;
}

/** The server would not know whose terms these are. */
const isUnsent = (levelId: unknown): boolean => Number(levelId) >= localFrom;

async function add(wanted: Member): Promise<string | null> {
  const member = { ...wanted, levelId: currentId('member_levels', wanted.levelId) };
  if (isUnsent(member.levelId)) return S('members.level_unsent', { name: member.levelName ?? '' });
  const books = await database().database();
  const answer = await askMembers({ method: 'POST', path: memberScript, query: { action: 'add' }, body: additionOf(member) });
  const { verdict, message } = answer;
  if (verdict === 'refused') return message || S('members.unknown_error');
  const isAccepted = verdict === 'accepted';
  const told = isAccepted ? objectOf(answer.body.data) : null;
  const data = told ?? (isAccepted || verdict === 'unclear' ? await lookFor(member) : null);
  if (!data && !isAccepted) return S('members.add_unanswered', { reason: message });
  // Without its number, the new member comes with the next download.
  if (!data || !books.isOpen) return null;
  const row = { ...rowOf(member), ...given({ id: integer(data.member_id ?? data.id), member_no: text(data.member_no) }), created_at: localTimeText() };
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

/** Neither money nor debt: they move by themselves. A text that was emptied is told as an empty one. */
function changesOf(edited: Member, before: Member): Values {
  const found = memberFields.toRow(before);
  const changed = Object.entries(memberFields.toRow(edited)).filter(([column, value]) => value !== found[column]);
  const changes = Object.fromEntries(changed.map(([column, value]) => [column, value ?? (typeof found[column] === 'string' ? '' : null)]));
  return 'gender' in changes ? { ...changes, gender: normalizeGender(changes.gender) } : changes;
}

const additionOf = (member: Member) => ({
  member_no: '',
  phone: '',
  gender: 'unknown',
  member_level: 'ordinary',
  address: '',
  card_expiry_date: '',
  ...given(memberFields.toRow(member)),
  principal_balance: member.principalBalance,
  gift_balance: member.giftBalance,
  total_points: member.points,
  source: 'pos',
});
