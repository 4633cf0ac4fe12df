import dayjs from 'dayjs';
import { database } from '../../database/database-helper';
import type { Executor } from '../../database/executor';
import { debugLog } from '../../utils/debug-logger';
import { localTimeText } from '../../utils/local-time';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { StorageService, type StoredUser } from '../session/storage-service';

/** Closes the open shift without asking, because the till is about to end. Never fails to its caller. */
export async function silentHandover(): Promise<void> {
  try {
    const user = await shared(StorageService).getUser();
    if (!user) return debugLog('⚠️ 静默交班跳过：未登录');
    await database().transaction('silent handover', (txn) => closeShift(txn, user));
    console.log('✅ 升级前自动交班完成');
  } catch (error) {
    debugLog(`❌ 升级前自动交班失败: ${error}`);
  }
}

/** The shift's record, its way to the server and the end of the shift: all of them, or none. */
async function closeShift(txn: Executor, { merchant_id, user_id, user_name, merchant_name }: StoredUser): Promise<void> {
  const now = dayjs();
  const start = await startOfShift(txn, merchant_id, now);
  const { count, total, refunds, recharges, methods } = await takings(txn, start, now);
  const paid = (method: string) => methods.get(method) ?? 0;
  const record = {
    merchant_id,
    shift_no: `AUTO_${now.valueOf()}`,
    shift_date: now.format('YYYY-MM-DD'),
    shift_time: now.format('YYYY-MM-DD HH:mm:ss'),
    start_time: start.format('YYYY-MM-DD HH:mm:ss'),
    end_time: now.format('YYYY-MM-DD HH:mm:ss'),
    cashier_id: user_id,
    cashier_name: user_name || merchant_name || '未知',
    order_count: count,
    total_amount: Money.centsToYuan(total - refunds),
    wechat_amount: Money.centsToYuan(paid('wechat')),
    alipay_amount: Money.centsToYuan(paid('alipay')),
    scan_amount: Money.centsToYuan(paid('scan')),
    balance_amount: Money.centsToYuan(paid('balance')),
    points_amount: Money.centsToYuan(paid('points')),
    cash_amount: Money.centsToYuan(paid('cash')),
    recharge_total: Money.centsToYuan(recharges),
    refund_total: Money.centsToYuan(refunds),
    actual_cash: Money.centsToYuan(paid('cash')),
    status: 'auto_upgrade',
    created_at: localTimeText(now.toDate()),
    updated_at: localTimeText(now.toDate()),
  };
  const id = await txn.insert('shift_records', record);
  await database().addToSyncQueue('shift_records', id, 'INSERT', record, { merchantId: merchant_id, priority: 5, executor: txn });
  await txn.update('local_employees', { last_login_time: null }, 'merchant_id = ?', [merchant_id]);
}

/** The day's beginning, or where the day's last update has closed the shift: no takings are handed over twice. */
async function startOfShift(txn: Executor, merchantId: string, now: dayjs.Dayjs): Promise<dayjs.Dayjs> {
  const [closed] = await txn.query<{ end_time: string }>(
    "SELECT end_time FROM shift_records WHERE merchant_id = ? AND shift_date = ? AND status = 'auto_upgrade' ORDER BY end_time DESC LIMIT 1",
    [merchantId, now.format('YYYY-MM-DD')],
  );
  return closed ? dayjs(closed.end_time) : now.startOf('day');
}

interface Takings {
  count: number;
  /** All in cents. */
  total: number;
  refunds: number;
  recharges: number;
  methods: Map<string, number>;
}

async function takings(txn: Executor, from: dayjs.Dayjs, until: dayjs.Dayjs): Promise<Takings> {
  const window = [from.unix(), until.unix()];
  const paid = await txn.query<{ method: string; count: number; amount: number }>(
    `SELECT COALESCE(payment_method, 'other') AS method, COUNT(*) AS count, TOTAL(total_amount) AS amount
     FROM orders WHERE created_at >= ? AND created_at < ? AND payment_status = 'paid' GROUP BY 1`,
    window,
  );
  const [refunded] = await txn.query<{ amount: number }>(
    "SELECT TOTAL(refund_amount) AS amount FROM orders WHERE created_at >= ? AND created_at < ? AND payment_status = 'refunded'",
    window,
  );
  const [recharged] = await txn.query<{ amount: number }>(
    `SELECT TOTAL(recharge_amount) AS amount FROM member_recharge_records
     WHERE payment_status IN ('paid', 'completed', 'success')
       AND ((typeof(created_at) = 'integer' AND created_at >= ? AND created_at < ?) OR (typeof(created_at) = 'text' AND date(created_at) = ? AND datetime(created_at) >= ?))`,
    [...window, from.format('YYYY-MM-DD'), from.format('YYYY-MM-DD HH:mm:ss')],
  );
  const methods = new Map(paid.map(({ method, amount }) => [method, Money.yuanToCents(amount)]));
  return {
    count: paid.reduce((sum, { count }) => sum + count, 0),
    total: [...methods.values()].reduce((sum, cents) => sum + cents, 0),
    refunds: Money.yuanToCents(refunded!.amount),
    recharges: Money.yuanToCents(recharged!.amount),
    methods,
  };
}
