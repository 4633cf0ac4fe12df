import type { Executor } from '../../database/executor';
import { dateTime, given, integer, text } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf } from '../../utils/json';
import { epochSeconds } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { MemberService } from '../members/member-service';
import { fetchMember } from '../members/server-member';
import { saveRuleFor } from '../sync/download/rules';
import { unsentChanges } from '../sync/download/unsent-changes';
import type { SyncRun } from '../sync/sync-run';
import type { Push } from './pushed-records';
import { SoonSync } from './soon-sync';
import { storePushed } from './store-pushed';

const cardOf = (value: unknown): string => text(value)?.trim() ?? '';

export async function membersChanged({ data, run }: Push): Promise<void> {
  const pushed = objectOf(data.member);
  const member_no = cardOf((pushed ?? data).member_no);
  if (!member_no) return;
  if (pushed && (await store(run, member_no, pushed))) return;
  // The server is asked for the rest: nobody waits for it.
  fetchChanged(run, member_no).catch((error: unknown) => run.isLive && debugLog(`⚠️ [推送] 拉取会员失败: ${errorText(error)}`));
}

/** Answers whether it could: a record without a number belongs to a member of this till, or to nobody. */
async function store(run: SyncRun, member_no: string, record: JsonObject): Promise<boolean> {
  const known = await findMember(run, member_no);
  const id = integer(record.id) ?? known?.id;
  if (!id) return false;
  const { created_at, updated_at, ...told } = given(record);
  const times = { updated_at: seconds(updated_at), ...(!known && { created_at: seconds(created_at) }) };
  const usual = known ? { phone: known.phone } : { member_name: '微信会员' };
  await storePushed(run, 'members', () => [{ ...usual, ...told, ...times, id, member_no }], { uniqueBy: 'member_no' });
  // Whoever had this card before has another one by now, or is gone.
  if (known && run.connection.renumbered.currentId('members', known.id) !== id) shared(SoonSync).ask();
  shared(MemberService).notifySingleMemberChanged(member_no);
  return true;
}

async function fetchChanged(run: SyncRun, card: string): Promise<void> {
  const known = await findMember(run, card);
  if (known && (await isUnsent(run.connection, known.id))) return;
  const record = await fetchMember(run.connection, card);
  if (record) await store(run, card, record);
}

export async function membersDeleted({ data, run }: Push): Promise<void> {
  const card = cardOf(data.member_no);
  if (!card) return shared(SoonSync).ask({ refreshesMembers: true });
  const known = await findMember(run, card);
  if (!known) return;
  await run.connection.transaction('push deletion', async (txn) => {
    await txn.delete('members', 'id = ?', [known.id]);
    await txn.delete('member_faces', 'member_id = ?', [known.id]);
  });
  // Whom somebody has found at this till stays in sight.
  shared(MemberService).notifySingleMemberChanged(card);
}

async function findMember({ connection, merchantId }: SyncRun, card: string): Promise<{ id: number; phone: string | null } | undefined> {
  const [member] = await connection.query<{ id: number; phone: string | null }>('SELECT id, phone FROM members WHERE member_no = ? AND CAST(merchant_id AS INTEGER) = ? LIMIT 1', [card, merchantId]);
  return member;
}

/** Whether the server's figures would be older than those here. */
async function isUnsent(executor: Executor, id: number): Promise<boolean> {
  const changes = await unsentChanges(executor, 'members', [id]);
  return changes.size > 0 || ((await saveRuleFor('members').alsoUnsent?.(executor, [id])) ?? []).length > 0;
}

/** The server may send a time as text; members' times are counted here. */
const seconds = (time: unknown): number => integer(time) ?? epochSeconds(dateTime(time) ?? new Date());
