/*
 * Runs one member through the profile form against a test shop whose server records can be changed
 * from outside. The form is opened on a downloaded member, then the server's copy is altered and
 * downloaded again, so typed text, fresh figures and a foreign correction meet in one save.
 * Refused entries come first and the accepted one last, with the server record compared at the
 * end.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { getMemberByCardNo } from '../../../services/members/member-lookups';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { sha256 } from '../../../utils/sha256';
import { MemberProfile } from './member-profile';

test('what is typed about a member outlasts a change of the balance, is checked, and alone reaches the server', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const [one, other, replaced] = members.all();
  // This phone sits on a member with status 0, and the last save still gives it to another, so
  // such a member does not hold a number.
  members.change(replaced!, { phone: '13700000001', status: 0 });
  members.change(one!, { remarks: '送货', address: '和平路' });
  await download();
  await shared(NetworkManager).checkConnection();
  const profile = new MemberProfile((await getMemberByCardNo(String(one!.member_no)))!);
  const { form, write } = profile;
  write('remarks', '');

  // Meanwhile the back office corrects the address, and money comes.
  members.change(one!, { address: '解放路', total_balance: 77 });
  await download();
  await profile.refresh();
  expect([profile.member.balance, form.entry.remarks]).toEqual([77, '']);

  // The order matters: the phone is checked before the password, so the third row must type a free
  // number before a password fault can show.
  const refused: [() => void, string][] = [
    [() => write('phone', '139000'), 'member_management.validation_phone_format'],
    [() => write('phone', String(other!.phone)), 'member_management.validation_phone_exists'],
    [() => (write('phone', '13700000001'), form.set({ hasPassword: true })), 'member_management.validation_password_format'],
    [() => write('password', '12345'), 'member_management.validation_password_format'],
  ];
  for (const [type, message] of refused) {
    type();
    expect(await profile.save()).toBe(message);
  }
  // A seventh digit is not taken.
  write('password', '123456');
  write('password', '1234567');
  expect(await profile.save()).toBeNull();
  expect(members.get(one!.id)).toMatchObject({ phone: '13700000001', remarks: '', address: '解放路', pay_password: await sha256('123456'), pay_password_enabled: 1 });
  expect(form.isTouched).toBe(false);
});
