/*
 * Adds a category or a unit for the current merchant and queues it for sync in one transaction, so
 * that neither is kept without the other. Without a current merchant nothing is written and the
 * answer is null.
 */
import { database } from '../../database/database-helper';
import type { Values } from '../../database/executor';
import { localTimeText } from '../../utils/local-time';
import { attempt } from './attempt';

/** Answers the new category's id; null when there is none. */
export const createCategory = (category_name: string): Promise<number | null> =>
  attempt('创建分类失败', null, () => create('product_categories', { category_name }, { parent_id: 0, sort_order: 0, status: 1, is_deleted: 0 }));

export const createUnit = (unit_name: string): Promise<number | null> =>
  attempt('创建单位失败', null, () => create('product_units', { unit_name }, { unit_type: '普通', sort_order: 0, is_deleted: 0 }));

async function create(table: string, name: Values, rest: Values): Promise<number | null> {
  const merchant_id = database().currentMerchantIdStr;
  if (merchant_id === null) return null;
  const now = localTimeText();
  return database().transaction(`new ${table}`, async (txn) => {
    const id = await txn.insert(table, { merchant_id, ...name, ...rest, created_at: now, updated_at: now });
    // Passing txn on keeps this entry inside the transaction. It carries the id, the merchant and
    // the name, but neither the fixed columns nor the times.
    await database().addToSyncQueue(table, id, 'INSERT', { id, merchant_id, ...name }, { executor: txn });
    return id;
  });
}
