import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Segments } from '../../kit/tabs';
import { ExtraBarcodes } from './extra-barcodes';
import styles from './link-card.module.css';
import type { ProductDraft } from './product-draft';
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
  const CodeFields = draft.hasSubCode ? SubCodeFields : ExtraBarcodes;
  return (
    <section className={styles.card}>
      <Segments choices={choices} value={draft.tab} onChange={draft.show} />
      <div className={styles.fields}>
        {draft.tab === 'package' && <SmallPackageFields draft={draft} />}
        {draft.tab === 'codes' && <CodeFields draft={draft} />}
        {draft.tab === 'picture' && <ProductPicture draft={draft} />}
      </div>
    </section>
  );
});
