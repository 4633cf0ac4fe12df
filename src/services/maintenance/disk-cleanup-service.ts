/*
 * Measures what the till's leftovers take on the disk and deletes the part that may go. Timers
 * call checkAndClean, which starts a run when space is low or the logs have piled up; cleanNow can
 * also be called directly. Both ways end in the same private clean, and one flag keeps two runs
 * from overlapping. What counts as a leftover and what may be deleted comes from the two tables in
 * junk-files, whose keys are also the names in the results. Failures to measure or remove are
 * logged or skipped, so that the rest of the work goes on.
 */
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { setting } from '../shell/stored-settings';
import { junk, leftovers } from './junk-files';

export interface DiskCleanupResult {
  freedBytes: number;
  /** A whole subfolder counts as one. */
  filesDeleted: number;
  /** What was freed, by the name of the place, where anything was. */
  breakdown: ReadonlyMap<string, number>;
  /** Null where the free space could not be read. */
  freeBefore: number | null;
  freeAfter: number | null;
  /**
   * Taken from a monotonic clock, so setting the system time during a run does not distort it.
   */
  elapsedMs: number;
}

const firstCheckAfter = 120_000;
const checkEvery = 6 * 60 * 60_000;
const mebibyte = 1024 * 1024;
const logsAllowed = 50 * mebibyte;

/** Keeps the disk from filling up with what the till itself leaves behind. Business data is never touched. */
export class DiskCleanupService {
  private running = false;
  private firstCheck: ReturnType<typeof setTimeout> | undefined;
  private checks: ReturnType<typeof setInterval> | undefined;

  async initialize(): Promise<void> {
    // A second call would otherwise leave a first set of timers running that nobody could clear
    // any more.
    if (this.checks) return;
    this.firstCheck = setTimeout(() => void this.checkAndClean(), firstCheckAfter);
    this.checks = setInterval(() => void this.checkAndClean(), checkEvery);
  }

  dispose(): void {
    clearTimeout(this.firstCheck);
    clearInterval(this.checks);
  }

  async checkAndClean(): Promise<void> {
    if (!setting('disk_cleanup_enabled') || this.running) return;
    const low = this.isLow(await this.freeBytes());
    const usage = await this.usageBreakdown();
    // The current log is left out, since cleaning has no entry for it and could not make it
    // smaller. A place that could not be measured counts as 0.
    const logs = ['日志目录', '历史日志备份', 'AI 日志'].reduce((sum, place) => sum + (usage.get(place) ?? 0), 0);
    if (low || logs > logsAllowed) await this.cleanNow(low ? '可用空间不足自动清理' : '日志堆积自动清理');
  }

  /** While a run is under way a second one ends at once, with nothing cleaned. */
  async cleanNow(reason: string): Promise<DiskCleanupResult> {
    // Both readings of free space are null here, so that no change in space is reported for a run
    // that did not take place.
    if (this.running) return { freedBytes: 0, filesDeleted: 0, breakdown: new Map(), freeBefore: null, freeAfter: null, elapsedMs: 0 };
    this.running = true;
    try {
      return await this.clean(reason);
    } finally {
      // Must happen after a failure too, or no later run would ever start.
      this.running = false;
    }
  }

  /** What each place takes, in the order in which it is told. */
  async usageBreakdown(): Promise<ReadonlyMap<string, number>> {
    const usage = new Map<string, number>();
    try {
      // One place after the other: when one fails, those measured before it are kept and the ones
      // after it are missing.
      for (const [place, measure] of Object.entries(leftovers)) usage.set(place, await measure());
    } catch (error) {
      debugLog(`⚠️ [清理] 占用统计失败: ${String(error)}`);
    }
    return usage;
  }

  async freeBytes(): Promise<number | null> {
    return (await readStorage())?.free ?? null;
  }

  async totalBytes(): Promise<number | null> {
    return (await readStorage())?.total ?? null;
  }

  isLow(free: number | null): boolean {
    // An unknown amount does not count as low. The limit itself does: with a threshold of 500,
    // exactly 500 MiB free is low.
    return free !== null && free <= setting('disk_cleanup_threshold_mb') * mebibyte;
  }

  private async clean(reason: string): Promise<DiskCleanupResult> {
    const started = performance.now();
    const freeBefore = await this.freeBytes();
    const breakdown = new Map<string, number>();
    let filesDeleted = 0;
    for (const [place, find] of Object.entries(junk)) {
      const { bytes, files } = await remove(find);
      if (bytes === 0) continue;
      breakdown.set(place, bytes);
      filesDeleted += files;
    }
    const freedBytes = [...breakdown.values()].reduce((sum, bytes) => sum + bytes, 0);
    // Read after the last removal. It need not differ from the first reading by the freed bytes,
    // as other programs write to the disk too.
    const freeAfter = await this.freeBytes();
    const elapsedMs = Math.round(performance.now() - started);
    console.log(`🧹 [清理] ${reason}：释放 ${formatBytes(freedBytes)}（${filesDeleted} 个文件，${elapsedMs}ms）`);
    return { freedBytes, filesDeleted, breakdown, freeBefore, freeAfter, elapsedMs };
  }
}

/**
 * A failed search ends this place alone, with what was counted so far, and the caller goes on to
 * the next.
 */
async function remove(find: () => Promise<{ path: string; size: number }[]>): Promise<{ bytes: number; files: number }> {
  let [bytes, files] = [0, 0];
  try {
    for (const { path, size } of await find()) {
      // What cannot be removed, such as a file held open, is passed over and not counted as freed.
      if (!(await isRemoved(path))) continue;
      bytes += size;
      files += 1;
    }
  } catch (error) {
    debugLog(`❌ [清理] 执行失败: ${String(error)}`);
  }
  return { bytes, files };
}

const isRemoved = (path: string): Promise<boolean> => platform.files.remove(path).then(() => true, () => false);

const readStorage = (): Promise<{ total: number; free: number } | null> =>
  platform.device.storage().catch((error: unknown) => {
    debugLog(`⚠️ [清理] 读取可用空间失败: ${String(error)}`);
    return null;
  });

export function summaryOf({ freedBytes, filesDeleted }: DiskCleanupResult): string {
  return freedBytes > 0 ? S('maintenance.cleared', { size: formatBytes(freedBytes), count: filesDeleted }) : S('maintenance.nothing_to_clear');
}

const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/**
 * Divides by 1024 until the value is below it or the units run out: 1023 gives "1023 B", 1536
 * gives "1.5 KB". Negative sizes are shown as 0 B.
 */
export function formatBytes(bytes: number): string {
  let value = Math.max(bytes, 0);
  let unit = 0;
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024;
  return `${value.toFixed(unit === 0 ? 0 : 1)} ${units[unit]}`;
}
