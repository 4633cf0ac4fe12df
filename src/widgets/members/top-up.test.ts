/*
 * Checks what a sale knows of its member after a top-up or a look at the card. Each test puts a
 * member on the shared sale with takeMember and then compares service.sale.member with what it
 * was. The looks are played in steps: showMemberOfSale starts without being awaited, the test
 * polls until the dialog is on top, closes it, and only then awaits the answer. Awaiting it
 * earlier would wait for a dialog that nobody closes.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { SaleService } from '../../services/cart/sale-service';
import { getMemberByCardNo } from '../../services/members/member-lookups';
import { saveMember } from '../../services/members/save-member';
import { letPass } from '../../services/members/terms/group-price-login';
import { saveSettings } from '../../services/shell/stored-settings';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { takeMember } from './choose-member';
import { showMemberOfSale, topUp } from './top-up';

test('neither a top-up nor a look at the card changes on which terms the member of a sale buys', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  // The change is made in the shop before download(), so that the till's copy already carries the
  // pending state.
  const { member_no } = members.change(members.all().find(({ level_id }) => level_id !== 1)!, { group_price: { state: 'PENDING', can_enjoy: 0 } });
  await download();
  await shared(NetworkManager).checkConnection();
  await saveSettings({ group_price_enabled: true });
  const stored = async () => (await getMemberByCardNo(String(member_no)))!;
  const service = shared(SaleService);
  // A function, because topUp puts a new member object on the sale; values taken earlier would be
  // those of the former one.
  const terms = () => [service.sale.member!.groupPriceState, service.sale.member!.enableMemberPrice];
  // Takes the place of the recharge dialog. It answers the member as stored, not as on the sale,
  // so the test shows whose terms win.
  const recharge = async () => ({ ...(await stored()), balance: 987 });

  await takeMember(service, await stored());
  await topUp(service, service.sale.member!, recharge);
  // The balance of 987 is taken over from the credited member, while the terms stay those of the
  // sale.
  expect([service.sale.member!.balance, ...terms()]).toEqual([987, 'PENDING', 0]);

  const { passed } = await letPass(service.sale.member!, service.sale.id);
  await takeMember(service, passed!);
  await topUp(service, service.sale.member!, recharge);
  expect(terms()).toEqual(['VALID', 1]);
  const looked = showMemberOfSale(service, service.sale.member!);
  await expect.poll(() => navigator().top?.name).toBe('MemberDetailDialog');
  navigator().top!.close();
  await looked;
  expect(terms()).toEqual(['VALID', 1]);

  // A card that was cancelled there leaves the sale.
  const cancelled = showMemberOfSale(service, service.sale.member!);
  await expect.poll(() => navigator().top?.name).toBe('MemberDetailDialog');
  const { member } = service.sale;
  // The status falls to 0 while the dialog is still open, after the till's copy was read. So the
  // look finds no member at its end and takes them off the sale.
  expect(await saveMember({ ...member!, status: 0 }, member)).toBeNull();
  navigator().top!.close();
  await cancelled;
  expect(service.sale.member).toBeNull();
});

// Here the till's copy differs before the look begins. It no longer matches the member number on
// the sale, so showMemberOfSale gives up before it changes anything.
test.each([['enabled', { status: 0 }], ['renumbered', { member_no: 'OLD' }]])('a look at a card that the office has just %s leaves its member on the sale', async (_, copy) => {
  await openShop();
  await download();
  const { id, member_no } = (await database().query('SELECT id, member_no FROM members LIMIT 1'))[0]!;
  const service = shared(SaleService);
  await takeMember(service, (await getMemberByCardNo(String(member_no)))!);
  // Written straight into the table after takeMember, so the sale still holds the former status
  // and number.
  await database().update('members', copy, 'id = ?', [id!]);
  const looked = showMemberOfSale(service, service.sale.member!);
  await expect.poll(() => navigator().top?.name).toBe('MemberDetailDialog');
  navigator().top!.close();
  await looked;
  expect(service.sale.member).toMatchObject({ id, memberNo: member_no });
});
