/*
 * Lays out the categories as buttons and closes with the id and name of the one tapped. Closing
 * the frame answers nothing, which differs from choosing all categories: that answers an object
 * whose id is null.
 */
import { S } from '../../../l10n/localization-service';
import type { Category } from '../../../models/category';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import type { DialogProps } from '../../shell/layers/navigator';
import styles from './category-dialog.module.css';

interface CategoryDialogProps {
  categories: readonly Category[];
  /** The one whose goods are shown; null where that is all of them. */
  categoryId: number | null;
}

/** All categories at once. */
export function CategoryDialog({ categories, categoryId, close }: CategoryDialogProps & DialogProps<{ id: number | null; name: string }>) {
  // Null equals null here, so the button for all categories is the pressed one when no category is
  // set.
  const cell = (id: number | null, name: string) => (
    <button type="button" key={id} aria-pressed={id === categoryId} onClick={() => close({ id, name })}>
      {name}
    </button>
  );
  return (
    <DialogFrame title={S('cashier.select_category')} width={800} onClose={() => close()}>
      <div className={styles.cells}>
        {cell(null, S('cashier.all_categories'))}
        {categories.map(({ id, name }) => cell(id, name))}
      </div>
    </DialogFrame>
  );
}
