/*
 * Edits a copy of one label scale in three tabs: its basic fields, the categories and the products
 * that are marked for it. All tabs write into the same edited copy, so switching between them
 * loses nothing, and the caller's scale is untouched until the dialog closes with an answer.
 * Saving closes with the trimmed copy and cancelling closes with nothing; storing it is left to
 * the caller. The catalogue behind the two lists is read once for the dialog and shared by both.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { BarcodeScaleConfig } from '../../models/label-scale';
import { isMisread } from '../../services/label-scales/scale-brands';
import { readScaleCatalogue, type ScaleCatalogue } from '../../services/label-scales/scale-catalogue';
import type { ScaleProductRow } from '../../services/label-scales/scale-products';
import { FailureNotice } from '../kit/notice';
import { SearchField } from '../kit/section-bar';
import { Tabs } from '../kit/tabs';
import { TickList } from '../kit/tick-list';
import { TouchButton } from '../kit/touch-button';
import { useStored } from '../kit/use-stored';
import { Wheel } from '../kit/wheel';
import { EditIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './label-scales.module.css';
import { ScaleFields } from './scale-fields';

type Tab = 'basic' | 'category' | 'product';

/**
 * Takes the id out if it is there and appends it if not: [3, 5] with 5 gives [3], and [3] with 5
 * gives [3, 5]. It builds a new array each time, so the scale that was passed in is never altered
 * through its lists.
 */
const toggled = (ids: readonly number[], id: number): number[] => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]);

/** A label scale, and the goods that are marked as its own. Answers it as edited; nothing where it is left as it was. */
export const ScaleEditDialog = observer(function ScaleEditDialog({ scale, close }: { scale: BarcodeScaleConfig } & DialogProps<BarcodeScaleConfig>) {
  // The scale only provides the starting value; a later change of the prop does not reach the
  // copy.
  const [edited, setEdited] = useState(scale);
  const [tab, setTab] = useState<Tab>('basic');
  const { latest, reload } = useStored(['products', 'product_categories'], readScaleCatalogue);
  // Merges into the copy of this render. Two calls within one event would both start from the same
  // copy and the second would undo the first, so fields that change together must come in one
  // call.
  const change = (changes: Partial<BarcodeScaleConfig>): void => setEdited({ ...edited, ...changes });
  const { syncCategoryIds, syncProductIds } = edited;
  // An empty list leaves a 0 here instead of a text, and the filter drops it. With two categories
  // and no products only the category text remains; with neither, the summary says that there is
  // no filter.
  const marked = [
    syncCategoryIds.length && S('settings.barcode_scale_selected_categories', { count: syncCategoryIds.length }),
    syncProductIds.length && S('settings.barcode_scale_selected_products', { count: syncProductIds.length }),
  ].filter(Boolean);
  const save = (): void => {
    // The button is disabled for a misread scale, but the dialog's confirm calls save directly, so
    // the check is needed here too.
    if (!isMisread(edited)) close(BarcodeScaleConfig.trimmed(edited));
  };
  const actions = (
    <>
      <small className={styles.summary}>{marked.length ? S('settings.barcode_scale_filter_summary', { summary: marked.join(' + ') }) : S('settings.barcode_scale_filter_all')}</small>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" disabled={isMisread(edited)} onClick={save}>
        {S('settings.barcode_scale_save')}
      </TouchButton>
    </>
  );
  // The const assertion keeps the values as the three tab names rather than plain strings, which
  // setTab needs.
  const tabs = (['basic', 'category', 'product'] as const).map((value) => ({ value, label: S(`settings.barcode_scale_tab_${value}`) }));
  const { answer, error } = latest;
  // An answer goes before an error: where both are held, the list stays usable and the failure is
  // not shown. The notice and the wheel are for the time before there is an answer.
  const list = (draw: (catalogue: ScaleCatalogue) => ReactNode) => (answer ? draw(answer) : error ? <FailureNotice error={error} retry={reload} /> : <Wheel size={40} />);
  return (
    // Enter ends a search there, and not the dialog.
    <DialogFrame title={S('settings.barcode_scale_edit_dialog_title', { name: scale.name })} icon={<EditIcon size={24} />} width={640} height={640} actions={actions} onConfirm={tab === 'product' ? undefined : save}>
      <div className={styles.editor}>
        <Tabs choices={tabs} value={tab} onChange={setTab} />
        {tab === 'basic' && (
          <div className={styles.fields}>
            <ScaleFields scale={edited} onChange={change} />
          </div>
        )}
        {tab === 'category' && list(({ categories }) => <Categories categories={categories} chosen={syncCategoryIds} onChange={(ids) => change({ syncCategoryIds: ids })} />)}
        {tab === 'product' && list(({ products }) => <Products products={products} chosen={syncProductIds} onChange={(ids) => change({ syncProductIds: ids })} />)}
        {tab !== 'basic' && <small>{S('settings.barcode_scale_category_hint')}</small>}
      </div>
    </DialogFrame>
  );
});

interface ChoiceProps {
  chosen: readonly number[];
  /**
   * Receives the complete new selection, not the difference.
   */
  onChange: (ids: number[]) => void;
}

/**
 * Selecting all replaces the selection with the ids of the loaded categories, so an id whose
 * category is gone drops out. Until then such an id still counts in the heading, though no row
 * shows it.
 */
const Categories = ({ categories, chosen, onChange }: ChoiceProps & Pick<ScaleCatalogue, 'categories'>) => (
  <>
    <header className={styles.bar}>
      <b>{S('settings.barcode_scale_selected_categories', { count: chosen.length })}</b>
      <span>
        <TouchButton size="small" kind="softDanger" disabled={!chosen.length} onClick={() => onChange([])}>
          {S('settings.barcode_scale_clear')}
        </TouchButton>
        <TouchButton size="small" kind="soft" onClick={() => onChange(categories.map(({ id }) => id))}>
          {S('settings.barcode_scale_select_all')}
        </TouchButton>
      </span>
    </header>
    <TickList rows={categories} keyOf={({ id }) => id} name={({ name }) => name} isTicked={({ id }) => chosen.includes(id)} onToggle={({ id }) => onChange(toggled(chosen, id))} empty={S('settings.barcode_scale_no_categories')} />
  </>
);

/**
 * A price that is missing or no number is shown as 0.00 instead of NaN; "12.5" becomes 12.50.
 */
const priceOf = ({ retail_price }: ScaleProductRow) => <b dir="ltr">¥{(Number(retail_price) || 0).toFixed(2)}</b>;

/**
 * The search narrows only the rows that are drawn. Ticks are kept by id in the selection, so
 * products that are filtered out stay chosen, are counted in the heading and are cleared along
 * with the visible ones.
 */
function Products({ products, chosen, onChange }: ChoiceProps & Pick<ScaleCatalogue, 'products'>) {
  const [text, setText] = useState('');
  const searched = text.trim().toLowerCase();
  // A blank search finds everything, since every string includes the empty one. A product without
  // a name can still be found by its code.
  const found = products.filter(({ product_name, plu_code }) => product_name?.toLowerCase().includes(searched) || plu_code.toLowerCase().includes(searched));
  return (
    <>
      <SearchField autoFocus value={text} placeholder={S('settings.barcode_scale_search_hint')} onChange={setText} onClear={() => setText('')} />
      <header className={styles.bar}>
        <b>
          {S('settings.barcode_scale_selected_products', { count: chosen.length })}
          {searched && ` (${found.length}/${products.length})`}
        </b>
        <TouchButton size="small" kind="softDanger" disabled={!chosen.length} onClick={() => onChange([])}>
          {S('settings.barcode_scale_clear')}
        </TouchButton>
      </header>
      <TickList
        rows={found}
        keyOf={({ id }) => id}
        name={({ plu_code, product_name }: ScaleProductRow) => `${plu_code} ${product_name ?? ''}`}
        note={({ category_name }) => category_name}
        end={priceOf}
        isTicked={({ id }) => chosen.includes(id)}
        onToggle={({ id }) => onChange(toggled(chosen, id))}
        empty={S(searched ? 'settings.barcode_scale_no_match' : 'settings.barcode_scale_no_products')}
      />
    </>
  );
}
