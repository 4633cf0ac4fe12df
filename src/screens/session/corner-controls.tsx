/*
 * Draws the controls around the login card, as far as the width of the screen and the login state
 * allow. The server indicator does not depend on the width; language, registration and device
 * controls need 600 or more, the window controls 1000. Both sources are read inside observers, so
 * a change of size or state redraws what it concerns.
 */
import { observer } from 'mobx-react-lite';
import { LocalizationService, S } from '../../l10n/localization-service';
import { ScreenSize } from '../../theme/responsive';
import { shared } from '../../utils/registry';
import { BroomIcon, LanguageIcon, TuneIcon, UserPlusIcon, WifiIcon, WifiOffIcon } from '../../widgets/shell/icons';
import { chooseLanguage } from '../../widgets/shell/language-selector';
import { ask, navigator } from '../../widgets/shell/layers/navigator';
import { WindowControls } from '../shell/window-controls';
import styles from './corner-controls.module.css';
import type { LoginState } from './login-state';
import { tillModeTitles } from './operation-mode';

/** What can be set before anybody logs in, around the login card. */
export const CornerControls = observer(function CornerControls({ state }: { state: LoginState }) {
  const { width } = shared(ScreenSize);
  // While isServerThere is null nothing is known yet, so no indicator is drawn rather than a wrong
  // "offline". A lock screen hides registration, and shows the device controls only if
  // isOwnerLocked is set.
  return (
    <>
      {state.isServerThere !== null && <ServerIndicator isThere={state.isServerThere} />}
      {width >= 600 && (
        <>
          <button type="button" className={styles.language} onClick={() => void chooseLanguage()}>
            <LanguageIcon size={22} />
            {shared(LocalizationService).currentLanguage.nativeName}
          </button>
          {!state.isLockScreen && (
            <button type="button" className={styles.register} onClick={() => void navigator().push('/register')}>
              <UserPlusIcon size={22} />
              {S('login.register')}
            </button>
          )}
          {(!state.isLockScreen || state.isOwnerLocked) && <DeviceControls state={state} />}
        </>
      )}
      {width >= 1000 && (
        <div className={styles.window}>
          <WindowControls />
        </div>
      )}
    </>
  );
});

const ServerIndicator = observer(function ServerIndicator({ isThere }: { isThere: boolean }) {
  return (
    <div className={styles.server} style={{ background: isThere ? 'var(--success)' : 'var(--danger)' }}>
      {isThere ? <WifiIcon size={20} /> : <WifiOffIcon size={20} />}
      {S(isThere ? 'login.online' : 'login.offline')}
    </div>
  );
});

const DeviceControls = observer(function DeviceControls({ state }: { state: LoginState }) {
  const { mode } = state;
  // The dialog is loaded at the click. It gets the same mode object that the button reads, so a
  // change made there shows on the button without an answer being passed back.
  const chooseMode = async (): Promise<void> => void (await ask((await import('./mode-dialog')).ModeDialog, { mode }));
  // On a lock screen only the mode can be changed, and the button for clearing is left out. The
  // title is a function called at each render.
  return (
    <div className={styles.device}>
      <button type="button" className={styles.control} onClick={() => void chooseMode()}>
        <TuneIcon size={22} />
        <strong className={styles.mode}>{tillModeTitles[mode.current]()}</strong>
      </button>
      {!state.isLockScreen && (
        <button type="button" className={styles.control} onClick={() => void state.clearData()}>
          <BroomIcon size={22} />
          {S('clear.title')}
        </button>
      )}
    </div>
  );
});
