import type { TextKey } from '../../l10n/text-keys';
import { inStoreCode } from '../cart/in-store-code';
import { type LabelFields, type Pack, packFields } from '../labels/label-data';

/** The label of a pack, or why it gets none: tills would read other goods on it, or another price. */
export function packLabel(pack: Required<Pack>): { fields: LabelFields } | { refusal: TextKey } {
  const fields = pack.total > 0 ? packFields(pack, '') : null;
  return fields ? { fields } : { refusal: refusalOf(pack) };
}

function refusalOf({ product: { pluCode }, total }: Required<Pack>): TextKey {
  if (total <= 0) return 'dialogs.ai_scale.unfit_free';
  if (!pluCode) return 'dialogs.ai_scale.unfit_no_plu';
  return inStoreCode(pluCode, 1) ? 'dialogs.ai_scale.unfit_amount' : 'dialogs.ai_scale.unfit_plu';
}
