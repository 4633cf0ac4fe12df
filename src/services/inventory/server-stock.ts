import { localFrom } from '../../database/adopt-server-id';
import { currentId, database } from '../../database/database-helper';
import { places } from '../../database/executor';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { DataSyncService } from '../sync/data-sync-service';
import { hasFetched } from '../sync/download/completeness';
import { SyncManager } from '../sync/sync-manager';
import type { SyncRun } from '../sync/sync-run';
import { unclearStocks, unsentMovements } from '../sync/unsent-stock';
import { fetchStocks, goodsOnShelf } from './fetch-stocks';

/** As long as another conversation with the server gets on, it is waited for. */
const patience = { wait: 15_000 };

/**
 * Documents move the stock at the server. So it first hears of what was sold and made here, and this till fetches the
 * new figures afterwards.
 */
export class ServerStock {
  /** Before a document is saved. `counts`: it says what lies there, so no sale may still be on its way. Throws what people read. */
  async hearFirst(productIds: readonly number[], counts = false): Promise<void> {
    await exchange('syncUpload');
    const books = database();
    const isUnnumbered = (): boolean => productIds.some((id) => books.currentId('products', id) >= localFrom);
    // Where the server has a product with its barcode already, the two become one with the next download.
    if (isUnnumbered()) await exchange('syncDownload');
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
    await exchange('syncDownload');
    const name = await missing();
    if (name !== undefined) throw new Error(S('inventory.goods_missing', { name }));
  }

  /** Whether this till knows by now what documents and other tills have moved of these: what it adds to an older figure would undo that. */
  async learnStocks(productIds: readonly number[]): Promise<boolean> {
    const ids = (): number[] => productIds.map((id) => currentId('products', id));
    const learn = async (run: SyncRun): Promise<boolean> => {
      // While a sale of theirs has no answer, the till keeps to its own figure; and goods made here may be known there.
      await new DataSyncService().uploadAllData(run);
      return fetchStocks(run, ids());
    };
    const books = await database().database();
    const answer = await shared(SyncManager).exclusive('download', learn, patience).catch(() => null);
    if (!books.isOpen) throw new Error(inOwnWords('登录已变更'));
    if (!answer || 'refusal' in answer || !(answer.result || (await this.fetch()))) return false;
    const goods = await goodsOnShelf(books, ids());
    return !(await unclearStocks(books, goods.map(({ id }) => id))).size;
  }

  /** After an approval, which may name the goods that it moved: a large shop takes many seconds to be fetched whole. */
  moved(productIds: readonly number[] = []): void {
    const follow = async (): Promise<unknown> => (productIds.length > 0 && (await this.learnStocks(productIds))) || this.fetch();
    follow().catch(() => undefined);
  }

  /** Whether everything has come that documents and other tills have moved. */
  async fetch(): Promise<boolean> {
    return (await exchange('syncDownload')) && (await hasFetched('products'));
  }
}

/** Whoever has asked is still logged in afterwards: nothing of theirs reaches another shop. Throws otherwise. */
async function exchange(direction: 'syncUpload' | 'syncDownload'): Promise<boolean> {
  const books = await database().database();
  const isDone = await shared(SyncManager)[direction](patience);
  if (!books.isOpen) throw new Error(inOwnWords('登录已变更'));
  return isDone;
}
