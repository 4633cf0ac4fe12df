/*
 * Offers minimizing and closing on pages that do not have the top bar. The minimize button appears
 * only while the window service reports full screen; the close button is there in either case.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { WindowService } from '../../services/shell/window-service';
import { shared } from '../../utils/registry';
import { CloseIcon, MinimizeIcon } from '../../widgets/shell/icons';
import styles from './window-controls.module.css';

/**
 * The closing code is imported on the tap, so these pages load without it. It calls closeProgram
 * directly, whereas the close button of the top bar goes through leaveTill.
 */
const close = async (): Promise<void> => (await import('./close-program')).closeProgram();

/** For the pages outside the main frame, whose top bar has the same. */
export const WindowControls = observer(function WindowControls() {
  return (
    <div className={styles.controls}>
      {shared(WindowService).isFullScreen && (
        <button type="button" className={styles.control} aria-label={S('nav.minimize')} onClick={() => shared(WindowService).minimize()}>
          <MinimizeIcon size={24} />
        </button>
      )}
      <button type="button" className={styles.close} aria-label={S('nav.close')} onClick={() => void close()}>
        <CloseIcon size={24} />
      </button>
    </div>
  );
});
