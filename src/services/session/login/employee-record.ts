import { database } from '../../../database/database-helper';
import { PermissionModel } from '../../../models/user-model';
import { debugLog } from '../../../utils/debug-logger';
import { parseJson } from '../../../utils/json';

interface StaffRow {
  id: number;
  permissions: string | null;
  status: number | string | null;
}

/** Keeps what the server said an employee may do in the staff list; who is not in it yet comes with the next download. */
export async function savePermissions(employeeNo: string, permissions: PermissionModel): Promise<void> {
  const { where, args } = rowOf(employeeNo);
  await database()
    .update('employees', { permissions: JSON.stringify(permissions.toJson()) }, where, args)
    .catch((error: unknown) => debugLog(`⚠️ 保存员工权限失败: ${String(error)}`));
}

/**
 * What an employee may do without the server: as the staff list says, or else as the last login with the server left it.
 * Null where neither knows. What cannot be read refuses everything.
 */
export async function loadPermissions(merchantId: string, employeeNo: string): Promise<PermissionModel | null> {
  try {
    const listed = await findInStaffList(employeeNo);
    const [login] = await database().query<Pick<StaffRow, 'permissions'>>('SELECT permissions FROM local_employees WHERE login_account = ?', [`${merchantId}-${employeeNo}`]);
    const record = listed?.permissions || login?.permissions;
    if (record) return PermissionModel.fromJson(parseJson(record));
    debugLog(`⚠️ 员工 ${employeeNo} 没有权限记录`);
    return null;
  } catch (error) {
    debugLog(`⚠️ 读取员工权限失败: ${String(error)}`);
    return PermissionModel.fromJson(null);
  }
}

/** What the staff list says that an employee may do; null where it says nothing that can be read. */
export async function listedPermissions(employeeNo: string): Promise<PermissionModel | null> {
  const listed = await findInStaffList(employeeNo).catch((error: unknown) => void debugLog(`⚠️ 读取员工权限失败: ${String(error)}`));
  return PermissionModel.read(parseJson(listed?.permissions ?? ''));
}

/** Whether the staff list says that somebody no longer works here. Who is not in it may be new. */
export async function isDismissed(employeeNo: string): Promise<boolean> {
  const listed = await findInStaffList(employeeNo).catch((error: unknown) => void debugLog(`⚠️ 读取员工状态失败: ${String(error)}`));
  return String(listed?.status) === '0';
}

/** The number of their record, as the server tells it at a login; where the till has not heard it, their own. */
export async function staffNumber(employeeNo: string): Promise<string> {
  const listed = await findInStaffList(employeeNo).catch((error: unknown) => void debugLog(`⚠️ 读取员工编号失败: ${String(error)}`));
  return String(listed?.id ?? employeeNo);
}

async function findInStaffList(employeeNo: string): Promise<StaffRow | undefined> {
  const { where, args } = rowOf(employeeNo);
  const [row] = await database().query<StaffRow>(`SELECT id, permissions, status FROM employees WHERE ${where} ORDER BY status DESC LIMIT 1`, args);
  return row;
}

const rowOf = (employeeNo: string) => ({
  where: `(employee_code = ? OR login_account = ?) AND ${database().getMerchantIdWhereClause()}`,
  args: [employeeNo, employeeNo, ...database().getMerchantIdWhereArgs()],
});
