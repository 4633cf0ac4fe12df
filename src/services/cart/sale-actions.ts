import type { PermissionService } from '../session/permission-service';

interface ActionRule {
  /** Absent where everybody at the till may do it. */
  allowed?: (permissions: PermissionService) => boolean;
  /** Whether it may follow a payment that was taken for this sale. */
  afterPayment: boolean;
}

/** What can be done to a sale: who may do it, and whether once money was taken. */
export const saleActions = {
  addProduct: { afterPayment: true },
  addTemporaryProduct: { allowed: (permissions) => permissions.hasPosPermission('cashier', 'temp_product'), afterPayment: true },
  changeLine: { afterPayment: true },
  removeLine: { afterPayment: true },
  changePrice: { allowed: (permissions) => permissions.canOrderPriceChange, afterPayment: false },
  discountLine: { allowed: (permissions) => permissions.canOrderDiscount, afterPayment: false },
  giveLine: { allowed: (permissions) => permissions.canOrderDiscount, afterPayment: false },
  member: { allowed: (permissions) => permissions.hasPosPermission('cashier', 'member_sale'), afterPayment: true },
  /** The sale's own member leaves, or a payment names one: no matter who works here. */
  memberFollows: { afterPayment: true },
  coupon: { afterPayment: false },
  orderDiscount: { allowed: (permissions) => permissions.canOrderDiscount, afterPayment: false },
  orderPrice: { allowed: (permissions) => permissions.canOrderPriceChange, afterPayment: false },
  round: { allowed: (permissions) => permissions.canRoundOff, afterPayment: true },
} satisfies Record<string, ActionRule>;

export type SaleAction = keyof typeof saleActions;

export const ruleOf = (action: SaleAction): ActionRule => saleActions[action];
