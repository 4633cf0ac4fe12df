import { PermissionModel } from '../../../models/user-model';
import { objectOf, parseJson } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { AuthService } from '../../session/auth-service';
import type { Draft, SaveRules } from './save-rule';

function employeeFields(row: Draft): void {
  row.employee_code ??= row.code;
  row.employee_name ??= row.name;
  row.login_account ??= row.phone ?? row.employee_code ?? '';
  // Whoever has logged in on this till once can do so offline; the till needs no password of anybody else.
  delete row.password;
  // Without codes of the till it would allow everything, and what can't be read would refuse everything: what was known holds.
  const permissions = objectOf(typeof row.permissions === 'string' ? parseJson(row.permissions) : row.permissions);
  if (!permissions?.pos || !PermissionModel.read(permissions)) delete row.permissions;
  if (row.role === '') row.role = null;
  // Whoever is listed again works here again.
  row.status ??= 1;
}

function wholesaleCustomerFields(row: Draft): void {
  row.wholesaler_name ??= row.customer_name;
  row.wholesaler_code ??= row.customer_code;
}

export const staffRules: SaveRules = {
  // Whoever no longer works here stays listed, switched off: a login without the server asks this list.
  employees: { fields: employeeFields, defaults: { role: 'cashier' }, absent: 'off-sale', neverEmpty: true, afterwards: () => shared(AuthService).heedStaffList() },
  wholesaleCustomers: { fields: wholesaleCustomerFields, defaults: { status: 1 }, sameBy: ['wholesaler_code'], name: 'wholesaler_name' },
};
