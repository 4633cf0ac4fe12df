import { makeAutoObservable } from 'mobx';
import { S } from '../../../l10n/localization-service';
import { type BatchRow, ExpiryAlertService, type ExpiryStatus } from '../../../services/products/shelf/expiry-alert-service';
import { shared } from '../../../utils/registry';
import { AlertList } from './alert-list';

/** The batches of an expiry alert, for a warning of so many days. */
export class ExpiryAlerts {
  alertDays = 7;
  readonly list: AlertList<ExpiryStatus, BatchRow>;

  constructor() {
    this.list = new AlertList(async (filter, search) => ({
      counts: await shared(ExpiryAlertService).getExpiryStats(this.alertDays),
      rows: await shared(ExpiryAlertService).getAllBatches(this.alertDays, filter, search.trim()),
    }));
    makeAutoObservable(this, { list: false }, { deep: false, autoBind: true });
  }

  setAlertDays(days: number): Promise<void> {
    this.alertDays = days;
    return this.list.load();
  }

  /** Takes a batch off sale; answers whether it was there. */
  async process({ id }: BatchRow): Promise<boolean> {
    const done = await shared(ExpiryAlertService).markBatchAsProcessed(id, S('expiry_alert.process_remark'));
    if (done) void this.list.load();
    return done;
  }
}
