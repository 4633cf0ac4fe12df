/*
 * Follows one till through three stages that build on each other: no merchant, a merchant with an
 * empty catalogue, and one with a few rows.
 */
import { expect, test } from 'vitest';
import { speakChinese } from '../../../test/chinese';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { databasePath, diagnose, emptyReport, readDatabaseReport } from './database-report';

test('the report tells what the till lacks', async () => {
  await startTill();
  speakChinese();
  expect(await readDatabaseReport()).toEqual(emptyReport);
  await database().switchToMerchant(12);
  // Empty categories are no problem yet, as there are no products at all.
  expect(diagnose(await readDatabaseReport()).problems).toEqual(['❌ 没有分类数据', '❌ 没有商品数据']);
  await database().batch([
    { sql: "INSERT INTO product_categories (id, merchant_id, category_name, sort_order, status) VALUES (1, 12, '水果', 2, 1), (2, 12, '蔬菜', 1, 0)" },
    { sql: "INSERT INTO products (merchant_id, product_name, category_id, status) VALUES (12, '苹果', 1, 1), (12, '梨', 1, 0), (12, '白菜', NULL, 1)" },
  ]);
  const report = await readDatabaseReport();
  // 梨 has status 0 and is left out, so two products remain: 苹果 is filed, 白菜 is not. 蔬菜 is both
  // disabled and empty.
  expect(report.counts).toEqual({ products: 2, filed: 1, unfiled: 1, categories: 2, enabled: 1, empty: 1 });
  expect(await databasePath()).toMatch(/merchant_12\.db$/);
  expect(diagnose(report).problems).toEqual(['⚠️ 有 1 个商品未关联分类', '⚠️ 有 1 个分类没有商品']);
});
