import { makeAutoObservable, observableRef, when } from 'mobx';
import { DatabaseError } from '../../database/database-error';
import { S } from '../../l10n/localization-service';
import { type PermissionModel, UserModel } from '../../models/user-model';
import { debugLog } from '../../utils/debug-logger';
import type { JsonObject } from '../../utils/json';
import { shared } from '../../utils/registry';
import { DeviceService } from '../device/device-service';
import { startDataLayer } from './data-layer';
import { fetchEmployees } from './login/employee-list';
import { isDismissed, listedPermissions, loadPermissions, staffNumber } from './login/employee-record';
import { describeLoginError } from './login/login-errors';
import { enterAsKnown, enterMerchant, loginOfflineWithEmployee, loginOfflineWithPhone } from './login/offline-login';
import { askForEmployee, askForOwner, enterAsEmployee, enterAsOwner, merchantOfOwner } from './login/online-login';
import { type Applicant, type LateWord, type LoginRoads, openSession } from './login/open-session';
import { LoginRefused, ownerId, type Session } from './session';
import { SessionSteps } from './session-steps';
import { type LoginType, StorageService } from './storage-service';

export interface AuthResult {
  success: boolean;
  /** For the user. */
  message: string;
  /** Also for the user: what was wrong with the server when the till had to decide without it. */
  trouble?: string;
  /** The merchant's file that can no longer be read, where nothing else keeps them out. */
  damagedFile?: string;
}

/** Who works at the till: logs in with the server or, without it, with what the last such login left. */
export class AuthService {
  static readonly describeLoginError = describeLoginError;

  /** A login is under way, from its first step until the till is ready. */
  isBusy = false;
  /** The server has refused, late, whoever works here, or the shop has dismissed them: the till is theirs until the sale that is open has ended. */
  isRefused = false;
  /** What whoever works here may do, as the server has said last; null for the owner. */
  permissions: PermissionModel | null = null;
  private session: Session | null = null;
  /** The staff list lacked whoever works here already when the server let them in. */
  private isUnlisted = false;

  constructor() {
    makeAutoObservable<this, 'session' | 'isUnlisted'>(this, { session: observableRef, isUnlisted: false }, { deep: false });
  }

  get isLoggedIn(): boolean {
    return this.session !== null;
  }

  get isOfflineMode(): boolean {
    return this.session?.offline ?? false;
  }

  get userId(): string | null {
    return this.session?.userId ?? null;
  }

  get userType(): LoginType | null {
    return this.session?.userType ?? null;
  }

  get currentMerchantIdStr(): string | null {
    return this.session?.merchantId ?? null;
  }

  /** Null when the id is not a number. */
  get currentMerchantId(): number | null {
    return wholeNumber(this.currentMerchantIdStr);
  }

  get userName(): string | null {
    return this.session?.userName ?? null;
  }

  get token(): string | null {
    return this.session?.token ?? null;
  }

  get loginEmployeeNo(): string | null {
    return this.session?.employeeNo ?? null;
  }

  /** The operator written into orders and receipts. */
  get currentEmployeeId(): string | null {
    return this.userType === 'employee' ? this.loginEmployeeNo || this.userId : ownerId;
  }

  /** The operator as a number, for records that name nobody otherwise. Staff whose own number has letters go by that of their record, never by the owner's; 0 where the till has not heard it. */
  get operatorNumber(): number {
    return wholeNumber(this.currentEmployeeId) ?? wholeNumber(this.userId) ?? 0;
  }

  get currentEmployeeName(): string | null {
    return this.userType === 'employee' ? this.userName : '老板';
  }

  get currentUser(): UserModel | null {
    if (!this.session) return null;
    const { merchantId, userName, token } = this.session;
    return this.userType === 'employee'
      ? new UserModel(merchantId, this.currentEmployeeId, userName || '用户', token, 'employee', this.permissions)
      : new UserModel(merchantId, ownerId, '老板', token, 'merchant');
  }

  loginWithPhone(phone: string, password: string): Promise<AuthResult> {
    return this.login({
      account: phone,
      password,
      ask: () => askForOwner(phone, password),
      enter: (answer) => enterAsOwner(answer, phone, password),
      merchantOf: merchantOfOwner,
      offline: () => loginOfflineWithPhone(phone, password),
      openFile: () => enterAsKnown(phone, password),
    });
  }

  loginWithEmployee(merchantId: string, employeeNo: string, password: string): Promise<AuthResult> {
    return this.login({
      account: `${merchantId}-${employeeNo}`,
      password,
      ask: () => askForEmployee(merchantId, employeeNo, password),
      enter: (answer) => enterAsEmployee(answer, merchantId, employeeNo, password),
      merchantOf: () => merchantId,
      offline: () => loginOfflineWithEmployee(merchantId, employeeNo, password),
      openFile: () => enterMerchant(merchantId),
    });
  }

  /** Brings back who was logged in when the program ended. */
  async checkLoginStatus(): Promise<boolean> {
    if (this.isLoggedIn || this.isBusy) return this.isLoggedIn;
    const storage = shared(StorageService);
    const [user, isExpired] = await Promise.all([storage.getUser(), storage.isLoginExpired()]);
    if (!user?.merchant_id || isExpired) return false;
    const { user_id: userId, user_type: userType, merchant_id: merchantId, user_name: userName, token } = user;
    const isEmployee = userType === 'employee';
    if (isEmployee && (await isDismissed(userId))) return false;
    const permissions = isEmployee ? await loadPermissions(merchantId, userId) : null;
    const session = { offline: !token, userId: isEmployee ? await staffNumber(userId) : userId, userType, merchantId, userName, token, permissions, employeeNo: isEmployee ? userId : null };
    this.begin(session);
    shared(SessionSteps).begin(session);
    return true;
  }

  async logout(): Promise<void> {
    // What a login still writes would bring it back.
    await when(() => !this.isBusy);
    shared(DeviceService).stopHeartbeat();
    await shared(SessionSteps).end();
    await shared(StorageService).clearUser();
    this.session = null;
    this.permissions = null;
  }

  async getCurrentUser(): Promise<{ id: string; name: string; userType: LoginType; merchantId: number | null } | null> {
    const user = await shared(StorageService).getUser();
    return user && { id: user.user_id, name: user.user_name, userType: user.user_type, merchantId: wholeNumber(user.merchant_id) };
  }

  /** The merchant's staff, as the server answers it. */
  async getEmployees(): Promise<JsonObject> {
    return this.session ? fetchEmployees(this.session) : { success: false, message: S('login.not_logged_in') };
  }

  /** To be called when a staff list has come: what it allows counts from now on. One that lacks half the staff locks nobody out twice: the server has let them in again since. */
  async heedStaffList(): Promise<void> {
    const { session } = this;
    if (!session?.employeeNo) return;
    const [isGone, permissions] = await Promise.all([isDismissed(session.employeeNo), listedPermissions(session.employeeNo)]);
    if (this.session !== session) return;
    if (!isGone) {
      this.isUnlisted = false;
      this.permissions = permissions ?? this.permissions;
    } else if (!this.isUnlisted) this.isRefused = true;
  }

  /** One login at a time: a second one finds the door closed until the first has gone its whole way. */
  private async login<Answer>(roads: LoginRoads<Answer>): Promise<AuthResult> {
    if (this.isBusy) return { success: false, message: S('login.in_progress') };
    this.isBusy = true;
    try {
      const { session, late } = await openSession(roads);
      this.isUnlisted = session.employeeNo !== null && (await isDismissed(session.employeeNo));
      void late?.then((word) => this.hearLate(session, word, roads));
      this.begin(session);
      if (!session.offline) void shared(DeviceService).registerDevice(session.merchantId, session.userName);
      if (await startDataLayer(session)) shared(SessionSteps).begin(session);
      return { success: true, message: S(session.offline ? 'login.offline_success' : 'login.login_success') };
    } catch (error) {
      // Whoever worked here before works on.
      if (this.session && !shared(SessionSteps).isOn) shared(SessionSteps).begin(this.session);
      if (error instanceof LoginRefused) return { success: false, message: error.message, trouble: error.cause ? describeLoginError(error.cause) : undefined };
      if (error instanceof DatabaseError) return { success: false, message: error.message, damagedFile: error.trouble === 'damaged' ? error.file : undefined };
      throw error;
    } finally {
      this.isBusy = false;
    }
  }

  /** The till has opened without the server, which answers now. Whoever has logged in since has an answer of their own. */
  private async hearLate(session: Session, word: LateWord, applicant: Applicant): Promise<void> {
    if (word === 'refused') return this.hearRefusal(session, applicant);
    await when(() => !this.isBusy);
    if (!word || this.session !== session) return;
    this.isBusy = true;
    try {
      const accepted = await word();
      this.begin(accepted);
      void shared(DeviceService).registerDevice(accepted.merchantId, accepted.userName);
      if (await startDataLayer(accepted)) shared(SessionSteps).goOnline();
    } catch (error) {
      debugLog(`⚠️ 服务器迟到的登录未能保存: ${String(error)}`);
    } finally {
      this.isBusy = false;
    }
  }

  /** Another merchant's file, where one is open by now, knows no such account. */
  private async hearRefusal(session: Session, { account, password }: Applicant): Promise<void> {
    await shared(StorageService).forgetCredentials(account, password).catch((error: unknown) => debugLog(`❌ 无法取消离线登录: ${String(error)}`));
    if (this.session === session) this.isRefused = true;
  }

  private begin(session: Session): void {
    this.session = session;
    this.permissions = session.permissions;
    this.isRefused = false;
    console.log(`✅ 已登录: 商户 ${session.merchantId}, 操作员 ${this.currentEmployeeId}${session.offline ? '（离线）' : ''}`);
    if (!session.offline) shared(DeviceService).startHeartbeat(session.merchantId);
  }
}

const wholeNumber = (text: string | null): number | null => (text && /^\d+$/.test(text) ? Number(text) : null);
