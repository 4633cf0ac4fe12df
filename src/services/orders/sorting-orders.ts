import { currentId, database } from '../../database/database-helper';
import { type Executor, insertStatement, places } from '../../database/executor';
import type { CartItem } from '../../models/cart-item';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { epochSeconds, localDateText } from '../../utils/local-time';
import { shared } from '../../utils/registry';
import { storedUnit } from '../cart/sold-unit';
import { LineWriter } from '../logs/line-writer';
import { logFolder } from '../logs/log-service';
import { appendTrace, traceLine } from '../logs/trace-file';
import { AuthService } from '../session/auth-service';

/** A cart that is picked, and paid for, later. */
export interface SortingOrder {
  orderNo: string;
  merchantId: number;
  memberId: number | null;
  memberName: string | null;
  memberPhone: string | null;
  items: readonly CartItem[];
  /** Yuan. */
  totalAmount: number;
  /** What else has to be stored with it, or not at all. */
  within?: (txn: Executor) => Promise<void>;
}

const lines = new LineWriter((text) =>
  appendTrace(`${logFolder}/sorting_debug_${localDateText()}.log`, text).catch((error: unknown) => console.log(`写入分拣日志失败: ${String(error)}`)),
);

/** What became of the orders that are picked, step by step, for whoever supports the shop. */
export const writeSortingLog = (message: string): Promise<void> => lines.write(traceLine(message));

/** Neither stock nor money moves before the order is picked. */
export async function saveSortingOrder({ orderNo, merchantId, memberId, memberName, memberPhone, items, totalAmount, within }: SortingOrder): Promise<boolean> {
  void writeSortingLog(`saveSortingOrder 开始: orderNo=${orderNo}, merchantId=${merchantId}, memberId=${memberId}, totalAmount=${totalAmount}, items=${items.length}`);
  const auth = shared(AuthService);
  const created_at = epochSeconds();
  try {
    await database().transaction('sorting order', async (txn) => {
      const order_id = await txn.insert('orders', {
        merchant_id: merchantId,
        order_no: orderNo,
        member_id: currentId('members', memberId),
        member_phone: memberPhone,
        member_name: memberName,
        total_quantity: items.length,
        original_amount: totalAmount,
        discount_amount: 0,
        final_amount: totalAmount,
        paid_amount: 0,
        change_amount: 0,
        payment_status: 'sorting_pending',
        sorting_status: 'pending',
        payment_method: '待结算',
        cashier_id: 0,
        cashier_name: auth.currentUser?.userName ?? null,
        remark: '待分拣订单',
        created_at,
        updated_at: created_at,
      });
      await txn.batch(
        items.map(({ product, price, quantity, subtotal, isGift }) =>
          insertStatement('order_items', {
            merchant_id: merchantId,
            order_id,
            product_id: currentId('products', product.id) ?? 0,
            product_name: product.name,
            barcode: product.barcode,
            unit_price: price,
            quantity,
            // Agreed or discounted: the unit price does not tell it.
            subtotal,
            unit: storedUnit(product),
            is_gift: isGift,
            created_at,
          }),
        ),
      );
      await within?.(txn);
    });
    void writeSortingLog(`saveSortingOrder 成功: orderNo=${orderNo}`);
    return true;
  } catch (error) {
    debugLog(`❌ 保存待分拣订单失败: ${errorText(error)}`);
    void writeSortingLog(`❌ 保存失败: ${orderNo} ${errorText(error)}`);
    return false;
  }
}

/**
 * Nobody picks them here any more: 'ended' for what was collected as it was, or cancelled; 'unlisted' for what the server
 * no longer has picked, until it lists it again.
 */
export async function leaveUnpicked(orderNos: readonly string[], sorting_status: 'ended' | 'unlisted', executor: Executor = database()): Promise<void> {
  if (orderNos.length) await executor.update('orders', { sorting_status }, `order_no IN (${places(orderNos)}) AND sorting_status IS NOT 'completed'`, orderNos);
}

/** All of it is picked. What was paid for beforehand stays paid. False when there is no such order. */
export async function updateOrderStatus(orderNo: string): Promise<boolean> {
  const payment_status = 'sorting_completed';
  try {
    return await database().transaction('order picked', async (txn) => {
      const [order] = await txn.query('SELECT id, cloud_id, order_type, merchant_id, payment_status FROM orders WHERE order_no = ?', [orderNo]);
      if (!order) {
        debugLog(`⚠️ [订单状态] 未找到订单: ${orderNo}`);
        return false;
      }
      const picked = { sorting_status: 'completed', updated_at: epochSeconds(), ...(order.payment_status === 'sorting_pending' && { payment_status }) };
      await txn.update('orders', picked, 'id = ?', [order.id!]);
      // The server does not know the orders that were put aside on this till, which have no type.
      if (order.cloud_id || order.order_type) {
        const data = { id: order.cloud_id, order_no: orderNo, payment_status, merchant_id: order.merchant_id };
        await database().addToSyncQueue('orders', Number(order.id), 'UPDATE_STATUS', data, { executor: txn, priority: 1 });
      }
      return true;
    });
  } catch (error) {
    debugLog(`❌ [订单状态] 更新订单状态失败: ${errorText(error)}`);
    return false;
  }
}
