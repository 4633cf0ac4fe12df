/*
 * Applies pushed events about products, categories, units, wholesalers and coupons to the local
 * tables. Products queue in `PushedProducts`, which writes them in batches; the other records go
 * straight through `storePushed`. Where an event brings no usable record, `SoonSync` is mostly
 * asked for a full download instead.
 */
import { integer, text } from '../../models/read-json';
import { type JsonObject, objectOf, objectsOf } from '../../utils/json';
import { localTimeText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import type { DataSyncTypeName } from '../sync/data-sync-type';
import type { SyncRun } from '../sync/sync-run';
import { PushedProducts } from './pushed-products';
import { SoonSync } from './soon-sync';
import { storePushed } from './store-pushed';

/** An event, with what it brings; none where it brings nothing. */
export interface Push {
  event: string;
  data: JsonObject;
  run: SyncRun;
}

/**
 * Either sign is enough: the action in the data or the ending of the event's name.
 */
const saysDeleted = ({ event, data }: Push): boolean => data.action === 'deleted' || event.endsWith(':deleted');

export function productsChanged(push: Push): unknown {
  const { data, run } = push;
  // Asked first, so that a deletion which still carries its product is not queued as a change.
  if (saysDeleted(push)) return productsDeleted(push);
  const product = objectOf(data.product);
  if (!product) return shared(SoonSync).ask();
  // The queue is keyed by id and drops a product without one, hence the fallback to the event's
  // `product_id`.
  return shared(PushedProducts).add(run, product.id == null ? { ...product, id: data.product_id } : product);
}

export async function productsDeleted({ data, run }: Push): Promise<void> {
  // A filled list wins over the single `product_id`; an empty one counts as absent.
  const named = Array.isArray(data.product_ids) && data.product_ids.length ? (data.product_ids as unknown[]) : [data.product_id];
  const ids = named.map(integer).filter((id) => id !== null);
  // With no readable id nothing is deleted and no download is asked for.
  if (ids.length) await shared(PushedProducts).remove(run, ids);
}

/** A kind of records that come one by one. */
interface Kind {
  type: DataSyncTypeName;
  table: string;
  /** Where an event names the record, and holds it. */
  id: string;
  record: string;
  name: string;
  /** What people call such a record there. */
  sentName: readonly string[];
  /** What a deletion writes, where the row stays. */
  deleted?: () => Record<string, string | number>;
}

/**
 * Binds a kind once and gives back the handler that runs for each of its events.
 */
const recordsChanged =
  ({ type, table, id: idKey, record: recordKey, name, sentName, deleted }: Kind) =>
  async (push: Push): Promise<void> => {
    const { data, run } = push;
    const id = integer(data[idKey] ?? data.id);
    const record = objectOf(data[recordKey]);
    // A deletion needs an id; one with neither id nor record ends in the download below.
    if (saysDeleted(push) && id !== null) {
      await (deleted ? run.connection.update(table, deleted(), 'id = ?', [id]) : run.connection.delete(table, 'id = ?', [id]));
      return;
    }
    if (!record) return shared(SoonSync).ask();
    // The first name that isn't empty wins: `name` '' and `category_name` 'Fruit' give 'Fruit'.
    // With none, nothing is stored.
    const called = sentName.map((key) => text(record[key])).find(Boolean);
    if (called) await storePushed(run, type, () => [{ ...record, [name]: called }]);
  };

export const categoriesChanged = recordsChanged({ type: 'productCategories', table: 'product_categories', id: 'category_id', record: 'category', name: 'category_name', sentName: ['name', 'category_name'] });

export const unitsChanged = recordsChanged({ type: 'productUnits', table: 'product_units', id: 'unit_id', record: 'unit', name: 'unit_name', sentName: ['name', 'unit_name'] });

export const wholesalersChanged = recordsChanged({
  type: 'wholesaleCustomers',
  table: 'wholesalers',
  id: 'customer_id',
  record: 'customer',
  name: 'wholesaler_name',
  sentName: ['wholesaler_name', 'customer_name'],
  // A function, so that `updated_at` is the time of each deletion and not of loading the module.
  deleted: () => ({ status: 0, deleted: 1, updated_at: localTimeText() }),
});

/** What the members hold of them, and what a template says by now, comes with everything else. */
export async function couponsIssued({ data, run }: Push): Promise<void> {
  const coupons = objectsOf(data.coupons);
  if (coupons.length) await storePushed(run, 'coupons', () => coupons);
  // Two coupons without a `template_id` are stored and that is all; with one, the download follows
  // as well.
  if (!coupons.length || data.template_id != null) shared(SoonSync).ask();
}
