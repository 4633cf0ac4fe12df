/*
 * Checks which rights PermissionService grants for various permission records, for an employee
 * without a record and for logins that are not an employee's. A bare object takes the place of
 * AuthService in the registry, and the records pass through the real PermissionModel.
 */
import { afterEach, expect, test } from 'vitest';
import { PermissionModel } from '../../models/user-model';
import { clearShared, registerShared, shared } from '../../utils/registry';
import { AuthService } from './auth-service';
import { PermissionService } from './permission-service';

afterEach(clearShared);

/**
 * May be called repeatedly within one test: PermissionService looks AuthService up at each
 * question, so the login registered last counts.
 */
const loggedIn = (userType: string | null, permissions: PermissionModel | null): PermissionService => {
  registerShared(AuthService, { userType, currentUser: userType && { permissions } } as AuthService);
  return shared(PermissionService);
};

test('only an employee with a record of codes is limited, and one without any record is refused', () => {
  const pos = ['orders.refund', 'purchase.inbound', 5];
  const everything = [true, true, true, true, true, true];
  const nothing = [false, false, false, false, false, false];
  // The six answers stand for refund, edit product, order discount, then the modules orders,
  // inventory and products. In the first row purchase.inbound opens inventory, and the discount is
  // refused because version 2 needs its code; the third row has no version and gets it.
  for (const [record, allowed] of [
    [{ pos, schema_version: 2 }, [true, false, false, true, true, false]],
    [{ pos: JSON.stringify(pos), schema_version: '2' }, [true, false, false, true, true, false]],
    [{ pos }, [true, false, true, true, true, false]],
    [{ pos: ['orders.refund_all', 'orders'], schema_version: 2.9 }, [false, false, false, true, false, false]],
    [{ pos: [] }, everything],
    [{ backend: ['x'] }, everything],
    [{ pos: '' }, everything],
    [{ pos: '["orders.ref' }, nothing],
    [{ pos: { 0: 'orders.refund' } }, nothing],
    ['x', nothing],
  ] as const) {
    const permission = loggedIn('employee', PermissionModel.fromJson(record));
    expect(
      [permission.canRefund, permission.canEditProduct, permission.canOrderDiscount, permission.hasModuleAccess('orders'), permission.hasModuleAccess('inventory'), permission.hasModuleAccess('products')],
      JSON.stringify(record),
    ).toEqual(allowed);
  }
  const withoutRecord = loggedIn('employee', null);
  // Rounding off is granted even without a record, unlike the other two.
  expect([withoutRecord.canRefund, withoutRecord.hasModuleAccess('settings'), withoutRecord.canRoundOff]).toEqual([false, false, true]);
  for (const who of ['phone', null]) expect(loggedIn(who, null)).toMatchObject({ canRefund: true, canRoundOff: true });
});

// If the stored form came back as an empty list, the employee would suddenly be allowed
// everything.
test('a record that cannot be read stays a refusal when it has been stored and read again', () => {
  const stored = JSON.stringify(PermissionModel.fromJson({ pos: 7 }).toJson());
  const permission = loggedIn('employee', PermissionModel.fromJson(JSON.parse(stored)));
  expect([permission.canRefund, permission.canOrderDiscount]).toEqual([false, false]);
});
