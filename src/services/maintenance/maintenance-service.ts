import type { DatabaseConnection } from '../../database/connection';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { DiskCleanupService, formatBytes, summaryOf } from './disk-cleanup-service';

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
    return guarded('清理失败', async () => {
      const result = await shared(DiskCleanupService).cleanNow('维护工具手动触发');
      const { breakdown, freeBefore, freeAfter, elapsedMs } = result;
      const details = [...breakdown].map(([place, bytes]) => `${place}：${formatBytes(bytes)}`);
      if (freeBefore !== null && freeAfter !== null) details.push(`可用空间：${formatBytes(freeBefore)} → ${formatBytes(freeAfter)}`);
      return { ok: true, message: summaryOf(result), details: [...details, `耗时 ${elapsedMs} ms`] };
    });
  }

  releaseMemory(): Promise<MaintenanceResult> {
    return guarded('释放失败', async () => {
      const before = await ownMemory();
      await platform.device.releaseMemory();
      // The system takes the memory back a little later.
      await new Promise((resolve) => setTimeout(resolve, 600));
      const after = await ownMemory();
      return {
        ok: true,
        message: before > after ? `已释放 ${formatBytes(before - after)}` : '内存已回收，占用无明显变化',
        details: [`释放前占用：${formatBytes(before)}`, `释放后占用：${formatBytes(after)}`],
      };
    });
  }

  /** Holds the database for its whole duration: whoever starts it has told the user to wait. */
  checkDatabase(): Promise<MaintenanceResult> {
    return guarded('体检失败', async () => {
      const connection = await database().database();
      await emptyLog(connection);
      const before = await platform.sqlite.size(connection.file);
      const details = [`整理前：${formatBytes(before)}`];
      const [found] = await connection.query<{ integrity_check: string }>('PRAGMA integrity_check');
      const answer = found?.integrity_check ?? '';
      if (answer.toLowerCase() !== 'ok') return { ok: false, message: '数据库完整性异常，请联系技术支持', details: [answer, ...details] };
      await compact(connection);
      const after = await platform.sqlite.size(connection.file);
      details.push('完整性校验：通过', `整理后：${formatBytes(after)}`);
      if (before > after) details.push(`回收空间：${formatBytes(before - after)}`);
      return { ok: true, message: '数据库正常', details };
    });
  }

  storageInfo(): Promise<MaintenanceResult> {
    return guarded('读取失败', async () => {
      const disk = shared(DiskCleanupService);
      const [free, total, usage] = [await disk.freeBytes(), await disk.totalBytes(), await disk.usageBreakdown()];
      const details = [
        ...(total === null ? [] : [`分区总容量：${formatBytes(total)}`]),
        ...[...usage].filter(([, bytes]) => bytes > 0).map(([place, bytes]) => `${place}：${formatBytes(bytes)}`),
        `可清理合计：${formatBytes(sum(usage.values()))}`,
      ];
      if (free === null) return { ok: false, message: '读不到可用空间', details };
      const low = disk.isLow(free);
      return { ok: !low, message: `可用空间 ${formatBytes(free)}${low ? '（偏低，建议清理）' : ''}`, details };
    });
  }

  memoryInfo(): Promise<MaintenanceResult> {
    return guarded('读取失败', async () => {
      const { total, free, available, swapTotal, swapFree } = await platform.device.memory();
      const details = [`整机内存：${formatBytes(total)}`, `完全空闲：${formatBytes(free)}`, `本程序占用：${formatBytes(await ownMemory())}`];
      if (swapTotal > 0) details.push(`已压缩换出：${formatBytes(swapTotal - swapFree)}`, '换出量大说明内存吃紧，关掉机器上无关的应用会更顺');
      const tight = available < memoryWanted;
      return { ok: !tight, message: `可用内存 ${formatBytes(available)}${tight ? '（偏紧）' : ''}`, details };
    });
  }

  logsInfo(): Promise<MaintenanceResult> {
    return guarded('读取失败', async () => {
      const usage = await shared(DiskCleanupService).usageBreakdown();
      const logs = ['当前日志', '历史日志备份', '日志目录', 'AI 日志'].map((place) => [place, usage.get(place) ?? 0] as const);
      return {
        ok: true,
        message: `日志共占用 ${formatBytes(sum(logs.map(([, bytes]) => bytes)))}`,
        details: logs.map(([place, bytes]) => `${place}：${formatBytes(bytes)}`),
      };
    });
  }
}

const guarded = (failure: string, work: () => Promise<MaintenanceResult>): Promise<MaintenanceResult> =>
  work().catch((error: unknown) => maintenanceFailure(`${failure}：${errorText(error)}`));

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
  const { memory: page } = performance as { memory?: { usedJSHeapSize: number } };
  return (await platform.device.memory()).resident + (page?.usedJSHeapSize ?? 0);
}

const sum = (values: Iterable<number>): number => [...values].reduce((total, value) => total + value, 0);
