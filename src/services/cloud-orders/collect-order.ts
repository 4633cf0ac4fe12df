import { S } from '../../l10n/localization-service';
import type { MiniprogramOrder } from '../../models/miniprogram-order';
import { Order } from '../../models/order';
import { shared } from '../../utils/registry';
import { newMoveNo } from '../members/money/member-figures';
import { getOrderByNo } from '../orders/order-queries';
import { leaveUnpicked } from '../orders/sorting-orders';
import { changeRules } from '../sync/change-rules';
import { type ChangeOutcome, sendChange } from '../sync/send-change';
import { MiniprogramOrderService } from './miniprogram-order-service';
import { whoHere } from './who-here';

const collected = 2;

/** The page on which it is handed over: the wholesale till's also settles its sorting at the server. */
export type PickupPlace = 'touch' | 'wholesale';

/** Notes at the server that the customer has the goods, once. */
export function collectOrder({ orderNo }: Pick<MiniprogramOrder, 'orderNo'>, place: PickupPlace): Promise<ChangeOutcome> {
  return sendChange({ no: newMoveNo('QH'), kind: 'collectOrder', data: { orderNo, verifiedBy: whoHere(), place } });
}

const scripts = {
  touch: { action: 'verify' },
  wholesale: { path: '/backend/merchant-backend/api/miniprogram_group_api.php', action: 'verifyOrderFull' },
} as const satisfies Record<PickupPlace, { path?: string; action: string }>;

changeRules.collectOrder = {
  target: ({ data }) => String(data.orderNo),
  name: ({ data }) => S('sync.change_of_pickup', { name: String(data.orderNo) }),
  isAwaited: true,
  async look({ data }) {
    const isIt = ({ orderNo }: MiniprogramOrder): boolean => orderNo === data.orderNo;
    const service = shared(MiniprogramOrderService);
    // A customer stands there, and those that wait are few.
    const order = (await service.getPendingPickupOrders()).find(isIt) ?? (await service.readOrders({}, (orders) => orders.some(isIt))).find(isIt);
    if (!order) throw new Error(S('pickup.not_found'));
    const here = await getOrderByNo(order.orderNo);
    return { status: order.status, verifiedBy: order.verifiedBy, isRefunded: !!here && (here.status === 'refunded' || Order.isFullRefund(here)) };
  },
  // Whoever collected it before has the goods, and whoever got the money back has no claim to them.
  obstacle({ status, isRefunded }) {
    if (status === collected) return { refusal: S('pickup.collected_before') };
    return isRefunded ? { refusal: S('order_management.order_fully_refunded') } : null;
  },
  send({ no, data }) {
    const { action, ...script } = scripts[data.place === 'wholesale' ? 'wholesale' : 'touch'];
    return shared(MiniprogramOrderService).ask({ method: 'POST', ...script, query: { action }, body: { order_no: data.orderNo, verified_by: data.verifiedBy }, idempotencyKey: no });
  },
  // Another till may have handed it over meanwhile.
  hasHappened: (_before, now, { data }) => now.status === collected && (!now.verifiedBy || now.verifiedBy === data.verifiedBy),
  // Where nobody had picked them before, the customer has them all the same.
  book: (txn, { data }) => leaveUnpicked([String(data.orderNo)], 'ended', txn),
  lostAfter: 35_000,
};
