import { observer } from 'mobx-react-lite';
import type { NumberEntry } from '../kit/number-entry';
import { useKeys } from '../shell/keys/keyboard';
import styles from './number-field.module.css';

/** Takes the keys of a number: there is no text field behind it in which an input method could change them. */
function typeNumber(entry: NumberEntry, { key }: Pick<KeyboardEvent, 'key'>): boolean {
  if (/^\d$/.test(key)) entry.press(key);
  else if (key === '.') entry.pressDot();
  else if (key === 'Delete' || (key === 'Backspace' && entry.isProposed)) entry.clear();
  else if (key === 'Backspace') entry.backspace();
  else return false;
  return true;
}

/** The number as it is typed, on the keys of the keyboard; what was proposed is marked, since the next key replaces it, or takes it out. */
export const NumberField = observer(function NumberField({ label, prefix, entry }: { label: string; prefix?: string; entry: NumberEntry }) {
  useKeys((event) => typeNumber(entry, event), { remember: entry.remember });
  return (
    <div className={styles.field}>
      <small>{label}</small>
      <bdi dir="ltr" role="status" data-proposed={entry.isProposed || undefined}>
        {prefix}
        <mark>{entry.text}</mark>
      </bdi>
    </div>
  );
});
