import type { TextKey } from '../../l10n/text-keys';
import type { PermissionService } from '../session/permission-service';

interface ActionRule {
  /** Its right, as a cashier who lacks it is told. Absent where everybody at the till may do it. */
  right?: { name: TextKey; isHeld: (permissions: PermissionService) => boolean };
  /** Whether it may follow a payment that was taken for this sale. */
  afterPayment: boolean;
  /** Gives back what the customer has paid, and what is still on its way. */
  endsPayments?: boolean;
  /** Whether its right is asked for at every till: it reaches beyond the sale. */
  isForAll?: boolean;
}

const changePrices: ActionRule['right'] = { name: 'rights.change_price', isHeld: (permissions) => permissions.canOrderPriceChange };
const discount: ActionRule['right'] = { name: 'rights.discount_line', isHeld: (permissions) => permissions.canOrderDiscount };

/** What can be done to a sale: who may do it, and whether once money was taken. */
const saleActions = {
  addProduct: { afterPayment: true },
  addTemporaryProduct: { right: { name: 'rights.temporary_goods', isHeld: (permissions) => permissions.hasPosPermission('cashier', 'temp_product') }, afterPayment: true },
  changeLine: { afterPayment: true },
  removeLine: { afterPayment: true },
  changePrice: { right: changePrices, afterPayment: false },
  /** The price of the product itself. */
  changeProduct: { right: { name: 'rights.edit_product', isHeld: (permissions) => permissions.canEditProduct }, afterPayment: false, isForAll: true },
  discountLine: { right: discount, afterPayment: false },
  giveLine: { right: { ...discount, name: 'rights.give' }, afterPayment: false },
  member: { right: { name: 'rights.member_sale', isHeld: (permissions) => permissions.hasPosPermission('cashier', 'member_sale') }, afterPayment: true },
  /** The sale's own member leaves, or a payment names one: no matter who works here. */
  memberFollows: { afterPayment: true },
  coupon: { afterPayment: false },
  orderDiscount: { right: discount, afterPayment: false },
  orderPrice: { right: changePrices, afterPayment: false },
  round: { right: { name: 'rights.round', isHeld: (permissions) => permissions.canRoundOff }, afterPayment: true },
  hold: { right: { name: 'rights.hold', isHeld: (permissions) => permissions.canHoldOrder }, afterPayment: true, endsPayments: true },
  recall: { right: { name: 'rights.recall', isHeld: (permissions) => permissions.canRecallOrder }, afterPayment: true, endsPayments: true },
  clear: { afterPayment: true, endsPayments: true },
  pay: { right: { name: 'rights.sell', isHeld: (permissions) => permissions.hasPosPermission('cashier', 'process_sale') }, afterPayment: true },
} satisfies Record<string, ActionRule>;

export type SaleAction = keyof typeof saleActions;

export const ruleOf = (action: SaleAction): ActionRule => saleActions[action];
