import { database } from '../../database/database-helper';
import { localFrom } from '../../database/adopt-server-id';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { SyncManager } from '../sync/sync-manager';
import { unsentMovements } from '../sync/unsent-stock';

/** As long as another conversation with the server gets on, it is waited for. */
const patience = { wait: 15_000 };

/**
 * Documents move the stock at the server. So it first hears of what was sold and made here, and this till fetches the
 * new figures afterwards.
 */
export class ServerStock {
  private isAhead = false;

  /** Before a document is saved. `counts`: it says what lies there, so no sale may still be on its way. Throws what people read. */
  async hearFirst(productIds: readonly number[], counts = false): Promise<void> {
    await shared(SyncManager).syncUpload(patience);
    const books = database();
    const ids = productIds.map((id) => books.currentId('products', id));
    if (ids.some((id) => id >= localFrom)) throw new Error(S('inventory.goods_unsent'));
    if (counts && (await unsentMovements(await books.database(), ids)).size) throw new Error(S('inventory.sales_unsent'));
  }

  /** After an approval. */
  moved(): void {
    this.isAhead = true;
    void this.fetch();
  }

  /** Whether this till knows the server's stock; what it adds to its own figure would be lost otherwise. */
  async fetch(): Promise<boolean> {
    if (this.isAhead && (await shared(SyncManager).syncDownload(patience))) this.isAhead = false;
    return !this.isAhead;
  }
}
