/*
 * Words and signs for how an order of the mini-program was paid, found by mapping its payment to a
 * method the till already knows.
 */
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import type { PaymentMethod } from '../../models/payment-record';
import { methodName, MethodSign } from '../../widgets/orders/order-look';

export { miniprogramStatus } from '../../widgets/cloud-orders/order-status';

/** From the member's balance, or by WeChat. */
const methodOf = ({ paymentMethod }: MiniprogramOrder): PaymentMethod => (paymentMethod === 'balance' ? 'balance' : 'wechat');

/**
 * Goes through methodOf, as the sign does, so the two agree: 'balance' stays as it is, and any
 * other value counts as 'wechat'.
 */
export const miniprogramMethod = (order: MiniprogramOrder): string => methodName(methodOf(order));

export const MiniprogramSign = ({ order }: { order: MiniprogramOrder }) => <MethodSign method={methodOf(order)} />;
