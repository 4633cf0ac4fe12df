/*
 * Checks which member a payment code leads to, and on whose terms that member buys, when the
 * till's own records lag behind the server or differ from it.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { saveSettings } from '../shell/stored-settings';
import { memberBehindCode } from './quick-pay';

test('whoever became a member elsewhere today gets the prices of members all the same', async () => {
  const control = await openShop();
  await download();
  // Added after the download, so the till has no record of this member: the plain lookup gives
  // null, and only fetches brings the record in.
  control.shop().records('members').add({ member_no: '880001', member_name: '新会员', phone: '13700000001', total_balance: 12, principal_balance: 12, gift_balance: 0, status: 1 });
  // The demo's codes hold their owner's phone number.
  const code = '131370000000100000';
  expect(await memberBehindCode(code)).toBeNull();
  expect(await memberBehindCode(code, { fetches: true })).toMatchObject({ memberNo: '880001', balance: 12 });
});

// With the setting on, the server's judgement of the expired group replaces the till's own and
// gives 0; with it off, the stored 1 stands.
test.each([
  [true, 0],
  [false, 1],
])('whose group has expired buys as any other member, unless the shop has group prices: %s', async (group_price_enabled, enableMemberPrice) => {
  const control = await openShop();
  const members = control.shop().records('members');
  const { phone } = members.change(members.all().find(({ level_id }) => level_id !== 1)!, { group_price: { state: 'EXPIRED', can_enjoy: 0 } });
  await download();
  await saveSettings({ group_price_enabled });
  expect(await memberBehindCode(`13${String(phone)}00000`)).toMatchObject({ phone, enableMemberPrice });
});
