import type { PermissionModel } from '../../models/user-model';
import type { LoginType } from './storage-service';

/** Who works at the till, and for whom. */
export interface Session {
  /** Opened without the server. */
  offline: boolean;
  userId: string;
  userType: LoginType;
  merchantId: string;
  userName: string;
  /** Empty when there is none. */
  token: string;
  /** What an employee may do; null for the owner. */
  permissions: PermissionModel | null;
  employeeNo: string | null;
}

/** The owner's id wherever an operator is named. */
export const ownerId = '1001';

/** A login that was refused, with the reason for the user. Its cause is what went wrong with the server before. */
export class LoginRefused extends Error {
  override readonly name = 'LoginRefused';
}

/** The server knows the account and does not let it in with this password, whether it is closed or has a new one. */
export class AccountRefused extends LoginRefused {}
