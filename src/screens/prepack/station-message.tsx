import { S } from '../../l10n/localization-service';
import { shared } from '../../utils/registry';
import { WarningIcon } from '../../widgets/shell/icons';
import { notice } from '../../widgets/shell/layers/confirm';
import { Overlay } from '../../widgets/shell/messages/overlay';
import styles from './station-message.module.css';

/** Milliseconds. */
const displayTime = 2000;

let removeCurrent = (): void => undefined;

/** One message at a time, between the goods and the keys; red for what failed. */
export function showMessage(text: string, isError = false): void {
  removeCurrent();
  const message = (
    <div className={styles.message} data-error={isError || undefined}>
      {text}
    </div>
  );
  const remove = shared(Overlay).show(message, { inPassing: true });
  const timer = setTimeout(remove, displayTime);
  removeCurrent = () => {
    clearTimeout(timer);
    remove();
  };
}

/** For goods that must lie on the scale to get a label. */
export const warnOfNoWeight = (): Promise<void> => notice({ title: S('dialogs.ai_scale.place_product'), icon: <WarningIcon size={28} />, content: S('dialogs.ai_scale.weight_zero_print') });
