import { makeAutoObservable } from 'mobx';
import { lastMerchantKey } from '../../database/database-helper';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { AuthService } from '../../services/session/auth-service';
import { isLoginRemembered, readRememberedLogin } from '../../services/session/login/remembered-login';
import { doesServerAnswer } from '../../services/session/login/server-contact';
import { StorageService } from '../../services/session/storage-service';
import { isTillLocked, rememberLocked } from '../../services/session/till-lock';
import { NetworkManager } from '../../services/sync/network-manager';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { LoginForm } from './login-form';
import { enterTill } from './enter-till';
import { TillModeChoice } from './operation-mode';

/** Shown until a login has brought the number of the merchant's own dealer. */
const nationwideSupport = '400-000-0000';

/** The login screen, or the lock screen of whoever works at the till. */
export class LoginState {
  readonly form = new LoginForm();
  readonly mode = new TillModeChoice();
  readonly supportPhone = platform.preferences.getString('agent_phone') || nationwideSupport;
  readonly lockedUserName: string;
  isLoading = false;
  /** Why the last login was refused, until the next one. */
  problem: string | null = null;
  /** The owner may choose here how the till is worked. */
  readonly isOwnerLocked: boolean;
  private hasServerAnswered: boolean | null = null;
  private hasGone = false;
  private readonly lockedFor: string | null;

  constructor(readonly isLockScreen: boolean) {
    const { userType, currentEmployeeId, currentEmployeeName, currentMerchantIdStr } = shared(AuthService);
    this.lockedUserName = inOwnWords((userType && currentEmployeeName) || S('cashier.cashier'));
    this.lockedFor = currentMerchantIdStr;
    this.isOwnerLocked = isLockScreen && userType === 'phone';
    this.form.remember = isLoginRemembered();
    this.form.texts.set({ merchantId: currentMerchantIdStr ?? platform.preferences.getString(lastMerchantKey) ?? '' });
    if (isLockScreen) this.form.type = userType ?? 'employee';
    if (isLockScreen && userType === 'employee') this.form.texts.set({ employeeNo: currentEmployeeId ?? '' });
    makeAutoObservable<this, 'hasGone' | 'lockedFor'>(this, { form: false, mode: false, hasGone: false, lockedFor: false }, { deep: false, autoBind: true });
  }

  /** Null until it is known. */
  get isServerThere(): boolean | null {
    const { status, isOnline } = shared(NetworkManager);
    return status === 'checking' ? this.hasServerAnswered : isOnline;
  }

  async start(): Promise<void> {
    void this.checkServer();
    try {
      await (this.isLockScreen ? this.lock() : this.fillInRemembered());
    } catch (error) {
      debugLog(`⚠️ 读取登录信息失败: ${String(error)}`);
    }
  }

  async logIn(): Promise<void> {
    if (this.isLoading || !this.form.check()) return;
    const { login, remember } = this.form;
    const lockedFor = this.isLockScreen ? this.lockedFor : undefined;
    this.problem = null;
    await this.alone(async () => {
      try {
        this.problem = await enterTill({ login, remember, mode: this.mode, lockedFor, isShown: () => !this.hasGone });
      } catch (error) {
        debugLog(`❌ 登录失败: ${String(error)}`);
        this.problem = AuthService.describeLoginError(error);
      }
    });
    if (this.problem) this.form.refuse();
  }

  async clearData(): Promise<void> {
    await this.alone(async () => (await import('./clear-data')).clearData());
  }

  dispose(): void {
    this.hasGone = true;
  }

  /** One thing at a time, to its very end: a login until the till has opened. */
  private async alone(work: () => Promise<void>): Promise<void> {
    if (this.isLoading) return;
    this.isLoading = true;
    try {
      await work();
    } finally {
      this.isLoading = false;
    }
  }

  private async checkServer(): Promise<void> {
    this.hasServerAnswered = await doesServerAnswer();
  }

  /** A locked till stays locked when the program ends. The owner, too, has only the password left to type. */
  private async lock(): Promise<void> {
    if (this.form.type === 'phone') this.form.texts.set({ phone: (await shared(StorageService).getSetting('login_username')) ?? '' });
    this.form.goOn();
    await rememberLocked();
  }

  /** Nobody finds the password of a locked till filled in. */
  private async fillInRemembered(): Promise<void> {
    if (!this.form.remember || (await isTillLocked())) return;
    const login = await readRememberedLogin();
    if (!this.hasGone) this.form.fillIn(login);
  }
}
