/*
 * Turns one fixed table of exchanged types into the lists and labels that the rest of the sync
 * works with. The order in which the table is written becomes the order of `dataSyncTypes`, while
 * `downloadPlace` gives `downloadedTypes` an order of its own. Both lists are built once, when the
 * module loads, and labels are looked up when somebody asks for them. `SyncProgress` is the
 * message by which an upload or a download tells a `ProgressListener` how far one type has come.
 */
import { textOf } from '../../l10n/localization-service';

/**
 * One entry as it is written in the table. What is optional here is filled in or held back when
 * `dataSyncTypes` is built.
 */
interface TypeDefinition {
  /**
   * May differ from the key of the entry: `inventoryChecks` lives in `stock_records`. It has to be
   * unique, since `tableLabel` takes the first match.
   */
  tableName: string;
  /** The path of its downloads. */
  path: string;
  /** Where an answer that is an object holds its rows, in the order in which they are sought. */
  listFields?: readonly string[];
  /** Its place in a download; a type without one is only sent. */
  downloadPlace?: number;
}

/** What the till and the server exchange, in the order in which changes are sent. */
const definitions = {
  products: { tableName: 'products', path: '/backend/merchant-backend/api/products.php', listFields: ['products', 'list', 'data'], downloadPlace: 2 },
  members: { tableName: 'members', path: '/backend/merchant-backend/api/members.php', listFields: ['members', 'list', 'data'], downloadPlace: 6 },
  orders: { tableName: 'orders', path: '/backend/merchant-backend/api/orders.php', listFields: ['orders', 'order_items', 'list', 'data'] },
  orderItems: { tableName: 'order_items', path: '/backend/merchant-backend/api/orders.php?action=items', listFields: ['orders', 'order_items', 'list', 'data'] },
  employees: { tableName: 'employees', path: '/backend/merchant-backend/api/employees.php', listFields: ['employees', 'list', 'data'], downloadPlace: 21 },
  productCategories: { tableName: 'product_categories', path: '/api/merchant/categories', listFields: ['categories', 'list', 'data'], downloadPlace: 1 },
  productUnits: { tableName: 'product_units', path: '/backend/merchant-backend/api/products.php?action=units', downloadPlace: 3 },
  suppliers: { tableName: 'suppliers', path: '/api/merchant/inventory-api.php?action=getSuppliers', listFields: ['records', 'suppliers', 'list', 'data'], downloadPlace: 4 },
  stockChanges: { tableName: 'stock_changes', path: '/api/inventory/stock-changes' },
  wholesaleCustomers: { tableName: 'wholesalers', path: '/api/merchant/inventory-api.php?action=getWholesaleCustomers', listFields: ['list', 'customers', 'wholesale_customers', 'data'], downloadPlace: 22 },
  wholesaleOrders: { tableName: 'wholesale_orders', path: '/api/merchant/inventory-api.php?action=getWholesaleOrders', listFields: ['list', 'orders', 'wholesale_orders', 'data'] },
  wholesaleOrderItems: { tableName: 'wholesale_order_items', path: '/api/wholesale/order-items' },
  purchaseInbounds: { tableName: 'purchase_inbounds', path: '/api/purchase/inbounds' },
  inventoryChecks: { tableName: 'stock_records', path: '/api/inventory/checks' },
  memberLevels: { tableName: 'member_levels', path: '/backend/merchant-backend/api/members.php?action=get_levels', listFields: ['levels', 'member_levels', 'list', 'data'], downloadPlace: 7 },
  memberPointsSettings: { tableName: 'member_points_settings', path: '/backend/merchant-backend/api/members.php?action=get_points_config', listFields: ['config', 'settings', 'data'], downloadPlace: 8 },
  memberPointsRecords: { tableName: 'member_points_records', path: '/backend/merchant-backend/api/members.php?action=get_points_records' },
  rechargeRecords: { tableName: 'member_recharge_records', path: '/backend/merchant-backend/api/members.php?action=get_recharge_records', listFields: ['records', 'recharge_records', 'list', 'data'] },
  rechargePackages: { tableName: 'member_recharge_config', path: '/backend/merchant-backend/api/members.php?action=get_recharge_configs', listFields: ['configs', 'packages', 'recharge_configs', 'list', 'data'], downloadPlace: 9 },
  timesCardConfig: { tableName: 'member_times_card_config', path: '/backend/merchant-backend/api/members.php?action=get_times_cards', listFields: ['cards', 'times_cards', 'list', 'data'], downloadPlace: 10 },
  memberTimesCards: { tableName: 'member_times_cards', path: '/backend/merchant-backend/api/members.php?action=get_member_times_cards', listFields: ['cards', 'member_times_cards', 'list', 'data'], downloadPlace: 11 },
  balanceDetails: { tableName: 'balance_details', path: '/backend/merchant-backend/api/members.php?action=get_balance_details', listFields: ['records', 'balance_details', 'list', 'data'], downloadPlace: 14 },
  memberSettings: { tableName: 'member_settings', path: '/backend/merchant-backend/api/members.php?action=get_settings', listFields: ['settings', 'config', 'data'], downloadPlace: 12 },
  memberTransactions: { tableName: 'member_transactions', path: '/backend/merchant-backend/api/members.php?action=get_member_transactions', listFields: ['records', 'transactions', 'list', 'data'], downloadPlace: 13 },
  marketingActivities: { tableName: 'marketing_activities', path: '/backend/merchant-backend/api/marketing.php?action=get_list', listFields: ['activities', 'list', 'data'] },
  activityProducts: { tableName: 'activity_products', path: '/backend/merchant-backend/api/marketing.php?action=get_activity_products', listFields: ['products', 'activity_products', 'list', 'data'] },
  activityParticipations: { tableName: 'activity_participations', path: '/backend/merchant-backend/api/marketing.php?action=get_participations', listFields: ['participations', 'list', 'data'] },
  activityUsageLogs: { tableName: 'activity_usage_logs', path: '/backend/merchant-backend/api/marketing.php?action=get_usage_logs', listFields: ['logs', 'usage_logs', 'list', 'data'] },
  marketingStatistics: { tableName: 'marketing_statistics', path: '/backend/merchant-backend/api/marketing.php?action=get_statistics', listFields: ['statistics', 'list', 'data'] },
  couponTemplates: { tableName: 'coupon_templates', path: '/backend/merchant-backend/api/members.php?action=get_coupon_templates', listFields: ['templates', 'coupon_templates', 'list', 'data'], downloadPlace: 17 },
  coupons: { tableName: 'coupons', path: '/backend/merchant-backend/api/members.php?action=get_coupons', listFields: ['coupons', 'list', 'data'], downloadPlace: 18 },
  memberCoupons: { tableName: 'member_coupons', path: '/backend/merchant-backend/api/members.php?action=get_member_coupons', listFields: ['member_coupons', 'coupons', 'list', 'data'], downloadPlace: 19 },
  couponIssues: { tableName: 'coupon_issues', path: '/backend/merchant-backend/api/members.php?action=get_coupon_issues', listFields: ['issues', 'coupon_issues', 'list', 'data'] },
  couponUsage: { tableName: 'coupon_usage', path: '/backend/merchant-backend/api/members.php?action=get_coupon_usage' },
  promotions: { tableName: 'promotions', path: '/backend/merchant-backend/api/marketing.php?action=get_list', listFields: ['list', 'data'], downloadPlace: 20 },
  merchantMallActivityProducts: { tableName: 'merchant_mall_activity_products', path: '/backend/merchant-backend/api/marketing.php?action=get_mall_activity_products' },
  shiftRecords: { tableName: 'shift_records', path: '/api/shift/records' },
  refunds: { tableName: 'refunds', path: '/backend/merchant-backend/api/orders.php?action=refund' },
  giftClaimRecords: { tableName: 'member_gift_claim_records', path: '/backend/merchant-backend/api/members.php?action=get_gift_claim_records', listFields: ['records', 'gift_claim_records', 'list', 'data'], downloadPlace: 15 },
  timesCardConsumption: { tableName: 'times_card_consumption', path: '/backend/merchant-backend/api/members.php?action=get_times_card_consumptions', listFields: ['records', 'consumptions', 'list', 'data'], downloadPlace: 16 },
  productBatches: { tableName: 'product_batches', path: '/backend/merchant-backend/api/product_batches_api.php?action=list', downloadPlace: 5 },
} as const satisfies Record<string, TypeDefinition>;

/**
 * The union of the table's keys. It stays exact because the table is checked with `satisfies`: an
 * annotation as a `Record<string, …>` would widen it to `string`, and mistyped names would
 * compile.
 */
export type DataSyncTypeName = keyof typeof definitions;

/**
 * An entry as others see it: `listFields` is there even where the table names none, and the
 * download place shows only in the order of `downloadedTypes`.
 */
export interface DataSyncType extends Required<Omit<TypeDefinition, 'downloadPlace'>> {
  /**
   * Progress is looked up by this name in `listedProgress` and in the session's `ratio`.
   */
  name: DataSyncTypeName;
  /**
   * Without the `sync.` in front, which `typeName` adds.
   */
  translationKey: string;
}

/**
 * Stands in for a missing `listFields`, as with `productUnits`. An entry's own list replaces it
 * whole: `promotions` names `list` and `data`, so `items` does not count there.
 */
const defaultListFields = ['list', 'data', 'items'] as const;

/**
 * `Object.entries` keeps the order in which the keys are written, so moving an entry changes the
 * order here and in `listedProgress`. Each capital becomes an underscore and its small letter:
 * `timesCardConfig` gives `type_times_card_config`. A new type needs a text under the key made
 * this way.
 */
export const dataSyncTypes: readonly DataSyncType[] = Object.entries(definitions).map(([name, definition]: [string, TypeDefinition]) => ({
  name: name as DataSyncTypeName,
  tableName: definition.tableName,
  path: definition.path,
  listFields: definition.listFields ?? defaultListFields,
  translationKey: `type_${name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)}`,
}));

/**
 * 0 means that there is no place, so real places start at 1. The cast is needed because the
 * literal types of entries without a place lack that property.
 */
const placeOf = ({ name }: DataSyncType): number => (definitions[name] as TypeDefinition).downloadPlace ?? 0;

/**
 * `filter` makes a new array, so sorting it leaves `dataSyncTypes` in its own order. Products (2)
 * stand before batches (5), whose `findProducts` looks for stored products by barcode. The
 * session's `ratio` weighs these 22 types: 20 for products, 10 for members and 1 for each of the
 * other 20, together 50.
 */
export const downloadedTypes: readonly DataSyncType[] = dataSyncTypes.filter((type) => placeOf(type) > 0).sort((one, other) => placeOf(one) - placeOf(other));

export const typeName = ({ translationKey }: Pick<DataSyncType, 'translationKey'>): string => textOf(`sync.${translationKey}`);

/** What people call the records of a table. */
export function tableLabel(table: string): string {
  const type = dataSyncTypes.find(({ tableName }) => tableName === table);
  // A table that is not exchanged, such as `local_config`, goes by its bare name.
  return type ? typeName(type) : table;
}

/** How far one type has come, for whoever watches an upload or a download. */
export interface SyncProgress {
  /**
   * `all` stands for an upload that is not told apart by type: `rowsOf` counts it, but
   * `listedProgress` finds no such name and leaves it out.
   */
  type: DataSyncTypeName | 'all';
  typeName: string;
  /**
   * In a download these are the rows fetched. With 100 fetched and 50 written of 200, `doneOf`
   * gives 150 / 400 = 0.375.
   */
  current: number;
  /**
   * May be 0: `doneOf` then goes by `isCompleted` alone instead of dividing, and `listedProgress`
   * leaves the type out unless it has an error.
   */
  total: number;
  /** Of a download: how many of the rows that came are stored by now. */
  written?: number;
  /**
   * Makes the type count as wholly done in a download, whatever the row counts say.
   */
  isCompleted: boolean;
  /**
   * Puts the type among the failed ones even when `total` is 0.
   */
  hasError: boolean;
}

/**
 * Each call has to carry the whole state of its type, not a difference: between two draws the
 * session keeps only the latest one for each type. A call also restarts the session's wait for a
 * stalled phase.
 */
export type ProgressListener = (progress: SyncProgress) => void;
