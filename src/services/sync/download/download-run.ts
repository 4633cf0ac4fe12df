/*
 * Fetches the wanted types and saves them to the local database within one sync run. The reads of
 * the types are started together, then their results are awaited and written one type at a time,
 * levels first. A type that fails is collected and answered to the caller, while the end of the
 * run breaks off the whole download. The fetched marks are zeroed before the first read and set
 * again per type once its rows are saved.
 */
import { debugLog } from '../../../utils/debug-logger';
import { type DataSyncType, type DataSyncTypeName, downloadedTypes, type ProgressListener, type SyncProgress, typeName } from '../data-sync-type';
import { endHopeless } from '../server-line';
import { RunEndedError, type SyncRun } from '../sync-run';
import { expectAll, hasFetched, noteFetched } from './completeness';
import { OwnWrites } from './own-writes';
import { readPages } from './page-reader';
import { saveRuleFor, watchedTable } from './rules';
import { knownRecords, saveRecords } from './save-run';

export interface DownloadOptions {
  /** Leaves out what grows by the year and decides nothing at the till, once that has come. */
  onlyNews?: boolean;
}

const histories = new Set<DataSyncTypeName>(['balanceDetails', 'memberTransactions']);

async function typesToFetch({ onlyNews }: DownloadOptions): Promise<DataSyncType[]> {
  const types: DataSyncType[] = [];
  for (const type of downloadedTypes) if (!onlyNews || !histories.has(type.name) || !(await hasFetched(type.tableName))) types.push(type);
  return types;
}

/** Members name their level: one whose level is not there yet would get the shop's usual one. */
const inWritingOrder = (types: readonly DataSyncType[]): DataSyncType[] => [...types].sort((one, other) => Number(other.name === 'memberLevels') - Number(one.name === 'memberLevels'));

/** Brings every type down. One that cannot be fetched or written keeps its local rows, and holds up no other: those are answered. */
export async function downloadTypes(run: SyncRun, onProgress: ProgressListener, options: DownloadOptions = {}): Promise<DataSyncType[]> {
  // Has to come before expectAll: hasFetched reads the very marks that it zeroes.
  const types = await typesToFetch(options);
  run.check();
  await expectAll(run, types);
  const ownWrites = await OwnWrites.note(run.connection, 'download', types.map(watchedTable));
  try {
    return await downloadAndSave(run, types, ownWrites, onProgress);
  } finally {
    // A failure here must not hide the result or the error of the download itself.
    await ownWrites.end().catch(() => undefined);
  }
}

async function downloadAndSave(run: SyncRun, types: readonly DataSyncType[], ownWrites: OwnWrites, onProgress: ProgressListener): Promise<DataSyncType[]> {
  const known = new Map<DataSyncType, ReadonlySet<number>>();
  // Read for all types before the first request goes out, so it describes the state before the
  // answers.
  for (const type of types) known.set(type, await knownRecords(run, type, saveRuleFor(type.name)));

  const downloads = inWritingOrder(types).map((type) => ({ type, data: readPages(run, type, onProgress) }));
  // A later type may fail while an earlier one is still being saved. This keeps that from being an
  // unhandled rejection; the await below still gets the error.
  for (const { data } of downloads) data.catch(() => undefined);
  const failed: DataSyncType[] = [];
  for (const { type, data } of downloads) {
    let rows = 0;
    try {
      const downloaded = await data;
      run.check();
      rows = downloaded.rows.length;
      const report = (written: number): void => onProgress({ ...progressOf(type, rows), written });
      await saveRecords(run, type, saveRuleFor(type.name), downloaded, known.get(type)!, ownWrites, report);
      await noteFetched(run, type);
    } catch (error) {
      // Once the run is over, an error says nothing about the type, so it is not counted as that
      // type's failure.
      if (error instanceof RunEndedError || !run.isLive) throw error;
      await endHopeless(error);
      debugLog(`❌ [同步] ${typeName(type)} 下载失败，保留本地数据: ${String(error)}`);
      failed.push(type);
    }
    const hasError = failed.includes(type);
    // A failed type is reported as completed too, with 0 rows even if 700 had come and only the
    // saving failed.
    onProgress({ ...progressOf(type, hasError ? 0 : rows), isCompleted: true, hasError });
  }
  return failed;
}

const progressOf = (type: DataSyncType, rows: number): SyncProgress => ({ type: type.name, typeName: typeName(type), current: rows, total: rows, isCompleted: false, hasError: false });
