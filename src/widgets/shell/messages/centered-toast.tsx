import { inOwnWords } from '../../../l10n/known-phrases';
import { shared } from '../../../utils/registry';
import { navigator } from '../layers/navigator';
import { Overlay } from './overlay';
import styles from './toast.module.css';

/** Fading in takes a part of the display time, fading out comes after it; the style sheet knows the same times. */
const displayTime = 2000;
const fadeTime = 300;

let removeCurrent = (): void => undefined;

/** One message at a time, centred near the bottom of the screen; at its top while a dialog has its buttons down there. */
export const CenteredToast = {
  show(message: string, kind: 'success' | 'warning' | 'error' | 'info' = 'success'): void {
    removeCurrent();
    const remove = shared(Overlay).show(
      <div className={styles.centered} data-kind={kind} data-above={navigator().top?.kind === 'dialog' || undefined}>
        {inOwnWords(message)}
      </div>,
      { inPassing: true },
    );
    const timer = setTimeout(remove, displayTime + fadeTime);
    removeCurrent = () => {
      clearTimeout(timer);
      remove();
    };
  },
  success: (message: string): void => CenteredToast.show(message),
  /** What was switched off, or is not allowed. */
  warning: (message: string): void => CenteredToast.show(message, 'warning'),
  error: (message: string): void => CenteredToast.show(message, 'error'),
  /** Work that has begun. */
  info: (message: string): void => CenteredToast.show(message, 'info'),
};
