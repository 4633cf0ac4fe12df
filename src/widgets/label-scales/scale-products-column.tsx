/*
 * Lists the products that can go to scales and shelf labels, in groups by category that fold open
 * and shut. The catalogue comes from useStored, is grouped anew on each render and is only
 * displayed, never changed. Which groups are open is remembered by category id, so it outlasts a
 * reload.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { readScaleCatalogue, type ScaleCatalogue } from '../../services/label-scales/scale-catalogue';
import type { ScaleProductRow } from '../../services/label-scales/scale-products';
import { FailureNotice, Notice } from '../kit/notice';
import { TouchButton } from '../kit/touch-button';
import { useStored } from '../kit/use-stored';
import { Wheel } from '../kit/wheel';
import { BoxIcon, ChevronDownIcon, RefreshIcon } from '../shell/icons';
import styles from './label-scales.module.css';

interface Group {
  /**
   * Null stands for the goods without a known category.
   */
  id: number | null;
  name: string;
  products: readonly ScaleProductRow[];
}

/** In the order of the categories; goods without one, or whose category is gone, come last. */
function groupsOf({ categories, products }: ScaleCatalogue): Group[] {
  // Lets a product that points to a deleted category be told from one whose category exists.
  const known = new Set(categories.map(({ id }) => id));
  // With categories 1 and 2, a product of category 7 is treated as null and lands in the group
  // added at the end. Each product thus appears in one group and none is lost.
  const groups = [...categories, { id: null, name: S('label_scales.uncategorised') }].map(({ id, name }) => ({
    id,
    name,
    products: products.filter(({ category_id }) => (category_id !== null && known.has(category_id) ? category_id : null) === id),
  }));
  // Dropping empty groups also means that the first one left has something to show when it is
  // opened by default.
  return groups.filter((group) => group.products.length > 0);
}

/** What scales and shelf labels can be given, by category. */
export const ScaleProductsColumn = observer(function ScaleProductsColumn() {
  const { latest, reload } = useStored(['products', 'product_categories'], readScaleCatalogue);
  // Holds only the groups that were tapped, with the state they were left in.
  const [open, setOpen] = useState<ReadonlyMap<number | null, boolean>>(new Map());
  const { answer, error, isLoading } = latest;
  const groups = answer ? groupsOf(answer) : [];
  // An untapped group is open only if it is the first, so one group starts open. A stored false
  // counts, as ?? passes over undefined alone, and the first group can therefore be shut. The
  // first entry exists whenever this is called, because it is called only for members of groups.
  const isOpen = ({ id }: Group): boolean => open.get(id) ?? id === groups[0]!.id;
  return (
    <section className={styles.column}>
      <header className={styles.bar}>
        <h3>{S('settings.barcode_scale_syncable_title')}</h3>
        {answer && S('settings.barcode_scale_selected_products', { count: answer.products.length })}
        <TouchButton size="small" icon={<RefreshIcon size={20} />} busy={isLoading} aria-label={S('common.refresh')} onClick={reload} />
      </header>
      <p className={styles.hint}>{S('settings.barcode_scale_syncable_hint')}</p>
      {!answer && (error ? <FailureNotice error={error} retry={reload} /> : <Wheel size={40} />)}
      {answer && !groups.length && (
        <Notice icon={<BoxIcon size={44} />} title={S('settings.barcode_scale_no_products')}>
          {S('settings.barcode_scale_plu_hint')} {S('settings.barcode_scale_type_hint')}
        </Notice>
      )}
      <div className={styles.tree}>
        {groups.map((group) => (
          <div key={group.id}>
            <button type="button" aria-expanded={isOpen(group)} onClick={() => setOpen(new Map(open).set(group.id, !isOpen(group)))}>
              <ChevronDownIcon size={20} />
              <b>{group.name}</b>
              {group.products.length}
            </button>
            {isOpen(group) &&
              group.products.map(({ id, plu_code, product_name, retail_price, unit, unit_name }) => (
                <p key={id}>
                  <small>{plu_code}</small>
                  <span>{product_name}</span>
                  <b dir="ltr">{`¥${(Number(retail_price) || 0).toFixed(2)}/${unit_name || unit || 'kg'}`}</b>
                </p>
              ))}
          </div>
        ))}
      </div>
    </section>
  );
});
