/*
 * Draws the kitchen part of the printer form and keeps no form state of its own. What is shown is
 * read from the `draft` handed in, and a choice goes straight back through `draft.set` or
 * `draft.toggle`, which redraws the observers that read it. Saving is left to whoever owns the
 * draft. The categories are the one thing fetched here, through `useStored`; `Bound` then shows
 * one binding of the draft at a time.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { Category } from '../../models/category';
import { readCategories } from '../../services/products/categories-and-units';
import { type Binding, paperWidths, type PrinterDraft } from '../../services/printing/printer-draft';
import { ticketKinds } from '../../services/printing/ticket-lines';
import { SystemHardwareService } from '../../services/shell/system-hardware-service';
import { shared } from '../../utils/registry';
import { Chips } from '../kit/chips';
import { Dropdown, type DropdownChoice } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { FailureNotice } from '../kit/notice';
import type { Choice } from '../kit/tabs';
import { useStored } from '../kit/use-stored';
import { Wheel } from '../kit/wheel';
import styles from './printer-settings-widget.module.css';

/**
 * The dropdown works with strings, so figures go in as text and the handlers below turn them back
 * with `Number`. With the unit 'mm', 80 becomes the value '80' under the label '80mm'.
 */
const figures = (values: readonly (number | string)[], unit = ''): DropdownChoice<string>[] => values.map((value) => ({ value: String(value), label: `${value}${unit}` }));
/**
 * Categories are bound by name and not by id, so names are trimmed, blank ones dropped and doubles
 * merged: 'Soup ', 'Soup' and '' leave the single choice 'Soup'.
 */
const namesOf = (categories: readonly Category[]): string[] => [...new Set(categories.map(({ name }) => name.trim()).filter(Boolean))];

/** How a kitchen printer cuts and sets its tickets, and which of them are its own. */
export const KitchenForm = observer(function KitchenForm({ draft }: { draft: PrinterDraft }) {
  // An answer goes before an error: the wheel or the failure notice stands in just while there is
  // no answer. An empty list is an answer too, and leads to the warning in `Bound`.
  const { latest, reload } = useStored(['product_categories'], readCategories);
  const { paperWidth, copies, blankLines } = draft.values;
  // These three are read from `draft.ticket` but written with the same `draft.set` as the plain
  // values.
  const { fontSize, cutMode, kitchenPrintType } = draft.ticket;
  const hardware = shared(SystemHardwareService);
  const choice = (label: TextKey, value: string, choices: readonly DropdownChoice<string>[], onChange: (value: string) => void) => (
    <Field label={S(label)}>
      <Dropdown label={S(label)} choices={choices} value={value} onChange={onChange} />
    </Field>
  );
  // The keys are what the draft stores, the texts are what is shown. The menu keeps the order in
  // which the keys are written.
  const words = (names: Readonly<Record<string, TextKey>>): DropdownChoice<string>[] => Object.entries(names).map(([value, name]) => ({ value, label: S(name) }));
  return (
    <>
      <h3 className={styles.heading}>{S('kitchen.title')}</h3>
      <div className={styles.three}>
        {choice('settings.printer_paper_width', String(paperWidth), figures(paperWidths.kitchen, 'mm'), (width) => draft.set({ paperWidth: Number(width) }))}
        {choice('kitchen.font_size', fontSize, words({ small: 'kitchen.font_small', medium: 'kitchen.font_medium', large: 'kitchen.font_large' }), (size) => draft.set({ fontSize: size }))}
        {choice('settings.printer_print_copies', String(copies), figures(hardware.getCopiesOptions()), (count) => draft.set({ copies: Number(count) }))}
      </div>
      <div className={styles.three}>
        {choice('kitchen.cut_mode', cutMode, words({ per_order: 'kitchen.cut_per_order', per_dish: 'kitchen.cut_per_dish', per_qty: 'kitchen.cut_per_qty' }), (mode) => draft.set({ cutMode: mode }))}
        {choice('kitchen.print_type', kitchenPrintType, words({ normal: 'kitchen.print_normal', by_category: 'kitchen.print_by_category' }), (type) => draft.set({ kitchenPrintType: type }))}
        {choice('kitchen.blank_lines', String(blankLines), figures(hardware.getBlankLineOptions()), (lines) => draft.set({ blankLines: Number(lines) }))}
      </div>
      <Bound draft={draft} to="diningArea" texts="areas" choices={[]} />
      <Bound draft={draft} to="floor" texts="floors" choices={[]} nameOf={(floor) => S('kitchen.floor', { floor })} />
      {latest.answer && <Bound draft={draft} to="kitchenCategories" texts="categories" choices={namesOf(latest.answer).map((name) => ({ value: name, label: name }))} />}
      {!latest.answer && (latest.error ? <FailureNotice error={latest.error} retry={reload} /> : <Wheel size={24} />)}
      <Field label={S('kitchen.documents')}>
        <Chips choices={kinds.map((kind) => ({ value: kind, label: S(`kitchen.kind_${kind}`) }))} chosen={draft.boundTo('kitchenDocTypes')} onToggle={(kind) => draft.toggle('kitchenDocTypes', kind)} />
      </Field>
    </>
  );
});

/**
 * Stands below the component that uses it, which works because it is read at render, after the
 * module has loaded.
 */
const kinds = Object.keys(ticketKinds) as (keyof typeof ticketKinds)[];

interface BoundProps {
  draft: PrinterDraft;
  to: Binding;
  /**
   * Picks three texts at once: 'areas' leads to `kitchen.areas`, `kitchen.areas_all` and
   * `kitchen.areas_none`.
   */
  texts: 'areas' | 'floors' | 'categories';
  choices: readonly Choice<string>[];
  /**
   * Used just for values that are no longer among the choices. Without it the bare value is shown.
   */
  nameOf?: (value: string) => string;
}

/** What the printer is bound to. What the shop no longer has stays chosen until somebody takes it away. */
const Bound = observer(function Bound({ draft, to, texts, choices, nameOf }: BoundProps) {
  const chosen = draft.boundTo(to);
  // An empty binding reads as all of them, not as none. With two chosen the count text gets 2.
  const summary = chosen.length ? S('kitchen.chosen', { count: chosen.length }) : S(`kitchen.${texts}_all`);
  return (
    <Field label={`${S(`kitchen.${texts}`)} ${summary}`}>
      {choices.length || chosen.length ? (
        <Chips choices={choices} chosen={chosen} onToggle={(value) => draft.toggle(to, value)} nameOfGone={(value) => S('kitchen.deleted', { name: nameOf?.(value) ?? value })} />
      ) : (
        <small className={styles.warning}>{S(`kitchen.${texts}_none`)}</small>
      )}
    </Field>
  );
});
