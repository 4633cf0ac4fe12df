import { type DataSyncType, dataSyncTypes, type ProgressListener, type SyncProgress, typeName } from '../data-sync-type';
import type { SyncRun } from '../sync-run';
import { type WaitingRow, waitingRows } from './queue-row';
import { uploadRow } from './upload-run';

/**
 * Sends what waits, and answers the types of which something did not get through: it stays in the queue, and holds
 * up no other record.
 */
export async function uploadQueue(run: SyncRun, onProgress: ProgressListener): Promise<DataSyncType[]> {
  const rows = (await waitingRows(run)).sort(inOrder);
  if (!rows.length) onProgress({ ...progressOf(undefined), isCompleted: true });
  const progress = new Map<DataSyncType | undefined, SyncProgress>();
  const advance = (table: string, change: (entry: SyncProgress) => Partial<SyncProgress>): SyncProgress => {
    const type = typeOf(table);
    const entry = progress.get(type) ?? progressOf(type);
    const next = { ...entry, ...change(entry) };
    progress.set(type, next);
    return next;
  };
  for (const { table } of rows) advance(table, ({ total }) => ({ total: total + 1 }));
  progress.forEach(onProgress);
  const pass = ({ table }: WaitingRow, isThrough: boolean): void =>
    onProgress(advance(table, ({ current, total, hasError }) => ({ current: current + 1, isCompleted: current + 1 === total, hasError: hasError || !isThrough })));
  for (let waiting = rows; waiting.length; ) {
    const held: WaitingRow[] = [];
    for (const row of waiting) {
      const outcome = await uploadRow(run, row.id);
      if (outcome === 'held') held.push(row);
      else pass(row, outcome !== 'failed');
    }
    // What had to wait for one of the others can go now.
    if (held.length === waiting.length) held.splice(0).forEach((row) => pass(row, false));
    waiting = held;
  }
  return [...progress].flatMap(([type, { hasError }]) => (type && hasError ? [type] : []));
}

/** Money that moved at the till has to be known to the server before its figures come down. */
const moneyTables = ['balance_details', 'member_recharge_records', 'members'];

/** Sends what was queued since the upload. What that has tried a moment ago is left for the next one. */
export async function uploadMoney(run: SyncRun): Promise<void> {
  const rows = (await waitingRows(run)).filter(({ failures }) => failures === 0);
  for (const money of moneyTables) for (const { id, table } of rows) if (table === money) await uploadRow(run, id);
}

/**
 * What was sent without an answer comes first: until it is settled, nobody knows what the server has. After it go the
 * records that others name.
 */
const inOrder = (one: WaitingRow, other: WaitingRow): number => other.isUnanswered - one.isUnanswered || placeOf(one) - placeOf(other);

/**
 * A member names a level, a product its category, an order its products and its member; a table that the list lacks comes
 * last. A category that goes is empty once its products have moved.
 */
function placeOf({ table, operation }: WaitingRow): number {
  if (table === 'member_levels' || (table === 'product_categories' && operation !== 'DELETE')) return -1;
  const place = dataSyncTypes.findIndex(({ tableName }) => tableName === table);
  return place < 0 ? dataSyncTypes.length : place;
}

const typeOf = (table: string): DataSyncType | undefined => dataSyncTypes.find(({ tableName }) => tableName === table);

const progressOf = (type: DataSyncType | undefined): SyncProgress => ({
  type: type?.name ?? 'all',
  typeName: type ? typeName(type) : '全部',
  current: 0,
  total: 0,
  isCompleted: false,
  hasError: false,
});
