/*
 * Maps a panel name to the form or panel that is shown in place of the product list, and gives
 * each the same `close` to go back with.
 */
import type { PageProps } from '../../widgets/shell/layers/navigator';
import { CategoryPanel, UnitPanel } from '../../widgets/products/category-panel';
import { ProductEditForm } from '../../widgets/products/form/product-edit-form';
import { BatchImportPanel } from '../../widgets/products/import/batch-import-panel';
import { OptionGroupPanel } from '../../widgets/products/option-groups/option-group-panel';
import styles from './products.module.css';

export type PanelName = 'add' | 'import' | 'categories' | 'units' | 'practice' | 'spec';

/** What can take the place of the list. The list follows what is stored there by itself. */
export function ProductPanel({ args }: PageProps) {
  const { panel, close } = args as { panel: PanelName; close: () => void };
  return <div className={styles.panel}>{panelOf(panel, close)}</div>;
}

function panelOf(panel: PanelName, close: () => void) {
  switch (panel) {
    case 'add':
      // Saving and continuing leaves the panel open for the next product, so nothing is done here.
      return <ProductEditForm onCancel={close} onSaved={close} onSavedAndContinue={() => undefined} />;
    case 'import':
      return <BatchImportPanel onClose={close} />;
    case 'categories':
      return <CategoryPanel onClose={close} />;
    case 'units':
      return <UnitPanel onClose={close} />;
    default:
      // Takes 'practice' and 'spec', the names left over. The key makes React build a fresh panel
      // when one follows the other, so no state carries over.
      return <OptionGroupPanel key={panel} kind={panel} onBack={close} />;
  }
}
