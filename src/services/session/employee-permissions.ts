import { database } from '../../database/database-helper';
import { PermissionModel } from '../../models/user-model';
import { debugLog } from '../../utils/debug-logger';
import { parseJson } from '../../utils/json';

/** Keeps what the server said an employee may do, for logins without it. Who is not in the staff list yet comes with the next download. */
export async function savePermissions(employeeNo: string, permissions: PermissionModel): Promise<void> {
  const { where, args } = rowOf(employeeNo);
  await database()
    .update('employees', { permissions: JSON.stringify(permissions.toJson()) }, where, args)
    .catch((error: unknown) => debugLog(`⚠️ 保存员工权限失败: ${String(error)}`));
}

/** Null when there is no record. One that is there but cannot be read refuses everything. */
export async function loadPermissions(employeeNo: string): Promise<PermissionModel | null> {
  try {
    const { where, args } = rowOf(employeeNo);
    const [row] = await database().query<{ permissions: string | null }>(`SELECT permissions FROM employees WHERE ${where} LIMIT 1`, args);
    if (row?.permissions) return PermissionModel.fromJson(parseJson(row.permissions));
    debugLog(`⚠️ 员工 ${employeeNo} 没有权限记录`);
  } catch (error) {
    debugLog(`⚠️ 读取员工权限失败: ${String(error)}`);
  }
  return null;
}

const rowOf = (employeeNo: string) => ({
  where: `(employee_code = ? OR login_account = ?) AND ${database().getMerchantIdWhereClause()}`,
  args: [employeeNo, employeeNo, ...database().getMerchantIdWhereArgs()],
});
