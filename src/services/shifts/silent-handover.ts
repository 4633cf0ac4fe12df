import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { StorageService } from '../session/storage-service';
import { printSheet, sendShift } from './after-handover';
import { closeShift } from './shift';
import { shiftSheet } from './shift-sheet';

/** Closes the open shift without asking, because the till is about to end. Never fails to its caller. */
export async function silentHandover(): Promise<void> {
  try {
    if (!(await shared(StorageService).getUser())) return debugLog('⚠️ 静默交班跳过：未登录');
    const shift = await closeShift('auto_upgrade');
    if (!shift) return;
    await printSheet(shiftSheet(shift));
    await sendShift(shift, 5000);
    console.log('✅ 升级前自动交班完成');
  } catch (error) {
    debugLog(`❌ 升级前自动交班失败: ${error}`);
  }
}
