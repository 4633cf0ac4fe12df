/*
 * Drives the operation log through its public methods and reads the stored rows back, so wording,
 * amounts and order are checked as a later reader meets them. Each test calls startTill first; the
 * service is fetched from the registry anew at each use. The table of events shares one body, and
 * the other tests cover a change of merchant, the limits of the lists and a write that fails.
 */
import dayjs from 'dayjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import type { OperationLog } from '../../models/operation-log';
import type { Order } from '../../models/order';
import { shared } from '../../utils/registry';
import { OperationLogService } from './operation-log-service';

const log = () => shared(OperationLogService);
const lately = () => log().queryLogs(dayjs().subtract(1, 'hour').toDate(), new Date());
/**
 * Zero amounts and no member: the optional parts of the text must fall away, while extra still
 * lists them as 0.0.
 */
const sale = { orderNo: 'A1', finalAmount: 30, discountAmount: 0, paymentMethod: 'cash', paidAmount: 0, changeAmount: 0, items: [{}, {}], memberName: null } as Order;
const adjustment = { memberName: '李四', phone: '', before: 20, after: 15, change: -5, remark: ' 多充 ' };

// The void keeps the hook from returning the spy: Vitest takes a function returned by beforeEach
// for a cleanup and would call it.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => vi.restoreAllMocks());

test.each<[event: (service: OperationLogService) => Promise<void>, stored: Partial<OperationLog>]>([
  [(service) => service.logPriceChange({ productName: '苹果', oldPrice: 3.2, newPrice: 3.5 }), { description: '苹果 改价 ¥3.20 → ¥3.50', amount: 0.3, beforeValue: '3.20', afterValue: '3.50', operatorId: '0', operatorName: 'Unknown' }],
  [(service) => service.logOrderDiscount({ discount: 12, rate: 0.85, total: 80 }), { description: '整单8.5折，优惠¥12.00', amount: 12, beforeValue: '80.00', afterValue: '68.00' }],
  [(service) => service.logRoundOff({ before: 12.34, after: 12.3 }), { description: '抹零 ¥12.34 → ¥12.30，抹掉¥0.04', amount: 0.04 }],
  [(service) => service.logItemDelete({ productName: '牛奶', quantity: 2, amount: 7 }), { description: '删除商品 牛奶 x2.0，金额¥7.00' }],
  [(service) => service.logCheckout(sale), { description: '结算 ¥30.00，cash', orderNo: 'A1', amount: 30, extra: 'payment_method:cash|received:0.0|change:0.0|discount:0.0|item_count:2' }],
  [
    (service) => service.logCheckout({ ...sale, discountAmount: 2, paidAmount: 50.5, changeAmount: 20.5, memberName: '张三' }),
    { description: '结算 ¥30.00，优惠¥2.00，cash，收款¥50.50，找零¥20.50', extra: 'payment_method:cash|received:50.5|change:20.5|discount:2.0|item_count:2|member:张三' },
  ],
  [(service) => service.logMemberRecharge({ memberName: '张三', amount: 100, gift: 0 }), { description: '会员 张三 充值 ¥100.00' }],
  [(service) => service.logMemberAdd({ name: '李四', phone: '138', levelName: '金卡' }), { description: '新增会员 李四(138)，等级: 金卡' }],
  [(service) => service.logMemberPointsAdjust({ ...adjustment, change: 5, before: 10, phone: '138' }), { description: '会员 李四(138) 增加积分 +5.0（10.0 → 15.0），备注: 多充', extra: ' 多充 ' }],
  [(service) => service.logMemberBalanceAdjust({ ...adjustment, kind: 'principal' }), { description: '会员 李四 扣除本金 ¥-5.00（¥20.00 → ¥15.00），备注: 多充', amount: -5, beforeValue: '20.00' }],
])('event %# is stored as a person reads it', async (event, stored) => {
  await startTill();
  await event(log());
  // One element in the array means exactly one stored row; fields that a case does not name stay
  // unchecked.
  expect(await lately()).toEqual([expect.objectContaining(stored)]);
});

test('each merchant keeps a log of his own, from the first operation on', async () => {
  await startTill();
  await log().logOpenDrawer();
  await database().switchToMerchant(7);
  await log().logProductEdit('苹果');
  expect((await lately()).map(({ description }) => description)).toEqual(['编辑商品 苹果']);
});

test('the newest rows come first, 500 at the most; the sensitive ones of today all', async () => {
  await startTill();
  const midnight = dayjs().startOf('day').unix();
  // Row i bears its number as description, and all rows of one call share a second, so only their
  // ids can order them.
  const add = (type: string, count: number, time: number) =>
    database().execute(
      `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
       INSERT INTO operation_logs (operation_type, operator_id, operator_name, description, created_at) SELECT ?, '0', '', i, ? FROM n`,
      [count, type, time],
    );
  await add('refund', 600, midnight);
  await add('refund', 1, midnight - 1);
  await add('member_points_adjust', 1, midnight);
  // Start and end are the same second: rows at midnight count, the one a second earlier does not.
  const day = (type?: 'refund') => log().queryLogs(new Date(midnight * 1000), new Date(midnight * 1000), type);
  // 601 rows match. The points row went in last and so comes first; 499 of the 600 refunds fill up
  // the 500.
  expect((await day()).map(({ operationType }) => operationType)).toEqual(['member_points_adjust', ...Array<string>(499).fill('refund')]);
  expect((await day('refund'))[0]!.description).toBe('600');
  // The 600 refunds since midnight exceed 500, so no limit applies here; the points adjustment is
  // not among the sensitive types of today.
  expect(await log().getTodaySensitiveLogs()).toHaveLength(600);
});

test('a row that cannot be stored disturbs nobody', async () => {
  await startTill();
  // Without its table the insert must fail, yet the call below has to resolve.
  await database().execute('DROP TABLE operation_logs');
  await log().logOpenDrawer();
  expect(console.log).toHaveBeenLastCalledWith(expect.stringContaining('❌ [操作日志] 记录失败: '));
});
