import { textOf } from '../l10n/localization-service';
import { epochSeconds } from '../utils/local-time';

/** One row of `operation_logs`: what an operator did on this till. */
export interface OperationLog {
  /** Null until it is stored. */
  id: number | null;
  operationType: string;
  operatorId: string;
  operatorName: string;
  description: string;
  orderNo: string | null;
  /** Yuan; points where points were adjusted. */
  amount: number | null;
  beforeValue: string | null;
  afterValue: string | null;
  extra: string | null;
  createdAt: Date;
}

export interface OperationLogRow {
  id: number;
  operation_type: string;
  operator_id: string;
  operator_name: string;
  description: string;
  order_no: string | null;
  amount: number | null;
  before_value: string | null;
  after_value: string | null;
  extra: string | null;
  /** Epoch seconds. */
  created_at: number;
}

export const operationLogToRow = (log: OperationLog): Omit<OperationLogRow, 'id'> => ({
  operation_type: log.operationType,
  operator_id: log.operatorId,
  operator_name: log.operatorName,
  description: log.description,
  order_no: log.orderNo,
  amount: log.amount,
  before_value: log.beforeValue,
  after_value: log.afterValue,
  extra: log.extra,
  created_at: epochSeconds(log.createdAt),
});

export const operationLogFromRow = (row: OperationLogRow): OperationLog => ({
  id: row.id,
  operationType: row.operation_type,
  operatorId: row.operator_id,
  operatorName: row.operator_name,
  description: row.description,
  orderNo: row.order_no,
  amount: row.amount,
  beforeValue: row.before_value,
  afterValue: row.after_value,
  extra: row.extra,
  createdAt: new Date(row.created_at * 1000),
});

interface OperationKind {
  label: string;
  /** Touches money or the till's contents in a way that a shop owner wants to see at a glance. */
  sensitive?: boolean;
  /** Among the sensitive ones of today. */
  ofToday?: boolean;
  /** Found by its day only. */
  isUnlisted?: boolean;
}

/** Whatever is logged, in the order in which it is offered for choice. */
const kinds = {
  price_change: { label: '单品改价', sensitive: true, ofToday: true },
  order_discount: { label: '整单折扣', sensitive: true, ofToday: true },
  round_off: { label: '抹零', sensitive: true, ofToday: true },
  order_price_change: { label: '整单改价', sensitive: true, ofToday: true },
  refund: { label: '退款', sensitive: true, ofToday: true },
  item_delete: { label: '删除商品', sensitive: true, ofToday: true },
  cart_clear: { label: '清空购物车', sensitive: true, ofToday: true },
  checkout: { label: '结算' },
  suspend: { label: '挂单' },
  resume: { label: '取单' },
  open_drawer: { label: '开钱箱' },
  member_recharge: { label: '会员充值' },
  login: { label: '登录' },
  logout: { label: '登出' },
  product_add: { label: '新增商品' },
  product_edit: { label: '编辑商品' },
  product_delete: { label: '删除商品档案' },
  member_add: { label: '新增会员' },
  member_edit: { label: '编辑会员' },
  member_delete: { label: '删除会员' },
  member_level_change: { label: '等级变更' },
  member_points_adjust: { label: '调整会员积分', sensitive: true },
  member_balance_adjust: { label: '调整会员余额', sensitive: true },
  product_batch_delete: { label: '批量删除商品', isUnlisted: true },
  sync_tasks_clear: { label: '清除同步任务', isUnlisted: true },
} as const satisfies Record<string, OperationKind>;

export type OperationCode = keyof typeof kinds;

const kindOf = (code: string): OperationKind | undefined => (Object.hasOwn(kinds, code) ? kinds[code as OperationCode] : undefined);

const codesWhere = (isWanted: (kind: OperationKind) => boolean): readonly OperationCode[] => (Object.keys(kinds) as OperationCode[]).filter((code) => isWanted(kinds[code]));

/** Stored codes are plain text: a row may carry one that this build does not know. */
export const OperationType = {
  codes: codesWhere(({ isUnlisted }) => !isUnlisted),
  sensitiveToday: codesWhere(({ ofToday }) => ofToday === true),

  getName(code: string): string {
    const key = `settings.type_${code}`;
    const name = textOf(key);
    return name === key ? (kindOf(code)?.label ?? code) : name;
  },

  /** The name in which descriptions speak of it, whatever the language of the till. */
  getLabel: (code: OperationCode): string => kinds[code].label,

  isSensitive: (code: string): boolean => kindOf(code)?.sensitive ?? false,
};
