import { localFrom } from '../../database/adopt-server-id';
import { currentId, database } from '../../database/database-helper';
import { places } from '../../database/executor';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { SyncManager } from '../sync/sync-manager';
import { unclearStocks, unsentMovements } from '../sync/unsent-stock';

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
    const isUnnumbered = (): boolean => productIds.some((id) => books.currentId('products', id) >= localFrom);
    // Where the server has a product with its barcode already, the two become one with the next download.
    if (isUnnumbered()) await shared(SyncManager).syncDownload(patience);
    if (isUnnumbered()) throw new Error(S('inventory.goods_unsent'));
    if (!counts) return;
    const ids = productIds.map((id) => books.currentId('products', id));
    const connection = await books.database();
    if ((await unsentMovements(connection, ids)).size || (await unclearStocks(connection, ids)).size) throw new Error(S('inventory.sales_unsent'));
  }

  /** Goods that were chosen from the server's list can be new to this till. Throws where it does not learn of them. */
  async learnOf(goods: readonly { productId: number; name: string }[]): Promise<void> {
    const missing = async (): Promise<string | undefined> => {
      const ids = goods.map(({ productId }) => currentId('products', productId));
      const known = new Set((await database().query<{ id: number }>(`SELECT id FROM products WHERE id IN (${places(ids)})`, ids)).map(({ id }) => id));
      return goods.find((_, index) => !known.has(ids[index]!))?.name;
    };
    if ((await missing()) === undefined) return;
    await shared(SyncManager).syncDownload(patience);
    const name = await missing();
    if (name !== undefined) throw new Error(S('inventory.goods_missing', { name }));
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
