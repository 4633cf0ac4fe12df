import { debugLog } from '../../../utils/debug-logger';
import { type DataSyncType, downloadedTypes, type ProgressListener, type SyncProgress, typeName } from '../data-sync-type';
import { endHopeless } from '../server-line';
import { RunEndedError, type SyncRun } from '../sync-run';
import { expectAll, noteFetched } from './completeness';
import { OwnWrites } from './own-writes';
import { readPages } from './page-reader';
import { saveRuleFor } from './rules';
import { knownRecords, saveRecords } from './save-run';

/** Members name their level: one whose level is not there yet would get the shop's usual one. */
const inWritingOrder = [...downloadedTypes].sort((one, other) => Number(other.name === 'memberLevels') - Number(one.name === 'memberLevels'));

/** Brings every type down. One that cannot be fetched or written keeps its local rows, and holds up no other: those are answered. */
export async function downloadTypes(run: SyncRun, onProgress: ProgressListener): Promise<DataSyncType[]> {
  const tables = new Map(downloadedTypes.map(({ name, tableName }) => [tableName, saveRuleFor(name).key ?? 'id']));
  await expectAll(run);
  const ownWrites = await OwnWrites.note(run.connection, [...tables]);
  try {
    return await downloadAndSave(run, ownWrites, onProgress);
  } finally {
    await ownWrites.end().catch(() => undefined);
  }
}

async function downloadAndSave(run: SyncRun, ownWrites: OwnWrites, onProgress: ProgressListener): Promise<DataSyncType[]> {
  const known = new Map<DataSyncType, ReadonlySet<number>>();
  for (const type of downloadedTypes) known.set(type, await knownRecords(run, type, saveRuleFor(type.name)));

  const downloads = inWritingOrder.map((type) => ({ type, data: readPages(run, type, onProgress) }));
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
      if (error instanceof RunEndedError || !run.isLive) throw error;
      await endHopeless(error);
      debugLog(`❌ [同步] ${typeName(type)} 下载失败，保留本地数据: ${String(error)}`);
      failed.push(type);
    }
    const hasError = failed.includes(type);
    onProgress({ ...progressOf(type, hasError ? 0 : rows), isCompleted: true, hasError });
  }
  return failed;
}

const progressOf = (type: DataSyncType, rows: number): SyncProgress => ({ type: type.name, typeName: typeName(type), current: rows, total: rows, isCompleted: false, hasError: false });
