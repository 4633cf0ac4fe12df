import { objectOf } from '../../../utils/json';
import { epochSeconds } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { WechatNotifyService } from '../../cloud-orders/wechat-notify-service';
import { unsynced } from '../unsent-stock';
import { type ChangeData, type Fields, type UploadRule, type UploadRules, wholeRecord } from './upload-rule';

const orders: UploadRule = {
  async request({ operation, data }, run) {
    if (operation === 'UPDATE_STATUS') {
      const { order_no, payment_status: status, merchant_id } = data;
      return { kind: 'update', action: 'update_sorting_status', body: { order_no, status, merchant_id } };
    }
    if (operation === 'INSERT') return { kind: 'add', action: 'create', body: { ...withDeductedBalance(data), id: undefined } };
    if (operation === 'DELETE') return { kind: 'delete', action: 'delete', body: { id: data.id } };
    // The till's own number can be another order's there.
    const [order] = await run.connection.query('SELECT cloud_id FROM orders WHERE order_no = ?', [String(data.order_no)]);
    return { kind: 'update', action: 'update', body: { ...withDeductedBalance(data), id: order?.cloud_id ?? undefined } };
  },
  errorPrefix: { UPDATE_STATUS: '订单状态同步失败: ' },
  /** Another till's sale can have come to the same number: that one is there, and this one is not. */
  async mistaken({ operation, data }, executor) {
    if (operation !== 'INSERT') return null;
    const [unsent] = await executor.query(`SELECT id FROM orders WHERE order_no = ? AND ${unsynced}`, [String(data.order_no)]);
    return unsent ? '订单号已被云端另一笔订单占用，本单尚未上传' : null;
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

const refunds: UploadRule = {
  request: ({ data }) => ({ kind: 'add', action: 'refund', body: data }),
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
