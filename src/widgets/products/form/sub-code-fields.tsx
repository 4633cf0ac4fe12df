/*
 * Renders the form fields for a product's further code, drawn from `draft.subCode` and the entry
 * of the same draft. A product that is itself linked to a master gets a note naming that master,
 * and no fields. For others, a stored product found under the typed barcode hands its name and
 * prices to the rows as `fixed`.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { LinkNote } from './link-note';
import type { ProductDraft } from './product-draft';
import { priceText } from './product-entry';
import { NumberRow, TextBox, TextRow } from './product-fields';
import styles from './sub-code-fields.module.css';

/** The further code of goods that label scales know: a product of its own. */
export const SubCodeFields = observer(function SubCodeFields({ draft }: { draft: ProductDraft }) {
  const { found, bound, master, isNamed } = draft.subCode;
  const masterBarcode = draft.stored?.masterProductBarcode;
  // The barcode stands in for the master's name while `SubCode.load` is still fetching it.
  if (masterBarcode) return <LinkNote>{S('product_edit_form.is_sub_code', { name: master?.name ?? masterBarcode })}</LinkNote>;
  const name = found?.name ?? '';
  // `load` puts one object into both `found` and `bound`, so identity tells the linked product
  // from another stored one. `found` is also null during a lookup, which shows the text for a new
  // one until the answer comes.
  const status = found && found === bound ? S('product_edit_form.sub_product_bindded', { name }) : found ? S('product_edit_form.sub_product_exist', { name }) : S('product_edit_form.sub_product_new');
  return (
    <>
      <TextRow draft={draft} field="subName" label="product_edit_form.sub_code_name" hint="product_edit_form.sub_code_name_hint" isWords fixed={found?.name} />
      <TextRow draft={draft} field="subBarcode" label="product_edit_form.sub_barcode" hint="product_edit_form.sub_barcode_hint" takesCodes>
        <span className={styles.plu}>
          <TextBox draft={draft} field="subPlu" label="product_edit_form.sub_plu" hint="product_edit_form.plu_code" />
        </span>
      </TextRow>
      {isNamed && <LinkNote color={found ? 'found' : 'new'}>{status}</LinkNote>}
      <NumberRow draft={draft} field="subPrice" label="product_edit_form.sub_code_price" title="product_edit_form.edit_sub_code_price" nameField="subName" unit="product_edit_form.yuan" allowDecimal fixed={found && priceText(found.price)} />
      <NumberRow draft={draft} field="subMemberPrice" label="product_edit_form.sub_code_member_price" title="product_edit_form.edit_sub_code_member_price" nameField="subName" unit="product_edit_form.yuan" allowDecimal fixed={found && priceText(found.memberPrice)} />
    </>
  );
});
