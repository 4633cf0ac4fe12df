/*
 * Does what follows a closed shift: prints its sheet, uploads its record and uploads its orders
 * again, each for a limited time. The outcome comes back as a plain value, so that a slow printer
 * or server can be told to the cashier. For the sheet and the record, atMost just stops waiting;
 * the run over the orders is cancelled instead, because it holds the 'orders' turn of the
 * SyncManager.
 */
import { database } from '../../database/database-helper';
import type { JsonRecord } from '../../models/read-json';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { OrderService } from '../orders/order-service';
import type { ReuploadProgress, ReuploadResult } from '../orders/reupload';
import { ESCPOSReceiptPrinter, type PrintResult } from '../printing/escpos-receipt-printer';
import { PrinterConfigService } from '../printing/printer-config-service';
import { DataSyncService } from '../sync/data-sync-service';
import { SyncManager } from '../sync/sync-manager';
import type { ClosedShift, Shift } from './shift';

const printerPatience = 5000;

/** A printer that has not answered by then counts as one that fails. */
export async function printSheet(sheet: JsonRecord): Promise<PrintResult['state']> {
  if (!shared(PrinterConfigService).getDefaultConfig()) return 'noPrinter';
  if (await atMost(printerPatience, shared(ESCPOSReceiptPrinter).printShiftReport(sheet), false)) return 'printed';
  debugLog('⚠️ 交班单打印失败');
  return 'failed';
}

/** Sends the record at once. What doesn't get through goes with the queue, where it lies since the shift was closed. */
export async function sendShift({ id, record }: ClosedShift, patience: number): Promise<boolean> {
  const sending = new DataSyncService().uploadShiftRecord({ id, ...record });
  const { success, message } = await atMost(patience, sending, { success: false, message: '上传超时' });
  if (!success) {
    debugLog(`⚠️ 交班记录上传失败: ${message}`);
    return false;
  }
  // The mark and the removal from the queue belong in one transaction: with the mark alone, the
  // queue would still hold a record that has arrived.
  await database().transaction('shift sent', async (txn) => {
    await txn.update('shift_records', { is_synced: 1 }, 'id = ?', [id]);
    await txn.delete('sync_queue', "table_name = 'shift_records' AND record_id = ?", [id]);
  });
  return true;
}

/** Sends the shift's orders that the server has not got; null where that ended early. The queue keeps them. */
export async function sendOrders({ start, end }: Shift, patience: number, onProgress: ReuploadProgress): Promise<ReuploadResult | null> {
  // Waiting for the turn and the run itself share one patience. Of 10000 ms, a wait of 4000 leaves
  // the timer below 6000.
  const deadline = performance.now() + patience;
  try {
    const answer = await shared(SyncManager).exclusive(
      'orders',
      (run) => {
        const stop = setTimeout(() => run.cancel(), deadline - performance.now());
        return shared(OrderService).reuploadOrdersByDateRange(run, { start, end, onlyUnsynced: true }, onProgress).finally(() => clearTimeout(stop));
      },
      { wait: patience },
    );
    return 'refusal' in answer ? null : answer.result;
  } catch (error) {
    debugLog(`⚠️ [交班] 补传订单异常: ${errorText(error)}`);
    return null;
  }
}

/**
 * Whichever settles first decides. Late work is not stopped, its answer is merely ignored; a
 * rejection in time passes on to the caller.
 */
async function atMost<T>(milliseconds: number, work: Promise<T>, otherwise: T): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<T>((resolve) => (timer = setTimeout(() => resolve(otherwise), milliseconds)));
  return Promise.race([work, tooLate]).finally(() => clearTimeout(timer));
}
