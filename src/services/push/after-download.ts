import { when } from 'mobx';
import { shared } from '../../utils/registry';
import { SyncManager } from '../sync/sync-manager';
import { SyncRun } from '../sync/sync-run';
import { FaceSyncService } from './face-sync-service';
import { SortingOrderSyncService } from './sorting-order-sync-service';

/** What else is fetched once a download has given its place free: no sale has to wait for it. */
export class AfterDownload {
  private isUnderWay = false;

  async follow(): Promise<void> {
    if (this.isUnderWay) return;
    this.isUnderWay = true;
    try {
      await when(() => !shared(SyncManager).isBusy);
      const run = SyncRun.forCurrentMerchant();
      if (!run) return;
      await run.begin();
      await shared(SortingOrderSyncService).downloadSortingPendingOrders(run);
      await shared(FaceSyncService).downloadFacesFromCloud(run);
    } catch {
      // Another merchant has come: their own download is followed in its turn.
    } finally {
      this.isUnderWay = false;
    }
  }
}
