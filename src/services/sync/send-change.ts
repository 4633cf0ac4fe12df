import type { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { type JsonObject, objectOf, parseJson } from '../../utils/json';
import { pause } from '../../utils/pause';
import { tell } from '../shell/notices';
import { changeRules, type ServerChange } from './change-rules';
import type { ServerAnswer } from './server-client';

/** `done`: it has happened, and what follows here is stored. `refused`: it has not, and may be sent again. `unknown`: nobody can say yet. */
export type ChangeOutcome =
  | { state: 'done'; data: JsonObject; /** An earlier try of the same had succeeded after all. */ isEarlier?: true }
  | { state: 'refused' | 'unknown'; message: string; /** As its `Obstacle` says. */ isOutdated?: true };

/** Whether a request that nobody answered is no longer on its way. A clock that was set back must not keep it there. */
export const isLost = (sentAt: number, after = 20_000): boolean => Math.abs(Date.now() - sentAt) >= after;

const lookAgainEvery = 2000;

/** A row of `server_changes`: what was sent and has not ended. */
interface SentChange {
  change_no: string;
  kind: string;
  data: string;
  seen: string;
  sent_at: number;
  is_accepted?: 0 | 1;
}

/** One after another for each thing that is changed: the second tap sees what became of the first. */
const running = new Map<string, Promise<ChangeOutcome>>();

/** Those that were reported as done, though what follows here could not be written yet. On a full disk not even that can be stored. */
const unwritten = new Set<string>();

const wasAccepted = ({ change_no, is_accepted }: SentChange): boolean => is_accepted === 1 || unwritten.has(change_no);

/**
 * Has the server do something once: looks first, stores what it saw, sends, and without an answer looks again. It never
 * sends the same twice by itself.
 */
export function sendChange(change: ServerChange): Promise<ChangeOutcome> {
  const place = `${change.kind} ${ruleOf(change).target(change)}`;
  const before = running.get(place) ?? Promise.resolve();
  // It stands in line for whoever is logged in now.
  const books = database().database();
  const outcome = before.then(async () => carryOut(await books, change)).finally(() => running.get(place) === outcome && running.delete(place));
  running.set(place, outcome);
  return outcome;
}

async function carryOut(books: DatabaseConnection, change: ServerChange): Promise<ChangeOutcome> {
  const rule = ruleOf(change);
  const earlier = await settleEarlier(books, change);
  if (earlier) return earlier;
  let seen: JsonObject;
  try {
    seen = await rule.look(change);
  } catch (error) {
    return unsent(change, errorText(error));
  }
  if (!books.isOpen) return { state: 'refused', message: inOwnWords('登录已变更') };
  const obstacle = await rule.obstacle?.(seen, change);
  if (obstacle && 'refusal' in obstacle) return { state: 'refused', message: obstacle.refusal, isOutdated: obstacle.isOutdated };
  if (obstacle) return { state: 'done', data: seen };

  const sent: SentChange = { change_no: change.no, kind: change.kind, data: JSON.stringify(change.data), seen: JSON.stringify(seen), sent_at: Date.now() };
  await books.insert('server_changes', { ...sent }, 'replace');
  const answer = await rule.send(change).catch((error: unknown): ServerAnswer => ({ verdict: 'unclear', status: 0, body: {}, message: errorText(error) }));
  if (answer.verdict === 'accepted') {
    const data = objectOf(answer.body.data) ?? answer.body;
    await book(books, sent, data);
    return { state: 'done', data };
  }
  if (answer.verdict !== 'unclear') {
    await forget(books, sent);
    return answer.verdict === 'never sent' ? unsent(change, answer.message) : { state: 'refused', message: answer.message };
  }
  return untilCertain(books, sent);
}

const unsent = (change: ServerChange, reason: string): ChangeOutcome => ({ state: 'refused', message: ruleOf(change).isAwaited ? S('sync.change_unsent', { reason }) : reason });

/** An earlier try whose answer was lost: this one must not come on top of it. */
async function settleEarlier(books: DatabaseConnection, change: ServerChange): Promise<ChangeOutcome | null> {
  const { target, isSame = () => true } = ruleOf(change);
  const open = await books.query<SentChange>('SELECT * FROM server_changes WHERE kind = ? ORDER BY sent_at', [change.kind]);
  for (const sent of open.filter((other) => target(read(other)) === target(change) && isSame(read(other), change))) {
    const wasReported = wasAccepted(sent);
    const outcome = await untilCertain(books, sent);
    if (wasReported) continue;
    if (outcome.state === 'done') return { ...outcome, isEarlier: true };
    if (outcome.state === 'unknown') return outcome;
  }
  return null;
}

/** Looks until the server shows that it has happened, or the request can no longer be on its way. */
async function untilCertain(books: DatabaseConnection, sent: SentChange): Promise<ChangeOutcome> {
  const { lostAfter } = ruleOf(read(sent));
  for (;;) {
    const isOver = isLost(sent.sent_at, lostAfter);
    const outcome = await settle(books, sent, isOver);
    if (outcome || isOver) return outcome ?? { state: 'unknown', message: S('sync.change_unknown') };
    await pause(lookAgainEvery);
    if (!books.isOpen) return { state: 'unknown', message: S('sync.change_unknown') };
  }
}

/** Null where nobody can say yet. */
async function settle(books: DatabaseConnection, sent: SentChange, isOver: boolean): Promise<ChangeOutcome | null> {
  const change = read(sent);
  const rule = ruleOf(change);
  const now = await rule.look(change).catch((error: unknown) => (debugLog(`⚠️ [单据] ${change.kind}: ${errorText(error)}`), null));
  if (!now || !books.isOpen) return null;
  const seen = objectOf(parseJson(sent.seen)) ?? {};
  // What was reported as done stays so, whatever others have made of it at the server since.
  const hasHappened = wasAccepted(sent) || rule.hasHappened(seen, now, change);
  if (hasHappened) {
    await book(books, sent, now);
    return { state: 'done', data: rule.found?.(seen, now, change) ?? now };
  }
  if (hasHappened === null || !isOver) return null;
  await forget(books, sent);
  return { state: 'refused', message: S('sync.change_lost') };
}

/** What fails to be written here is written when it is looked at again: the server has agreed. */
async function book(books: DatabaseConnection, sent: SentChange, now: JsonObject): Promise<void> {
  const change = read(sent);
  await books
    .transaction(`server change ${change.kind}`, async (txn) => {
      if (!(await txn.delete('server_changes', 'change_no = ?', [change.no]))) return;
      await ruleOf(change).book?.(txn, change, now);
    })
    .catch(async (error: unknown) => {
      unwritten.add(change.no);
      debugLog(`❌ [单据] ${change.kind} ${change.no} 已完成，本地记录失败: ${errorText(error)}`);
      await books.update('server_changes', { is_accepted: 1 }, 'change_no = ?', [change.no]).catch(() => undefined);
    });
}

const forget = (books: DatabaseConnection, { change_no }: SentChange): Promise<number> => books.delete('server_changes', 'change_no = ?', [change_no]);

/** After each login and connection: what nobody knew then may be known now. Answers what only a person can find out. */
export async function settleChanges(): Promise<ServerChange[]> {
  const undecided: ServerChange[] = [];
  const books = await database().database();
  for (const sent of await books.query<SentChange>('SELECT * FROM server_changes ORDER BY sent_at')) {
    const change = read(sent);
    const rule = changeRules[change.kind];
    if (!rule || running.has(`${change.kind} ${rule.target(change)}`)) continue;
    const isOver = isLost(sent.sent_at, rule.lostAfter);
    const outcome = await settle(books, sent, isOver);
    if (!books.isOpen) return [];
    if (outcome) report(change, outcome);
    else if (isOver && !wasAccepted(sent)) undecided.push(change);
  }
  return undecided;
}

/** Of those whose end nobody knows yet, whether each can still be on its way. */
export async function openChanges(): Promise<boolean[]> {
  const open = await database().query<Pick<SentChange, 'kind' | 'sent_at'>>('SELECT kind, sent_at FROM server_changes');
  return open.map(({ kind, sent_at }) => !isLost(sent_at, changeRules[kind]?.lostAfter));
}

/** What is left to do stands there until somebody has read it. */
function report(change: ServerChange, outcome: ChangeOutcome): void {
  const { name, toDo } = ruleOf(change);
  const isDone = outcome.state === 'done';
  const left = isDone && toDo?.(outcome.data);
  const told = S(isDone ? 'sync.change_done' : 'sync.change_not_done', { name: name(change) });
  if (left) tell(`${told}\n${left}`, { kind: 'warning', topic: change.no, action: { text: S('common.got_it'), run: () => undefined } });
  else tell(told, { kind: isDone ? 'success' : 'warning', topic: change.no, seconds: 20 });
}

/** Somebody has looked at the server's own list. Answers the change, so that its form can be filled again. */
export async function decideChange(no: string, hasHappened: boolean): Promise<ServerChange | null> {
  const books = await database().database();
  const [sent] = await books.query<SentChange>('SELECT * FROM server_changes WHERE change_no = ?', [no]);
  if (!sent) return null;
  const change = read(sent);
  if (hasHappened) await book(books, sent, await ruleOf(change).look(change).catch(() => ({})));
  else await forget(books, sent);
  return change;
}

const read = ({ change_no, kind, data }: SentChange): ServerChange => ({ no: change_no, kind, data: objectOf(parseJson(data)) ?? {} });

function ruleOf({ kind }: ServerChange): (typeof changeRules)[string] {
  const rule = changeRules[kind];
  if (!rule) throw new Error(`no rule for ${kind}`);
  return rule;
}
