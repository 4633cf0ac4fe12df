/*
 * Draws the inputs for a scale's name, brand, label format, prefix, port and address, for both the
 * new and the edit form. It keeps no state: each input hands its change to onChange, and the
 * parent passes the merged scale back in. Two warnings appear as soon as the scale's values call
 * for them.
 */
import { S } from '../../l10n/localization-service';
import type { BarcodeScaleConfig } from '../../models/label-scale';
import { isMisread, isUnreadable, scaleBrandOf, scaleBrands } from '../../services/label-scales/scale-brands';
import { Dropdown } from '../kit/dropdown';
import { Field, TextField } from '../kit/fields';
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './label-scales.module.css';

interface ScaleFieldsProps {
  scale: BarcodeScaleConfig;
  /**
   * Gets only the fields that changed; the parent has to merge them.
   */
  onChange: (changes: Partial<BarcodeScaleConfig>) => void;
}

/**
 * The order counts: the index is both the place of a number in the address and the place of its
 * input in the row.
 */
const addressParts = ['ip1', 'ip2', 'ip3', 'ip4'] as const;

const brandChoices = scaleBrands.map(({ label }) => ({ value: label, label }));

/** What a scale is called, what its labels say, and where it is. */
export function ScaleFields({ scale, onChange }: ScaleFieldsProps) {
  const { name, brand, barcodeFormat, prefixCode, port } = scale;
  const chooseBrand = (label: string): void => {
    // Another brand brings its own format and port, overwriting what was entered, as the old
    // format may not be among its choices. Name, prefix and address stay. A brand needs at least
    // one format for this.
    const { formats, defaultPort } = scaleBrandOf(label);
    onChange({ brand: label, barcodeFormat: formats[0]!, port: String(defaultPort) });
  };
  /** As it is written: each dot leads to the next part, and one that is pasted fills them all. */
  const type = ({ value, parentElement }: HTMLInputElement, place: number): void => {
    const written = value.trim().split('.');
    // Without a dot only this part changes, and an emptied input is passed on as well.
    if (written.length === 1) return onChange({ [addressParts[place]!]: value });
    // Four pieces are a whole address and start at the first part, wherever they were pasted.
    // Fewer start at the current one.
    const first = written.length === addressParts.length ? 0 : place;
    // Typing "168." in the second part gives "168" and an empty piece: the second is set, and the
    // third keeps its value because empty pieces are dropped.
    const typed = addressParts.map((part, index) => [part, written[index - first]] as const).filter(([, text]) => text);
    onChange(Object.fromEntries(typed));
    // In that example the focus goes to child 1 + 2 - 1 = 2, the third input. The minimum keeps it
    // on the last one after a dot there. It relies on the inputs being the row's only children.
    (parentElement!.children[Math.min(first + written.length, addressParts.length) - 1] as HTMLElement).focus();
  };
  return (
    <>
      <TextField label={S('settings.barcode_scale_device_name')} value={name} onChange={(text) => onChange({ name: text })} />
      <Field label={S('settings.barcode_scale_brand')}>
        <Dropdown label={S('settings.barcode_scale_brand')} choices={brandChoices} value={brand} onChange={chooseBrand} />
      </Field>
      <Field label={S('settings.barcode_scale_format')}>
        <Dropdown
          label={S('settings.barcode_scale_format')}
          choices={scaleBrandOf(brand).formats.map((format) => ({ value: format, label: format }))}
          value={barcodeFormat}
          onChange={(format) => onChange({ barcodeFormat: format })}
        />
      </Field>
      {isUnreadable(scale) && (
        <p className={styles.fault} role="alert">
          {S('label_scales.unreadable_format')}
        </p>
      )}
      <div className={styles.pair}>
        <TextField isFigure inputRef={allowSystemKeyboard} label={S('settings.barcode_scale_prefix')} value={prefixCode} onChange={(text) => onChange({ prefixCode: text })} />
        <TextField isFigure inputRef={allowSystemKeyboard} label={S('settings.barcode_scale_port')} value={port} onChange={(text) => onChange({ port: text })} />
      </div>
      {isMisread(scale) && (
        <p className={styles.fault} role="alert">
          {S('label_scales.misread')}
        </p>
      )}
      <Field label={S('settings.barcode_scale_ip')}>
        <div className={styles.address} ref={allowSystemKeyboard} data-figure>
          {addressParts.map((part, place) => (
            <input key={part} aria-label={`${S('settings.barcode_scale_ip')} ${place + 1}`} autoComplete="off" value={scale[part]} onChange={({ target }) => type(target, place)} />
          ))}
        </div>
      </Field>
    </>
  );
}
