/*
 * Lets the user choose between the keyboard till, the touch till and the wholesale till, and set
 * the product grid of the touch till. The two tills are a stored mode, while wholesale is a state
 * of its own that lies over it, so the first card has to read both to know what is on. The second
 * card reads its values from SettingsService and writes them through saveSettings, keeping no
 * copy. It shows its options while operationMode is 'touch', and a short text otherwise.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { SettingsService } from '../../services/shell/settings-service';
import { saveSettings } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { SettingCard } from '../../widgets/kit/setting-card';
import { Segments } from '../../widgets/kit/tabs';
import { TouchButton } from '../../widgets/kit/touch-button';
import { InfoIcon, PictureIcon, TuneIcon } from '../../widgets/shell/icons';
import { CenteredToast } from '../../widgets/shell/messages/centered-toast';
import { storedMode, TillModeChoice } from '../session/operation-mode';
import { isWholesaleOpen, leaveWholesale, openWholesale } from '../wholesale/wholesale-mode';
import styles from './mode-settings.module.css';

/**
 * Makes the choices for Segments: numbers(2, 3) gives [{ value: 2, label: '2' }, { value: 3,
 * label: '3' }].
 */
const numbers = (...values: number[]) => values.map((value) => ({ value, label: String(value) }));
/**
 * The columns leave out 7, and the rows begin at 2.
 */
const [columnChoices, rowChoices] = [numbers(1, 2, 3, 4, 5, 6, 8), numbers(2, 3, 4, 5, 6)];
/**
 * Limits of the font size on the product cards, both included. The buttons go by steps of one and
 * are clamped to these: from 29.5, plus stores 30 and not 30.5, and is then disabled. The number
 * shown is cut to a whole one, so 29.5 reads as 29.
 */
const [smallest, largest] = [10, 30];

/** Which till the cashier page shows. One of them always is on, unless a trader sells here or the till has another task. */
export const OperationModeCard = observer(function OperationModeCard() {
  // Called as a plain function and not drawn as a component, so what it reads is tracked by the
  // observer around the whole card.
  const mode = (name: 'keyboard' | 'touch'): ReactNode => {
    // While wholesale is open both switches are off, even that of the stored mode. This is what
    // lets a user turn the stored mode on again and so leave wholesale.
    const isOn = storedMode() === name && !isWholesaleOpen();
    const choose = async (wanted: boolean): Promise<void> => {
      // Turning a switch off does nothing: a mode is left by choosing another, so there is no
      // moment without one.
      if (!wanted) return;
      // The choice comes first and is awaited. If it fails, wholesale stays open and no success is
      // announced.
      await new TillModeChoice().choose(name);
      leaveWholesale();
      CenteredToast.success(`${S(`settings.mode_${name}`)} - ${S('settings.mode_switch_tip')}`);
    };
    return <SettingCard title={S(`settings.mode_${name}`)} hint={S(`settings.mode_${name}_desc`)} isOn={isOn} onSwitch={choose} />;
  };
  // Disabled while wholesale is open, so it cannot be entered twice; the way back is one of the
  // two switches above it.
  const enter = (
    <TouchButton size="small" kind="primary" disabled={isWholesaleOpen()} onClick={openWholesale}>
      {S('wholesale.enter')}
    </TouchButton>
  );
  return (
    <SettingCard icon={<TuneIcon size={20} />} title={S('settings.mode_title')} hint={S('settings.mode_desc')}>
      {mode('keyboard')}
      {mode('touch')}
      <SettingCard title={S('settings.mode_wholesale')} hint={S('wholesale.mode_hint')} end={enter} />
      <p className={styles.tip}>
        <InfoIcon size={20} />
        {S('settings.mode_switch_tip')}
      </p>
    </SettingCard>
  );
});

/** How the touch till lays out its products. */
export const TouchOptionsCard = observer(function TouchOptionsCard() {
  // Read during the render, inside the observer, so that the card can follow changes made
  // elsewhere to whatever of these is observable.
  const { operationMode, showProductImages, productGridColumns, productGridRows, productCardFontSize: size } = shared(SettingsService);
  const isTouch = operationMode === 'touch';
  // The message appears after the settings are saved, and not at all if saving throws. The font
  // size passes no message, as its new number stands between the two buttons.
  const change = async (changes: Parameters<typeof saveSettings>[0], message?: string): Promise<void> => {
    await saveSettings(changes);
    if (message) CenteredToast.success(message);
  };
  return (
    <SettingCard icon={<TuneIcon size={20} />} title={S('settings.mode_touch_options')} hint={S(isTouch ? 'settings.mode_touch_options_desc' : 'settings.mode_touch_disabled_tip')}>
      {isTouch ? (
        <>
          <SettingCard
            icon={<PictureIcon size={20} />}
            title={S('settings.mode_show_images')}
            hint={S('settings.mode_show_images_desc')}
            isOn={showProductImages}
            onSwitch={(isOn) => change({ show_product_images: isOn }, S(isOn ? 'settings.mode_show_images' : 'settings.mode_show_images_desc'))}
          />
          <Option title="settings.mode_grid_columns" hint="settings.mode_grid_columns_desc">
            <Segments choices={columnChoices} value={productGridColumns} onChange={(count) => void change({ product_grid_columns: count }, String(count))} />
          </Option>
          <Option title="settings.mode_grid_rows" hint="settings.mode_grid_rows_desc">
            <Segments choices={rowChoices} value={productGridRows} onChange={(count) => void change({ product_grid_rows: count }, String(count))} />
          </Option>
          <Option title="settings.mode_font_size" hint="settings.mode_font_size_desc">
            <div className={styles.size}>
              <TouchButton aria-label="-" disabled={size <= smallest} onClick={() => change({ product_card_font_size: Math.max(smallest, size - 1) })}>
                −
              </TouchButton>
              <output>{Math.trunc(size)}</output>
              <TouchButton aria-label="+" disabled={size >= largest} onClick={() => change({ product_card_font_size: Math.min(largest, size + 1) })}>
                +
              </TouchButton>
            </div>
          </Option>
        </>
      ) : (
        <p className={styles.off}>{S('settings.mode_touch_not_enabled')}</p>
      )}
    </SettingCard>
  );
});

/**
 * Takes text keys instead of finished texts, so the compiler checks them and the translation is
 * looked up when the option is drawn.
 */
const Option = ({ title, hint, children }: { title: TextKey; hint: TextKey; children: ReactNode }) => (
  <SettingCard title={S(title)} hint={S(hint)}>
    {children}
  </SettingCard>
);
