/*
 * Takes MembersInSight through a search, an edit and a refresh in a test shop, and checks that the
 * found row keeps up. After that it lists all members and lets the server drop its answers, to see
 * that a refresh gives up early.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { saveMember } from '../../services/members/save-member';
import { refreshCard } from '../../services/members/server-member';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { Overlay } from '../../widgets/shell/messages/overlay';
import { MembersInSight } from './members-in-sight';

test('what a search has found stays in sight while it is edited and refreshed, also whoever is disabled', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  const members = control.shop().records('members');
  // Status 0 disables the sixth member, whom the list of active members would leave out; the
  // search has to find them all the same.
  const { phone, member_no } = members.change(members.all()[5]!, { status: 0 });
  const inSight = new MembersInSight();
  const stop = inSight.attach();
  await inSight.search(String(phone));
  const { list } = inSight;
  const [found] = list.rows;
  await refreshCard(String(member_no));
  expect(await saveMember({ ...found!, name: '改名' }, found)).toBeNull();
  // The row is replaced by a reaction that nobody awaits, hence the polling until the new name is
  // there.
  await expect.poll(() => list.rows).toMatchObject([{ name: '改名', phone }]);

  members.change(members.find({ member_no })!, { principal_balance: 77, total_balance: 77 });
  await inSight.refresh();
  await expect.poll(() => list.rows).toMatchObject([{ name: '改名', balance: 77 }]);

  // A server that does not answer is not asked for a whole page, and the failure is told once.
  await inSight.showAll();
  const asked = () => control.requests.filter(({ action }) => action === 'list').length;
  const before = asked();
  control.fail('drop', { action: 'list' });
  await inSight.refresh();
  // The 20 rows are one full page, still listed after the failure; the single entry is the one
  // message about it.
  expect([list.rows.length, shared(Overlay).entries.length]).toEqual([20, 1]);
  // A bound well below the 20 cards of the page is enough to show that the rest were not asked
  // for.
  expect(asked() - before).toBeLessThanOrEqual(8);
  stop();
});
