/*
 * Draws the cash keys of the checkout and passes each tap to a callback. It keeps no amount
 * itself: what a key or a note does to the sum is up to its parent.
 */
import { S } from '../../l10n/localization-service';
import styles from './cash-keypad.module.css';

interface CashKeypadProps {
  onKey: (key: string) => void;
  /**
   * Gets the face value in whole yuan, not in cents.
   */
  onNote: (yuan: number) => void;
  onBackspace: () => void;
  onClear: () => void;
  onSettle: () => void;
}

/** Notes at the left, digits, and the key that settles. */
export function CashKeypad({ onKey, onNote, onBackspace, onClear, onSettle }: CashKeypadProps) {
  const notes = (yuan: number) => (
    <button type="button" key={yuan} className={styles.note} onClick={() => onNote(yuan)}>
      {yuan}
    </button>
  );
  // Each name is both label and value, so '00' reaches onKey as one key of two characters.
  const keys = (...names: string[]) =>
    names.map((name) => (
      <button type="button" key={name} onClick={() => onKey(name)}>
        {name}
      </button>
    ));
  // Listed row by row: a note, three keys, then an action; the last row has no action.
  return (
    <div className={styles.keypad}>
      {notes(10)}
      {keys('7', '8', '9')}
      <button type="button" className={styles.action} onClick={onBackspace}>
        {S('checkout.backspace_btn')}
      </button>
      {notes(20)}
      {keys('4', '5', '6')}
      <button type="button" className={styles.action} onClick={onClear}>
        {S('checkout.clear_btn')}
      </button>
      {notes(50)}
      {keys('1', '2', '3')}
      <button type="button" className={styles.settle} onClick={onSettle}>
        {S('checkout.settle')}
      </button>
      {notes(100)}
      {keys('0', '00', '.')}
    </div>
  );
}
