/*
 * Shows the till's shortcuts in a dialog that changes nothing, so cancelling and confirming both
 * simply close it. The keys come from effectiveKey for the configs handed in.
 */
import { S } from '../../l10n/localization-service';
import { effectiveKey, type ShortcutConfig } from '../../services/shortcuts/shortcut-table';
import type { DialogProps } from '../shell/layers/navigator';
import styles from './keyboard-help-dialog.module.css';
import { AnswerButtons, TillDialog } from './till-dialog';

/** Every action with the key that it has now. */
export function KeyboardHelpDialog({ configs, close }: { configs: readonly ShortcutConfig[] } & DialogProps<void>) {
  // Wrapped so that whatever the dialog and its buttons pass to their handlers, such as a key
  // event, does not reach close as a result.
  const end = () => close();
  return (
    <TillDialog title={S('keyboard.action.help')} width={600} actions={<AnswerButtons onCancel={end} onConfirm={end} />} onConfirm={end}>
      <dl className={styles.keys}>
        {configs.map((config) => (
          <div key={config.action}>
            <dt>{S(`keyboard.action.${config.action}`)}</dt>
            <dd>
              <kbd>{effectiveKey(config)}</kbd>
            </dd>
          </div>
        ))}
      </dl>
    </TillDialog>
  );
}
