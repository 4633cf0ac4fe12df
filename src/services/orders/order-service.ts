import { database } from '../../database/database-helper';
import type { Executor, Row } from '../../database/executor';
import type { Order } from '../../models/order';
import type { PaymentRecord } from '../../models/payment-record';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { LogService } from '../logs/log-service';
import { unsynced } from '../sync/unsent-stock';
import { storeOrder, type Within } from './create-order';
import * as credit from './credit-orders';
import * as queries from './order-queries';
import { OrderTrace } from './order-trace';
import * as reupload from './reupload';
import * as sorting from './sorting-orders';

export type { OrderRange, ReuploadResult } from './reupload';

/** The books of what was sold. Refunds are made by `RefundService`. */
export class OrderService {
  readonly getOrders = queries.getOrders;
  readonly getOrderByNo = queries.getOrderByNo;
  readonly getOrderIdByOrderNo = queries.getOrderIdByOrderNo;
  readonly getMemberCreditOrders = credit.getMemberCreditOrders;
  readonly settleCreditOrder = credit.settleCreditOrder;
  readonly settleCreditOrdersBatch = credit.settleCreditOrdersBatch;
  readonly saveSortingOrder = sorting.saveSortingOrder;
  readonly updateOrderStatus = sorting.updateOrderStatus;
  readonly reuploadOrdersByDateRange = reupload.reuploadOrdersByDateRange;

  /** Stores a sale for good, once, however often it is called. False when it is not stored: then nothing of it is. */
  createOrder(order: Order, payments: readonly PaymentRecord[], within?: Within): Promise<boolean> {
    return this.addOrder(order, payments, within).then(() => true, () => false);
  }

  /** The same for whoever tells the cashier why not: throws where it is not stored. */
  async addOrder(order: Order, payments: readonly PaymentRecord[], within?: Within): Promise<void> {
    try {
      const stored = await database().transaction('create order', (txn) => storeOrder(txn, order, payments, within));
      if (!stored) throw new Error(`${order.orderNo} 已被另一笔订单使用`);
      shared(OrderTrace).add('事务提交完成');
    } catch (error) {
      void shared(LogService).error(`订单创建失败: ${errorText(error)}`, { exception: error });
      shared(OrderTrace).add(`订单创建失败: ${errorText(error)}`);
      throw error;
    }
  }

  /** How an order was paid, as it is stored; empty where that cannot be read. */
  async getPaymentRecords(orderId: number): Promise<Row[]> {
    try {
      return await database().query('SELECT * FROM payment_records WHERE order_id = ? ORDER BY created_at, id', [orderId]);
    } catch (error) {
      debugLog(`❌ 获取付款记录失败: ${String(error)}`);
      return [];
    }
  }

  /** Whether the books hold a sale, of whatever day, that the server has not got. */
  async hasUnsyncedOrders(executor: Executor = database()): Promise<boolean> {
    return (await executor.query(`SELECT id FROM orders WHERE ${unsynced} AND ${reupload.isSold} AND order_no != '' LIMIT 1`)).length > 0;
  }
}
