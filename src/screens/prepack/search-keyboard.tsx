/*
 * Draws a letter keyboard with the search text above it and keys to clear, delete and turn pages.
 * It holds no text of its own: every key calls the dialog state or its search, and the new text
 * comes back through the observer.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { KeyboardIcon } from '../../widgets/shell/icons';
import type { AiRecognitionScaleDialogState } from './ai-recognition-scale-dialog-state';
import styles from './search-keyboard.module.css';

/** Finds goods by first letters, name, barcode or scale number. Its digits are those of the keypad beside it. */
export const SearchKeyboard = observer(function SearchKeyboard({ state }: { state: AiRecognitionScaleDialogState }) {
  // `write` and `turn` are called without their object, so they must work without `this`.
  const { text, write, turn } = state.search;
  // The letter is also the React key, so a row must not hold the same one twice.
  const letters = (keys: string) =>
    [...keys].map((letter) => (
      <button type="button" key={letter} onClick={() => state.type(letter)}>
        {letter}
      </button>
    ));
  // `write` takes the whole new text: deleting from "ABC" passes "AB". On an empty text `slice`
  // gives an empty string again, so the key needs no check.
  return (
    <div className={styles.keyboard}>
      <div className={styles.search}>
        <output data-empty={!text || undefined}>
          <KeyboardIcon size={24} />
          <span>{text || S('dialogs.ai_scale.search_hint')}</span>
        </output>
        <button type="button" data-deletes onClick={() => write('')}>
          {S('dialogs.ai_scale.clear')}
        </button>
      </div>
      <div className={styles.row}>{letters('QWERTYUIOP')}</div>
      <div className={styles.row}>
        {letters('ASDFGHJKL')}
        <button type="button" data-word onClick={() => turn(-1)}>
          {S('dialogs.ai_scale.prev_page')}
        </button>
      </div>
      <div className={styles.row}>
        {letters('ZXCVBNM')}
        <button type="button" data-word data-deletes onClick={() => write(text.slice(0, -1))}>
          {S('dialogs.ai_scale.delete_char')}
        </button>
        <button type="button" data-word onClick={() => turn(1)}>
          {S('dialogs.ai_scale.next_page')}
        </button>
      </div>
    </div>
  );
});
