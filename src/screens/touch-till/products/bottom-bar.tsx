/*
 * The bar under the products opens the search, shows the live weight with its tare and zero keys,
 * and leads to the forms for new products and categories. Search goes through the shared till
 * state, the weight comes from TillScale, and the scale's part appears in scale mode alone. The
 * two forms are loaded on demand, which keeps their code out of the screen's start.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { TillScale } from '../../../services/scales/till-scale';
import { SettingsService } from '../../../services/shell/settings-service';
import { shared } from '../../../utils/registry';
import { fromKilograms } from '../../../utils/weight-units';
import { SearchIcon } from '../../../widgets/shell/icons';
import styles from './bottom-bar.module.css';
import type { TouchTillState } from '../touch-till-state';

/** Search, and what lies on the scale. */
export const BottomBar = observer(function BottomBar({ state }: { state: TouchTillState }) {
  const { isScaleMode, showsJin: inJin } = shared(SettingsService);
  // The weight is in kilograms and is converted for display: 0.5 kg reads 1.000 in jin. While
  // there is a fault, the connecting text takes its place, so that no stale figure is read. tare
  // and zero are called apart from their service and so must not depend on this.
  const { weight, fault, zero, tare } = shared(TillScale);
  return (
    <footer className={styles.bar}>
      <button type="button" className={styles.search} onClick={() => state.showSearch(true)}>
        <SearchIcon size={24} />
        {S('cashier.quick_search')}
      </button>
      {isScaleMode && (
        <>
          <output className={styles.weight} data-fault={fault !== null || undefined}>
            {fault ? (
              S('cashier.connecting')
            ) : (
              <>
                {fromKilograms(weight, inJin ? '斤' : 'kg').toFixed(3)} <small>{inJin ? S('common.jin') : 'kg'}</small>
              </>
            )}
          </output>
          <button type="button" className={styles.tare} onClick={() => void tare()}>
            {S('cashier.tare')}
          </button>
          <button type="button" className={styles.zero} onClick={() => void zero()}>
            {S('cashier.zero')}
          </button>
        </>
      )}
      <button type="button" className={styles.product} onClick={() => void addProducts()}>
        {S('cashier.add_product')}
      </button>
      <button type="button" className={styles.category} onClick={() => void import('../../../widgets/products/category-panel').then(({ showCategories }) => showCategories())}>
        {S('cashier.add_category')}
      </button>
    </footer>
  );
});

/** Its code is fetched when it is asked for; the grid follows what is stored. */
async function addProducts(): Promise<void> {
  // The first tap fetches the module; later ones get the copy already loaded.
  const { AddProductDialog } = await import('../../../widgets/products/form/add-product-dialog');
  await AddProductDialog.show({});
}
