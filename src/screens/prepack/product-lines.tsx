/*
 * Draws the text of a goods card: name, barcode, unit price, weight or count, and total. The
 * numbers come from the state's pack for the product, while the kind of goods decides the unit and
 * the wording of the quantity line.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { Product } from '../../models/product';
import { weightUnitOf } from '../../services/cart/sold-unit';
import { goodsKind } from '../../services/labels/label-data';
import { Money } from '../../utils/money';
import type { AiRecognitionScaleDialogState } from './ai-recognition-scale-dialog-state';

/** The unit in which goods are weighed here; null for pieces. */
export const weighedIn = (product: Product): string | null => (goodsKind(product) === 'weighed' ? weightUnitOf(product) : null);

/** What a card says of its goods, whether it is small or large. */
export const ProductLines = observer(function ProductLines({ state, product }: { state: AiRecognitionScaleDialogState; product: Product }) {
  const { quantity, price, total } = state.packOf(product);
  // Null for pieces, so this one value gives the unit and also tells below whether to show a
  // weight. Weighed goods with a quantity of 0.5 show 0.500.
  const weightUnit = weighedIn(product);
  // `||` and not `??` for the product's own unit, because an empty string must fall back as well.
  const unit = weightUnit ?? (product.unit || '件');
  return (
    <>
      <b>{product.name}</b>
      <span>{product.barcode ? S('cashier.found_barcode', { code: product.barcode }) : S('dialogs.ai_scale.barcode_none')}</span>
      <span data-price>{S('cashier.found_price', { price: Money.format(price), unit })}</span>
      <span>{weightUnit ? S('cashier.found_weight', { weight: quantity.toFixed(3), unit }) : S('cashier.found_count', { unit })}</span>
      <span>
        {S('cashier.found_total')} <strong>{Money.format(total)}</strong>
      </span>
    </>
  );
});
