/*
 * Draws the card with the prices and the stock of a product, with its gross profit rate in the
 * heading. The rows write to the draft, and the rate is worked out from the same entry on each
 * render, so it follows what is typed.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import type { ProductDraft } from './product-draft';
import { Card } from '../../kit/fields';
import { NumberRow } from './product-fields';
import { grossProfitRate } from '../../../services/products/product-prices';

/**
 * `as const` keeps the field names and text keys as literals, which the rows need for their types.
 * The field also serves as the React key, so it must not occur twice.
 */
const prices = [
  { field: 'price', label: 'product_edit_form.retail_price', title: 'product_edit_form.edit_retail_price' },
  { field: 'memberPrice', label: 'product_management.member_price', title: 'product_edit_form.edit_member_price' },
  { field: 'wholesalePrice', label: 'product_edit_form.wholesale_price', title: 'product_edit_form.edit_wholesale_price' },
  { field: 'costPrice', label: 'product_edit_form.purchase_price', title: 'product_edit_form.edit_purchase_price' },
] as const;

export const ProductPrices = observer(function ProductPrices({ draft }: { draft: ProductDraft }) {
  const rate = grossProfitRate(draft.entry);
  // Null means that there is no rate to show. The fixed direction keeps minus and percent sign in
  // their places in languages written from right to left.
  const profit = (
    <span>
      {S('product_edit_form.gross_profit_rate')}{' '}
      <b dir="ltr" style={{ color: rateColor(rate) }}>
        {rate === null ? '--' : `${rate.toFixed(1)}%`}
      </b>
    </span>
  );
  // The stock can be typed for a new product alone; for a stored one the row is shown but
  // disabled.
  return (
    <Card title="product_edit_form.pricing" sum={profit}>
      {prices.map((price) => (
        <NumberRow key={price.field} draft={draft} {...price} unit="product_edit_form.yuan" allowDecimal />
      ))}
      <NumberRow draft={draft} field="stock" label="product_edit_form.initial_stock" title="product_edit_form.edit_initial_stock" unit="common.piece" disabled={!draft.isNew} />
    </Card>
  );
});

/**
 * Judges the unrounded rate, so the colour can differ from what the figure suggests: 19.96 reads
 * 20.0% and still gets the warning colour, while exactly 20 gets the success colour.
 */
function rateColor(rate: number | null): string {
  if (rate === null) return 'var(--ink-soft)';
  if (rate < 0) return 'var(--danger)';
  return rate < 20 ? 'var(--warning)' : 'var(--success)';
}
