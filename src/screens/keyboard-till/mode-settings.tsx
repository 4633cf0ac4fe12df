/*
 * Lets the cashier change from keys to touch and set the size of the cart's text. The keyboard
 * card only shows the state, while the touch card is a button that asks before it switches. The
 * size buttons save through saveSettings and keep no copy here; the figure shown is whatever the
 * shared settings hold at the next render.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { SettingsService } from '../../services/shell/settings-service';
import { saveSettings } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { AnswerDialog } from '../../widgets/keyboard-till/answer-dialog';
import { tillMessages } from '../../widgets/cart/till-messages';
import { TouchButton } from '../../widgets/kit/touch-button';
import { CheckCircleIcon } from '../../widgets/shell/icons';
import { ask } from '../../widgets/shell/layers/navigator';
import styles from './keyboard-settings-screen.module.css';

/**
 * The buttons and resize must use the same pair, or a button would stay active without effect.
 */
const [smallest, largest] = [14, 40];

/** By keys or by touch, and how large the goods are written. */
export const ModeSettings = observer(function ModeSettings() {
  const settings = shared(SettingsService);
  const { operationMode, cartFontSize } = settings;
  const isKeyboard = operationMode === 'keyboard';
  const toTouch = async (): Promise<void> => {
    const question = { title: S('keyboard.settings.switch_title'), content: S('keyboard.settings.switch_text'), confirm: S('keyboard.settings.switch_yes') };
    // The touch card can be pressed in touch mode too, and isKeyboard keeps it from asking then.
    // The message waits for enableTouchMode, so a switch that fails is not announced as done.
    if (isKeyboard && (await ask(AnswerDialog, question))) {
      await settings.enableTouchMode();
      tillMessages.center(S('keyboard.settings.switched'), 'green');
    }
  };
  // Adds one step to the size read in this render and holds the result within the limits: 14.5 - 1
  // gives 13.5 and so 14. A stored size outside the range is brought to the nearer end by the one
  // button still active: 50 - 1 gives 49 and so 40.
  const resize = (by: 1 | -1) => saveSettings({ cart_font_size: Math.min(largest, Math.max(smallest, cartFontSize + by)) });
  return (
    <section className={styles.mode}>
      <h2>{S('keyboard.settings.mode_title')}</h2>
      <p>{S('keyboard.settings.mode_hint')}</p>
      <div className={styles.card} aria-current={isKeyboard}>
        <b>{S('keyboard.settings.keyboard_mode')}</b>
        <span>{S('keyboard.settings.keyboard_mode_text')}</span>
        {isKeyboard && (
          <em>
            {S('keyboard.settings.current')} <CheckCircleIcon size={26} />
          </em>
        )}
      </div>
      <button type="button" className={styles.card} aria-current={!isKeyboard} onClick={() => void toTouch()}>
        <b>{S('keyboard.settings.touch_mode')}</b>
        <span>{S('keyboard.settings.touch_mode_text')}</span>
        <em>{isKeyboard ? S('keyboard.settings.switch') : <CheckCircleIcon size={26} />}</em>
      </button>
      <p className={styles.notice}>{S('keyboard.settings.mode_notice')}</p>
      <div className={styles.card}>
        <b>{S('keyboard.settings.font')}</b>
        <span className={styles.size}>
          <TouchButton aria-label="-" disabled={cartFontSize <= smallest} onClick={() => resize(-1)}>
            −
          </TouchButton>
          <output>{Math.trunc(cartFontSize)}</output>
          <TouchButton aria-label="+" disabled={cartFontSize >= largest} onClick={() => resize(1)}>
            +
          </TouchButton>
        </span>
      </div>
    </section>
  );
});
