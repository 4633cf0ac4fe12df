/*
 * Draws the form in which one shelf-label server is entered or edited, with its values held in the
 * shared PriceTagStates rather than here. The brand in the draft decides which further fields
 * appear, and a field with a file extension becomes a file picker instead of a text box. Every
 * input replaces the draft, which redraws the form. A picked certificate is copied to the till at
 * once, but its path is stored with the server only when the form is saved.
 */
import { observer } from 'mobx-react-lite';
import { S, textOf } from '../../l10n/localization-service';
import { type EslFieldDef, priceTagBrands, priceTagFields } from '../../models/electronic-price-tag';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { errorText } from '../../utils/error-text';
import { Dropdown } from '../kit/dropdown';
import { Field, TextField } from '../kit/fields';
import { TouchButton } from '../kit/touch-button';
import { chooseFile } from '../kit/workbook';
import { goToField } from '../shell/keys/text-field';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './label-scales.module.css';
import type { PriceTagStates } from './price-tag-states';

/**
 * Works the labels out on each call, so that S is asked at render time and not once on loading.
 * The stored value stays the raw brand; only the label of one entry is translated.
 */
const brandChoices = () => priceTagBrands.map((brand) => ({ value: brand, label: brand === '其他' ? S('label_scales.other_brand') : brand }));

/** How the till reaches a server of electronic shelf labels. */
export const PriceTagForm = observer(function PriceTagForm({ states, onSaved }: { states: PriceTagStates; onSaved: () => void }) {
  // edit and reset can be taken off the object because PriceTagStates binds its actions to itself.
  const { draft, fault, edit, reset } = states;
  const save = async (): Promise<void> => {
    // The button stays enabled with a fault present: the tap then leads to the first missing field
    // and says what is wanted, and nothing is stored.
    if (fault) {
      goToField(fault.field);
      return MessageBar.show(fault.message, { kind: 'warning' });
    }
    try {
      // A successful save also resets the draft, so the form is empty afterwards. A failed one
      // throws before that reset, and what was typed stays for another try.
      await states.save();
    } catch (error) {
      return MessageBar.show(S('label_scales.tag_not_saved', { error: errorText(error) }), { kind: 'error' });
    }
    MessageBar.show(S('label_scales.tag_saved'), { kind: 'success', seconds: 2 });
    onSaved();
  };
  return (
    <>
      <div className={styles.fields}>
        <TextField label={S('settings.barcode_scale_device_name')} name="name" value={draft.name} onChange={(name) => edit({ ...draft, name })} />
        <Field label={S('label_scales.tag_brand')}>
          <Dropdown label={S('label_scales.tag_brand')} choices={brandChoices()} value={draft.brand} onChange={(brand) => edit({ ...draft, brand })} />
        </Field>
        {priceTagFields(draft.brand).map((field) =>
          field.fileExtension ? (
            <CertificateField key={field.key} field={field} states={states} />
          ) : (
            <TextField
              key={field.key}
              name={field.key}
              label={textOf(field.label)}
              isRequired={field.required}
              type={field.obscure ? 'password' : 'text'}
              dir="ltr"
              value={states.valueOf(field.key)}
              onChange={(text) => states.setValue(field.key, text)}
            />
          ),
        )}
      </div>
      <div className={styles.actions}>
        <TouchButton onClick={reset}>{S('settings.barcode_scale_reset')}</TouchButton>
        <TouchButton kind="go" onClick={save}>
          {S('settings.barcode_scale_save')}
        </TouchButton>
      </div>
    </>
  );
});

/**
 * Greedy up to the last slash: "a/b/c.pem" gives "c.pem", and a name without a slash comes back
 * whole.
 */
const nameOf = (path: string): string => path.replace(/^.*\//, '');

const CertificateField = observer(function CertificateField({ field: { key, label, required, fileExtension }, states }: { field: EslFieldDef; states: PriceTagStates }) {
  const file = states.valueOf(key);
  /** The till keeps a copy of its own: the chosen one may lie on a stick. */
  const choose = async (): Promise<void> => {
    const chosen = await chooseFile(`.${fileExtension}`);
    if (!chosen) return;
    try {
      // The time in front keeps two certificates of the same name apart. It has 13 digits, which
      // is what the display strips again, so a change here needs one there.
      const path = `${folders.support}/esl_certs/${Date.now()}_${chosen.name}`;
      await platform.files.writeBytes(path, new Uint8Array(await chosen.arrayBuffer()));
      // Set only after the bytes are written, so that a failed copy leaves the earlier path in the
      // draft.
      states.setValue(key, path);
      MessageBar.show(S('label_scales.certificate_saved', { name: chosen.name }), { kind: 'success', seconds: 2 });
    } catch (error) {
      MessageBar.show(S('label_scales.certificate_failed', { error: errorText(error) }), { kind: 'error' });
    }
  };
  return (
    <Field label={textOf(label)} isRequired={required}>
      <div className={styles.file}>
        <span dir="auto">{file ? nameOf(file).replace(/^\d{13}_/, '') : S('label_scales.no_file')}</span>
        <TouchButton size="small" onClick={choose}>
          {S('label_scales.upload')}
        </TouchButton>
      </div>
    </Field>
  );
});
