import { when } from 'mobx';
import { database } from '../../database/database-helper';
import { shared } from '../../utils/registry';
import { SyncManager } from '../sync/sync-manager';
import { SyncRun } from '../sync/sync-run';
import { FaceSyncService } from './face-sync-service';
import { SortingOrderSyncService } from './sorting-order-sync-service';

/** What else is fetched once a download has given its place free: no sale has to wait for it. */
export class AfterDownload {
  /** For whom something is fetched now. */
  private merchant: string | null = null;

  async follow(): Promise<void> {
    const merchant = database().currentMerchantIdStr;
    if (this.merchant === merchant) return;
    this.merchant = merchant;
    try {
      await when(() => !shared(SyncManager).isBusy);
      const run = SyncRun.forCurrentMerchant();
      if (run?.merchantText !== merchant) return;
      await run.begin();
      await shared(SortingOrderSyncService).downloadSortingPendingOrders(run);
      await shared(FaceSyncService).downloadFacesFromCloud(run);
    } catch {
      // Another merchant has come: their own download is followed in its turn.
    } finally {
      if (this.merchant === merchant) this.merchant = null;
    }
  }
}
