import type { MiniprogramOrder } from '../../models/miniprogram-order';
import type { PaymentMethod } from '../../models/payment-record';
import { methodName, MethodSign } from '../../widgets/orders/order-look';

const statuses: readonly { name: string; color: string }[] = [
  { name: '待支付', color: '#F59E0B' },
  { name: '待取货', color: '#3B82F6' },
  { name: '已取货', color: '#22C55E' },
  { name: '已取消', color: '#9E9E9E' },
  { name: '已退款', color: '#EF4444' },
];

export const miniprogramStatus = (status: number): { name: string; color: string } => statuses[status] ?? { name: '未知', color: '#9E9E9E' };

/** From the member's balance, or by WeChat. */
const methodOf = ({ paymentMethod }: MiniprogramOrder): PaymentMethod => (paymentMethod === 'balance' ? 'balance' : 'wechat');

export const miniprogramMethod = (order: MiniprogramOrder): string => methodName(methodOf(order));

export const MiniprogramSign = ({ order }: { order: MiniprogramOrder }) => <MethodSign method={methodOf(order)} />;
