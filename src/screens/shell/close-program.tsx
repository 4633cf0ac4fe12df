import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { AppCleanupService } from '../../services/maintenance/app-cleanup-service';
import { AuthService } from '../../services/session/auth-service';
import { rememberLocked } from '../../services/session/till-lock';
import { Interruption } from '../../services/shell/interruption';
import { continueShift } from '../../services/shifts/shift';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { WaitingDialog } from '../../widgets/kit/waiting-dialog';
import { confirm } from '../../widgets/shell/layers/confirm';
import { navigator } from '../../widgets/shell/layers/navigator';
import { ShiftHandoverDialog } from '../../widgets/shifts/shift-handover-dialog';
import { closingSteps } from './closing-steps';
import { leaveFor } from './still-page';

/** The way out for whoever works here: the shift is handed over first. */
export async function leaveTill(): Promise<void> {
  if (!shared(AuthService).isLoggedIn) return closeProgram();
  // Its code is here already: what is typed right behind the key that calls it must not reach the till below.
  await ShiftHandoverDialog.show({ onExit: () => closeProgram({ locks: true }), onLockScreen: lockTill });
}

/** Ends everything in its order, then the program. There is no way back. `locks`: whoever starts it next has to log in. */
export async function closeProgram({ locks = false } = {}): Promise<void> {
  if (!shared(Interruption).mayEnd && !(await confirm({ title: S('shell.end_busy'), content: S('shell.end_busy_text'), yes: S('common.close'), danger: true }))) {
    // The shift may have been handed over: what is sold now belongs to the next one, whoever logs in then.
    return continueShift();
  }
  const farewell = S('shell.closed');
  navigator().openDialog(WaitingDialog, { title: S('shift_handover.closing_app') }, { dismissible: false });
  // The dialog must be seen before the work begins.
  await pause(100);
  if (locks) await rememberLocked().catch((error: unknown) => debugLog(`❌ 锁定收银台失败: ${errorText(error)}`));
  console.log('🔄 开始关闭程序，清理所有进程...');
  await shared(AppCleanupService).cleanup(closingSteps);
  console.log('✅ 所有进程和服务已关闭，退出程序');
  await platform.device.exit(0).catch(() => undefined);
  leaveFor([farewell]);
}

/** Leaves the login screen as the only way back into the till. */
export const lockTill = (): void => navigator().replaceAll('/login', { isLockScreen: true });
