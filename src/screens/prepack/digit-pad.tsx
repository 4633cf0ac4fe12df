/*
 * Offers digits, clear and backspace as buttons and takes the same input from a keyboard. It keeps
 * no text itself: the caller owns it and changes it through the callbacks.
 */
import { S } from '../../l10n/localization-service';
import { useKeys } from '../../widgets/shell/keys/keyboard';
import styles from './digit-pad.module.css';

interface DigitPadProps {
  text: string;
  onDigit: (digit: string) => void;
  onClear: () => void;
  onBackspace: () => void;
  /** Brings back what stood there before a scanned code. */
  onPutBack: (text: string) => void;
}

/** Whole numbers, on the screen and on a real keyboard. */
export function DigitPad({ text, onDigit, onClear, onBackspace, onPutBack }: DigitPadProps) {
  // Answers true for a key it has used and false for the rest, so a letter or Enter is not claimed
  // here.
  const type = ({ key }: KeyboardEvent): boolean => {
    if (/^\d$/.test(key)) onDigit(key);
    else if (key === 'Backspace') onBackspace();
    else if (key === 'Delete') onClear();
    else return false;
    return true;
  };
  // The inner function holds the text of the moment when remember was called, so later digits do
  // not alter what is put back.
  useKeys(type, { remember: () => () => onPutBack(text) });
  const digit = (key: string) => (
    <button type="button" key={key} onClick={() => onDigit(key)}>
      {key}
    </button>
  );
  return (
    <div className={styles.pad}>
      {[...'123456789'].map(digit)}
      <button type="button" data-corrects onClick={onClear}>
        {S('common.clear')}
      </button>
      {digit('0')}
      <button type="button" data-corrects onClick={onBackspace}>
        {S('common.backspace')}
      </button>
    </div>
  );
}
