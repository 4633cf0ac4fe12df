import type { Till } from '../../models/sale';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { ProductCatalogue } from '../products/search/product-catalogue';
import { ScaleBarcodeModeService } from '../scales/scale-barcode-mode-service';
import type { CodeSources } from './scanned-code';
import { tillRules } from './till-rules';

/** Where the codes that a till scans are looked up now. */
export function codeSources(till: Till): CodeSources {
  const { findByBarcode, findByPlu } = shared(ProductCatalogue);
  const membersByNumber = tillRules[till].membersByNumber && (platform.preferences.getBool('scan_as_member_enabled') ?? false);
  return { findByBarcode, findByPlu, weightMode: shared(ScaleBarcodeModeService).isWeightMode, membersByNumber, isCoupon: () => false };
}
