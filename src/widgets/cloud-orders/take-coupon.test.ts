/*
 * Runs scanned coupon codes through takeCode against a test shop, from the scan to the cart and
 * the checkout. The tests first load the data, check the connection and read the bind status, then
 * scan. They look at the server's records as well as the cart, because a coupon must be redeemed
 * once even when it is read twice.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { SaleService } from '../../services/cart/sale-service';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { applyEdit, stepQuantity } from '../../services/cart/edit-line';
import { NetworkManager } from '../../services/sync/network-manager';
import { shared } from '../../utils/registry';
import { lookUpsOf } from '../cart/look-ups';
import { takeCode } from '../cart/take-code';
import { tillMessages } from '../cart/till-messages';
import { checkOut } from '../checkout/check-out';
import { CheckoutDialog } from '../checkout/checkout-dialog';
import { navigator } from '../shell/layers/navigator';

test('a coupon is redeemed once, and its goods cost nothing however the cashier taps them', async () => {
  const control = await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(DouyinVerifyService).refreshBindStatus();
  const service = shared(SaleService);
  const scan = (code: string): Promise<void> => takeCode({ service, openCheckout: async () => undefined }, code);
  // The codes as the server noted them, so a second redeeming would show up as a second entry.
  const redeemed = (): unknown[] => control.shop().records('group_records').all().map(({ origin_code }) => origin_code);

  await scan('90010002');
  // The first scan has ended by now, so this one asks anew instead of joining it.
  await scan('90010002');
  expect(redeemed()).toEqual(['90010002']);
  expect(service.sale.lines.map(({ quantity, subtotal }) => [quantity, subtotal])).toEqual([[1, 0], [2, 0]]);
  // But for what is wanted besides.
  applyEdit(service, service.sale.lines[1]!, { kind: 'flavor', value: { spec: '大杯', practice: '少糖', extraPrice: 3, itemIds: [4], note: '大杯+少糖' } });
  // The coupon covers the goods but not the extra: 3 for each of the 2 pieces makes 600 in cents.
  expect(service.totals.due).toBe(600);
  for (const line of service.sale.lines) expect(() => stepQuantity(service, line, 1)).toThrow('prepaid');

  // A sale that is being prepared takes no goods, so the coupon must be left unredeemed: the list
  // stays as it was.
  service.preparing = true;
  await scan('90010004');
  expect(redeemed()).toEqual(['90010002']);
});

test('who calls for the checkout while a coupon is redeemed gets it, with the goods; a coupon that is read twice meanwhile is no used one', async () => {
  await openShop();
  await download();
  await shared(NetworkManager).checkConnection();
  await shared(DouyinVerifyService).refreshBindStatus();
  void navigator().push('/');
  const service = shared(SaleService);
  const told = vi.spyOn(tillMessages, 'error');
  const scan = (): Promise<void> => takeCode({ service, openCheckout: async () => undefined }, '90010002');
  // Both start before either has ended, so the second shares the promise of the first.
  const scans = [scan(), scan()];
  // The checkout has to be called while the coupon is still being looked up, or there would be
  // nothing to wait for.
  await vi.waitFor(() => expect(lookUpsOf(service).isRunning).toBe(true));
  void checkOut(service);
  await Promise.all(scans);
  await vi.waitFor(() => expect(navigator().top?.asked?.Dialog).toBe(CheckoutDialog));
  // Two lines are the goods of one redeeming, and no error was told for the second reading.
  expect([service.sale.lines.length, told.mock.calls]).toEqual([2, []]);
});
