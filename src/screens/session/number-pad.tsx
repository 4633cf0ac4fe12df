import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { SystemKeyboardGate } from '../../widgets/shell/keys/system-keyboard-gate';
import { BackspaceIcon } from './icons';
import styles from './number-pad.module.css';

interface NumberPadProps {
  /** The field that is typed into. */
  target: () => HTMLInputElement | undefined;
  onConfirm: () => void;
}

/** Digits for a field, typed where its cursor stands. */
export const NumberPad = observer(function NumberPad({ target, onConfirm }: NumberPadProps) {
  /** Puts a text in the place of a part of the field; without a part, of what is selected. */
  const type = (text: string, part = ({ selectionStart, selectionEnd }: HTMLInputElement): [number, number] => [selectionStart!, selectionEnd!]) => {
    const input = target();
    if (!input) return;
    input.setRangeText(text, ...part(input), 'end');
    input.dispatchEvent(new Event('input', { bubbles: true }));
  };
  const backspace = () => type('', ({ selectionStart, selectionEnd }) => [Math.max(selectionStart! - 1, 0), selectionEnd!]);
  /** For a password with letters. */
  const toggleLetters = () => {
    const input = target();
    if (input) SystemKeyboardGate.toggle(input);
  };
  const digits = (row: string) =>
    [...row].map((digit) => (
      <button type="button" key={digit} onClick={() => type(digit)}>
        {digit}
      </button>
    ));
  return (
    <div className={styles.pad}>
      {digits('123')}
      <button type="button" className={styles.backspace} aria-label={S('common.backspace')} onClick={backspace}>
        <BackspaceIcon size={28} />
      </button>
      {digits('456')}
      <button type="button" className={styles.clear} onClick={() => type('', ({ value }) => [0, value.length])}>
        {S('login.clear')}
      </button>
      {digits('7890')}
      <button type="button" className={styles.letters} onClick={toggleLetters}>
        {S('login.letters')}
      </button>
      <button type="button" className={styles.confirm} onClick={onConfirm}>
        {S('login.confirm_login')}
      </button>
    </div>
  );
});
