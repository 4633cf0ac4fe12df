import dayjs from 'dayjs';
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { OperationCode, OperationLog } from '../../models/operation-log';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';

interface Filter {
  type: OperationCode | null;
  start: Date;
  end: Date;
  /** Today's sensitive operations, whatever the rest of the filter says. */
  sensitiveOnly: boolean;
}

/** The rows of the operation log that a filter lets through, newest first. */
export class OperationLogList {
  rows: readonly OperationLog[] = [];
  loading = true;
  filter: Readonly<Filter> = { type: null, start: dayjs().subtract(7, 'day').toDate(), end: new Date(), sensitiveOnly: false };

  constructor() {
    makeAutoObservable(this, { rows: observableRef, filter: observableRef }, { deep: false });
  }

  choose(change: Partial<Filter>): Promise<void> {
    this.filter = { ...this.filter, ...change };
    return this.load();
  }

  async load(): Promise<void> {
    const { filter } = this;
    this.loading = true;
    try {
      const rows = await read(filter);
      runInAction(() => this.filter === filter && (this.rows = rows));
    } catch (error) {
      debugLog(`❌ 加载操作日志失败: ${String(error)}`);
    }
    if (this.filter === filter) this.loading = false;
  }
}

/** The end names a day, which belongs to the range as a whole. */
function read({ type, start, end, sensitiveOnly }: Filter): Promise<OperationLog[]> {
  const log = shared(OperationLogService);
  return sensitiveOnly ? log.getTodaySensitiveLogs() : log.queryLogs(start, dayjs(end).add(1, 'day').toDate(), type);
}
