import { expect, test, vi } from 'vitest';
import { download, openShop } from '../../../test/shop';
import { addPiece } from '../../services/cart/cart-lines';
import { SaleService } from '../../services/cart/sale-service';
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
  for (let time = 0; time < 2; time++) await takePaymentCode({ service, openCheckout }, '134567890123456781');
  expect(openCheckout).toHaveBeenCalledTimes(2);
});
