/*
 * A multi-line text field without state of its own: it reports each edit through onChange and
 * shows whatever value the caller passes back.
 */
import { allowSystemKeyboard } from '../shell/keys/system-keyboard-gate';
import styles from './promo-broadcast-dialog.module.css';

interface AnnouncementFieldProps {
  value: string;
  /**
   * Placeholder and accessible name in one.
   */
  hint: string;
  onChange: (text: string) => void;
}

/** What is to be said. */
export const AnnouncementField = ({ value, hint, onChange }: AnnouncementFieldProps) => (
  <textarea ref={allowSystemKeyboard} className={styles.text} rows={4} dir="auto" value={value} onChange={({ target }) => onChange(target.value)} placeholder={hint} aria-label={hint} />
);
