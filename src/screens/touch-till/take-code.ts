import { sellLabel, sellPiece } from '../../services/cart/add-product';
import { SaleService } from '../../services/cart/sale-service';
import { type CodeSources, readCode } from '../../services/cart/scanned-code';
import { ProductCatalogue } from '../../services/catalogue/search/product-catalogue';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { attemptChange } from '../../widgets/cart/attempt-change';
import { tillMessages } from '../../widgets/cart/till-messages';
import { takePaymentCode } from './take-payment-code';

const sources = (): CodeSources => {
  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  return { findByBarcode, findByPlu, weightMode: true, membersByNumber: platform.preferences.getBool('scan_as_member_enabled') ?? false, isCoupon: () => false };
};

/** Sends a scanned or typed code down its road. */
export async function takeCode(code: string): Promise<void> {
  const scanned = readCode(code, sources());
  if (scanned.kind === 'product') attemptChange(() => sellPiece(shared(SaleService), scanned.product, { scanned: true }));
  else if (scanned.kind === 'label') attemptChange(() => sellLabel(shared(SaleService), scanned.label));
  else if (scanned.kind === 'payment') await takePaymentCode(code);
  else tillMessages.error(`条码未识别: ${code}`);
}
