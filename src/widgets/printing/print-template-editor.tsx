/*
 * Edits the layout of one kind of ticket at a time. The editor holds the template in React state;
 * `FieldList` answers each tap with a whole new list of fields, and `Preview` draws a sample from
 * that same state, so an edit is seen before it is saved. The stored layout is touched by saving
 * and resetting alone, and both go through `attempt`, which turns a failure into a message.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { type PrintTemplate, type PrintTemplateField, PrintTemplateService, tplFontSizes } from '../../services/printing/print-template-service';
import { isWidePaper, sampleTicket, type TicketKind, ticketKinds } from '../../services/printing/ticket-lines';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Tick } from '../kit/tick';
import { TouchButton } from '../kit/touch-button';
import { ChevronDownIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './print-template-editor.module.css';

const kinds = Object.keys(ticketKinds) as TicketKind[];

/** In pixels, on wide paper. */
const sizes = { small: 10, normal: 12, large: 15, xlarge: 19 } as const;

/** Lays out the kitchen's tickets, one kind at a time, beside a ticket as it comes. */
export const PrintTemplateEditor = observer(function PrintTemplateEditor({ paperWidth }: { paperWidth: number }) {
  const store = shared(PrintTemplateService);
  const [kind, setKind] = useState<TicketKind>('order');
  // Has to start with the same kind as `kind` above. As a function it asks the store at the first
  // render and not at each one.
  const [template, setTemplate] = useState<PrintTemplate>(() => store.load('order'));
  const [isChanged, setChanged] = useState(false);
  // For a template fresh from the store, which is why the mark for unsaved changes goes out with
  // it.
  const show = (shown: PrintTemplate): void => {
    setTemplate(shown);
    setChanged(false);
  };
  const choose = (next: TicketKind): void => {
    // Without this, choosing the same kind again would load the stored layout over edits not yet
    // saved.
    if (next === kind) return;
    setKind(next);
    show(store.load(next));
  };
  const change = (fields: readonly PrintTemplateField[]): void => {
    // Makes a new object each time. `save` tells by identity whether the template was edited
    // meanwhile, so changing it in place would break that.
    setTemplate({ ...template, fields });
    setChanged(true);
  };
  // Once `work` fails, the rest of it is skipped and the reason is shown for six seconds. The
  // returned promise still resolves, so the buttons need no handling of their own.
  const attempt = async (work: () => Promise<void>): Promise<void> => {
    try {
      await work();
    } catch (error) {
      MessageBar.show(S('printing.template_not_saved', { reason: errorText(error) }), { kind: 'error', seconds: 6 });
    }
  };
  const save = (): Promise<void> =>
    attempt(async () => {
      // This is the template as it stood at the tap, even if the screen has moved on by the time
      // the store is done.
      await store.save(template);
      // Meanwhile it may have been changed further, or another one chosen.
      setTemplate((shown) => {
        // Say a field is switched off while the store still writes: `shown` is then a newer object
        // than `template`, and the mark for unsaved changes stays.
        if (shown === template) setChanged(false);
        return shown;
      });
      MessageBar.show(S('kitchen.template_saved'), { kind: 'success', seconds: 1 });
    });
  return (
    <section className={styles.editor}>
      <header>
        <h3>{S('kitchen.template')}</h3>
        {isChanged && <small>{S('kitchen.unsaved')}</small>}
        <Dropdown width={200} label={S('kitchen.documents')} choices={kinds.map((value) => ({ value, label: S(`kitchen.kind_${value}`) }))} value={kind} onChange={choose} />
      </header>
      <div className={styles.halves}>
        <FieldList fields={template.fields} onChange={change} />
        <Preview fields={template.fields} kind={kind} paperWidth={paperWidth} />
      </div>
      <footer>
        <TouchButton onClick={() => attempt(async () => show(await store.reset(kind)))}>{S('kitchen.reset')}</TouchButton>
        <TouchButton kind="go" className={styles.save} onClick={save}>
          {S('kitchen.save_template')}
        </TouchButton>
      </footer>
    </section>
  );
});

interface FieldListProps {
  fields: readonly PrintTemplateField[];
  onChange: (fields: readonly PrintTemplateField[]) => void;
}

function FieldList({ fields, onChange }: FieldListProps) {
  // `with` copies the list, so the one held by the editor stays as it was.
  const set = (index: number, changes: Partial<PrintTemplateField>): void => onChange(fields.with(index, { ...fields[index]!, ...changes }));
  // Both values are read from the old list, so none is lost: for [a, b, c], `swap(2, 1)` goes over
  // [a, b, b] to [a, c, b]. The arrows are disabled at both ends because `with` counts -1 from the
  // back and throws past the end.
  const swap = (index: number, other: number): void => onChange(fields.with(index, fields[other]!).with(other, fields[index]!));
  // A row's key comes from its field and not from its index, so React moves the row along with the
  // field.
  return (
    <ul className={styles.fields}>
      {fields.map(({ key, enabled, font }, index) => (
        // A stored layout can name a field twice.
        <li key={`${key} ${fields.findIndex((field) => field.key === key) === index}`} data-on={enabled || undefined}>
          <button type="button" role="checkbox" aria-checked={enabled} onClick={() => set(index, { enabled: !enabled })}>
            <Tick isOn={enabled} />
            <span>{S(`kitchen.field_${key}`)}</span>
          </button>
          <Dropdown width={124} label={S('kitchen.font_size')} choices={tplFontSizes.map((value) => ({ value, label: S(`kitchen.size_${value}`) }))} value={font} onChange={(size) => set(index, { font: size })} />
          <button type="button" className={styles.up} aria-label={S('kitchen.move_up')} disabled={index === 0} onClick={() => swap(index, index - 1)}>
            <ChevronDownIcon size={22} />
          </button>
          <button type="button" aria-label={S('kitchen.move_down')} disabled={index === fields.length - 1} onClick={() => swap(index, index + 1)}>
            <ChevronDownIcon size={22} />
          </button>
        </li>
      ))}
    </ul>
  );
}

interface PreviewProps {
  fields: readonly PrintTemplateField[];
  kind: TicketKind;
  paperWidth: number;
}

function Preview({ fields, kind, paperWidth }: PreviewProps) {
  // Narrow paper is drawn at nine tenths: a normal line goes from 12 to 10.8 pixels.
  const isWide = isWidePaper(paperWidth);
  // False flags become undefined because React would write `data-wide="false"`, and a style rule
  // that asks just for the attribute would still match.
  return (
    <div className={styles.preview}>
      <small>{S('kitchen.preview', { width: paperWidth })}</small>
      <article data-wide={isWide || undefined}>
        {sampleTicket(fields, kind, paperWidth).map(({ id, text, font, isBold, isCentered, isRule }) => (
          <p key={id} data-bold={isBold || undefined} data-centered={isCentered || undefined} data-rule={isRule || undefined} style={{ fontSize: sizes[font] * (isWide ? 1 : 0.9) }}>
            {text}
          </p>
        ))}
      </article>
    </div>
  );
}
