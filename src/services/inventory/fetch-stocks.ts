import { localFrom } from '../../database/adopt-server-id';
import { type Executor, places } from '../../database/executor';
import { integer, type JsonRecord, real, text } from '../../models/read-json';
import { askForEach } from '../../utils/ask-for-each';
import { objectOf, objectsOf } from '../../utils/json';
import { holderId } from '../products/shelf/stock-holder';
import { dataSyncTypes } from '../sync/data-sync-type';
import type { ServerRow } from '../sync/download/page-reader';
import { saveRuleFor } from '../sync/download/rules';
import type { Draft } from '../sync/download/save-rule';
import { mergeRecords } from '../sync/download/save-run';
import { askServer } from '../sync/server-line';
import type { SyncRun } from '../sync/sync-run';

interface Goods {
  id: number;
  barcode: string | null;
  name: string | null;
}

const products = dataSyncTypes.find(({ name }) => name === 'products')!;

/** What a listed product has in stock. Some servers mark a low one up for their own pages. */
export const listedStock = ({ current_stock, stock }: JsonRecord): number | null => real((text(current_stock ?? stock) ?? '').replace(/<[^>]*>/g, ''));

/** Those of these goods that the server numbers, and those in whose stock they lie. */
export function goodsOnShelf(executor: Executor, productIds: readonly number[]): Promise<Goods[]> {
  const ids = places(productIds);
  return executor.query<Goods>(
    `SELECT id, barcode, product_name AS name FROM products WHERE id < ? AND (id IN (${ids}) OR id IN (SELECT ${holderId} FROM products product WHERE product.id IN (${ids})))`,
    [localFrom, ...productIds, ...productIds],
  );
}

/**
 * Brings the server's stock of these goods as a download would: all products of a large shop take many seconds. False where
 * the server does not list one of them.
 */
export async function fetchStocks(run: SyncRun, productIds: readonly number[]): Promise<boolean> {
  const goods = await goodsOnShelf(run.connection, productIds);
  const drafts = new Map<number, Draft>();
  for (const [index, row] of (await askForEach(goods, (product) => findListed(run, product))).entries()) {
    const current_stock = row && listedStock(row);
    if (current_stock === null) return false;
    const { id } = goods[index]!;
    drafts.set(id, { id, current_stock });
  }
  await run.connection.transaction('stocks', async (txn) => {
    run.check();
    // What was deleted meanwhile must not come back as a stock without a name.
    const present = await txn.query<{ id: number }>(`SELECT id FROM products WHERE id IN (${places([...drafts.keys()])})`, [...drafts.keys()]);
    const known = new Map(present.map(({ id }) => [id, drafts.get(id)!]));
    await mergeRecords(txn, 'products', saveRuleFor('products'), { drafts: known, sources: drafts, merchantId: run.merchantId });
  });
  return true;
}

async function findListed(run: SyncRun, { id, barcode, name }: Goods): Promise<ServerRow | null> {
  const query = new URLSearchParams({ action: 'list', page: '1', size: '50', search: barcode || name || '' });
  const { verdict, body } = await askServer(run, { method: 'GET', path: `${products.path}?${query.toString()}` });
  const { list, products: listed } = objectOf(body.data) ?? {};
  const rows = verdict === 'accepted' ? objectsOf(Array.isArray(body.data) ? body.data : (list ?? listed)) : [];
  return rows.find((row) => integer(row.id) === id) ?? null;
}
