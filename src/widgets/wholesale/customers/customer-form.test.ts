/*
 * Takes one customer through several saves of CustomerForm and compares the shop's own record
 * after them, to pin down what a save may touch and what it must refuse.
 */
import { expect, test } from 'vitest';
import { download, openShop } from '../../../../test/shop';
import { getMemberById } from '../../../services/members/member-lookups';
import { MemberLevelService } from '../../../services/members/terms/member-level-service';
import { NetworkManager } from '../../../services/sync/network-manager';
import { shared } from '../../../utils/registry';
import { sha256 } from '../../../utils/sha256';
import { CustomerForm } from './customer-form';

test('an edit changes what was typed and nothing else, and a limit or password that is none is not saved', async () => {
  const control = await openShop();
  const members = control.shop().records('members');
  const { id } = members.change(members.all()[0]!, { credit_limit: 1234.56, level_id: null, address: '旧址', pay_password: null, pay_password_enabled: 0 });
  await download();
  await shared(NetworkManager).checkConnection();
  const customer = (await getMemberById(id))!;
  const state = new CustomerForm(customer);
  state.offer(await shared(MemberLevelService).getMemberLevels());
  const { form } = state;
  expect(form.entry.creditLimit).toBe('1234.56');
  // Another till has been here since.
  members.change(members.get(id)!, { address: '新址' });
  // Only the remark is set. The form still holds the old address, which must not overwrite the new
  // one.
  form.set({ remarks: '周一送货' });
  expect(await state.save()).toBeNull();
  expect(members.get(id)).toMatchObject({ address: '新址', remarks: '周一送货', credit_limit: 1234.56 });

  // The last case empties the limit as well, so that the fault falls on the password, which is one
  // digit short of six.
  for (const [changes, field] of [[{ creditLimit: '五千' }, 'creditLimit'], [{ creditLimit: '-5' }, 'creditLimit'], [{ creditLimit: '', hasPassword: true, password: '12345' }, 'password']] as const) {
    form.set(changes);
    expect([await state.save(), form.fault?.field]).toEqual(['', field]);
  }
  // The emptied limit was refused together with the password, so the record keeps the old one.
  expect(members.get(id)).toMatchObject({ credit_limit: 1234.56 });
  form.set({ password: '246810' });
  expect(await state.save()).toBeNull();
  // The same form now passes: the empty limit is stored as 0, the password as its hash.
  expect(members.get(id)).toMatchObject({ credit_limit: 0, pay_password: await sha256('246810'), pay_password_enabled: 1 });
});
