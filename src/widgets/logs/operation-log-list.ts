import dayjs from 'dayjs';
import { makeAutoObservable, observableRef } from 'mobx';
import type { OperationCode, OperationLog } from '../../models/operation-log';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { shared } from '../../utils/registry';
import { Latest } from '../kit/latest';

interface Filter {
  type: OperationCode | null;
  start: Date;
  end: Date;
  /** Today's sensitive operations, whatever the rest of the filter says. */
  sensitiveOnly: boolean;
}

/** The rows of the operation log that a filter lets through, newest first. */
export class OperationLogList {
  readonly found = new Latest<readonly OperationLog[]>();
  filter: Readonly<Filter> = { type: null, start: dayjs().subtract(7, 'day').toDate(), end: new Date(), sensitiveOnly: false };

  constructor() {
    makeAutoObservable(this, { found: false, filter: observableRef }, { deep: false, autoBind: true });
  }

  get rows(): readonly OperationLog[] {
    return this.found.answer ?? [];
  }

  choose(change: Partial<Filter>): Promise<void> {
    this.filter = { ...this.filter, ...change };
    return this.load();
  }

  load(): Promise<void> {
    return this.found.ask(() => read(this.filter));
  }
}

/** The end names a day, which belongs to the range as a whole. */
function read({ type, start, end, sensitiveOnly }: Filter): Promise<OperationLog[]> {
  const log = shared(OperationLogService);
  return sensitiveOnly ? log.getTodaySensitiveLogs() : log.queryLogs(start, dayjs(end).add(1, 'day').toDate(), type);
}
