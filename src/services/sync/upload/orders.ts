import { readList, real, text } from '../../../models/read-json';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { epochSeconds } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { WechatNotifyService } from '../../cloud-orders/wechat-notify-service';
import { OrderNumberGenerator } from '../../orders/order-number-generator';
import type { SyncRun } from '../sync-run';
import { unsynced } from '../unsent-stock';
import { listedThere } from './listed-there';
import { type ChangeData, type Fields, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

/** How the server knows an order. */
async function placeThere({ connection }: SyncRun, { order_no: printed }: ChangeData): Promise<{ id?: unknown; order_no: unknown }> {
  const [order] = await connection.query('SELECT cloud_id, cloud_no FROM orders WHERE order_no = ?', [String(printed)]);
  return { id: order?.cloud_id ?? undefined, order_no: order?.cloud_no ?? printed };
}

const orders: UploadRule = {
  async request({ operation, data }, run) {
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete', body: { id: data.id } };
    const { id, order_no } = await placeThere(run, data);
    if (operation === 'UPDATE_STATUS') {
      const { payment_status: status, merchant_id } = data;
      // An order that isn't there needs no status either.
      return { kind: 'delete', action: 'update_sorting_status', body: { order_no, status, merchant_id } };
    }
    // The till's own id can be another order's there.
    if (operation === 'UPDATE') return { kind: 'update', action: 'update', body: { ...withDeductedBalance(data), id, order_no } };
    const { id: _, ...order } = withDeductedBalance(data);
    // Whoever holds the receipt finds its sale in the office too.
    const remark = order_no === data.order_no ? {} : { remark: [data.remark, `小票单号 ${String(data.order_no)}`].filter(Boolean).join(' ') };
    return { kind: 'add', action: 'create', body: { ...order, order_no, ...remark } };
  },
  errorPrefix: { UPDATE_STATUS: '订单状态同步失败: ' },
  /**
   * Another till's sale can have come to the same number: that one is there, and this one goes under a fresh one. A lost
   * answer, and an old copy of the data, bring the same sale again.
   */
  async mistaken({ operation, data, isRepetition }, run) {
    if (operation !== 'INSERT') return null;
    const [unsent] = await run.connection.query<{ id: number }>(`SELECT id FROM orders WHERE order_no = ? AND ${unsynced}`, [String(data.order_no)]);
    if (!unsent) return null;
    const { order_no } = await placeThere(run, data);
    try {
      const other = (await listedThere(run, 'orders', { search: String(order_no) })).find((order) => order.order_no === order_no);
      if (other ? isSameSale(data, other, isRepetition) : isRepetition) return null;
      if (other) await run.connection.update('orders', { cloud_no: shared(OrderNumberGenerator).generate() }, 'id = ?', [unsent.id]);
      return { reason: '订单号已被云端另一笔订单占用，本单尚未上传', canGoAgain: !!other };
    } catch (error) {
      run.check();
      return { reason: errorText(error), canGoAgain: false };
    }
  },
  async accepted({ operation, data }, txn, answer) {
    if (operation === 'UPDATE_STATUS' || !data.order_no) return;
    const cloudId = operation === 'INSERT' && Number(objectOf(answer.data)?.order_id);
    const [unsent] = cloudId ? await txn.query(`SELECT member_id FROM orders WHERE order_no = ? AND ${unsynced}`, [String(data.order_no)]) : [];
    // The member gets the receipt once the server can find the order, and once only.
    if (cloudId && unsent?.member_id) txn.afterCommit(() => void shared(WechatNotifyService).sendReceiptNotify(Number(data.merchant_id), cloudId));
    await txn.update('orders', { sync_status: 1, synced_at: epochSeconds(), ...(cloudId && { cloud_id: cloudId }) }, 'order_no = ?', [String(data.order_no)]);
  },
};

/**
 * The number names the second already. What the server doesn't show of a sale tells nothing. Where this one may have got
 * there, the amount says enough: the server can write lines in its own way.
 */
function isSameSale(sale: ChangeData, there: ChangeData, mayBeThere: boolean): boolean {
  const agree = (one: ChangeData, other: ChangeData, ...names: readonly string[]): boolean =>
    names.every((name) => (other[name] ?? null) === null || (real(one[name]) ?? text(one[name])) === (real(other[name]) ?? text(other[name])));
  const linesOf = ({ items }: ChangeData): ChangeData[] => readList(items, (line) => line, '订单明细');
  const [lines, linesThere] = [linesOf(sale), linesOf(there)];
  const isSold = (line: ChangeData): boolean => linesThere.some((other) => agree(line, other, 'product_name', 'quantity', 'subtotal'));
  return agree(sale, there, 'final_amount') && (mayBeThere || !linesThere.length || (lines.length === linesThere.length && lines.every(isSold)));
}

const refunds: UploadRule = {
  request: async ({ data }, run) => ({ kind: 'add', action: 'refund', body: { ...data, order_no: (await placeThere(run, data)).order_no } }),
  async accepted({ data }, txn) {
    await txn.update('refunds', { sync_status: 1, synced_at: epochSeconds() }, 'refund_no = ?', [String(data.refund_no)]);
  },
};

/** What was paid from the member's balance has been taken off already; the server must not do it again. */
function withDeductedBalance(data: ChangeData): ChangeData {
  return Number(data.member_card_amount ?? 0) > 0 ? { ...data, skip_balance_deduct: true, balance_deducted: true } : data;
}

const takings = ['wechat_amount', 'alipay_amount', 'scan_amount', 'balance_amount', 'points_amount', 'cash_amount'];
const otherSums = ['personal_wechat_amount', 'recharge_total', 'recharge_gift', 'refund_total'];

const shiftFields: Fields = {
  shift_no: {},
  cashier_id: { from: ['cashier_id', 'employee_id'] },
  cashier_name: {},
  order_count: { from: ['order_count', 'total_orders'], otherwise: 0 },
  total_amount: { from: ['total_amount', 'total_sales'], otherwise: 0 },
  ...Object.fromEntries([...takings, ...otherSums].map((name) => [name, { otherwise: 0 }])),
  cash_reserve: { from: ['cash_reserve', 'start_cash'], otherwise: 0 },
  actual_cash: { from: ['actual_cash', 'end_cash'], otherwise: 0 },
  difference: { otherwise: 0 },
  status: { otherwise: 'normal' },
  remark: { otherwise: '' },
  start_time: { from: ['start_time', 'created_at'] },
  end_time: {},
  shift_date: {},
  merchant_id: {},
};

/** A shift in the words of the server; the same on whatever road it gets there. */
export const shiftRecord = (data: ChangeData): ChangeData => wholeRecord(data, shiftFields);

/** The server keeps every shift that was handed over: a deletion stays on the till. */
const shiftRecords: UploadRule = {
  request({ operation, data }) {
    if (operation === 'DELETE') return null;
    const isNew = operation === 'INSERT';
    return { kind: isNew ? 'add' : 'update', action: isNew ? 'add_shift_record' : 'update_shift_record', body: shiftRecord(data) };
  },
  errorPrefix: '交班记录同步失败: ',
  async accepted({ data }, txn) {
    await txn.update('shift_records', { is_synced: 1 }, 'shift_no = ?', [String(data.shift_no)]);
  },
};

export const orderRules: UploadRules = {
  orders,
  refunds,
  shift_records: shiftRecords,
};
