import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import type { SaleService } from '../../services/cart/sale-service';
import { tillRules } from '../../services/cart/till-rules';
import { DouyinVerifyService } from '../../services/cloud-orders/douyin-verify-service';
import { CentralBarcodeService } from '../../services/products/codes/central-barcode-service';
import { nameOffSale } from '../../services/products/product-lookups';
import { ProductService } from '../../services/products/product-service';
import { NetworkManager } from '../../services/sync/network-manager';
import { SoundService } from '../../services/voice/sound-service';
import { shared } from '../../utils/registry';
import { speakToTrader } from '../wholesale/voice';
import { lookUpsOf } from './look-ups';
import { tillMessages } from './till-messages';

/** Milliseconds: a library that says nothing for so long leaves the goods to the cashier, whose customer waits. */
const patience = 4000;

const silence = (): Promise<undefined> => new Promise((resolve) => setTimeout(resolve, patience));

/** Whoever scans in a hurry hears that a code has sold nothing. */
export function refuse(message: string, kind: 'error' | 'info' = 'error'): void {
  void shared(SoundService).playProductNotFound();
  tillMessages[kind](message);
}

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
    if (tillRules[till].newGoods === 'none') {
      speakToTrader(service, '未找到商品');
      return tillMessages.center(S('wholesale.product_not_found'), 'orange'), false;
    }
    const offSale = await nameOffSale(code);
    if (offSale !== null) return refuse(S('cashier.off_sale', { name: offSale })), false;
    const isBarcode = /^\d{13}$/.test(code);
    const mayBeNew = isBarcode || tillRules[till].newGoods === 'any';
    if (isBarcode) tillMessages.info(S('cashier.querying_cloud'));
    const found = isBarcode ? await Promise.race([shared(CentralBarcodeService).queryByBarcode(code), silence()]) : null;
    // Coupons are redeemed at the server alone; goods are sold without it, also where it only says nothing.
    const mayBeCoupon = shared(DouyinVerifyService).isCouponCode(code) && (!mayBeNew || (shared(NetworkManager).isOnline && found !== undefined));
    if (!found && mayBeCoupon && !hasEnded(code) && (await (await import('../cloud-orders/take-coupon')).takeCoupon(service, code))) return false;
    if (!mayBeNew) return refuse(S('cashier.code_unknown', { code }), 'info'), false;
    const blank = { product_name: '', retail_price: 0, category_name: '' };
    const { CentralBarcodeDialog } = await import('../products/codes/central-barcode-dialog');
    return whenFree(async () => {
      if (hasEnded(found?.product_name || code)) return false;
      // The piece before this one may have brought the goods into the catalogue.
      const known = await shared(ProductService).getProductByBarcode(code);
      if (known) return sellInTime(known), false;
      const product = await CentralBarcodeDialog.show(code, found ?? blank);
      return product !== undefined && sellInTime(product);
    });
  };
  return during(find());
}
