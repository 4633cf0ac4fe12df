import { expect, test } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { SaleService } from '../../services/cart/sale-service';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { stepQuantity } from '../../services/cart/edit-line';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { takeCode } from '../cart/take-code';

test('a coupon is redeemed once, and its goods cost nothing however the cashier taps them', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(DouyinVerifyService).refreshBindStatus();
  const service = shared(SaleService);
  const scan = (code: string): Promise<void> => takeCode({ service, openCheckout: async () => undefined }, code);
  const redeemed = (): unknown[] => control.shop().records('group_records').all().map(({ origin_code }) => origin_code);

  await scan('90010002');
  await scan('90010002');
  expect(redeemed()).toEqual(['90010002']);
  expect(service.sale.lines.map(({ quantity, subtotal }) => [quantity, subtotal])).toEqual([[1, 0], [2, 0]]);
  expect(() => stepQuantity(service, service.sale.lines[0]!, 1)).toThrow('prepaid');

  service.preparing = true;
  await scan('90010004');
  expect(redeemed()).toEqual(['90010002']);
});
