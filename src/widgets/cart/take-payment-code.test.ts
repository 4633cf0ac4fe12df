/*
 * Runs takePaymentCode against the demo shop, with just the opening of the checkout replaced. Each
 * test loads the catalogue before it puts a product in the cart, then checks either the calls to
 * open the checkout or the order that was saved.
 */
import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { addPiece } from '../../services/cart/cart-lines';
import { chooseMember } from '../../services/cart/choose-member';
import { saleAt, SaleService } from '../../services/cart/sale-service';
import { getMemberByCardNo } from '../../services/members/member-lookups';
import { PaymentConfigService } from '../../services/payments/payment-config-service';
import { ProductCatalogue } from '../../services/products/search/product-catalogue';
import { saveSettings } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { navigator } from '../shell/layers/navigator';
import { takePaymentCode } from './take-payment-code';

test('a code whose checkout was closed unpaid opens it again at once', async () => {
  await openShop();
  await download();
  await shared(ProductCatalogue).load();
  await saveSettings({ quick_pay_enabled: true, group_price_enabled: true });
  void navigator().push('/pos');
  const service = shared(SaleService);
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, shared(ProductCatalogue).products[0]!) }));
  const openCheckout = vi.fn<() => Promise<void>>(async () => undefined);
  // Both scans fall within the ten seconds in which a repeated code is refused. They still open
  // the checkout twice, because takePaymentCode hands a WeChat code over for the group price
  // before it remembers it as charged.
  for (let time = 0; time < 2; time++) await takePaymentCode({ service, openCheckout }, '134567890123456781');
  expect(openCheckout).toHaveBeenCalledTimes(2);
});

test('a trader’s code is charged, whoever owns it, and the order stays the chosen customer’s', async () => {
  const control = await openShop();
  control.enablePaymentChannels(['leshua']);
  await shared(PaymentConfigService).refreshConfig();
  const [customer, owner] = control.shop().records('members').all();
  // The owner gets 500 yuan, enough to tempt a payment from the card. That wechatAmount equals the
  // whole finalAmount below shows that this balance was left alone.
  control.shop().records('members').change(owner!, { principal_balance: 500, total_balance: 500 });
  await download();
  await shared(ProductCatalogue).load();
  await saveSettings({ quick_pay_enabled: true, scan_as_member_enabled: true });
  void navigator().push('/wholesale');
  const service = saleAt('wholesale');
  service.change('addProduct', (sale) => ({ ...sale, lines: addPiece(sale.lines, shared(ProductCatalogue).products[0]!) }));
  // Chosen before the scan, so the order can show whether the code's owner took the customer's
  // place.
  await chooseMember(service, (await getMemberByCardNo(String(customer!.member_no)))!);
  // The demo's codes hold their owner's phone number.
  await takePaymentCode({ service, openCheckout: async () => undefined }, `13${String(owner!.phone)}00001`);
  expect(service.lastOrder).toMatchObject({ memberId: customer!.id, wechatAmount: service.lastOrder!.finalAmount });
});
