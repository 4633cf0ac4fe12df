/*
 * Plays a repayment whose statement request is lost while the debt moves on the server, and checks
 * that the payment stays open for the staff instead of being booked or dropped.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { shared } from '../../../utils/registry';
import { OpenPayments } from '../../payments/open-payments';
import { NetworkManager } from '../../sync/network-manager';
import { recordRepaymentByNo } from './repayment';

vi.mock('../../payments/channel-times', async (original) => ({ ...(await original<object>()), laterWaits: [0.05, 300] }));

test('money that was received and cannot be booked comes before a person', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const { id, member_no } = members.change(members.all()[0]!, { debt: 50 });
  await download();
  await shared(NetworkManager).checkConnection();
  control.fail('drop', { action: 'add_member_transaction', times: 1 });
  expect(await recordRepaymentByNo(20, String(member_no), 'cash', '')).toMatchObject({ success: false });
  // Another till sells on credit meanwhile: the debt no longer tells whether this was done.
  members.change(members.get(id)!, { debt: 70 });
  // Unbooked, the debt would be 50, booked 30; 70 fits neither. Polled, because this is settled
  // only after the call has returned.
  await expect.poll(() => shared(OpenPayments).payments).toMatchObject([{ amount: 20, status: 'paid', reason: 'unknown' }]);
});
