/*
 * Draws one element of a receipt template: a switch, a button for each font size and, where the
 * shop types the content, a text field. It keeps no state; each tap or keystroke sends only the
 * altered fields to the template state under the element's name.
 */
import { S } from '../../l10n/localization-service';
import { fontSizes, type ReceiptElement, type ReceiptFieldConfig } from '../../models/receipt-template-model';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import styles from './element-row.module.css';
import { labelOf, typedElements } from './receipt-elements';
import type { ReceiptTemplateState } from './receipt-template-state';

interface ElementRowProps {
  name: ReceiptElement;
  element: ReceiptFieldConfig;
  state: ReceiptTemplateState;
}

/** Whether an element prints, and how large; what the shop types itself has a field below, and prints as soon as it is typed. */
export function ElementRow({ name, element, state }: ElementRowProps) {
  const { enabled, fontSize, customValue } = element;
  // Undefined for elements the shop does not type, and then no field is drawn. Typing "A" into a
  // field that is switched off also switches it on; emptying it again leaves it on, because
  // `enabled` is true by then.
  const hint = typedElements[name];
  return (
    <>
      <div className={styles.row} role="group" aria-label={labelOf(name)}>
        <span>{labelOf(name)}</span>
        <button type="button" className={styles.switch} aria-pressed={enabled} onClick={() => state.change(name, { enabled: !enabled })}>
          {S(enabled ? 'settings.rt_print_on' : 'settings.rt_print_off')}
        </button>
        {fontSizes.map((size) => (
          <button type="button" key={size} className={styles.size} aria-pressed={size === fontSize} onClick={() => state.change(name, { fontSize: size })}>
            {S(`settings.rt_font_${size}`)}
          </button>
        ))}
      </div>
      {hint && (
        <input ref={allowSystemKeyboard} className={styles.text} value={customValue ?? ''} aria-label={labelOf(name)} placeholder={S(hint)} onChange={({ target }) => state.change(name, { customValue: target.value, enabled: enabled || target.value !== '' })} />
      )}
    </>
  );
}
