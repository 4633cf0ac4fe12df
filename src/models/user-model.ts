import { type JsonObject, objectOf, parseJson } from '../utils/json';
import type { PosModule, PosRight } from './pos-rights';

export type UserType = 'merchant' | 'employee';

/** What an employee may do, as the server says it and as the till keeps it for logins without the server. */
export class PermissionModel {
  constructor(
    /** Codes of the back end: carried, never asked by the till. */
    readonly backend: readonly string[],
    /** Codes of the till, each a module, a point and an action: "orders.refund". None at all allows everything. */
    readonly pos: readonly string[],
    /** Version of the code set. */
    readonly schemaVersion = 1,
  ) {}

  /** Reads what comes from the server and from the table. What cannot be read must not allow everything. */
  static fromJson(json: unknown): PermissionModel {
    return PermissionModel.read(json) ?? refusesAll;
  }

  /** Null where it cannot be read. */
  static read(json: unknown): PermissionModel | null {
    const record = objectOf(json);
    const pos = record && codes(record.pos);
    return pos && new PermissionModel(codes(record.backend) ?? [], pos, version(record.schema_version));
  }

  hasPosPermission(...[module, action]: PosRight): boolean {
    return this.pos.includes(`${module}.${action}`);
  }

  hasModuleAccess(module: PosModule): boolean {
    return this.pos.some((code) => code.startsWith(`${module}.`));
  }

  toJson(): JsonObject {
    return { backend: this.backend, pos: this.pos, schema_version: this.schemaVersion };
  }

  toString(): string {
    return `PermissionModel(backend: ${this.backend.length}项, pos: ${this.pos.length}项)`;
  }
}

/** Holds a code that nobody asks for, and the version from which every action needs its code. */
const refusesAll = new PermissionModel([], ['unreadable'], 2);

/** The signed-in user. */
export class UserModel {
  constructor(
    readonly merchantId: string,
    readonly employeeId: string | null,
    readonly userName: string,
    readonly token: string,
    readonly userType: UserType,
    readonly permissions: PermissionModel | null = null,
    readonly employeeNo: string | null = null,
  ) {}

  /** The same person at the same shop, whatever token or rights they hold by now. */
  equals(other: UserModel): boolean {
    return (
      this.merchantId === other.merchantId &&
      this.employeeId === other.employeeId &&
      this.userName === other.userName &&
      this.userType === other.userType
    );
  }

  toJson(): JsonObject {
    return {
      merchant_id: this.merchantId,
      employee_id: this.employeeId,
      employee_no: this.employeeNo,
      user_name: this.userName,
      token: this.token,
      user_type: this.userType,
      permissions: this.permissions?.toJson() ?? null,
    };
  }

  toString(): string {
    return `UserModel(merchantId: ${this.merchantId}, userName: ${this.userName}, userType: ${this.userType})`;
  }
}

/** From a list, or the text of one; null when it cannot be read. */
function codes(value: unknown): string[] | null {
  const list = typeof value === 'string' ? parseJson(value || '[]') : (value ?? []);
  return Array.isArray(list) ? list.map(String) : null;
}

function version(value: unknown): number {
  if (typeof value === 'number') return Math.trunc(value);
  return /^-?\d+$/.test(String(value)) ? Number(value) : 1;
}
