/*
 * Shows where the database file lies, with its folder and some tools that open it, and copies the
 * full path on request. The caller finds the path beforehand; nothing is read here.
 */
import { S } from '../../l10n/localization-service';
import { TouchButton } from '../../widgets/kit/touch-button';
import { DialogFrame } from '../../widgets/shell/layers/dialog-frame';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import type { DialogProps } from '../../widgets/shell/layers/navigator';
import styles from './database-debug-screen.module.css';

export function DatabaseLocationDialog({ path, close }: { path: string } & DialogProps<void>) {
  // The message follows the awaited write, so it appears only once the clipboard has the path.
  const copy = async (): Promise<void> => {
    await globalThis.navigator.clipboard.writeText(path);
    MessageBar.show(S('database_debug.path_copied'));
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.close')}</TouchButton>
      <TouchButton kind="primary" onClick={() => void copy()}>{S('database_debug.copy_path')}</TouchButton>
    </>
  );
  // The folder is the path without its last separator and what follows, with either slash:
  // "/data/merchant_12.db" gives "/data".
  return (
    <DialogFrame title={S('database_debug.location')} width={640} actions={actions}>
      <strong>{S('database_debug.file')}</strong>
      <pre className={styles.path}>{path}</pre>
      <strong>{S('database_debug.folder')}</strong>
      <pre className={styles.path}>{path.replace(/[/\\][^/\\]*$/, '')}</pre>
      <small className={styles.hint}>{`${S('database_debug.tools')}\n1. DB Browser for SQLite\n2. SQLiteStudio\n3. DBeaver`}</small>
    </DialogFrame>
  );
}
