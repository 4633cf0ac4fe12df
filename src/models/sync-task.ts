export type SyncOperation = 'INSERT' | 'UPDATE' | 'UPDATE_STATUS' | 'DELETE';

export interface SyncTaskStatus {
  readonly value: number;
  readonly text: 'pending' | 'syncing' | 'completed' | 'failed';
  readonly label: string;
}

/** The states of a queued change: its number and its text stand in twin columns. */
export const syncTaskStatus = {
  pending: { value: 0, text: 'pending', label: '待同步' },
  syncing: { value: 1, text: 'syncing', label: '同步中' },
  completed: { value: 2, text: 'completed', label: '已完成' },
  failed: { value: 3, text: 'failed', label: '失败' },
} as const satisfies Record<string, SyncTaskStatus>;

export const syncTaskStatusFromValue = (value: number): SyncTaskStatus =>
  Object.values(syncTaskStatus).find((status) => status.value === value) ?? syncTaskStatus.pending;

/** One row of `sync_queue`: a local change that the server has still to hear of. */
export interface SyncTask {
  id: number | null;
  merchantId: number | null;
  operation: string;
  tableName: string;
  recordId: number;
  dataJson: string;
  priority: number;
  status: SyncTaskStatus;
  retryCount: number;
  maxRetry: number;
  errorMessage: string | null;
  createdAt: Date | null;
  lastAttemptAt: Date | null;
  completedAt: Date | null;
}

type QueueRow = Readonly<Record<string, unknown>>;

export function syncTaskFromRow(row: QueueRow): SyncTask {
  return {
    id: numberOr(row.id, null),
    merchantId: numberOr(row.merchant_id, null),
    operation: textOr(row.operation ?? row.sync_type, 'INSERT'),
    tableName: textOr(row.table_name, ''),
    recordId: numberOr(row.record_id, 0),
    dataJson: textOr(row.data ?? row.data_json, '{}'),
    priority: numberOr(row.priority, 5),
    status: syncTaskStatusFromValue(numberOr(row.status, 0)),
    retryCount: numberOr(row.retry_count, 0),
    maxRetry: numberOr(row.max_retry, 3),
    errorMessage: row.error_message == null ? null : String(row.error_message),
    createdAt: parseDateTime(row.created_at),
    lastAttemptAt: parseDateTime(row.last_attempt_at),
    completedAt: parseDateTime(row.completed_at),
  };
}

/** Older rows hold the time as ISO text, newer ones as epoch seconds. */
function parseDateTime(value: unknown): Date | null {
  if (typeof value === 'number') return new Date(value * 1000);
  if (typeof value !== 'string') return null;
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date;
}

function numberOr<Default extends number | null>(value: unknown, missing: Default): number | Default {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : missing;
}

const textOr = (value: unknown, missing: string): string => (value == null ? missing : String(value));

const priorities: Readonly<Record<string, number>> = {
  orders: 1,
  order_items: 1,
  payment_records: 1,
  member_points_records: 1,
  stock_records: 2,
  inventory_checks: 2,
  shift_records: 3,
  members: 4,
  recharge_records: 4,
  products: 4,
  product_categories: 4,
};

/** 1 is sent first, 5 last. */
export const syncPriorityForTable = (table: string): number => priorities[table.toLowerCase()] ?? 5;

const members = '/backend/merchant-backend/api/members.php';
const products = '/backend/merchant-backend/api/products.php';
const orders = '/backend/merchant-backend/api/orders.php';
const inventory = '/backend/merchant-backend/api/inventory-api.php';

/** Where the server takes the changes of a table. A table that stands not here stays on the till. */
export const uploadPaths: ReadonlyMap<string, string> = new Map(
  Object.entries({
    orders,
    order_items: orders,
    refunds: orders,
    shift_records: orders,
    members,
    member_levels: members,
    member_points_records: members,
    member_points_settings: members,
    recharge_records: members,
    member_recharge_records: members,
    recharge_packages: members,
    member_recharge_config: members,
    member_times_card_config: members,
    member_times_cards: members,
    balance_details: members,
    member_settings: members,
    member_transactions: members,
    coupon_templates: members,
    coupons: members,
    member_gift_claim_records: members,
    times_card_consumption: members,
    products,
    product_categories: products,
    product_units: products,
    stock_changes: products,
    suppliers: '/backend/merchant-backend/api/suppliers.php',
    wholesalers: inventory,
    wholesale_orders: inventory,
    wholesale_returns: inventory,
    stock_records: '/api/merchant/inventory',
    product_batches: '/backend/merchant-backend/api/product_batches_api.php?action=sync',
  }),
);
