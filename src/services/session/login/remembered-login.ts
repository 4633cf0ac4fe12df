/*
 * Keeps the last login for the login screen to fill in. Account fields and the `remember_password`
 * flag lie in the preferences, the password in the platform's secrets, and reading joins the two.
 * Reading does not look at the flag; `isLoginRemembered` tells whether it is set.
 */
import { platform } from '../../../platform';
import type { LoginType } from '../storage-service';

/** What the login screen can fill in by itself; the fields of the other kind of login stay empty. */
export interface RememberedLogin {
  type: LoginType;
  phone: string;
  merchantId: string;
  employeeNo: string;
  password: string;
}

const passwordKey = 'saved_password';
/**
 * `forgetLogin` removes exactly these, so a key newly written by `rememberLogin` must be added
 * here or it outlives the forgetting.
 */
const keys = ['remember_password', 'login_type', 'saved_phone', 'saved_merchant_id', 'saved_employee_id'];

export const isLoginRemembered = (): boolean => platform.preferences.getBool('remember_password') ?? false;

export async function readRememberedLogin(): Promise<RememberedLogin> {
  const text = (key: string): string => platform.preferences.getString(key) ?? '';
  // Anything else, also a missing value, counts as a phone login.
  const isEmployee = text('login_type') === 'employee';
  return {
    type: isEmployee ? 'employee' : 'phone',
    phone: isEmployee ? '' : text('saved_phone'),
    merchantId: isEmployee ? text('saved_merchant_id') : '',
    employeeNo: isEmployee ? text('saved_employee_id') : '',
    password: (await platform.secrets.get(passwordKey)) ?? '',
  };
}

/** The password lies apart from the rest, where it cannot be read from the disk. */
export async function rememberLogin({ type, phone, merchantId, employeeNo, password }: RememberedLogin): Promise<void> {
  // Stored first: if this fails, the flag is not set for a password that is not there.
  await platform.secrets.set(passwordKey, password);
  // Only the fields of this kind are written. Older ones of the other kind may remain, but reading
  // leaves them out by `login_type`.
  const account = type === 'phone' ? { saved_phone: phone } : { saved_merchant_id: merchantId, saved_employee_id: employeeNo };
  const texts = Object.entries({ login_type: type, ...account }).map(([key, value]) => [key, { type: 'string', value }] as const);
  await platform.preferences.set({ remember_password: { type: 'bool', value: true }, ...Object.fromEntries(texts) });
}

export async function forgetLogin(): Promise<void> {
  await platform.preferences.remove(...keys);
  await platform.secrets.remove(passwordKey);
}
