/*
 * Reads rows of the upload queue into typed tasks and settles, by table name, how urgent a change
 * is and which server path takes it. `syncTaskFromRow` turns the status number into one of the
 * shared status objects. Priority and path come from separate tables whose keys differ:
 * `inventory_checks` has a priority but no path.
 */
import { dateTime, type JsonRecord, real, text } from './read-json';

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

/**
 * A number outside 0 to 3 counts as pending, so 7 yields the same object as 0. The text twin is
 * not consulted.
 */
const syncTaskStatusFromValue = (value: number): SyncTaskStatus =>
  Object.values(syncTaskStatus).find((status) => status.value === value) ?? syncTaskStatus.pending;

/** One row of `sync_queue`: a local change that the server has still to hear of. */
export interface SyncTask {
  id: number | null;
  merchantId: number | null;
  /**
   * Whatever text the row holds passes through unchecked, so it need not be a `SyncOperation`.
   */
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

/**
 * Operation and data may each stand under either of two column names; the second is read only
 * where the first is null or missing. Where reading gives null, the fields that can't be null take
 * a default, such as 0 for `recordId`, and the others stay null.
 */
export function syncTaskFromRow(row: JsonRecord): SyncTask {
  return {
    id: real(row.id),
    merchantId: real(row.merchant_id),
    operation: text(row.operation ?? row.sync_type) ?? 'INSERT',
    tableName: text(row.table_name) ?? '',
    recordId: real(row.record_id) ?? 0,
    dataJson: text(row.data ?? row.data_json) ?? '{}',
    priority: real(row.priority) ?? 5,
    status: syncTaskStatusFromValue(real(row.status) ?? 0),
    retryCount: real(row.retry_count) ?? 0,
    maxRetry: real(row.max_retry) ?? 3,
    errorMessage: text(row.error_message),
    createdAt: dateTime(row.created_at),
    lastAttemptAt: dateTime(row.last_attempt_at),
    completedAt: dateTime(row.completed_at),
  };
}

/**
 * Keys must be in lower case, because the lookup lowers the name first: `Orders` finds 1.
 * `refunds` is not listed and so gets 5.
 */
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

/**
 * `QueuedTable` is made of exactly these keys; annotating this as `Record<string, string>` would
 * widen it to every string. A new entry extends both that type and `uploadPaths`.
 */
const paths = {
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
  suppliers: inventory,
  wholesalers: inventory,
  wholesale_orders: inventory,
  wholesale_returns: inventory,
  stock_records: '/api/merchant/inventory',
  product_batches: '/backend/merchant-backend/api/product_batches_api.php?action=sync',
};

/** A table whose changes the server takes. All others stay on the till. */
export type QueuedTable = keyof typeof paths;

/** Where it takes them. An older build can have queued changes of further tables. */
export const uploadPaths: ReadonlyMap<string, string> = new Map(Object.entries(paths));
