/*
 * Tests the list behind the operation log and the words its rows are told in. Each test starts a
 * till and works with its real services; only queryLogs is replaced, for single calls, to make an
 * answer late or let it fail.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { AppLanguage, LocalizationService } from '../../l10n/localization-service';
import type { Order } from '../../models/order';
import { OperationLogService } from '../../services/logs/operation-log-service';
import { shared } from '../../utils/registry';
import { OperationLogList } from './operation-log-list';
import { amountOf, descriptionOf, extraInfo, translateText } from './operation-log-text';

// Keeps what is logged to the console out of the test output.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());

test('the rows are those of the filter that was chosen last, however the answers come', async () => {
  await startTill();
  await shared(OperationLogService).logOpenDrawer();
  await shared(OperationLogService).logProductEdit('苹果');
  // Taken before the spy replaces it, so the delayed version can still reach the real query
  // without calling itself.
  const { queryLogs } = shared(OperationLogService);
  // Only the first call is held back by 50 ms. The second, made by choose, goes to the real query
  // and answers first, so the late answer with both operations arrives last and must not replace
  // the single row.
  vi.spyOn(shared(OperationLogService), 'queryLogs').mockImplementationOnce(async (...range) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    return queryLogs(...range);
  });
  const list = new OperationLogList();
  const slow = list.load();
  await list.choose({ type: 'open_drawer' });
  await slow;
  expect(list.rows.map(({ description }) => description)).toEqual(['手动开钱箱']);
  expect(list.found.isLoading).toBe(false);

  // After a failure the rows of the earlier answer are gone, the error is kept and loading has
  // ended.
  vi.spyOn(shared(OperationLogService), 'queryLogs').mockRejectedValueOnce(new Error('no answer'));
  await list.load();
  expect(list).toMatchObject({ found: { isLoading: false, error: { message: 'no answer' } }, rows: [] });
});

// Only the known phrases are replaced, wherever they stand in the text; the rest stays as stored,
// here the count of goods. In Chinese the text comes back untouched.
test('stored texts are told in the language of the till', async () => {
  await startTill();
  expect(translateText('挂单，共3件商品')).toBe('挂单，共3件商品');
  await shared(LocalizationService).setLanguage(AppLanguage.en);
  expect(translateText('挂单，共3件商品')).toBe('Order held，共3件商品');
  expect(translateText('老板')).toBe('Owner');
});

// The rows come newest first, so the points logged last are expected at the top. They go from 10
// to 15 and read +5.0 without a yuan sign. The refund, logged as 12.5, turns negative, and the
// checkout's stored code cash becomes 现金 in both of its lines.
test('an operation is told without codes; points are no money, and a refund has left the drawer', async () => {
  await startTill();
  await shared(LocalizationService).initialize();
  const log = shared(OperationLogService);
  await log.logCheckout({ orderNo: 'A1', finalAmount: 30, discountAmount: 0, paymentMethod: 'cash', paidAmount: 50, changeAmount: 20, items: [{}, {}], memberName: '张三' } as Order);
  await log.logRefund({ orderNo: 'A1', reason: '坏了', amount: 12.5 });
  await log.logMemberPointsAdjust({ memberName: '李四', phone: '', before: 10, after: 15, change: 5, remark: '' });
  const list = new OperationLogList();
  await list.load();
  expect(list.rows.map((row) => [descriptionOf(row), extraInfo(row), amountOf(row)])).toEqual([
    [expect.any(String), '10.0 → 15.0', { text: '+5.0 积分', isGain: true }],
    ['退款 ¥12.50，原因: 坏了', '原因: 坏了', { text: '¥-12.50', isGain: false }],
    ['结算 ¥30.00，现金，收款¥50.00，找零¥20.00', '支付方式: 现金 · 2 件商品 · 张三', { text: '¥30.00', isGain: true }],
  ]);
});
