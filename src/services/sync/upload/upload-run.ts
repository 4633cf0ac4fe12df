import type { Executor, Row } from '../../../database/executor';
import { rowsBeingSent } from '../../../database/sync-queue-writer';
import { type SyncOperation, syncTaskStatus, uploadPaths } from '../../../models/sync-task';
import { errorCode } from '../../../platform';
import type { HttpFailure } from '../../../platform/http';
import { debugLog } from '../../../utils/debug-logger';
import { ask, NotAuthorisedError, type ServerAnswer } from '../server-line';
import { RunEndedError, type SyncRun } from '../sync-run';
import { uploadRuleFor } from './rules';
import type { Change, UploadRequest, UploadRule } from './upload-rule';

/** After so many refusals a row rests until the failed rows are taken up again. */
const refusalsAtMost = 5;

export interface UploadHooks {
  /** Called after each row. */
  onProgress?: (done: number, total: number) => void;
  /** Asked after a request without an answer: whether the server can be reached at all. */
  isReachable: () => Promise<boolean>;
}

/** Nobody answers: the rows stay as they are until the server is back. */
export class ServerAwayError extends Error {
  override readonly name = 'ServerAwayError';
  constructor(reason: string) {
    super(`connection: ${reason}`);
  }
}

/** The changes of this merchant that wait, the most urgent first and each record's own in their order. */
export function pendingChanges(run: SyncRun): Promise<Row[]> {
  const id = run.merchantId;
  return run.connection.query(
    `SELECT * FROM sync_queue WHERE (status = 0 OR sync_status = 'pending')
     AND (merchant_id IN (?, ?, ?) OR merchant_id IS NULL OR merchant_id = 0) ORDER BY priority, id`,
    [id, String(id), String(id).padStart(6, '0')],
  );
}

/** Sends rows one after another. A row leaves the queue once the server has it; any other stays, with the reason. */
export async function uploadChanges(run: SyncRun, rows: readonly Row[], { onProgress, isReachable }: UploadHooks): Promise<void> {
  let done = 0;
  for (const row of rows) {
    run.check();
    const id = Number(row.id);
    if (!rowsBeingSent.has(id)) await uploadRow(run, id, isReachable);
    onProgress?.(++done, rows.length);
  }
}

async function uploadRow(run: SyncRun, id: number, isReachable: UploadHooks['isReachable']): Promise<void> {
  rowsBeingSent.add(id);
  try {
    // Read anew, now that nobody changes it any more: it may have taken in a change, or be gone.
    const [row] = await run.connection.query('SELECT * FROM sync_queue WHERE id = ?', [id]);
    if (row) await send(run, row);
  } catch (error) {
    if (error instanceof RunEndedError || !run.isLive) throw error;
    if (error instanceof NotAuthorisedError) {
      await answered(run.connection, id);
      throw error;
    }
    await refused(run, id, error instanceof Error ? error.message : String(error));
    if (transportFailures.has(errorCode(error)) && !(await isReachable())) throw new ServerAwayError(String(error));
  } finally {
    rowsBeingSent.delete(id);
  }
}

async function send(run: SyncRun, row: Row): Promise<void> {
  const id = Number(row.id);
  const path = uploadPaths.get(String(row.table_name));
  if (path === undefined) return refused(run, id, '未配置上传端点');
  const change = await prepare(run, row);
  const rule = uploadRuleFor(change.table);
  const request = await rule.request(change, run);
  if (!request) return void (await settle(run.connection, id));

  // From here on the server may have it, whatever becomes of the answer.
  await run.connection.update('sync_queue', { last_attempt_at: new Date().toISOString() }, 'id = ?', [id]);
  const answer = await ask(run, {
    method: request.method,
    path: withQuery(path, request),
    body: request.body,
    idempotencyKey: `${run.sender}-${id}-${row.updated_at ?? row.created_at}`,
  });
  if (answer.accepted || isSettled(request, rule, answer)) {
    await run.connection.transaction('settle a sent change', async (txn) => {
      await rule.accepted?.(change, answer.body, txn);
      await settle(txn, id);
    });
    return;
  }
  if (answer.status < 500) await answered(run.connection, id);
  await refused(run, id, answer.message || refusal(rule, answer));
}

async function prepare(run: SyncRun, row: Row): Promise<Change> {
  const data = JSON.parse(String(row.data ?? row.data_json ?? '{}')) as Change['data'];
  data.merchant_id = run.merchantId;
  if (data.member_id && Number(data.member_id) !== 0) {
    const [member] = await run.connection.query('SELECT phone, member_no FROM members WHERE id = ?', [Number(data.member_id)]);
    if (member?.phone) data.member_phone = String(member.phone);
    if (member?.member_no) data.member_no = String(member.member_no);
  }
  return { table: String(row.table_name), operation: String(row.operation ?? row.sync_type ?? 'INSERT').toUpperCase() as SyncOperation, data };
}

function withQuery(path: string, { action, query = {} }: UploadRequest): string {
  const url = new URL(path, 'http://server');
  if (action) url.searchParams.set('action', action);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, String(value));
  return url.pathname + url.search;
}

const usualExistsWords = ['已存在', 'duplicate'];
const goneWords = ['不存在', '未知操作', 'not found', 'not exist', '无效', '找不到', 'unknown', 'invalid'];

/** Whether a refusal only says that there is nothing left to do. */
export function isSettled({ kind }: Pick<UploadRequest, 'kind'>, { existsWords = usualExistsWords }: Pick<UploadRule, 'existsWords'>, { status, message }: Pick<ServerAnswer, 'status' | 'message'>): boolean {
  if (status >= 500) return false;
  if (kind === 'add') return existsWords.some((word) => message.includes(word)) && !message.includes('不存在') && !message.includes('not exist');
  if (kind === 'delete') return status === 404 || goneWords.some((word) => message.toLowerCase().includes(word));
  return false;
}

const refusal = ({ errorPrefix = '', refusedMessage = 'API返回失败' }: UploadRule, { status }: ServerAnswer): string =>
  status === 200 ? refusedMessage : `${errorPrefix}HTTP ${status}`;

const transportFailures = new Set<string>(['CONNECT_TIMEOUT', 'SEND_TIMEOUT', 'RECEIVE_TIMEOUT', 'BAD_CERTIFICATE', 'CONNECTION'] satisfies HttpFailure[]);

const settle = (executor: Executor, id: number): Promise<number> => executor.delete('sync_queue', 'id = ?', [id]);

/** The server has said no: it does not have the change. */
const answered = (executor: Executor, id: number): Promise<number> => executor.update('sync_queue', { last_attempt_at: null }, 'id = ?', [id]);

async function refused(run: SyncRun, id: number, message: string): Promise<void> {
  debugLog(`⚠️ [同步] 上传失败 #${id}: ${message}`);
  const { pending, failed } = syncTaskStatus;
  await run.connection.execute(
    `UPDATE sync_queue SET retry_count = COALESCE(retry_count, 0) + 1, error_message = ?,
       status = CASE WHEN COALESCE(retry_count, 0) + 1 >= ${refusalsAtMost} THEN ${failed.value} ELSE ${pending.value} END,
       sync_status = CASE WHEN COALESCE(retry_count, 0) + 1 >= ${refusalsAtMost} THEN '${failed.text}' ELSE '${pending.text}' END
     WHERE id = ?`,
    [message, id],
  );
}
