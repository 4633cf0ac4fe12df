import type { Till } from '../../models/sale';
import { shared } from '../../utils/registry';
import { DouyinVerifyService } from '../cloud-orders/douyin-verify-service';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { ScaleBarcodeModeService } from '../scales/scale-barcode-mode-service';
import { setting } from '../shell/stored-settings';
import { type CodeSources, goodsNamedBy } from './scanned-code';
import { tillRules } from './till-rules';

/** After a start, a large catalogue is read for many seconds: until it is here, the database knows the goods of a code. Null where nobody needs to wait. */
export function fetchGoods(code: string): Promise<void> | null {
  const catalogue = shared(ProductCatalogue);
  return catalogue.isRead ? null : catalogue.readNamed(goodsNamedBy(code));
}

/** Where the codes that a till scans are looked up now. */
export function codeSources(till: Till): CodeSources {
  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  const { typedPrices, membersByNumber } = tillRules[till];
  const weightMode = shared(ScaleBarcodeModeService).isWeightMode;
  return { findByBarcode, findByPlu, weightMode, typedPrices, membersByNumber: membersByNumber && setting('scan_as_member_enabled'), isCoupon: shared(DouyinVerifyService).isCouponLink };
}
