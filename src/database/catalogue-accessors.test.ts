import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { getProductCategories, getProductCount, getProducts, getSuppliers } from './catalogue-accessors';
import { database } from './database-helper';

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
});

test('the catalogue is read for its merchant, without what was taken off sale', async () => {
  await database().batch([
    { sql: "INSERT INTO suppliers (merchant_id, supplier_name, status) VALUES ('12', '绿源', 1), (12, '旧店', 0), (13, '别家', 1)" },
    { sql: "INSERT INTO product_categories (id, merchant_id, category_name, sort_order) VALUES (1, '12', '水果', 2), (2, 12, '蔬菜', 1), (3, 13, '别家', 0)" },
    { sql: "INSERT INTO products (merchant_id, product_name, category_id, status) VALUES (12, '苹果', 1, 1), (12, '梨', 1, 0), (12, '白菜', 2, NULL)" },
  ]);
  expect((await getProductCategories()).map((row) => row.category_name)).toEqual(['蔬菜', '水果']);
  expect(await getSuppliers()).toMatchObject([{ supplier_name: '绿源' }]);
  expect(await getProducts({}, 10)).toMatchObject([{ product_name: '白菜', category_name: '蔬菜' }, { product_name: '苹果' }]);
  expect(await getProductCount({ keyword: '果' })).toBe(1);
  expect(await getProductCount({ status: 0 })).toBe(1);
});
