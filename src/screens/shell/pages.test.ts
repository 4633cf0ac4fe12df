/*
 * Checks which page a user is led to for a given list of rights: the wanted one if permitted,
 * otherwise the first permitted in button order, or none. An empty list still leads to the wanted
 * page, while a list with only an unknown right leads nowhere.
 */
import { beforeEach, expect, test } from 'vitest';
import { PermissionModel } from '../../models/user-model';
import { AuthService } from '../../services/session/auth-service';
import { clearShared, registerShared } from '../../utils/registry';
import { permittedPage } from './pages';

beforeEach(clearShared);

test.each([
  [['purchase.view'], '库存', '库存'],
  [['purchase.view'], '收银', '库存'],
  [['cashier.sell', 'orders.print'], '设置', '收银'],
  [['unknown.view'], '收银', undefined],
  [[], '设置', '设置'],
] as const)('with the rights %j the way to %s leads to %s', (pos, wanted, opened) => {
  const permissions = PermissionModel.fromJson({ pos });
  registerShared(AuthService, { userType: 'employee', currentUser: { permissions } } as unknown as AuthService);
  expect(permittedPage(wanted)).toBe(opened);
});
