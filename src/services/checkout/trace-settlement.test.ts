/*
 * Checks that a settlement that throws ends as null and leaves a reason for the cashier, picked by
 * the error's type or wording.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { DatabaseError } from '../../database/database-error';
import { Sale } from '../../models/sale';
import { traced, whyNotStored } from './trace-settlement';

// The reasons are expected as their text keys; only the last case falls through all patterns.
test.each<[error: Error, told: string]>([
  [new DatabaseError('disk_full', 'merchant_1.db'), 'database.disk_full'],
  [new Error('商户ID不能为空'), 'checkout.merchant_unknown'],
  [new Error('收银员ID不能为空'), 'checkout.cashier_unknown'],
  [new Error('没有商品编号: 茶'), 'checkout.order_failed'],
])('an order that is not stored says why: %s', async (error, told) => {
  await startTill();
  const sale = Sale.begin('touch');
  expect(await traced(sale, [], async () => {
    throw error;
  })).toBeNull();
  expect(whyNotStored(sale)).toBe(told);
});
