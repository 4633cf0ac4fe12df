/*
 * Asks for a label type, a size and a name, and hands them to create as a new template. Picking a
 * type clears the size; picking a size proposes a name, which can then be typed over. The size is
 * either a preset or the id 'custom', which brings up two fields for width and height. Saving
 * checks those fields first, then waits for create and closes if it answers true.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { LabelTemplatePreset, type LabelTemplateType } from '../../models/label-template-preset';
import { TextField } from '../kit/fields';
import { FormDialog } from '../kit/form-dialog';
import { firstUnreadable, typedNumber } from '../kit/typed-number';
import { goToField } from '../shell/keys/text-field';
import styles from './create-template-dialog.module.css';
import type { NewTemplate } from './label-editor';
import { labelKinds } from './label-kinds';
import { sizeText } from './template-size';

/** What a name is proposed from for a size of the shop's own. */
const ownNames: Readonly<Record<LabelTemplateType, TextKey>> = {
  productLabel: 'label_editor.custom_product_label',
  shelfTag: 'label_editor.custom_shelf_tag',
  onlineOrder: 'label_editor.custom_online_order_label',
  custom: 'label_editor.custom_template',
};

/** Millimetres that label printers take. */
const sides = { least: 10, most: 300 };

interface CreateTemplateProps {
  /** Answers whether it was created. */
  create: (template: NewTemplate) => Promise<boolean>;
  close: () => void;
}

/** A new template begins as one of the built-in ones, or empty in a size of the shop's own. */
export const CreateTemplateDialog = observer(function CreateTemplateDialog({ create, close }: CreateTemplateProps) {
  // Passed as an initializer, so the presets are fetched at the start and not at each render.
  const [presets] = useState(LabelTemplatePreset.getAllPresets);
  const [type, setType] = useState<LabelTemplateType>('productLabel');
  // Null means no size is chosen yet, and the form counts as incomplete. Any other value is a
  // preset's id or 'custom'.
  const [presetId, setPresetId] = useState<string | null>(null);
  const [name, setName] = useState('');
  // Kept as typed text, so a half-written number isn't changed under the fingers; it is read as a
  // number on saving.
  const [size, setSize] = useState({ width: '50', height: '30' });
  const [fault, setFault] = useState<{ side: 'width' | 'height'; message: string } | null>(null);
  const [isSaving, setSaving] = useState(false);
  const isOwnSize = presetId === 'custom';

  const save = async (): Promise<void> => {
    // A null from typedNumber falls back to 50 by 30, the same sizes the fields start with. sides
    // passes on 10 and 300 as the limits.
    const own = { width: typedNumber(size.width, sides) ?? 50, height: typedNumber(size.height, sides) ?? 30 };
    const unreadable = isOwnSize ? firstUnreadable(own) : null;
    if (unreadable) return setFault({ side: unreadable, message: S('label_editor.size_fault') });
    setSaving(true);
    // An own size without a name gets the general one, whereas a preset's name goes on as it
    // stands, even empty. presetId! rests on the form being incomplete while no size is chosen.
    const isCreated = await create(isOwnSize ? { ...own, type, name: name || S('label_editor.custom_template') } : { presetId: presetId!, name });
    setSaving(false);
    if (isCreated) close();
  };
  const choose = (id: string, name: string): void => {
    // Tapping the size already chosen keeps a name that was typed; going on would put the proposed
    // one back.
    if (id === presetId) return;
    setPresetId(id);
    setName(name);
    if (id === 'custom') goToField('width');
  };
  const typeSize = (side: 'width' | 'height') => (text: string) => {
    setSize({ ...size, [side]: text });
    // A fault belongs to the text it was found in, so typing on either side clears it.
    setFault(null);
  };

  return (
    <FormDialog title={S('label_editor.new_template')} saveLabel={S('label_editor.create')} isSaving={isSaving} isIncomplete={!presetId} onSave={save} onClose={close}>
      <span className={styles.caption}>{S('label_editor.label_type')}</span>
      <div className={styles.kinds} role="radiogroup" aria-label={S('label_editor.label_type')}>
        {labelKinds.map(({ type: kind, title, Icon }) => (
          <button
            type="button"
            key={kind}
            role="radio"
            aria-checked={kind === type}
            data-kind={kind}
            onClick={() => {
              setType(kind);
              // Sizes are listed by type, so one kept from the former type would be saved without
              // being seen.
              setPresetId(null);
            }}
          >
            <Icon size={32} />
            {S(title)}
          </button>
        ))}
      </div>
      <span className={styles.caption}>{S('label_editor.select_size')}</span>
      <div className={styles.sizes} role="radiogroup" aria-label={S('label_editor.select_size')}>
        {presets
          .filter((preset) => preset.type === type)
          .map((preset) => (
            <button type="button" key={preset.id} role="radio" aria-checked={preset.id === presetId} onClick={() => choose(preset.id, preset.name)}>
              <bdi dir="ltr">{sizeText(preset)}</bdi>
            </button>
          ))}
        <button type="button" role="radio" aria-checked={isOwnSize} onClick={() => choose('custom', S(ownNames[type]))}>
          {S('label_editor.custom')}
        </button>
      </div>
      {isOwnSize && (
        <div className={styles.own}>
          <TextField label={`${S('label_editor.width_label')}(mm)`} name="width" isFigure value={size.width} fault={fault?.side === 'width' ? fault : null} onChange={typeSize('width')} />
          <span>×</span>
          <TextField label={`${S('label_editor.height_label')}(mm)`} isFigure value={size.height} fault={fault?.side === 'height' ? fault : null} onChange={typeSize('height')} />
        </div>
      )}
      <TextField label={S('label_editor.template_name')} placeholder={S('label_editor.enter_template_name')} value={name} onChange={setName} />
    </FormDialog>
  );
});
