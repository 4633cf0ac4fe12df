/*
 * Shows what can be set on the selected element and passes each change to the editor at once.
 * PropertyPanel picks the element; ElementProperties shows the settings that don't depend on its
 * type, then the section that kinds holds for it. The controls report plain values, and the edit
 * they lead to makes a new element, with which the panel is drawn anew. edit works on the editor's
 * selection and not on the element passed down, so the two have to be the same one.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import type { LabelElementType } from '../../models/label-template-model';
import type { LabelElementConfig } from '../../models/saved-label-template';
import { Dropdown } from '../kit/dropdown';
import { Field, TextField } from '../kit/fields';
import { Notice } from '../kit/notice';
import { Panel } from '../kit/panel';
import { Segments } from '../kit/tabs';
import { Tick } from '../kit/tick';
import { TouchButton } from '../kit/touch-button';
import { TrashIcon, TuneIcon } from '../shell/icons';
import { asBarcode, asQrCode, resized, stepped } from './edit-element';
import { DownIcon, LeftIcon, MinusIcon, RightIcon, TagIcon, UpIcon } from './icons';
import { ImageProperties } from './image-properties';
import type { LabelEditor } from './label-editor';
import { captionInOwnWords, fieldLabel, printFields } from './print-fields';
import styles from './property-panel.module.css';

interface PropertiesProps {
  editor: LabelEditor;
  element: LabelElementConfig;
}

/** Everything about the selected element. What is set counts at once. */
export const PropertyPanel = observer(function PropertyPanel({ editor }: { editor: LabelEditor }) {
  const { selected } = editor;
  // The key is the id and not the element, as each edit makes a new element: the controls stay
  // mounted while one is being set up and start afresh for another.
  return (
    <Panel isSide icon={<TuneIcon size={22} />} title={S('label_editor.property_settings')} color="var(--primary-dark)">
      {selected ? (
        <div className={styles.properties}>
          <ElementProperties key={selected.id} editor={editor} element={selected} />
        </div>
      ) : (
        <Notice icon={<TagIcon size={48} />} title={S('label_editor.click_element_to_view')} />
      )}
    </Panel>
  );
});

const amounts = new Set(['subtotal', 'price', 'memberPrice', 'wholesalePrice']);

/**
 * Shown where an element has no font size of its own; the first press on + then stores 13.
 */
const defaultSize = 12;

/** Below it, a label printer makes no letters. */
const leastFontSize = 8;

const ElementProperties = observer(function ElementProperties({ editor, element }: PropertiesProps) {
  const { type, fieldName, decimalPlaces, x, y, width, height, rotation } = element;
  // Can be taken off the editor because its methods are bound to it in the constructor.
  const { edit } = editor;
  // A type without an entry, such as 'line', gets no section of its own.
  const Kind = kinds[type];
  // An arrow sends 1 or -1 in one direction and 0 in the other. Position takes halves of that, 0.5
  // mm, and size takes tenths, 0.1 mm. For the height the sign is turned round, so that the upper
  // arrow, with -1, asks for 0.1 more. Decimal places that aren't set show as 2, which isn't
  // stored until something is chosen.
  return (
    <>
      <h3>{S('label_editor.element_type')}</h3>
      <div className={styles.row}>
        {type === 'text' && <FontSize size={element.fontSize ?? defaultSize} onChange={(fontSize) => edit({ fontSize })} />}
        <TouchButton size="small" kind="softDanger" icon={<TrashIcon size={20} />} onClick={editor.remove}>
          {S('label_editor.delete')}
        </TouchButton>
      </div>
      {fieldName && amounts.has(fieldName) && (
        <>
          <h3>{S('label_editor.number_format')}</h3>
          <Choice label="label_editor.decimal_places" value={decimalPlaces ?? 2} choices={[0, 1, 2, 3]} onChange={(decimalPlaces) => edit({ decimalPlaces })} />
        </>
      )}
      <h3>{S('label_editor.position_and_size')}</h3>
      <Cross label="label_editor.position" onStep={(across, down) => edit({ x: stepped(x, across / 2), y: stepped(y, down / 2) })}>
        X:{x.toFixed(1)}
        <br />
        Y:{y.toFixed(1)}
      </Cross>
      <Cross label="label_editor.size" onStep={(across, down) => edit({ width: resized(width, across / 10), height: resized(height, -down / 10) })}>
        {S('label_editor.width_short')}:{width.toFixed(1)}
        <br />
        {S('label_editor.height_short')}:{height.toFixed(1)}
      </Cross>
      <Choice label="label_editor.rotation_angle" value={rotation} choices={[0, 90, 180, 270]} onChange={(rotation) => edit({ rotation })} />
      {Kind && <Kind editor={editor} element={element} />}
    </>
  );
});

/**
 * The text can be typed just where no field supplies it, and an emptied box is stored as null. The
 * prefix is shown in the till's language while the stored one stays as it was. Typing then stores
 * the whole text of the box, so that a stored 'Price:¥' gives way to '单价:¥' with the change made
 * to it.
 */
const TextProperties = ({ editor: { edit }, element }: PropertiesProps): ReactNode => (
  <>
    <h3>{S('label_editor.text_properties')}</h3>
    {!element.fieldName && (
      <TextField label={S('label_editor.text_content')} placeholder={S('label_editor.enter_display_text')} value={element.staticText ?? ''} onChange={(text) => edit({ staticText: text || null })} />
    )}
    <div className={styles.pair}>
      <TextField label={S('label_editor.prefix')} value={captionInOwnWords(element.prefix ?? '')} onChange={(text) => edit({ prefix: text || null })} />
      <TextField label={S('label_editor.suffix')} value={element.suffix ?? ''} onChange={(text) => edit({ suffix: text || null })} />
    </div>
    <TickRow label="label_editor.bold" isOn={element.bold} onTick={(bold) => edit({ bold })} />
  </>
);

const BarcodeProperties = ({ editor, element }: PropertiesProps): ReactNode => (
  <>
    <h3>{S('label_editor.barcode_properties')}</h3>
    <CodeKind editor={editor} element={element} />
    <TickRow label="label_editor.show_text" isOn={element.showText} onTick={(showText) => editor.edit({ showText })} />
  </>
);

/**
 * The choice '' stands for no field, and the edit turns it into null. Binding a field also sets
 * the element's label, in the language of the moment; letting go of the field leaves that label. A
 * choice reads like '单价 {{price}}'.
 */
const QrCodeProperties = ({ editor, element }: PropertiesProps): ReactNode => (
  <>
    <h3>{S('label_editor.qrcode_properties')}</h3>
    <Field label={S('label_editor.bind_field')}>
      <Dropdown
        label={S('label_editor.bind_field')}
        hint={S('label_editor.select_field')}
        value={element.fieldName ?? ''}
        choices={[{ value: '', label: S('label_editor.none_static_text') }, ...printFields.map(({ name }) => ({ value: name, label: `${fieldLabel(name)} {{${name}}}` }))]}
        onChange={(name) => editor.edit(name ? { fieldName: name, label: fieldLabel(name) } : { fieldName: null })}
      />
    </Field>
    <CodeKind editor={editor} element={element} />
  </>
);

/**
 * Has to stand below the sections it names, which are read as the module loads. ElementProperties
 * may stand above, as it looks in here when it draws.
 */
const kinds: Partial<Record<LabelElementType, (props: PropertiesProps) => ReactNode>> = { text: TextProperties, barcode: BarcodeProperties, qrcode: QrCodeProperties, image: ImageProperties };

/** The same content, in bars or in squares. */
const CodeKind = ({ editor, element }: PropertiesProps): ReactNode => (
  <Field label={S('label_editor.type')}>
    <Segments
      label={S('label_editor.type')}
      choices={[
        { value: 'barcode', label: 'EAN-13' },
        { value: 'qrcode', label: S('label_editor.qrcode') },
      ]}
      value={element.type}
      onChange={(type) => {
        // Picking the kind it already has makes no edit.
        if (type !== element.type) editor.edit(type === 'barcode' ? asBarcode(element) : asQrCode(element));
      }}
    />
  </Field>
);

/**
 * Steps by 1 from the size shown, without an upper limit. At 9 the minus still works and gives 8,
 * where it is disabled.
 */
const FontSize = ({ size, onChange }: { size: number; onChange: (size: number) => void }) => (
  <div className={styles.size} role="group" aria-label={S('label_editor.font_size')}>
    <span>{S('label_editor.font_size')}</span>
    <button type="button" aria-label="-" disabled={size <= leastFontSize} onClick={() => onChange(size - 1)}>
      <MinusIcon size={20} />
    </button>
    <b>{size}</b>
    <button type="button" aria-label="+" onClick={() => onChange(size + 1)}>
      +
    </button>
  </div>
);

/**
 * The dropdown deals in strings, so a number goes in as '90' and comes back through Number as 90.
 */
const Choice = ({ label, value, choices, onChange }: { label: TextKey; value: number; choices: readonly number[]; onChange: (value: number) => void }) => (
  <div className={styles.row}>
    <span>{S(label)}</span>
    <Dropdown label={S(label)} width={96} value={String(value)} choices={choices.map((choice) => ({ value: String(choice), label: String(choice) }))} onChange={(choice) => onChange(Number(choice))} />
  </div>
);

/**
 * Steps count down the screen, as y does: ↑ sends (0, -1) and ← sends (-1, 0). What they amount to
 * in millimetres is up to onStep.
 */
interface CrossProps {
  label: TextKey;
  /** Steps to the right and down. */
  onStep: (across: number, down: number) => void;
  children: ReactNode;
}

/** Four arrows around what they change. */
const Cross = ({ label, onStep, children }: CrossProps) => (
  <div className={styles.row}>
    <span>{S(label)}</span>
    <div className={styles.cross} dir="ltr" role="group" aria-label={S(label)}>
      {(
        [
          ['↑', 0, -1, UpIcon],
          ['←', -1, 0, LeftIcon],
          ['→', 1, 0, RightIcon],
          ['↓', 0, 1, DownIcon],
        ] as const
      ).map(([name, across, down, Icon]) => (
        <button type="button" key={name} aria-label={name} data-side={name} onClick={() => onStep(across, down)}>
          <Icon size={20} />
        </button>
      ))}
      <output>{children}</output>
    </div>
  </div>
);

/**
 * Keeps no state: onTick gets the opposite of isOn, and the tick changes once the edit has come
 * back as a new isOn.
 */
const TickRow = ({ label, isOn, onTick }: { label: TextKey; isOn: boolean; onTick: (isOn: boolean) => void }) => (
  <button type="button" className={styles.tick} role="checkbox" aria-checked={isOn} onClick={() => onTick(!isOn)}>
    <Tick isOn={isOn} />
    {S(label)}
  </button>
);
