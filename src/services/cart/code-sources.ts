import type { Till } from '../../models/sale';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { ScaleBarcodeModeService } from '../scales/scale-barcode-mode-service';
import { setting } from '../shell/stored-settings';
import type { CodeSources } from './scanned-code';
import { tillRules } from './till-rules';

/** Where the codes that a till scans are looked up now. */
export function codeSources(till: Till): CodeSources {
  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  const { typedPrices, membersByNumber } = tillRules[till];
  const weightMode = shared(ScaleBarcodeModeService).isWeightMode;
  return { findByBarcode, findByPlu, weightMode, typedPrices, membersByNumber: membersByNumber && setting('scan_as_member_enabled'), isCoupon: () => false };
}
