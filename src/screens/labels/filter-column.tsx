/*
 * Lets the user narrow the goods: each control shows a value of state.choice and sends its change
 * through state.choose, which merges it with the rest. Only the option lists of the two dropdowns
 * are kept here, read once when the column appears. With a document source the dropdowns
 * disappear, as the goods then come from a document and are not filtered.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { TagSource } from '../../services/labels/shelf-tag-goods';
import { type ProductChoice, readChoices } from '../../services/products/product-choices';
import { debugLog } from '../../utils/debug-logger';
import { Dropdown } from '../../widgets/kit/dropdown';
import styles from './filter-column.module.css';
import type { ShelfLabelState } from './shelf-label-state';

/**
 * 'stock_in' and 'purchase' turn the state to documents; the other two search the catalogue.
 */
const sources: readonly { value: TagSource; label: TextKey }[] = [
  { value: 'all', label: 'shelf_label.all' },
  { value: 'stock_in', label: 'shelf_label.stock_in' },
  { value: 'purchase', label: 'shelf_label.purchase' },
  { value: 'created', label: 'shelf_label.created' },
];

/**
 * Days back from today: with 'created', 0 keeps what was created today and drops yesterday's. 7 is
 * also what the state starts with, so one button is checked from the beginning. With 'all' the
 * days do not narrow the goods.
 */
const periods: readonly { value: number; label: TextKey }[] = [
  { value: 0, label: 'shelf_label.today' },
  { value: 3, label: 'shelf_label.three_days' },
  { value: 7, label: 'shelf_label.seven_days' },
  { value: 30, label: 'shelf_label.thirty_days' },
];

/** Without them, all goods are still there. */
const offered = (kind: 'category' | 'supplier'): Promise<readonly ProductChoice[]> =>
  readChoices(kind).catch((error: unknown) => {
    // The failure ends here as an empty list, so the callers need no catch of their own, and the
    // dropdown still has its "all" entry.
    debugLog(`❌ 加载筛选条件失败: ${String(error)}`);
    return [];
  });

/** Which goods are offered for new tags. */
export const FilterColumn = observer(function FilterColumn({ state }: { state: ShelfLabelState }) {
  const [categories, setCategories] = useState<readonly ProductChoice[]>([]);
  const [suppliers, setSuppliers] = useState<readonly ProductChoice[]>([]);
  // Both reads start together, and each fills its own dropdown when it arrives, so a slow or
  // failed one does not hold up the other.
  useEffect(() => {
    void offered('category').then(setCategories);
    void offered('supplier').then(setSuppliers);
  }, []);
  // The dropdowns work with strings, where '' means no filter and becomes null: category 5 is
  // shown as '5' and comes back as Number('5'). Suppliers are chosen by name, not id, so the Set
  // merges those that share a name.
  const { source, days, category, supplier } = state.choice;
  return (
    <section className={styles.filters}>
      <Choices label="shelf_label.quick_filter" choices={sources} value={source} onChange={(source) => state.choose({ source })} />
      <Choices label="shelf_label.time_range" choices={periods} value={days} onChange={(days) => state.choose({ days })} />
      {!state.documentSource && (
        <>
          <h3>{S('shelf_label.category')}</h3>
          <Dropdown
            label={S('shelf_label.category')}
            value={String(category ?? '')}
            hint={S('shelf_label.all_categories')}
            choices={[{ value: '', label: S('shelf_label.all_categories') }, ...categories.map(({ id, name }) => ({ value: String(id), label: name }))]}
            onChange={(id) => state.choose({ category: id ? Number(id) : null })}
          />
          <h3>{S('shelf_label.supplier')}</h3>
          <Dropdown
            label={S('shelf_label.supplier')}
            value={supplier ?? ''}
            hint={S('shelf_label.all_suppliers')}
            choices={[{ value: '', label: S('shelf_label.all_suppliers') }, ...[...new Set(suppliers.map(({ name }) => name))].map((name) => ({ value: name, label: name }))]}
            onChange={(name) => state.choose({ supplier: name || null })}
          />
        </>
      )}
    </section>
  );
});

interface ChoicesProps<Value> {
  label: TextKey;
  choices: readonly { value: Value; label: TextKey }[];
  value: Value;
  onChange: (value: Value) => void;
}

/**
 * One button is checked at a time, by strict equality with the chosen value. The value is also the
 * React key, so it must be unique within its list.
 */
const Choices = <Value extends string | number>({ label, choices, value: chosen, onChange }: ChoicesProps<Value>) => (
  <>
    <h3>{S(label)}</h3>
    <div className={styles.choices} role="radiogroup" aria-label={S(label)}>
      {choices.map(({ value, label }) => (
        <button type="button" key={value} role="radio" aria-checked={value === chosen} onClick={() => onChange(value)}>
          {S(label)}
        </button>
      ))}
    </div>
  </>
);
