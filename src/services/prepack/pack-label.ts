import type { TextKey } from '../../l10n/text-keys';
import { type LabelFields, type Pack, packFields } from '../labels/label-data';
import { isNumbered } from './pack-price';

/** The label of a pack, or why it gets none: tills would read other goods on it, or another price. */
export function packLabel(pack: Required<Pack>): { fields: LabelFields } | { refusal: TextKey } {
  const fields = pack.total > 0 ? packFields(pack, '') : null;
  return fields ? { fields } : { refusal: refusalOf(pack) };
}

function refusalOf({ product, total }: Required<Pack>): TextKey {
  if (total <= 0) return 'dialogs.ai_scale.unfit_free';
  if (!product.pluCode) return 'dialogs.ai_scale.unfit_no_plu';
  return isNumbered(product) ? 'dialogs.ai_scale.unfit_amount' : 'dialogs.ai_scale.unfit_plu';
}
