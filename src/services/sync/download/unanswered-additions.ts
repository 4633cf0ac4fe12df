import { adoptServerId } from '../../../database/adopt-server-id';
import type { Transaction } from '../../../database/connection';
import type { Executor } from '../../../database/executor';
import { type ChangeData, joinLaterChange } from '../../../database/sync-queue-writer';
import type { Draft, SaveRule } from './save-rule';

interface Addition {
  /** Its row in the queue. */
  id: number;
  record: number;
  sent: ChangeData;
  /** 1 where the last that the server said of it since was no. */
  isRefused: 0 | 1;
}

/** Records that were sent to be added, and no answer came: the server may have them, under a number that nobody here knows. */
async function unansweredAdditions(txn: Executor, table: string): Promise<Addition[]> {
  const rows = await txn.query<Omit<Addition, 'sent'> & { data: string }>(
    "SELECT id, record_id AS record, data, COALESCE(last_error = error_message, 0) AS isRefused FROM sync_queue WHERE table_name = ? AND operation = 'INSERT' AND last_attempt_at IS NOT NULL AND json_valid(data)",
    [table],
  );
  return rows.map(({ data, ...row }) => ({ ...row, sent: JSON.parse(data) as ChangeData }));
}

const agree = (one: Draft, other: ChangeData, column: string): boolean => !!one[column] && String(one[column]) === String(other[column]);

/**
 * Of the records that are new here, those that may be such an addition. One with the same name and code is that one, and
 * takes its place; one with the same name alone waits for the next download, or the till would show it twice, and sell
 * from either: these are answered.
 */
export async function possibleTwins(txn: Transaction, table: string, { name, sameBy = [] }: SaveRule, drafts: ReadonlyMap<number, Draft>, known: { has(id: number): boolean }): Promise<number[]> {
  if (!name) return [];
  const additions = await unansweredAdditions(txn, table);
  if (!additions.length) return [];
  const twins: number[] = [];
  for (const [id, draft] of drafts) {
    const named = known.has(id) ? [] : additions.filter(({ sent }) => agree(draft, sent, name));
    const same = named.find(({ sent }) => sameBy.some((column) => agree(draft, sent, column)));
    if (same) {
      additions.splice(additions.indexOf(same), 1);
      await txn.delete('sync_queue', 'id = ?', [same.id]);
      await adoptServerId(txn, table, same.record, id);
    } else if (named.length) twins.push(id);
  }
  return twins;
}

/**
 * To be called with the records of a whole list that are new here. An addition that is not among them, and was refused
 * since, was not done: it goes anew, with what was changed since. Without a refusal the server can still be at it. Where a
 * code tells a record from all others, that is sought, else its name.
 */
export async function noteLost(txn: Executor, table: string, { name, sameBy = [], isAlive = () => true }: SaveRule, readNews: () => readonly Draft[]): Promise<void> {
  const additions = (await unansweredAdditions(txn, table)).filter(({ isRefused }) => isRefused);
  const news = additions.length ? readNews() : [];
  for (const { id, sent } of additions) {
    const codes = isAlive({ status: 1, ...(sent as Record<string, string>) }) ? sameBy.filter((column) => sent[column]) : [];
    const columns = codes.length ? codes : name && sent[name] ? [name] : [];
    if (!columns.length || news.some((draft) => columns.some((column) => agree(draft, sent, column)))) continue;
    await txn.update('sync_queue', { last_attempt_at: null, last_error: null }, 'id = ?', [id]);
    await joinLaterChange(txn, id);
  }
}
