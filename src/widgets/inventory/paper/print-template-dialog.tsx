/*
 * Lets the shop set how one kind of document is printed. The state lives in a `TemplateDraft`: the
 * dialog loads it on opening, `Settings` writes changes into it, and the sample beside it is drawn
 * from the same template. The small parts at the end hold no state, they show a value and report a
 * change. A successful save closes the dialog; a failed one leaves it open with the draft.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { DocumentType } from '../../../services/inventory/document-kinds';
import type { PaperLayout } from '../../../services/inventory/print-templates';
import { Dropdown } from '../../kit/dropdown';
import { TextField } from '../../kit/fields';
import { FailureNotice } from '../../kit/notice';
import { Segments } from '../../kit/tabs';
import { Tick } from '../../kit/tick';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { CheckIcon, PrinterIcon, UndoIcon } from '../../shell/icons';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { ToastUtils } from '../../shell/messages/toast-utils';
import styles from './print-template-dialog.module.css';
import { sampleContent } from './sample-content';
import { notes, Sheet } from './sheet';
import { margins, TemplateDraft } from './template-draft';

/**
 * The promise carries no value, so a caller can't tell from it whether something was saved.
 */
export const editPrintTemplate = (type: DocumentType): Promise<void> => ask(PrintTemplateDialog, { type });

/**
 * A function, so that the labels are looked up at each render. The values are the keys by which
 * printing finds its measures; one that is added here but not there would print as A4.
 */
const sizes = () => [
  { value: 'A4', label: 'A4' },
  { value: 'A5', label: 'A5' },
  { value: '80mm', label: S('documents.paper.roll') },
];

const aligns = () => [
  { value: 'left', label: S('documents.paper.left') },
  { value: 'center', label: S('documents.paper.center') },
  { value: 'right', label: S('documents.paper.right') },
];

const layouts = () => [
  { value: 'horizontal', label: S('documents.paper.horizontal') },
  { value: 'vertical', label: S('documents.paper.vertical') },
];

/** How the shop prints one kind of document, beside a sample that follows every change. */
const PrintTemplateDialog = observer(function PrintTemplateDialog({ type, close }: { type: DocumentType } & DialogProps<void>) {
  // One draft for each opening, made for the `type` of the first render.
  const [draft] = useState(() => new TemplateDraft(type));
  // `void` keeps the promise from being returned, since React takes what an effect returns for its
  // cleanup.
  useEffect(() => void draft.load(), [draft]);
  // Read inside the observer, so that a change in the draft draws the dialog again.
  const { template, error, canSave, isSaving } = draft;
  const save = async (): Promise<void> => {
    // `save` answers whether it worked. On a failure the function ends here, and what was typed
    // stays for another try.
    if (!(await draft.save())) return ToastUtils.error(S('documents.paper.not_saved'));
    ToastUtils.success(S('documents.paper.saved'));
    close();
  };
  // The dialog stays open afterwards, so the result can be looked at in the sample.
  const reset = (): void => {
    draft.reset();
    ToastUtils.info(S('documents.paper.is_reset'));
  };
  // While saving, the save button is busy and not disabled, even if `canSave` is false by then; it
  // is disabled when there is nothing to save and no save is running. Resetting is held back
  // during a save, so the draft isn't replaced under it.
  const actions = (
    <>
      <TouchButton icon={<UndoIcon size={20} />} disabled={isSaving} onClick={reset}>
        {S('kitchen.reset')}
      </TouchButton>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="go" icon={<CheckIcon size={20} />} disabled={!canSave && !isSaving} busy={isSaving} onClick={save}>
        {S('documents.paper.save')}
      </TouchButton>
    </>
  );
  // Without `canSave` there is no `onConfirm`, so confirming can't go round the disabled button.
  // The body has three states: the failure with a retry, the wheel while there is neither template
  // nor error, and the settings with their sample. The disabled fieldset switches off the native
  // fields and buttons inside it during a save. `draft.load` is passed on by itself and so must be
  // bound.
  return (
    <DialogFrame title={S('documents.paper.title', { name: S(`documents.names.${type}`) })} icon={<PrinterIcon />} width={900} height={700} actions={actions} onConfirm={canSave ? () => void save() : undefined} onClose={() => close()}>
      {error !== null && <FailureNotice error={error} retry={draft.load} />}
      {!template && error === null && (
        <div className={styles.wheel} aria-busy>
          <Wheel size={40} />
        </div>
      )}
      {template && (
        <div className={styles.halves}>
          <fieldset className={styles.settings} disabled={isSaving}>
            <Settings draft={draft} layout={template} />
          </fieldset>
          <div className={styles.preview}>
            <h3>{S('documents.paper.preview')}</h3>
            <div className={styles.paper} style={{ padding: Math.max(template.paper.marginTop, 0) }}>
              <Sheet layout={template} content={sampleContent(type)} />
            </div>
          </div>
        </div>
      )}
    </DialogFrame>
  );
});

/**
 * An observer of its own, as it reads `typed` from the draft, which the dialog around it does not.
 */
const Settings = observer(function Settings({ draft, layout }: { draft: TemplateDraft; layout: PaperLayout }) {
  // Margins are shown from `typed` and go back as text through `typeMargin`, so a half-typed "1."
  // can stand in its field. The other settings go through `set`, with the name of their section
  // and just the key that changed.
  const { set, typed } = draft;
  const { paper, title, header, orderInfo, table, footer } = layout;
  return (
    <>
      <h3>{S('documents.paper.of_paper')}</h3>
      <section>
        <div className={styles.row}>
          <Name>{S('documents.paper.size')}</Name>
          <Dropdown width={180} label={S('documents.paper.size')} choices={sizes()} value={paper.size} onChange={(size) => set('paper', { size })} />
        </div>
        <div className={styles.pair}>
          {margins.map((margin) => (
            <TextField key={margin} label={S(`documents.paper.${margin}`)} isFigure suffix="mm" inputMode="decimal" value={typed?.[margin] ?? ''} onChange={(text) => draft.typeMargin(margin, text)} />
          ))}
        </div>
      </section>
      <h3>{S('documents.paper.of_title')}</h3>
      <section>
        <TextField label={S('documents.paper.title_text')} value={title.text} onChange={(text) => set('title', { text })} />
        <Slide label={S('documents.paper.font_size')} unit="px" value={title.fontSize} from={16} to={48} step={2} onChange={(fontSize) => set('title', { fontSize })} />
        <div className={styles.row}>
          <Name>{S('documents.paper.align')}</Name>
          <Segments label={S('documents.paper.align')} choices={aligns()} value={title.align} onChange={(align) => set('title', { align })} />
        </div>
      </section>
      <h3>{S('documents.paper.of_header')}</h3>
      <section>
        <TickRow label={S('documents.paper.shop')} isOn={header.showMerchantInfo} onTick={(showMerchantInfo) => set('header', { showMerchantInfo })} />
        <TextField label={S('documents.paper.own_text')} value={header.customText} onChange={(customText) => set('header', { customText })} />
      </section>
      <h3>{S('documents.paper.of_facts')}</h3>
      <section>
        <TickRow label={S('documents.paper.shop')} isOn={orderInfo.showMerchantInfo} onTick={(showMerchantInfo) => set('orderInfo', { showMerchantInfo })} />
        <div className={styles.row}>
          <Name>{S('documents.paper.layout')}</Name>
          <Segments label={S('documents.paper.layout')} choices={layouts()} value={orderInfo.layout} onChange={(layout) => set('orderInfo', { layout })} />
        </div>
      </section>
      <h3>{S('documents.paper.of_table')}</h3>
      <section>
        <Slide label={S('documents.paper.font_size')} unit="px" value={table.fontSize} from={10} to={20} step={1} onChange={(fontSize) => set('table', { fontSize })} />
        <Slide label={S('documents.paper.width')} unit="%" value={table.width} from={50} to={100} step={5} onChange={(width) => set('table', { width })} />
        <div className={styles.pair}>
          <TickRow label={S('documents.paper.border')} isOn={table.showBorder} onTick={(showBorder) => set('table', { showBorder })} />
          <TickRow label={S('documents.paper.unit')} isOn={table.showUnit} onTick={(showUnit) => set('table', { showUnit })} />
        </div>
      </section>
      <h3>{S('documents.paper.of_footer')}</h3>
      <section>
        <div className={styles.pair}>
          <TickRow label={S('documents.paper.shop')} isOn={footer.showMerchant} onTick={(showMerchant) => set('footer', { showMerchant })} />
          <TickRow label={S('documents.paper.time')} isOn={footer.showPrintTime} onTick={(showPrintTime) => set('footer', { showPrintTime })} />
          <TickRow label={S('documents.paper.shipper')} isOn={footer.showShipper} onTick={(showShipper) => set('footer', { showShipper })} />
          <TickRow label={S('documents.paper.receiver')} isOn={footer.showReceiver} onTick={(showReceiver) => set('footer', { showReceiver })} />
        </div>
        {notes.map((note, index) => (
          <TextField key={note} label={S('documents.paper.own_line', { number: index + 1 })} value={footer[note]} onChange={(text) => set('footer', { [note]: text })} />
        ))}
      </section>
    </>
  );
});

/** Beside what can be chosen. */
const Name = ({ children }: { children: string }) => (
  <span>
    {children}
    {S('documents.colon')}
  </span>
);

/**
 * Keeps no tick itself: a click reports the opposite of `isOn`, and the tick moves when the new
 * value comes back. Being a real button, it is also switched off by the fieldset during a save;
 * `type="button"` keeps it from submitting a form.
 */
const TickRow = ({ label, isOn, onTick }: { label: string; isOn: boolean; onTick: (isOn: boolean) => void }) => (
  <button type="button" role="checkbox" aria-checked={isOn} className={styles.tick} onClick={() => onTick(!isOn)}>
    <Tick isOn={isOn} />
    {label}
  </button>
);

interface SlideProps {
  label: string;
  /**
   * Stands behind the shown number and is not part of what `onChange` gets.
   */
  unit: string;
  value: number;
  from: number;
  to: number;
  /**
   * Counted from `from`: 50 to 100 in steps of 5 has 11 stops.
   */
  step: number;
  /**
   * Called again and again while the thumb is dragged, which lets the sample follow, so it should
   * stay cheap.
   */
  onChange: (value: number) => void;
}

/**
 * The browser gives the position as text, hence `Number`. It also keeps the thumb within the
 * range, while the figure beside it is the value as given: a title size of 50 on a scale up to 48
 * shows the thumb at the end and still reads 50px.
 */
const Slide = ({ label, unit, value, from, to, step, onChange }: SlideProps) => (
  <label className={styles.row}>
    <Name>{label}</Name>
    <input type="range" min={from} max={to} step={step} value={value} onChange={({ target }) => onChange(Number(target.value))} />
    <b>
      {value}
      {unit}
    </b>
  </label>
);
