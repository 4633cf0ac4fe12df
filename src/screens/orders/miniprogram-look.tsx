import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { MethodSign } from '../../widgets/orders/order-look';

const statuses: readonly { name: string; color: string }[] = [
  { name: '待支付', color: '#F59E0B' },
  { name: '待取货', color: '#3B82F6' },
  { name: '已取货', color: '#22C55E' },
  { name: '已取消', color: '#9E9E9E' },
  { name: '已退款', color: '#EF4444' },
];

export const miniprogramStatus = (status: number): { name: string; color: string } => statuses[status] ?? { name: '未知', color: '#9E9E9E' };

/** From the member's balance, or by WeChat. */
export const miniprogramMethod = ({ paymentMethod }: MiniprogramOrder): string => S(paymentMethod === 'balance' ? 'order_management.pay_balance' : 'order_management.pay_wechat');

export const MiniprogramSign = ({ order }: { order: MiniprogramOrder }) => <MethodSign method={order.paymentMethod === 'balance' ? 'balance' : 'wechat'} />;
