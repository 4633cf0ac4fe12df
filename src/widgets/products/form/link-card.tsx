/*
 * Switches between the small package, the further codes and the picture of a product. The open tab
 * is kept in the draft, so the draft can also open one itself, for instance to bring a field in
 * sight.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Segments } from '../../kit/tabs';
import { goToField } from '../../shell/keys/text-field';
import { ExtraBarcodes } from './extra-barcodes';
import styles from './link-card.module.css';
import type { LinkTab, ProductDraft } from './product-draft';
import { ProductPicture } from './product-picture';
import { SmallPackageFields } from './small-package-fields';
import { SubCodeFields } from './sub-code-fields';

/** What a product is packed in, what else it is scanned by, and how it looks. */
export const LinkCard = observer(function LinkCard({ draft }: { draft: ProductDraft }) {
  const choices = [
    { value: 'package', label: S('product_edit_form.package_relation') },
    { value: 'codes', label: S('product_edit_form.multi_code') },
    { value: 'picture', label: S('product_edit_form.picture') },
  ] as const;
  // Or what is scanned next would take the place of the product's own code.
  const choose = (tab: LinkTab): void => {
    // The tab changes first, because the fields of a tab are drawn only while it is open.
    draft.show(tab);
    if (tab === 'package') goToField('smallBarcode');
    if (tab === 'codes') goToField(draft.hasSubCode ? 'subBarcode' : 'extraBarcode');
  };
  // Follows the unit on each drawing: a unit that needs a number for the scales brings sub-code
  // fields, others bring extra barcodes. The field chosen in `choose` hangs on the same condition
  // and has to change with it.
  const CodeFields = draft.hasSubCode ? SubCodeFields : ExtraBarcodes;
  return (
    <section className={styles.card}>
      <Segments choices={choices} value={draft.tab} onChange={choose} />
      <div className={styles.fields}>
        {draft.tab === 'package' && <SmallPackageFields draft={draft} />}
        {draft.tab === 'codes' && <CodeFields draft={draft} />}
        {draft.tab === 'picture' && <ProductPicture draft={draft} />}
      </div>
    </section>
  );
});
