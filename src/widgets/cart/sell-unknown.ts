import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { tillRules } from '../../services/cart/till-rules';
import { CentralBarcodeService } from '../../services/products/codes/central-barcode-service';
import { ProductService } from '../../services/products/product-service';
import { shared } from '../../utils/registry';
import { CentralBarcodeDialog } from '../products/codes/central-barcode-dialog';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

/** Milliseconds: a library that says nothing for so long leaves the goods to the cashier, whose customer waits. */
const patience = 4000;

const silence = (): Promise<null> => new Promise((resolve) => setTimeout(() => resolve(null), patience));

/**
 * A code that the catalogue does not know yet: goods that were stored a moment ago, or what the library that all shops
 * share and the cashier say of it. The checkout waits for all of it. Answers whether new goods were stored and sold.
 */
export function sellUnknown(service: SaleService, code: string, sell: (product: Product) => boolean): Promise<boolean> {
  const { id, till } = service.sale;
  const { during, whenFree } = lookUpsOf(service);
  // The customer who brought it has paid for the rest.
  const hasEnded = (name: string): boolean => service.sale.id !== id && (tillMessages.error(S('cashier.came_too_late', { name })), true);
  const sellInTime = (product: Product): boolean => !hasEnded(product.name) && sell(product);

  const find = async (): Promise<boolean> => {
    const stored = await shared(ProductService).getProductByBarcode(code);
    if (stored) return sellInTime(stored), false;
    const isBarcode = /^\d{13}$/.test(code);
    if (!isBarcode && tillRules[till].newGoods === 'barcodes') return tillMessages.info(`条码未识别: ${code}`), false;
    if (isBarcode) tillMessages.info(S('cashier.querying_cloud'));
    const found = isBarcode ? await Promise.race([shared(CentralBarcodeService).queryByBarcode(code), silence()]) : null;
    const blank = { product_name: '', retail_price: 0, unit_name: S('common.piece'), category_name: '' };
    const product = await whenFree(async () => (hasEnded(found?.product_name || code) ? undefined : CentralBarcodeDialog.show(code, found ?? blank)));
    return product !== undefined && sellInTime(product);
  };
  return during(find());
}
