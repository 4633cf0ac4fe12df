import { useRef } from 'react';
import { S } from '../../l10n/localization-service';
import { fontSizes, type ReceiptElement, type ReceiptFieldConfig } from '../../models/receipt-template-model';
import { PictureIcon } from '../../widgets/shell/icons';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import styles from './element-row.module.css';
import { labelOf } from './receipt-elements';
import type { ReceiptTemplateState } from './receipt-template-state';

interface ElementRowProps {
  name: ReceiptElement;
  element: ReceiptFieldConfig;
  state: ReceiptTemplateState;
}

/** Whether an element prints, and how large; the shop's own text and picture have more to them. */
export function ElementRow({ name, element, state }: ElementRowProps) {
  const { enabled, fontSize, customValue } = element;
  return (
    <>
      <div className={styles.row} role="group" aria-label={labelOf(name)}>
        <span>{labelOf(name)}</span>
        <button type="button" className={styles.switch} aria-pressed={enabled} onClick={() => state.change(name, { enabled: !enabled })}>
          {S(enabled ? 'settings.rt_print_on' : 'settings.rt_print_off')}
        </button>
        {name === 'customImage' ? (
          <PictureChoice state={state} />
        ) : (
          fontSizes.map((size) => (
            <button type="button" key={size} className={styles.size} aria-pressed={size === fontSize} onClick={() => state.change(name, { fontSize: size })}>
              {S(`settings.rt_font_${size}`)}
            </button>
          ))
        )}
      </div>
      {name === 'customText' && (
        <input ref={allowSystemKeyboard} className={styles.text} value={customValue ?? ''} placeholder={S('settings.rt_custom_text_hint')} onChange={({ target }) => state.change(name, { customValue: target.value })} />
      )}
      {name === 'customImage' && element.imagePath && <p className={styles.chosen}>{S('printing.picture_chosen', { name: element.imagePath.split(/[\\/]/).at(-1)! })}</p>}
    </>
  );
}

function PictureChoice({ state }: { state: ReceiptTemplateState }) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <button type="button" className={styles.picture} onClick={() => chooser.current!.click()}>
        <PictureIcon size={20} />
        {S('settings.rt_select_image')}
      </button>
      <input ref={chooser} type="file" accept="image/*" hidden onChange={({ target }) => target.files?.[0] && void state.choosePicture(target.files[0])} />
    </>
  );
}
