/*
 * Each test puts one piece at 12.34 into a sale and reads what is due, in cents, under a rounding
 * that stands for the shop or was pressed for this sale. The two meet in payWith: with a standing
 * choice for cash only, a change of method works the rounding out anew, while without one the
 * pressed rounding stays.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { database } from '../../database/database-helper';
import { Member } from '../../models/member';
import { Product } from '../../models/product';
import type { Rounding } from '../../models/sale';
import { registerShared, shared } from '../../utils/registry';
import { showFigures } from '../checkout/card-figures';
import { payInCash } from '../checkout/pay-sale';
import { OperationLogService } from '../logs/operation-log-service';
import { AuthService } from '../session/auth-service';
import { PermissionService } from '../session/permission-service';
import { addPiece } from './cart-lines';
import { SaleService } from './sale-service';
import { saveStandingRounding } from './standing-rounding';

const goods = Product.create({ id: 1, name: '茶', price: 12.34 });

/**
 * The stub holds canRoundOff alone, so any other right reads as undefined.
 */
function sellAs(canRoundOff: boolean): SaleService {
  registerShared(PermissionService, { canRoundOff } as PermissionService);
  const service = shared(SaleService);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, goods) }));
  return service;
}

const press = (service: SaleService, mode: Rounding['mode']): void => service.change('round', (sale) => ({ ...sale, rounding: { mode, by: 'cashier' } }));

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(100001);
});

test.each([true, false])('what the shop rounds for everybody is rounded whoever works (right to round: %s)', async (canRoundOff) => {
  // With cashOnly false neither the method nor the right is asked: 1234 loses its remainder of 34
  // by 100, both before a method is chosen and after.
  await saveStandingRounding({ enabled: true, mode: 'jiao', cashOnly: false });
  const service = sellAs(canRoundOff);
  expect(service.totals.due).toBe(1200);
  service.payWith('scan');
  expect(service.totals.due).toBe(1200);
});

test('rounding for cash only needs the right, and goes when the customer pays otherwise, also after a button was pressed', async () => {
  await saveStandingRounding({ enabled: true, mode: 'fen', cashOnly: true });
  const service = sellAs(true);
  // The comma runs payWith first, so the amount read is the one under the new method.
  const dueWith = (method: string): number => (service.payWith(method), service.totals.due);
  // Before a method is chosen nothing is rounded, as null is not cash. Cash takes 1234 down to a
  // multiple of 10, and scan brings the 4 cents back.
  expect([service.totals.due, dueWith('cash'), dueWith('scan')]).toEqual([1234, 1230, 1234]);
  await saveStandingRounding({ enabled: true, mode: 'jiao', cashOnly: true });
  press(service, 'jiao');
  expect([service.totals.due, dueWith('scan'), dueWith('cash')]).toEqual([1200, 1234, 1200]);
  // The right is looked up whenever the rounding is worked out, so replacing the stub in the
  // middle of a sale counts from the next payWith on.
  registerShared(PermissionService, { canRoundOff: false } as PermissionService);
  expect(dueWith('cash')).toBe(1234);
});

test('what the server tells of a card leaves what the cashier has rounded', async () => {
  await saveStandingRounding({ enabled: true, mode: 'jiao', cashOnly: true });
  await database().insert('members', { merchant_id: 100001, member_no: '66', member_name: '王', total_balance: 50, status: 1 });
  const service = sellAs(true);
  service.change('memberFollows', (sale) => ({ ...sale, member: Member.create({ id: 1, name: '王', memberNo: '66', levelId: null, phone: null }) }));
  service.payWith('scan');
  // Pressed after payWith, since choosing the method would put the standing rounding in its place.
  press(service, 'jiao');
  await showFigures(service);
  // The balance of 50 comes from the stored row, not from the member made above, so it proves that
  // the figures had arrived when the amount was read.
  expect([service.sale.member?.balance, service.totals.due]).toEqual([50, 1200]);
});

test('what was rounded for cash stands in the operation log, as what the cashier rounds does', async () => {
  registerShared(AuthService, { userType: 'merchant', currentUser: null, operatorNumber: 1, currentMerchantId: 100001 } as unknown as AuthService);
  await saveStandingRounding({ enabled: true, mode: 'jiao', cashOnly: true });
  const service = sellAs(true);
  service.payWith('cash');
  expect(await payInCash(service, service.totals.left)).toEqual({ state: 'settled' });
  // The end of the period is taken anew at each poll, so that an entry written late still falls
  // within it.
  const logged = async () => (await shared(OperationLogService).queryLogs(new Date(0), new Date())).map(({ description }) => description);
  await expect.poll(logged).toContain('抹零 ¥12.34 → ¥12.00，抹掉¥0.34');
});

// No standing choice is saved here, which is why scan leaves the 1200 alone.
test('what the cashier rounds for one sale stays, however it is paid', () => {
  const service = sellAs(true);
  press(service, 'jiao');
  service.payWith('scan');
  expect(service.totals.due).toBe(1200);
});
