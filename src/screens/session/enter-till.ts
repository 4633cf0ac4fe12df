import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { type AuthResult, AuthService } from '../../services/session/auth-service';
import { findDamagedFile } from '../../services/session/local-data';
import { forgetLogin, type RememberedLogin, rememberLogin } from '../../services/session/login/remembered-login';
import { StorageService } from '../../services/session/storage-service';
import { rememberOpen } from '../../services/session/till-lock';
import { closeFormerShift } from '../../services/shifts/shift';
import { debugLog } from '../../utils/debug-logger';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { ask, navigator } from '../../widgets/shell/layers/navigator';
import type { TillModeChoice } from './operation-mode';
import { showSuccessToast } from './success-toast';

export interface Entry {
  login: RememberedLogin;
  /** Whether the login screen is to fill this login in by itself the next time. */
  remember: boolean;
  /** How the till is to be worked, if whoever logs in may say so. */
  mode: TillModeChoice;
  /** Set when a locked till is to be opened again: the merchant it is open for. */
  lockedFor?: string | null;
  /** Nothing more is shown once the login screen has gone. */
  isShown: () => boolean;
}

/** The whole road from the press of a button to the open till. Answers why the login was refused; null when it was not. */
export async function enterTill(entry: Entry): Promise<string | null> {
  let result = await logIn(entry.login);
  const isFileNew = entry.isShown() && (await makeNewFile(result));
  if (isFileNew) result = await logIn(entry.login);
  if (!result.success) return [S('login.failed_for', { reason: result.message }), result.trouble].filter(Boolean).join('\n');
  if (entry.isShown()) await goIn(entry, isFileNew);
  return null;
}

/** Whether a damaged file keeps them out, or has only been met while the till was open: somebody has to say what is to become of it. */
async function makeNewFile({ success, damagedFile }: AuthResult): Promise<boolean> {
  const file = success ? await findDamagedFile().catch(() => null) : damagedFile;
  return !!file && (await import('./damaged-file')).offerNewFile(file, { isOpen: success });
}

async function goIn(entry: Entry, isFileNew: boolean): Promise<void> {
  const { lockedFor, isShown } = entry;
  const isLockScreen = lockedFor !== undefined;
  showSuccessToast(S(isLockScreen ? 'common.success' : 'login.login_success'));
  await keepInMind(entry);
  if (isLockScreen && lockedFor === shared(AuthService).currentMerchantIdStr) await (isFileNew ? bringDataIntoStep(entry) : pause(300));
  else if (!(await beginWork(entry))) return;
  if (!isShown()) return;
  await tolerant('保存收银模式失败', () => entry.mode.takeHold());
  navigator().replaceAll('/pos');
}

function logIn({ type, phone, merchantId, employeeNo, password }: RememberedLogin) {
  const auth = shared(AuthService);
  return type === 'phone' ? auth.loginWithPhone(phone, password) : auth.loginWithEmployee(merchantId, employeeNo, password);
}

async function keepInMind({ login, remember }: Entry): Promise<void> {
  await tolerant('保存锁屏状态失败', () => rememberOpen(accountOf(login)));
  await tolerant('保存记住的密码失败', () => (remember ? rememberLogin(login) : forgetLogin()));
}

/** As the till stores it. */
const accountOf = ({ type, phone, merchantId, employeeNo }: RememberedLogin): string => (type === 'phone' ? phone : `${merchantId}-${employeeNo}`);

/** Answers whether the till can open. */
async function beginWork(entry: Entry): Promise<boolean> {
  await tolerant('班次检查失败', () => settleShift(entry));
  if (shared(AuthService).isOfflineMode) return openLocalData(entry);
  await bringDataIntoStep(entry);
  return true;
}

/** Goes on with the shift that was left open, if the cashier says so; otherwise one begins now. */
async function settleShift({ login, isShown }: Entry): Promise<void> {
  const storage = shared(StorageService);
  const shift = await storage.getLastShiftInfo();
  if (shift && isShown()) {
    const { ShiftDialog } = await import('./shift-dialog');
    if (await ask(ShiftDialog, { shift }, { dismissible: false, name: 'ShiftDialog' })) return;
  }
  const former = await closeFormerShift();
  await storage.beginShift(accountOf(login));
  if (former) await (await import('../../widgets/shifts/former-shift')).tellOfFormerShift(former);
}

async function openLocalData({ login, isShown }: Entry): Promise<boolean> {
  const merchantId = shared(AuthService).currentMerchantIdStr!;
  try {
    await database().switchToMerchant(merchantId);
  } catch (error) {
    debugLog(`❌ 离线登录后无法打开数据库: ${String(error)}`);
    if (isShown()) MessageBar.show(S('login.offline_failed'), { kind: 'error', seconds: 5 });
    return false;
  }
  if (login.type === 'phone') {
    await tolerant('保存本地商户ID失败', () => database().update('local_config', { value: merchantId }, '"key" = ?', ['merchant_id']));
  }
  return true;
}

async function bringDataIntoStep({ isShown }: Entry): Promise<void> {
  const merchantId = shared(AuthService).currentMerchantId;
  // The server keeps data under numbers only: for any other id there is nothing to exchange.
  if (merchantId === null) return debugLog('⚠️ 商户ID不是数字，跳过数据同步');
  const [{ showDataSyncDialog }] = await Promise.all([import('../../widgets/sync/data-sync-dialog'), pause(500)]);
  if (isShown()) await showDataSyncDialog(merchantId);
}

/** Steps without which the till opens all the same. */
async function tolerant(failure: string, work: () => Promise<unknown>): Promise<void> {
  await work().catch((error: unknown) => debugLog(`⚠️ ${failure}: ${String(error)}`));
}
