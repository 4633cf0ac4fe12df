import { adoptServerId } from '../../../database/adopt-server-id';
import type { Row } from '../../../database/executor';
import { isNumberedByServer } from '../../../database/references';
import { movesStock } from '../../../database/sync-queue-writer';
import { type QueuedTable, type SyncOperation, uploadPaths } from '../../../models/sync-task';
import { errorCode } from '../../../platform';
import { wasNeverSent } from '../../../platform/http';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { type JsonObject, objectOf } from '../../../utils/json';
import { saysBusy } from '../../../utils/says-busy';
import { endChanges, replaceDeleted } from '../download/refused-changes';
import { askServer, endHopeless, NotAuthorisedError, type ServerAnswer } from '../server-line';
import type { SyncRun } from '../sync-run';
import { numberThere, RecordGoneError } from './listed-there';
import { failuresAtMost, hold, noteAnswer, noteFailure, noteLastWord, noteRefusal, putBack, settle, takeUp, withoutNumbers } from './queue-row';
import { uploadRuleFor } from './rules';
import type { Change, Prepared, UploadRequest, UploadRule } from './upload-rule';

const operations = new Set<SyncOperation>(['INSERT', 'UPDATE', 'DELETE']);

/** `known`: the server had it already. `held`: an earlier change of the same record has to be settled first. */
export type Outcome = 'accepted' | 'known' | 'failed' | 'held';

/** Sends one row. It leaves the queue once the server has the change; any other stays, with the reason. */
export async function uploadRow(run: SyncRun, id: number, isSecondTry = false): Promise<Outcome> {
  run.check();
  const taken = await takeUp(run, id);
  if (!taken) return 'held';
  const { row, isRepetition, missing } = taken;
  const table = String(row.table_name);
  const rule = uploadRuleFor(table);
  const operation = String(row.operation ?? row.sync_type ?? 'INSERT').toUpperCase() as SyncOperation;
  const fail = async (reason: string, isUndone: boolean): Promise<Outcome> => {
    debugLog(`⚠️ [同步] 上传失败 #${id}: ${reason}`);
    await (isUndone ? noteRefusal(run, id, reason) : noteFailure(run.connection, id, reason));
    return 'failed';
  };
  const giveUp = async (error: unknown, isUndone: boolean, prefix = ''): Promise<Outcome> => {
    run.check();
    // Nobody has looked at the change: it waits for the next login as if it had not been tried.
    if (!(error instanceof NotAuthorisedError)) await fail(prefix + errorText(error), isUndone);
    else if (!isRepetition) await putBack(run, id);
    await endHopeless(error);
    return 'failed';
  };
  const finish = (answer: JsonObject): Promise<Outcome> =>
    accept(run, row, rule, change, answer).catch((error: unknown) => {
      // Where the till itself can't take the answer in, the other records still go.
      if (!errorCode(error).startsWith('SQLITE_CONSTRAINT')) throw error;
      return fail(errorText(error), false);
    });

  let change: Change;
  let request: Prepared;
  let known: number | null;
  try {
    if (!uploadPaths.has(table)) throw new Error('未配置上传端点');
    if (!operations.has(operation) && !(table === 'orders' && operation === 'UPDATE_STATUS')) throw new Error(`未知操作类型: ${operation}`);
    change = { id, operation, data: withoutNumbers(await dataOf(run, row), operation, missing), isRepetition };
    // Also after a refusal: the server can have been at it still.
    const listing = operation === 'INSERT' && (isRepetition || Number(row.retry_count) > 0) ? rule.listing?.(change.data) : null;
    known = listing ? await numberThere(run, table as QueuedTable, listing) : null;
    request = known ? null : await rule.request(change, run);
  } catch (error) {
    if (!(error instanceof RecordGoneError)) return giveUp(error, !isRepetition);
    await run.connection.transaction('record gone', (txn) => endChanges(txn, table, [Number(row.record_id)]));
    return finish({});
  }
  if (request && 'held' in request) {
    if (!isRepetition) await putBack(run, id);
    await hold(run, id, request.held);
    return 'held';
  }
  if (!request) return finish(known ? { id: known } : {});

  const prefix = typeof rule.errorPrefix === 'object' ? (rule.errorPrefix[operation] ?? '') : (rule.errorPrefix ?? '');
  let answer: ServerAnswer;
  try {
    answer = await send(run, row, request);
  } catch (error) {
    return giveUp(error, !isRepetition && wasNeverSent(error), prefix);
  }
  const { verdict, message, status } = answer;
  const isLast = Number(row.retry_count ?? 0) + 1 >= failuresAtMost;
  // An order that was cancelled while somebody packed it needs no report, in whatever words the server says so. One that is busy says nothing.
  const isNeedless = operation === 'UPDATE_STATUS' && verdict === 'refused' && isLast && !saysBusy(message);
  const isDone = verdict === 'accepted' || isNeedless || isSettled(request, rule, answer);
  if (isDone && verdict === 'refused' && request.kind === 'add' && (await isToBeDeleted(run, id, table, answer.body))) {
    if (!isRepetition) await putBack(run, id);
    await hold(run, id, '等待上一次修改的结果');
    return 'held';
  }
  const objection = isDone && isKnown(answer.body) ? await rule.mistaken?.(change, run, answer.body) : null;
  if (isDone && !objection) return finish(answer.body);
  if (objection?.canGoAgain && !isSecondTry) {
    await putBack(run, id);
    return uploadRow(run, id, true);
  }
  // A server that fails, as with a 500, can have done the work all the same: what does harm when it is done twice stays as it was sent.
  const isHarmless = request.kind !== 'add' && !movesStock(change.data);
  const isAnswered = verdict !== 'unclear' || status === 500;
  const isRefused = !!objection || (isAnswered && (status < 500 || isHarmless));
  // A refusal says nothing of an earlier attempt that got no answer. Only the harmless is taken for undone once it rests: later changes of the record would wait for ever.
  const isUndone = isRefused && (!isRepetition || (isHarmless && isLast));
  await noteAnswer(run, id);
  const outcome = await fail(objection?.reason ?? (message || (status === 200 ? 'API返回失败' : `${prefix}HTTP ${status}`)), isUndone);
  if (isRepetition ? operation === 'INSERT' && isAnswered : verdict === 'refused') await noteLastWord(run, id);
  return outcome;
}

async function dataOf(run: SyncRun, row: Row): Promise<Change['data']> {
  const data = JSON.parse(String(row.data ?? row.data_json ?? '{}')) as Change['data'];
  data.merchant_id = run.merchantId;
  if (data.member_id && Number(data.member_id) !== 0) {
    const [member] = await run.connection.query('SELECT phone, member_no FROM members WHERE id = ?', [Number(data.member_id)]);
    if (member?.phone) data.member_phone = String(member.phone);
    if (member?.member_no) data.member_no = String(member.member_no);
  }
  return data;
}

function send(run: SyncRun, row: Row, { method, path = uploadPaths.get(String(row.table_name))!, action, query = {}, body }: UploadRequest): Promise<ServerAnswer> {
  const url = new URL(path, 'http://server');
  if (action) url.searchParams.set('action', action);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, String(value));
  return askServer(run, { method, path: url.pathname + url.search, body, idempotencyKey: `${run.sender}-${row.id}-${row.last_attempt_at}` });
}

const usualExistsWords = ['已存在', 'duplicate'];
const goneWords = ['不存在', '未知操作', 'not found', 'not exist', '无效', '找不到', 'unknown', 'invalid'];

/** Whether a refusal only says that there is nothing left to do. */
function isSettled({ kind, canBeAnother }: UploadRequest, { existsWords = usualExistsWords }: UploadRule, { status, verdict, message }: ServerAnswer): boolean {
  if (kind === 'delete' && status === 404) return true;
  if (verdict !== 'refused') return false;
  if (kind === 'add') return !canBeAnother && existsWords.some((word) => message.includes(word)) && !message.includes('not exist');
  return kind === 'delete' && goneWords.some((word) => message.toLowerCase().includes(word));
}

/** Whoever deletes something and makes it anew means the new one: what the server still has is the old one, whose deletion has not got through. */
async function isToBeDeleted({ connection }: SyncRun, id: number, table: string, answer: JsonObject): Promise<boolean> {
  const known = serverIdIn(answer);
  const sql = `SELECT id FROM sync_queue WHERE table_name = ? AND operation = 'DELETE' AND id < ? AND last_error IS NULL ${known ? 'AND record_id = ?' : ''} LIMIT 1`;
  return (await connection.query(sql, [table, id, ...(known ? [known] : [])])).length > 0;
}

/** By which the server knows the record that was sent; 0 where it does not say. */
function serverIdIn(answer: JsonObject): number {
  const id = Number(objectOf(answer.data)?.id ?? answer.id);
  return Number.isSafeInteger(id) && id > 0 ? id : 0;
}

/** The server had the record before it was sent this time. */
const isKnown = ({ success, is_duplicate, data }: JsonObject): boolean => success === false || is_duplicate === true || objectOf(data)?.is_duplicate === true;

/** What the server has is settled here too, and a new record goes under the number that it has there. */
async function accept({ connection }: SyncRun, row: Row, { accepted }: UploadRule, change: Change, answer: JsonObject): Promise<Outcome> {
  const table = String(row.table_name);
  const serverId = serverIdIn(answer);
  const isNumbered = change.operation === 'INSERT' && isNumberedByServer(table) && serverId > 0;
  if (!isNumbered && !accepted) await settle(connection, change.id);
  else {
    await connection.transaction('accepted change', async (txn) => {
      await settle(txn, change.id);
      if (isNumbered) await replaceDeleted(txn, table, Number(row.record_id), serverId);
      if (isNumbered) await adoptServerId(txn, table, Number(row.record_id), serverId);
      await accepted?.(isNumbered ? { ...change, data: { ...change.data, id: serverId } } : change, txn, answer);
    });
  }
  return isKnown(answer) ? 'known' : 'accepted';
}
