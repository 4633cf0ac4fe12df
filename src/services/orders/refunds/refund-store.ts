import type { DatabaseConnection } from '../../../database/connection';
import { database } from '../../../database/database-helper';
import type { Executor, Row } from '../../../database/executor';
import type { ChannelAnswer } from '../../../models/channel-answer';
import type { Order } from '../../../models/order';
import type { PaymentRecord, PendingPayment } from '../../../models/payment-record';
import { integer, type JsonRecord, readList, real, text } from '../../../models/read-json';
import type { OrderRefundStep, Refund, RefundItem } from '../../../models/refund';
import { parseJson } from '../../../utils/json';
import { localTimeText } from '../../../utils/local-time';
import { shared } from '../../../utils/registry';
import { OpenPayments } from '../../payments/open-payments';
import { loadPayments } from '../order-payments';
import { getOrderById } from '../order-queries';

/** The refunds of an order, the newest first. Throws where they cannot be read: what was given back must be known before more is. */
export async function refundsOf(executor: Executor, orderId: number): Promise<Refund[]> {
  return (await executor.query('SELECT * FROM refunds WHERE order_id = ? ORDER BY created_at DESC, id DESC', [orderId])).map(readRefund);
}

/** All that decides what can be given back of an order. */
export interface RefundBasis {
  order: Order;
  payments: PaymentRecord[];
  refunds: Refund[];
}

export async function refundBasis(executor: Executor, orderId: number): Promise<RefundBasis> {
  const order = await getOrderById(orderId, executor);
  if (!order) throw new Error(`订单不存在: ${orderId}`);
  return { order, payments: await loadPayments(executor, order), refunds: await refundsOf(executor, orderId) };
}

export async function findRefund(executor: Executor, id: number): Promise<Refund | null> {
  const [row] = await executor.query('SELECT * FROM refunds WHERE id = ?', [id]);
  return row ? readRefund(row) : null;
}

/** Those whose money is under way, in the order in which they were begun. */
export async function pendingRefunds(executor: Executor): Promise<Refund[]> {
  return (await executor.query("SELECT * FROM refunds WHERE refund_status = 'pending' AND refund_steps IS NOT NULL ORDER BY id")).map(readRefund);
}

/** Those of which a channel is still carrying out a part that counts as done. */
export async function refundsUnderWay(executor: Executor): Promise<Refund[]> {
  return (await executor.query(`SELECT * FROM refunds WHERE refund_status <> 'failed' AND instr(refund_steps, '"underWay":true') > 0`)).map(readRefund);
}

/** A step can be divided. */
type StepEdit = (step: OrderRefundStep) => OrderRefundStep | OrderRefundStep[];

/** Changes one step of a refund as it stands by now. One that is in the books stays as it is. */
export function saveStep(connection: DatabaseConnection, id: number, no: string, edit: StepEdit): Promise<Refund> {
  return connection.transaction('refund step', async (txn) => {
    const refund = await findRefund(txn, id);
    // Nothing moves any more for one that was given up in this very moment.
    if (!refund?.steps || refund.status === 'failed') throw new Error('退款记录已变更');
    return refund.status === 'pending' ? changeStep(txn, refund, no, edit) : refund;
  });
}

/**
 * What a channel says in the end of a step that it had accepted. Where the money has to be handed out after all, it stands on
 * the list of payments from then on, under the step's number, until somebody has done so: this answers it, to be taken up.
 */
export function saveLastAnswer(connection: DatabaseConnection, id: number, no: string, answer: ChannelAnswer): Promise<PendingPayment | null> {
  return connection.transaction('last answer of refund', async (txn) => {
    const refund = await findRefund(txn, id);
    const step = refund?.steps?.find((step) => step.no === no);
    // Another who listened may have heard it before.
    if (!refund || step?.answer?.state !== 'done' || !step.answer.underWay) return null;
    await changeStep(txn, refund, no, () => ({ ...step, answer }));
    // One that is not in the books yet asks for this step once more.
    if (answer.state !== 'refused' || refund.status !== 'completed') return null;
    return shared(OpenPayments).addWithin(txn, toHandBack(refund, step, answer.message));
  });
}

/** No channel is asked for it any more: it would not know the number. */
const toHandBack = ({ orderNo }: Refund, { no, payOrderNo, method, amount }: OrderRefundStep, message: string): Omit<PendingPayment, 'id' | 'createdAt'> => ({
  payOrderNo: no,
  method,
  amount,
  channel: null,
  transactionId: null,
  sxfUuid: null,
  memberCardNo: null,
  pointsUsed: null,
  status: 'returning',
  reason: `退款失败: ${message}`,
  purpose: { kind: 'refund', payOrderNo },
  wallet: null,
  taken: true,
  message: `订单号: ${orderNo}`,
});

async function changeStep(txn: Executor, refund: Refund, no: string, edit: StepEdit): Promise<Refund> {
  const steps = (refund.steps ?? []).flatMap((step) => (step.no === no ? edit(step) : step));
  await txn.update('refunds', { refund_steps: JSON.stringify(steps), updated_at: localTimeText() }, 'id = ?', [refund.id]);
  return { ...refund, steps };
}

/** Written before any money moves. */
export async function storeRefund(txn: Executor, refund: Omit<Refund, 'id' | 'createdAt'>, memberId: number | null): Promise<Refund> {
  const createdAt = localTimeText();
  const id = await txn.insert('refunds', {
    merchant_id: database().currentMerchantIdStr,
    order_id: refund.orderId,
    order_no: refund.orderNo,
    refund_no: refund.refundNo,
    refund_type: refund.type,
    refund_amount: refund.amount,
    refund_method: refund.method,
    refund_reason: '',
    refund_items: JSON.stringify(refund.items.map(itemJson)),
    refund_steps: JSON.stringify(refund.steps),
    refund_status: refund.status,
    operator_id: refund.operatorId,
    operator_name: refund.operatorName,
    member_id: memberId,
    member_card_refund: refund.memberCardRefund,
    points_refund: refund.pointsRefund,
    points_deduct: 0,
    sync_status: 0,
    created_at: createdAt,
    updated_at: createdAt,
  });
  return { ...refund, id, createdAt };
}

export const itemJson = ({ orderItemId, productId, productName, quantity, amount, toStock }: RefundItem): Record<string, unknown> => ({
  product_id: productId,
  product_name: productName,
  quantity,
  amount,
  order_item_id: orderItemId,
  return_stock: toStock ? 1 : 0,
});

function readRefund(row: Row): Refund {
  const steps = text(row.refund_steps);
  return {
    id: integer(row.id)!,
    refundNo: text(row.refund_no) ?? '',
    orderId: integer(row.order_id) ?? 0,
    orderNo: text(row.order_no) ?? '',
    type: row.refund_type === 'full' ? 'full' : 'partial',
    method: row.refund_method === 'cash' || row.refund_method === 'balance' ? row.refund_method : 'original',
    amount: real(row.refund_amount) ?? 0,
    items: readItems(text(row.refund_items) ?? ''),
    steps: steps === null ? null : (JSON.parse(steps) as OrderRefundStep[]),
    status: row.refund_status === 'completed' || row.refund_status === 'failed' ? row.refund_status : 'pending',
    memberCardRefund: real(row.member_card_refund) ?? 0,
    pointsRefund: real(row.points_refund) ?? 0,
    operatorId: integer(row.operator_id) ?? 0,
    operatorName: text(row.operator_name),
    createdAt: text(row.created_at) ?? '',
  };
}

/** An older form of the same list is no JSON: [{product_id: 12, product_name: 苹果, quantity: 1.5, amount: 9.0}] */
function readItems(items: string): RefundItem[] {
  const list = parseJson(items);
  if (Array.isArray(list)) return readList(list, readItem, '退款商品');
  if (!items.startsWith('[')) return [];
  const found = items.matchAll(/product_id:\s*(\d+|null)(?:.*?product_name:\s*(.*?))??,\s*quantity:\s*([\d.]+)(?:,\s*amount:\s*([\d.]+))?/gi);
  return [...found].map(([, product_id, product_name, quantity, amount]) => readItem({ product_id: product_id === 'null' ? 0 : product_id, product_name, quantity, amount }));
}

const readItem = (map: JsonRecord): RefundItem => ({
  orderItemId: integer(map.order_item_id),
  productId: integer(map.product_id) ?? 0,
  productName: text(map.product_name) ?? '',
  quantity: real(map.quantity) ?? 0,
  amount: real(map.amount) ?? 0,
  toStock: map.return_stock !== 0,
});
