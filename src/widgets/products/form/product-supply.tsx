/*
 * Draws the card with the supplier, the shelf life and the two alert thresholds of a product, each
 * row working on the shared draft.
 */
import { S } from '../../../l10n/localization-service';
import type { ProductDraft } from './product-draft';
import { Card } from '../../kit/fields';
import { ChoiceRow, NumberRow } from './product-fields';

/**
 * Not an observer, as it reads nothing from the draft and just hands it to the rows. A draft value
 * read here would not redraw the card when it changes.
 */
export const ProductSupply = ({ draft }: { draft: ProductDraft }) => (
  <Card title="product_edit_form.supplier_settings">
    <ChoiceRow draft={draft} kind="supplier" />
    <NumberRow draft={draft} field="shelfLife" label="product_edit_form.shelf_life" title="product_edit_form.edit_shelf_life" unit="product_edit_form.shelf_life_unit" suffix={S('product_edit_form.shelf_life_unit')} />
    <NumberRow draft={draft} field="alertDays" label="product_edit_form.expiry_alert" title="product_edit_form.edit_expiry_alert" unit="product_edit_form.shelf_life_unit" suffix={S('product_edit_form.expiry_alert_suffix')} />
    <NumberRow draft={draft} field="safetyStock" label="product_edit_form.stock_alert" title="product_edit_form.edit_stock_alert" unit="common.piece" suffix={S('product_edit_form.stock_alert_suffix')} />
  </Card>
);
