/*
 * Offers the maintenance actions and turns the outcome of each into a message with detail lines in
 * the user's language. Every action runs inside guarded, which makes a failed result of any error.
 * Disk work and disk figures come from the shared DiskCleanupService, memory figures from the
 * platform, and the database check works on the open connection itself. The actions keep no state
 * between calls, so each one measures afresh.
 */
import type { DatabaseConnection } from '../../database/connection';
import { rememberDamage } from '../../database/damaged-files';
import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { platform } from '../../platform';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { sum } from '../../utils/sum';
import { DiskCleanupService, formatBytes, summaryOf } from './disk-cleanup-service';

/**
 * Also false where the work succeeded but the finding is bad, such as low disk space or little
 * memory.
 */
export interface MaintenanceResult {
  /** Whether the work was done, or what was looked at is in good state. */
  ok: boolean;
  message: string;
  details: string[];
}

export const maintenanceFailure = (message: string): MaintenanceResult => ({ ok: false, message, details: [] });

const memoryWanted = 300 * 1024 * 1024;

/** The tools with which a shop looks after its own till. None of them throws: a failure is a result too. */
export class MaintenanceService {
  cleanJunk(): Promise<MaintenanceResult> {
    return guarded('maintenance.clean_failed', async () => {
      const result = await shared(DiskCleanupService).cleanNow('维护工具手动触发');
      const { breakdown, freeBefore, freeAfter, elapsedMs } = result;
      const details = [...breakdown].map(sizeOfPlace);
      // Both readings are needed for a comparison; if one is missing, the line is left out.
      if (freeBefore !== null && freeAfter !== null) details.push(S('maintenance.space_change', { before: formatBytes(freeBefore), after: formatBytes(freeAfter) }));
      return { ok: true, message: summaryOf(result), details: [...details, S('maintenance.took', { count: elapsedMs })] };
    });
  }

  releaseMemory(): Promise<MaintenanceResult> {
    return guarded('maintenance.release_failed', async () => {
      const before = await ownMemory();
      await platform.device.releaseMemory();
      // The system takes the memory back a little later.
      await pause(600);
      const after = await ownMemory();
      // Releasing little or nothing is no failure. When the use has even grown, the message says
      // that little was released, instead of showing a negative size.
      return {
        ok: true,
        message: before > after ? S('maintenance.released', { size: formatBytes(before - after) }) : S('maintenance.released_little'),
        details: [S('maintenance.used_before', { size: formatBytes(before) }), S('maintenance.used_after', { size: formatBytes(after) })],
      };
    });
  }

  /** Holds the database for its whole duration: whoever starts it has told the user to wait. */
  checkDatabase(): Promise<MaintenanceResult> {
    return guarded('maintenance.check_failed', async () => {
      const connection = await database().database();
      // Empties the log before the first measurement, so that the sizes before and after can be
      // compared.
      await emptyLog(connection);
      const before = await platform.sqlite.size(connection.file);
      const details = [S('maintenance.size_before', { size: formatBytes(before) })];
      // SQLite answers with a single row "ok", or with one row for each problem. The first row is
      // enough to tell which, and it is shown to the user; no answer at all counts as damage.
      const [found] = await connection.query<{ integrity_check: string }>('PRAGMA integrity_check');
      const answer = found?.integrity_check ?? '';
      if (answer.toLowerCase() !== 'ok') {
        // Leaves before the compacting, which would rewrite the whole file from pages that are
        // known to be damaged.
        rememberDamage(connection.file);
        return { ok: false, message: S('maintenance.database_damaged'), details: [answer, ...details] };
      }
      await compact(connection);
      const after = await platform.sqlite.size(connection.file);
      details.push(S('maintenance.database_is_sound'), S('maintenance.size_after', { size: formatBytes(after) }));
      // With 10 MB before and 8 MB after, 2.0 MB are reported as won. A file that did not shrink
      // gets no such line.
      if (before > after) details.push(S('maintenance.won', { size: formatBytes(before - after) }));
      return { ok: true, message: S('maintenance.database_good'), details };
    });
  }

  storageInfo(): Promise<MaintenanceResult> {
    return guarded('maintenance.read_failed', async () => {
      const disk = shared(DiskCleanupService);
      // The elements are awaited one after the other, not at the same time.
      const [free, total, usage] = [await disk.freeBytes(), await disk.totalBytes(), await disk.usageBreakdown()];
      const details = [
        ...(total === null ? [] : [S('maintenance.disk_total', { size: formatBytes(total) })]),
        ...[...usage].filter(([, bytes]) => bytes > 0).map(sizeOfPlace),
        S('maintenance.clearable', { size: formatBytes(sum(usage.values())) }),
      ];
      // Without the free space there is no verdict, but the details gathered so far are still
      // shown.
      if (free === null) return { ok: false, message: S('maintenance.no_space_known'), details };
      const low = disk.isLow(free);
      // Uses the same threshold as the automatic cleaning, so both agree on when space is low.
      return { ok: !low, message: S(low ? 'maintenance.space_low' : 'maintenance.space', { size: formatBytes(free) }), details };
    });
  }

  memoryInfo(): Promise<MaintenanceResult> {
    return guarded('maintenance.read_failed', async () => {
      const { total, free, available, swapTotal, swapFree } = await platform.device.memory();
      const details = [
        S('maintenance.memory_total', { size: formatBytes(total) }),
        S('maintenance.memory_free', { size: formatBytes(free) }),
        S('maintenance.memory_own', { size: formatBytes(await ownMemory()) }),
      ];
      // A system without swap gets neither line. Otherwise the used part is shown: 2 GB in total
      // with 1.5 GB free gives 512.0 MB.
      if (swapTotal > 0) details.push(S('maintenance.memory_swapped', { size: formatBytes(swapTotal - swapFree) }), S('maintenance.memory_swapped_hint'));
      // Judged by the available memory rather than the free memory, since the system can give back
      // what it uses for caches. Exactly 300 MiB still passes.
      const tight = available < memoryWanted;
      return { ok: !tight, message: S(tight ? 'maintenance.memory_short' : 'maintenance.memory_left', { size: formatBytes(available) }), details };
    });
  }

  logsInfo(): Promise<MaintenanceResult> {
    return guarded('maintenance.read_failed', async () => {
      const usage = await shared(DiskCleanupService).usageBreakdown();
      // Unlike the automatic check, this includes the current log, as the user wants to know what
      // all logs take. A place that could not be measured is listed with 0.
      const logs = ['当前日志', '历史日志备份', '日志目录', 'AI 日志'].map((place) => [place, usage.get(place) ?? 0] as const);
      return {
        ok: true,
        message: S('maintenance.logs_use', { size: formatBytes(sum(logs.map(([, bytes]) => bytes))) }),
        details: logs.map(sizeOfPlace),
      };
    });
  }
}

/** By the names under which the cleaning counts them. */
const places: Readonly<Record<string, TextKey>> = {
  历史日志备份: 'maintenance.place.backups',
  当前日志: 'maintenance.place.current',
  日志目录: 'maintenance.place.folder',
  过期日志: 'maintenance.place.expired',
  临时文件: 'maintenance.place.temporary',
  'AI 日志': 'maintenance.place.recognition',
};

/**
 * A place without an entry in the table above is shown under its own name, so a new kind of
 * leftover does not break the list.
 */
const sizeOfPlace = ([place, bytes]: readonly [string, number]): string => S('maintenance.place', { place: places[place] ? S(places[place]) : place, size: formatBytes(bytes) });

/**
 * The work is passed in as an async function, so that even an error thrown before its first await
 * arrives here as a rejection.
 */
const guarded = (failure: TextKey, work: () => Promise<MaintenanceResult>): Promise<MaintenanceResult> =>
  work().catch((error: unknown) => maintenanceFailure(S(failure, { reason: errorText(error) })));

/**
 * VACUUM writes the rebuilt database through the log as well. The log is therefore emptied again,
 * even when compacting failed, or it would keep the space it took.
 */
async function compact(connection: DatabaseConnection): Promise<void> {
  try {
    await connection.execute('VACUUM');
  } finally {
    await emptyLog(connection);
  }
}

/** What is written goes through the write-ahead log: only without it does the size of the file tell the truth. */
const emptyLog = (connection: DatabaseConnection): Promise<unknown> => connection.query('PRAGMA wal_checkpoint(TRUNCATE)');

/** The host program and the page, as far as the browser tells. */
async function ownMemory(): Promise<number> {
  // Only some browsers offer performance.memory. Where it is absent, the page counts as 0 and the
  // figure covers the host program alone.
  const { memory: page } = performance as { memory?: { usedJSHeapSize: number } };
  return (await platform.device.memory()).resident + (page?.usedJSHeapSize ?? 0);
}
