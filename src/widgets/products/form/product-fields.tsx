/*
 * Gives the product form its rows: free text, numbers entered in a dialog, and values picked from
 * a list. The rows keep nothing themselves: they show what `draft.entry` holds and hand a new
 * value back to the draft, after which the observers among them render anew. Typed text goes
 * through `draft.type`, so that what hangs on it follows, while a number goes through `draft.set`.
 * What differs between category, unit and supplier stands in one table, which the choice row looks
 * up by kind.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent, ReactNode } from 'react';
import { S } from '../../../l10n/localization-service';
import type { TextKey } from '../../../l10n/text-keys';
import { showNumberInputDialog } from '../../kit/number-input-dialog';
import { TouchButton } from '../../kit/touch-button';
import { type ChoiceKind, type ProductChoice, readChoices } from '../../../services/products/product-choices';
import { chooseOne } from '../../kit/choice-dialog';
import { FieldRow } from '../../kit/fields';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import type { ProductDraft } from './product-draft';
import type { ProductText } from './product-entry';
import styles from '../../kit/fields.module.css';
import { quickAdd } from './product-quick-add-dialog';

interface TextBoxProps {
  draft: ProductDraft;
  field: ProductText;
  label: TextKey;
  hint: TextKey;
  /** Letters need more than the till's own keypad. */
  isWords?: boolean;
  /** What is scanned while the cursor stands here belongs here. */
  takesCodes?: boolean;
  /** Stands there in place of what is typed, and cannot be changed. */
  fixed?: string | null;
}

/**
 * Only null means that nothing is fixed: with `fixed` as '' the box is locked and empty, even
 * where the entry has a text.
 */
export const TextBox = observer(function TextBox({ draft, field, label, hint, isWords, takesCodes, fixed = null }: TextBoxProps) {
  return (
    <input
      ref={isWords ? allowSystemKeyboard : undefined}
      className={styles.box}
      name={field}
      aria-label={S(label)}
      autoComplete="off"
      data-codes={takesCodes}
      disabled={fixed !== null}
      value={fixed ?? draft.entry[field]}
      placeholder={S(hint)}
      onChange={({ target }) => draft.type(field, target.value)}
    />
  );
});

/** `children` stand behind the field. */
export const TextRow = ({ children, ...box }: TextBoxProps & { children?: ReactNode }) => (
  <FieldRow label={box.label}>
    <TextBox {...box} />
    {children}
  </FieldRow>
);

interface NumberRowProps {
  draft: ProductDraft;
  field: ProductText;
  label: TextKey;
  /** Of the dialog that takes the number. */
  title: TextKey;
  /** The field with the name of the goods whose number it is. */
  nameField?: ProductText;
  unit: TextKey;
  /** Stands behind the number. */
  suffix?: string;
  allowDecimal?: boolean;
  disabled?: boolean;
  /** Stands there in place of what is typed, and cannot be changed. */
  fixed?: string | null;
}

/**
 * The button bears the field's name because `askFor` in the edit form clicks the focused button
 * only if the names match, and that opens the dialog. A `disabled` that is passed wins over the
 * one derived from `fixed`.
 */
export const NumberRow = observer(function NumberRow({ draft, field, label, title, nameField = 'name', unit, suffix, allowDecimal = false, fixed = null, disabled = fixed !== null }: NumberRowProps) {
  const value = fixed ?? draft.entry[field];
  const edit = async ({ currentTarget }: MouseEvent<HTMLElement>): Promise<void> => {
    // Not every browser focuses a button that is tapped, so the row takes the focus itself.
    currentTarget.focus();
    const product = `${S('product_edit_form.product_name_prefix')}${draft.entry[nameField] || S('product_edit_form.new_product')}`;
    const text = await showNumberInputDialog({ title: S(title), label: product, fieldName: S(label), unit: S(unit), allowDecimal });
    // An empty answer or none leaves the number as it is. '0' is a text with one character, so it
    // counts and is set.
    if (text) draft.set({ [field]: text });
  };
  return (
    <FieldRow label={label}>
      <button type="button" name={field} className={styles.box} disabled={disabled} aria-haspopup="dialog" aria-label={`${S(label)} ${value}`} onClick={edit}>
        <bdi dir="ltr">{value}</bdi>
      </button>
      {suffix && <small>{suffix}</small>}
    </FieldRow>
  );
});

interface ChoiceLook {
  label: TextKey;
  title: TextKey;
  searchHint: TextKey;
  nothingFound: TextKey;
  /** Shown while nothing is chosen. */
  request?: TextKey;
  /**
   * Read while the row renders, so that a change to the entry shows at once.
   */
  chosen: (draft: ProductDraft) => string | null;
  choose: (draft: ProductDraft, choice: ProductChoice) => unknown;
}

const choiceLooks: Readonly<Record<ChoiceKind, ChoiceLook>> = {
  category: {
    label: 'product_edit_form.product_category',
    title: 'product_edit_form.choose_category',
    searchHint: 'product_edit_form.search_category',
    nothingFound: 'product_edit_form.no_category',
    request: 'product_edit_form.please_choose_category',
    chosen: ({ entry }) => entry.category?.name ?? null,
    // Held whole, since `recordOf` stores the id besides the name.
    choose: (draft, category) => draft.set({ category }),
  },
  unit: {
    label: 'product_edit_form.product_unit',
    title: 'product_edit_form.choose_unit',
    searchHint: 'product_edit_form.search_unit',
    nothingFound: 'product_edit_form.no_unit',
    chosen: ({ entry }) => entry.unit,
    // Goes through a method of the draft's own and not `set`: the type of the goods depends on
    // their unit.
    choose: (draft, { name }) => draft.chooseUnit(name),
  },
  supplier: {
    label: 'product_edit_form.supplier',
    title: 'product_edit_form.choose_supplier',
    searchHint: 'product_edit_form.search_supplier',
    nothingFound: 'product_edit_form.no_supplier',
    request: 'product_edit_form.please_choose_supplier',
    chosen: ({ entry }) => entry.supplier,
    choose: (draft, { name }) => draft.set({ supplier: name }),
  },
};

export const ChoiceRow = observer(function ChoiceRow({ draft, kind }: { draft: ProductDraft; kind: ChoiceKind }) {
  const { label, request, chosen, choose, title, searchHint, nothingFound } = choiceLooks[kind];
  const name = chosen(draft);
  // A stored category may have an id and no name, which `entryOf` turns into ''. With `||` it
  // shows the request, as a missing one does.
  const shown = name || (request ? S(request) : '');
  const change = async ({ currentTarget }: MouseEvent<HTMLElement>): Promise<void> => {
    currentTarget.focus();
    // The choices are awaited before `chooseOne` is called, so the dialog opens only when they
    // have been read.
    const choice = await chooseOne({ title: S(title), searchHint: S(searchHint), nothingFound: S(nothingFound), choices: await readChoices(kind), chosen: name });
    if (choice) choose(draft, choice);
  };
  const add = async (): Promise<void> => {
    const added = await quickAdd(kind);
    // A supplier is held by name alone, so a new one can be set at once. A category needs its id
    // as well.
    if (added && kind === 'supplier') draft.set({ supplier: added });
  };
  return (
    <FieldRow label={label}>
      <button type="button" className={styles.box} data-empty={!name || undefined} aria-haspopup="dialog" aria-label={`${S(label)} ${shown}`} onClick={change}>
        {shown}
      </button>
      <TouchButton size="small" onClick={() => void add()}>
        {S('product_edit_form.add_choice')}
      </TouchButton>
    </FieldRow>
  );
});
