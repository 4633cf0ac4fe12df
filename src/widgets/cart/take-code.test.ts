import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { platform } from '../../platform';
import { SaleService } from '../../services/cart/sale-service';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { takeCode } from './take-code';

test('a phone number puts on the sale whom another till has just made a member, and nobody twice', async () => {
  const control = await openShop();
  await platform.preferences.setBool('scan_as_member_enabled', true);
  await download();
  await shared(NetworkManager).checkConnection();
  const members = control.shop().records('members');
  const { id } = members.add({ member_no: '95000001', member_name: '新来的', phone: '13755550001', status: 1 });
  const count = members.size;
  await takeCode({ service: shared(SaleService), openCheckout: async () => undefined }, '13755550001');
  expect([shared(SaleService).sale.member?.id, members.size]).toEqual([id, count]);
});
