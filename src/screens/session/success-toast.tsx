import { shared } from '../../utils/registry';
import { CheckCircleIcon } from '../../widgets/shell/icons';
import { Overlay } from '../../widgets/shell/messages/overlay';
import styles from './success-toast.module.css';

/** Two seconds, and the time to fade out; the style sheet knows the same times. */
const displayTime = 2300;

/** Over whatever comes next, and above what the dialogs among that have to say. */
export function showSuccessToast(message: string): void {
  const remove = shared(Overlay).show(
    <div className={styles.toast}>
      <CheckCircleIcon size={36} />
      {message}
    </div>,
  );
  setTimeout(remove, displayTime);
}
