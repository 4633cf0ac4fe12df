import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { memberBehindCode } from './quick-pay';

test('whoever became a member elsewhere today gets the prices of members all the same', async () => {
  const control = await openShop();
  await download();
  control.shop().records('members').add({ member_no: '880001', member_name: '新会员', phone: '13700000001', total_balance: 12, principal_balance: 12, gift_balance: 0, status: 1 });
  // The demo's codes hold their owner's phone number.
  const code = '131370000000100000';
  expect(await memberBehindCode(code)).toBeNull();
  expect(await memberBehindCode(code, { fetches: true })).toMatchObject({ memberNo: '880001', balance: 12 });
});
