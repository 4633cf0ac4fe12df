/*
 * Draws the top row of the keyboard till: who sells, the clock, the display number, and buttons
 * for skin, touch mode, held orders, receipts and help. The names come from the auth service, the
 * skin from the settings, and the receipts and number from the till state. The buttons that change
 * something run their work through told, and the row redraws from the values it observes.
 */
import { observer } from 'mobx-react-lite';
import { inOwnWords } from '../../l10n/known-phrases';
import { S } from '../../l10n/localization-service';
import { AuthService } from '../../services/session/auth-service';
import { SettingsService } from '../../services/shell/settings-service';
import { saveSettings } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { useHeldCount } from '../../widgets/cart/use-held-count';
import { PrinterIcon, PrinterOffIcon } from '../../widgets/shell/icons';
import { navigator } from '../../widgets/shell/layers/navigator';
import { TimeDisplay } from '../../widgets/shell/time-display';
import { HandIcon, MoonIcon, SunIcon } from './icons';
import styles from './keyboard-pos-screen.module.css';
import type { KeyboardTillState } from './keyboard-till-state';
import { switchReceipts } from './order-actions';
import { holdOrder, showHelp, told } from './till-actions';

interface HeaderProps {
  state: KeyboardTillState;
  /** Opened above the main frame, the other till is another page. */
  isOnItsOwn: boolean;
}

/** Who sells, when, and the few things that a hand may tap. */
export const Header = observer(function Header({ state, isOnItsOwn }: HeaderProps) {
  // The title tries the employee name, then the user name, then a fixed text. The cashier line
  // beside it reads the user name only, and shows the word for cashier when nobody is signed in.
  const { currentEmployeeName, currentUser } = shared(AuthService);
  const { printsReceipts, orderNo } = state;
  const heldCount = useHeldCount('keyboard');
  const settings = shared(SettingsService);
  // The button offers the opposite of what is on: with the light skin it shows the moon and the
  // label for dark, and a tap stores "dark".
  const isLight = settings.isKeyboardLightSkin;
  const toTouch = async (): Promise<void> => {
    // Has to finish before the page is replaced. If it fails, the next line is not reached, this
    // page stays, and the error goes to told, which was given this function.
    await settings.enableTouchMode();
    // Replaces the whole stack of layers, so it is kept for a till that is a layer of its own.
    // Inside the main frame, this function does no more than change the mode.
    if (isOnItsOwn) navigator().replaceAll('/pos');
  };
  return (
    <header className={styles.header}>
      <div className={styles.facts}>
        <h1>【{inOwnWords(currentEmployeeName || currentUser?.userName || 'tamsu收银系统')}】</h1>
        <span>
          {S('keyboard.cashier')}:{inOwnWords(currentUser?.userName ?? S('keyboard.cashier'))}
        </span>
        <TimeDisplay format="YYYY-MM-DD HH:mm" />
        <span className={styles.orderNo}>
          {S('keyboard.order_no')}:{orderNo}
        </span>
      </div>
      <button type="button" className={styles.skin} onClick={() => void told(() => saveSettings({ keyboard_skin: isLight ? 'dark' : 'light' }))}>
        {isLight ? <MoonIcon /> : <SunIcon />}
        {S(isLight ? 'keyboard.skin_dark' : 'keyboard.skin_light')}
      </button>
      <button type="button" className={styles.mode} onClick={() => void told(toTouch)}>
        <HandIcon />
        {S('keyboard.touch_mode')}
      </button>
      <button type="button" className={styles.plain} onClick={() => void told(() => holdOrder(state))}>
        {S('keyboard.held_count', { count: heldCount })}
      </button>
      <button type="button" className={styles.printer} data-off={!printsReceipts || undefined} title={S(printsReceipts ? 'keyboard.receipts_on' : 'keyboard.receipts_off')} onClick={() => void told(() => switchReceipts(state))}>
        {printsReceipts ? <PrinterIcon /> : <PrinterOffIcon />}
      </button>
      <button type="button" className={styles.help} onClick={() => void showHelp()}>
        {S('keyboard.help_button')}
      </button>
    </header>
  );
});
