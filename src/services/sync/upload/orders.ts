import { type ChangeData, first, type UploadRule, type UploadRules } from './upload-rule';

const orders: UploadRule = {
  request({ operation, data }) {
    if (operation === 'UPDATE_STATUS') {
      const { order_no, payment_status: status, merchant_id } = data;
      return { kind: 'update', action: 'update_sorting_status', body: { order_no, status, merchant_id } };
    }
    if (operation === 'INSERT') return { kind: 'add', action: 'create', body: withDeductedBalance(data) };
    if (operation === 'UPDATE') return { kind: 'update', action: 'update', body: withDeductedBalance(data) };
    return { kind: 'delete', action: 'delete', body: { id: data.id } };
  },
  async accepted({ operation, data }, _answer, txn) {
    if (operation === 'UPDATE_STATUS' || !data.order_no) return;
    await txn.update('orders', { sync_status: 1, synced_at: Math.floor(Date.now() / 1000) }, 'order_no = ?', [String(data.order_no)]);
  },
};

/** What was paid from the member's balance has been taken off already; the server must not do it again. */
function withDeductedBalance(data: ChangeData): ChangeData {
  return Number(data.member_card_amount ?? 0) > 0 ? { ...data, skip_balance_deduct: true, balance_deducted: true } : data;
}

/** The server keeps every shift that was handed over: a deletion stays on the till. */
const shiftRecords: UploadRule = {
  request({ operation, data }) {
    if (operation !== 'INSERT' && operation !== 'UPDATE') return null;
    const added = operation === 'INSERT';
    return { kind: added ? 'add' : 'update', action: added ? 'add_shift_record' : 'update_shift_record', body: queuedShift(data) };
  },
  errorPrefix: '交班记录同步失败: ',
};

function queuedShift(data: ChangeData): ChangeData {
  return {
    shift_no: first(data.shift_no),
    cashier_id: first(data.cashier_id, data.employee_id),
    order_count: first(data.order_count, data.total_orders, 0),
    total_amount: first(data.total_amount, data.total_sales, 0),
    cash_reserve: first(data.cash_reserve, data.start_cash, 0),
    actual_cash: first(data.actual_cash, data.end_cash, 0),
    difference: first(data.difference, 0),
    status: first(data.status, 'normal'),
    remark: first(data.remark, ''),
    start_time: first(data.start_time, data.created_at),
    merchant_id: data.merchant_id,
  };
}

export const orderRules: UploadRules = {
  orders,
  refunds: { request: ({ data }) => ({ kind: 'add', action: 'refund', body: data }) },
  shift_records: shiftRecords,
};
