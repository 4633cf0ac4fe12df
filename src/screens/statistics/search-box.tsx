/*
 * Keeps the text being typed in its own state and hands it on through onSearch, so the caller goes
 * on with the last text it was given while the next one is typed.
 */
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { TouchButton } from '../../widgets/kit/touch-button';
import { SearchIcon } from '../../widgets/shell/icons';
import { useLayerRules } from '../../widgets/shell/keys/keyboard';
import { allowSystemKeyboard } from '../../widgets/shell/keys/system-keyboard-gate';
import styles from './search-box.module.css';

/** Looks only when it is told to, or for a scanned code. */
export function SearchBox({ hint, onSearch }: { hint: string; onSearch: (text: string) => void }) {
  const [text, setText] = useState('');
  // Searches for the code it was given and not for `text`, which still holds the old value until
  // the next drawing.
  const takeCode = (code: string): void => {
    setText(code);
    onSearch(code);
  };
  useLayerRules({ scans: takeCode });
  return (
    <form
      className={styles.search}
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew.
        event.preventDefault();
        onSearch(text);
      }}
    >
      <input ref={allowSystemKeyboard} type="text" data-codes value={text} placeholder={hint} aria-label={hint} onChange={({ currentTarget }) => setText(currentTarget.value)} />
      <TouchButton size="small" icon={<SearchIcon size={20} />} onClick={() => onSearch(text)}>{S('stats.search')}</TouchButton>
    </form>
  );
}
