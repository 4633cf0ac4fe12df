/*
 * Checks `find` against a handful of products: each row pairs a partial filter with the ids it
 * must leave, in order.
 */
import { expect, test } from 'vitest';
import { Product } from '../../models/product';
import { everything, find, type GoodsFilter } from './goods';

/**
 * Listed by falling id, because `find` takes this order as given when no filter is set.
 */
const goods = [
  Product.create({ id: 9, name: '苹果', price: 1, barcode: '6901', mnemonic: 'PG', categoryId: 2, isWeighed: 1, supplierName: ' 果农 ' }),
  Product.create({ id: 4, name: '大苹果醋', price: 1, pluCode: '0042', categoryId: 3, supplierName: '  ' }),
  Product.create({ id: 2, name: 'Apple Juice', price: 1, categoryId: 3, isWeighed: 0 }),
];
/**
 * Its id lies between 9 and 4, so the expected lists show that both sources are merged by id.
 */
const others = [Product.create({ id: 6, name: '青苹果', price: 1, status: 2 })];

test.each<[Partial<GoodsFilter>, number[]]>([
  [{}, [9, 6, 4, 2]],
  [{ text: ' 苹果 ' }, [9, 6, 4]],
  [{ text: 'pg' }, [9]],
  [{ text: 'APPLE' }, [2]],
  [{ text: '42' }, [4]],
  [{ category: 3 }, [4, 2]],
  [{ kind: 'weight' }, [9]],
  [{ kind: 'normal', text: '苹果' }, [6, 4]],
  [{ supplier: '果农' }, [9]],
  [{ supplier: '' }, [6, 4, 2]],
])('the goods of %j, the newest first', (filter, ids) => {
  const pageOf = (page: number, size: number) => find(goods, others, { filter: { ...everything, ...filter }, page, size });
  expect(pageOf(1, 10)).toMatchObject({ rows: ids.map((id) => ({ id })), total: ids.length });
  // With one row per page, page 2 is the second id, or empty if there was one match.
  expect(pageOf(2, 1).rows.map(({ id }) => id)).toEqual(ids.slice(1, 2));
});
