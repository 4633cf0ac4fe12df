/*
 * Logs in merchants and employees, registers new merchants, and lists a shop's employees. Both
 * logins check a password against a stored row and then open a session, whose token the caller
 * sends with later requests. Registering opens a shop but no session, so a login has to follow.
 */
import { passwordFits } from '../backend';
import { Refusal, type Routes } from '../call';
import type { Fields, Row } from '../records';
import { page } from './resource';

export const sessionRoutes: Routes = {
  'POST /backend/platform-admin/api/platform-admin/merchants/login': {
    open: true,
    answer({ backend, body: { phone, password } }) {
      const merchant = backend.records('merchants').find({ phone });
      // An unknown phone and a wrong password get the same answer, which does not tell which of
      // them it was.
      if (!merchant || !passwordFits(merchant, password)) throw new Refusal(401, '手机号或密码错误');
      const { merchant_id, merchant_name } = merchant;
      const token = backend.openSession(String(merchant_id));
      return { success: true, message: '登录成功', data: { merchant_id, token, merchant_name, phone, agent_phone: '400-800-1234' } };
    },
  },
  'POST /api/merchant/auth/employee-login': {
    open: true,
    answer({ backend, body: { merchant_id, employee_no, password } }) {
      const shop = backend.shop(merchant_id);
      // Only employees with status 1 are found, so others cannot log in even with the right
      // password.
      const employee = shop?.records('employees').find({ employee_code: employee_no, status: 1 });
      if (!shop || !employee || !passwordFits(employee, password)) throw new Refusal(401, '商户ID、员工号或密码错误');
      const { id, employee_name, permissions } = employee;
      // The `!` counts on a merchant being there wherever `backend.shop` has found a shop for the
      // same id.
      const { merchant_name } = backend.merchant(merchant_id)!;
      // The token stands beside `data` here, while the merchant login puts it inside.
      return { success: true, message: '登录成功', token: backend.openSession(shop.id), data: { id, employee_name, permissions, merchant_name } };
    },
  },
  'GET /backend/merchant-backend/api/employees.php': {
    answer: ({ shop, query }) => page('employees', shop.records('employees').all().map(shownEmployee), query),
  },
  'POST /api/auth/register.php register': {
    open: true,
    answer({ backend, body: { phone, merchant_name, password } }) {
      // Eleven digits, the first a 1 and the second from 3 to 9: 13700000000 fits, 12700000000
      // does not.
      if (!/^1[3-9]\d{9}$/.test(String(phone))) return { success: false, message: '手机号格式不正确' };
      // A password sent as a number is refused too, however long it is.
      if (typeof password !== 'string' || password.length < 6) return { success: false, message: '密码至少6位' };
      if (backend.records('merchants').find({ phone })) return { success: false, message: '该手机号已注册' };
      const { id } = backend.openShop({ phone: String(phone), password, name: String(merchant_name) });
      return { success: true, message: '注册成功', data: { merchant_id: id } };
    },
  },
};

/**
 * The spread makes a copy, so the stored password stays as it is. JSON leaves out undefined
 * fields, so it never reaches the answer.
 */
const shownEmployee = (employee: Row): Fields => ({ ...employee, password: undefined });
