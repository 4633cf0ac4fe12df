import { S } from '../../../l10n/localization-service';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from './dialog-frame';
import styles from './error-screen.module.css';
import { RefreshIcon } from '../icons';

const firstLines = 8;

/** Stands in for a whole page that could not be drawn. */
export function ErrorScreen({ error }: { error: Error }) {
  const stack = (error.stack ?? '').split('\n').slice(0, firstLines).join('\n');
  return (
    <div className={styles.screen}>
      <pre className={styles.text}>{`${S('shell.page_crashed')}\n${String(error)}\n\n${stack}`}</pre>
      <TouchButton kind="primary" icon={<RefreshIcon />} onClick={() => location.reload()}>
        {S('common.retry')}
      </TouchButton>
    </div>
  );
}

/** A dialog that could not be drawn must still let the user go on. */
export function DialogError({ error, close }: { error: Error; close: () => void }) {
  return (
    <DialogFrame title={S('shell.dialog_crashed')} actions={<TouchButton kind="primary" onClick={close}>{S('common.close')}</TouchButton>}>
      {error.message}
    </DialogFrame>
  );
}
