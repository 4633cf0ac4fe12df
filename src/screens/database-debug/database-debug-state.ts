/*
 * Holds the last report and a status text for the screen, and fills both in `load`: the status
 * goes to null first, then to a summary or to the reason of the failure.
 */
import { makeAutoObservable } from 'mobx';
import { S } from '../../l10n/localization-service';
import { type DatabaseReport, emptyReport, readDatabaseReport } from './database-report';

export class DatabaseDebugState {
  /** What was read last; a reading that fails leaves it. */
  report = emptyReport;
  /** Null while it is being read. */
  status: string | null = null;

  constructor() {
    // `deep: false` watches `report` only for being replaced, not for changes inside it, so a
    // reading must assign a new object.
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  async load(): Promise<void> {
    this.status = null;
    try {
      this.report = await readDatabaseReport();
      this.status = statusOf(this.report);
    } catch (error) {
      this.status = S('database_debug.load_failed', { reason: String(error) });
    }
  }
}

function statusOf({ merchantId, counts }: DatabaseReport): string {
  if (merchantId === null) return S('database_debug.no_merchant');
  return S('database_debug.loaded', { ...counts, merchant: merchantId });
}
