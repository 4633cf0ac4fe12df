/*
 * Edits the link from a product to the smaller one that it holds several of, and shows the larger
 * package that holds the product itself. The draft supplies both links and the methods that undo
 * them. A barcode that leads to a stored product fixes the name and price rows, otherwise they can
 * be typed for a product yet to be made. Both ways of unlinking end in `unbind`, which reports the
 * outcome.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { errorText } from '../../../utils/error-text';
import { TouchButton } from '../../kit/touch-button';
import { LinkIcon, UnlinkIcon } from '../catalogue-icons';
import { SyncIcon } from '../../shell/icons';
import { confirm } from '../../shell/layers/confirm';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { LinkNote } from './link-note';
import type { ProductDraft } from './product-draft';
import { priceText } from './product-entry';
import { NumberRow, TextRow } from './product-fields';
import styles from './small-package-fields.module.css';

/** What one of this product holds several of. */
export const SmallPackageFields = observer(function SmallPackageFields({ draft }: { draft: ProductDraft }) {
  const { entry, small, keepsSmallPackage } = draft;
  // The product found by the barcode comes first. Without one, a link that is kept still fixes the
  // name and price that the entry has; in the remaining case `fixed` is null and both rows are
  // open.
  const { found } = small;
  // A stored one is edited in a form of its own.
  const fixed = found ?? (keepsSmallPackage ? { name: entry.smallName, price: Number(entry.smallPrice) } : null);
  const takeName = (): void => {
    // `takeName` answers false where it took nothing over, and the user is then told to enter the
    // product's name.
    if (!small.takeName()) CenteredToast.error(S('product_edit_form.enter_product_name_msg'));
  };
  // The button to unlink looks at the untrimmed barcode, the note at the trimmed one: a field with
  // nothing but spaces can be cleared, yet gets no note. The note tells three cases apart: a
  // product was found, the kept link leads to none, or the code is new.
  return (
    <>
      <LargePackage draft={draft} />
      <TextRow draft={draft} field="smallBarcode" label="product_edit_form.small_package_barcode" hint="product_edit_form.small_barcode_hint" takesCodes>
        {entry.smallBarcode && <TouchButton size="small" kind="softDanger" tabIndex={-1} aria-label={S('product_edit_form.unbind')} icon={<UnlinkIcon size={20} />} onClick={() => unbind(draft.unbindSmallPackage)} />}
      </TextRow>
      {entry.smallBarcode.trim() && (
        <LinkNote color={found ? 'found' : 'new'}>{found ? S('product_edit_form.linked_product', { name: found.name }) : S(keepsSmallPackage ? 'product_edit_form.small_product_gone' : 'product_edit_form.small_product_not_exist')}</LinkNote>
      )}
      <TextRow draft={draft} field="smallName" label="product_edit_form.small_package_name" hint="product_edit_form.small_name_hint" isWords fixed={fixed?.name}>
        {!fixed && <TouchButton size="small" kind="soft" tabIndex={-1} aria-label={S('product_edit_form.sync_from_big')} icon={<SyncIcon size={20} />} onClick={takeName} />}
      </TextRow>
      <NumberRow draft={draft} field="smallPrice" label="product_edit_form.small_package_price" title="product_edit_form.edit_small_price" nameField="smallName" unit="product_edit_form.yuan" allowDecimal fixed={fixed && priceText(fixed.price)} />
      <NumberRow draft={draft} field="packageQuantity" label="product_edit_form.package_quantity" title="product_edit_form.edit_package_qty" unit="common.piece" suffix={found?.unit || S('common.piece')} />
    </>
  );
});

/** The package that holds this product in turn. */
const LargePackage = observer(function LargePackage({ draft }: { draft: ProductDraft }) {
  const { large } = draft;
  // Most of the card's work is skipped for a product that no larger package holds.
  if (!large) return null;
  const { name, barcode, price, packagingQuantity } = large;
  const remove = async (): Promise<void> => {
    const question = { title: S('product_edit_form.unbind_title'), content: S('product_edit_form.unbind_question', { name }), yes: S('product_edit_form.unbind_yes'), danger: true };
    // This link is undone after a question, whereas the button for the small package calls
    // `unbind` at once.
    if (await confirm(question)) await unbind(draft.unbindFromLarge);
  };
  // A missing quantity is shown as 1, and the figure is rounded to a whole number: 12 reads "12".
  return (
    <div className={styles.large}>
      <LinkIcon size={20} />
      <p>{S('product_edit_form.packed_in', { name, quantity: (packagingQuantity ?? 1).toFixed(0) })}</p>
      <TouchButton size="small" kind="softDanger" tabIndex={-1} aria-label={S('product_edit_form.unbind_large')} icon={<UnlinkIcon size={20} />} onClick={remove} />
      <dl>
        <dt>{S('product_edit_form.large_barcode')}</dt>
        <dd>{barcode || '-'}</dd>
        <dt>{S('product_edit_form.large_name')}</dt>
        <dd>{name}</dd>
        <dt>{S('product_edit_form.large_price')}</dt>
        <dd>
          {priceText(price)} {S('product_edit_form.yuan')}
        </dd>
      </dl>
      <small>{S('product_edit_form.packed_further')}</small>
    </div>
  );
});

/**
 * `work` is called without the draft in front of it, so the methods passed in must be bound to the
 * draft or do without `this`.
 */
async function unbind(work: () => Promise<boolean>): Promise<void> {
  try {
    // Waiting inside the `try` is what brings a rejected promise to the `catch`. False means that
    // the unlinking was refused, an exception that it failed, and each has its own message.
    if (await work()) CenteredToast.success(S('product_edit_form.unbound'));
    else CenteredToast.error(S('product_edit_form.unbind_refused'));
  } catch (error) {
    CenteredToast.error(S('product_edit_form.unbind_failed', { error: errorText(error) }));
  }
}
