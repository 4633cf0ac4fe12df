/*
 * Draws the basic fields of a product from the draft's entry and hands each change back to the
 * draft. Text rows and switches come from two tables, while category, unit and production date
 * have controls of their own. Since the draft replaces its entry as a whole, each change draws the
 * card again with the new values.
 */
import { Switch } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { S } from '../../../l10n/localization-service';
import { Card, FieldRow } from '../../kit/fields';
import { TouchButton } from '../../kit/touch-button';
import { DayPicker } from '../../kit/day-picker';
import { CalendarIcon, CloseIcon } from '../../shell/icons';
import styles from './product-basics.module.css';
import type { ProductDraft } from './product-draft';
import { ChoiceRow, TextRow } from './product-fields';

/**
 * The order here is the order on screen. Labels are keys and not texts, because the table is built
 * once, when the module loads. `as const` keeps the field names literal, so that the compiler can
 * check them against the rows' props.
 */
const texts = [
  { field: 'name', label: 'product_edit_form.product_name', hint: 'product_edit_form.product_name_hint', isWords: true },
  { field: 'barcode', label: 'product_edit_form.product_barcode', hint: 'product_edit_form.barcode_hint', isWords: false },
  { field: 'plu', label: 'product_edit_form.plu_code', hint: 'product_edit_form.plu_hint', isWords: false },
  { field: 'mnemonic', label: 'product_edit_form.mnemonic', hint: 'product_edit_form.mnemonic_hint', isWords: true },
] as const;

/**
 * Each `field` has to name a yes-or-no value of the entry: it is read for `checked` and is also
 * the key under which the change is set.
 */
const switches = [
  { field: 'allowPoints', label: 'product_edit_form.allow_points' },
  { field: 'allowDiscount', label: 'product_edit_form.allow_discount' },
  { field: 'allowOversell', label: 'product_edit_form.allow_oversell' },
] as const;

export const ProductBasics = observer(function ProductBasics({ draft }: { draft: ProductDraft }) {
  // Read while drawing, which is what makes the observer follow the entry. Date and switches go
  // through `draft.set`, as nothing else hangs on them; null stands for no date and also hides the
  // button that clears it.
  const { entry } = draft;
  return (
    <Card title="product_edit_form.basic_info">
      {texts.map((text) => (
        <TextRow key={text.field} draft={draft} {...text} />
      ))}
      <ChoiceRow draft={draft} kind="category" />
      <ChoiceRow draft={draft} kind="unit" />
      <FieldRow label="product_edit_form.production_date">
        <DayPicker
          className={styles.day}
          w={undefined}
          aria-label={S('product_edit_form.production_date')}
          placeholder={S('product_edit_form.choose_date')}
          valueFormat="YYYY-MM-DD"
          minDate="2020-01-01"
          rightSection={<CalendarIcon size={20} />}
          value={entry.productionDate}
          onPick={(productionDate) => draft.set({ productionDate })}
        />
        {entry.productionDate && <TouchButton size="small" kind="quiet" aria-label={S('product_edit_form.clear_date')} icon={<CloseIcon size={20} />} onClick={() => draft.set({ productionDate: null })} />}
      </FieldRow>
      <div className={styles.switches}>
        {switches.map(({ field, label }) => (
          <Switch key={field} size="md" label={S(label)} checked={entry[field]} onChange={({ target }) => draft.set({ [field]: target.checked })} />
        ))}
      </div>
    </Card>
  );
});
