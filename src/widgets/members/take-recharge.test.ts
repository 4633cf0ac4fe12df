/*
 * Takes one recharge in cash against a test shop whose server turns its first two requests away
 * with 429. The recharge is started without being awaited, so the test can look at the screen
 * between the second request and the final answer.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { getMembers } from '../../services/members/member-lookups';
import { OpenPayments } from '../../services/payments/open-payments';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { QuickRechargeState } from './quick-recharge-state';
import { takeRecharge } from './take-recharge';

// Only the list of later waits is replaced, by a single short one; everything else in the module
// stays real.
vi.mock('../../services/payments/channel-times', async (load) => ({ ...(await load<object>()), laterWaits: [0.5] }));

test('until a top-up in cash stands on the card, nobody can tap for a second one', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const member = (await getMembers(1, 1)).members[0]!;
  const state = new QuickRechargeState(member);
  // The server has too much to do, and looks at none of the first requests.
  control.fail({ status: 429 }, { action: 'recharge', times: 2 });
  const taken = takeRecharge(state, { member, amount: 100, bonus: 0, packageId: null });
  await expect.poll(() => control.requests.filter(({ action }) => action === 'recharge').length).toBe(2);
  // Here `isBusy` is already false, so it is the one open layer that still covers the page.
  expect([state.isBusy, navigator().layers.length]).toEqual([false, 1]);
  expect(await taken).toMatchObject({ state: 'done', member: { balance: member.balance + 100 } });
  expect([navigator().top, shared(OpenPayments).payments]).toEqual([undefined, []]);
});
