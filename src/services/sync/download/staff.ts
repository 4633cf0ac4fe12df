import type { Draft, SaveRules } from './save-rule';

function employeeFields(row: Draft): void {
  row.employee_code ??= row.code;
  row.employee_name ??= row.name;
  row.login_account ??= row.phone ?? row.employee_code ?? '';
  // Whoever has logged in on this till once can do so offline; the till needs no password of anybody else.
  delete row.password;
  row.role ||= 'cashier';
}

function wholesaleCustomerFields(row: Draft): void {
  row.wholesaler_name ??= row.customer_name;
  row.wholesaler_code ??= row.customer_code;
  row.status ??= 1;
}

export const staffRules: SaveRules = {
  employees: { fields: employeeFields },
  wholesaleCustomers: { fields: wholesaleCustomerFields, sameBy: ['wholesaler_code'] },
};
