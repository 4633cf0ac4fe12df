/*
 * Shows the settings of the speech output: the main switch, one switch for each kind of
 * announcement, and buttons to test and restart the engine. What is spoken comes from the stored
 * settings, whether the engine is there from the shared TtsService; the two are independent, so
 * speech can be switched on while the engine is missing. Everything below the main switch is drawn
 * only while it is on.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import type { TextKey } from '../../l10n/text-keys';
import { saveSettings, setting, type SettingKey } from '../../services/shell/stored-settings';
import { TtsService } from '../../services/voice/tts-service';
import { shared } from '../../utils/registry';
import { SettingCard, SwitchPair, SwitchRow } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { CheckCircleIcon, PlayIcon, RefreshIcon, SpeakerIcon, WarningIcon } from '../shell/icons';
import { ask } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './speech-card.module.css';

/**
 * Narrows the setting keys to those with this prefix, so a misspelt or unrelated key in the list
 * below does not compile.
 */
type SpokenSetting = Extract<SettingKey, `tts_speak_${string}`>;

/**
 * Pairs each setting with its label, in the order of the switches. A new announcement needs one
 * more pair here, besides its setting and its text.
 */
const spoken: readonly [SpokenSetting, TextKey][] = [
  ['tts_speak_normal_product', 'settings.tts_normal_product'],
  ['tts_speak_weight_product', 'settings.tts_weight_product'],
  ['tts_speak_payment_amount', 'settings.tts_payment'],
  ['tts_speak_online_order', 'settings.tts_online_order'],
  ['tts_speak_show_payment_code', 'settings.tts_show_pay_code'],
  ['tts_speak_join_member', 'settings.tts_join_member'],
];

/** What the till says aloud. */
export const SpeechCard = observer(function SpeechCard() {
  const voice = shared(TtsService);
  const { isAvailable } = voice;
  const change = async (isOn: boolean): Promise<void> => {
    // Saved first, so a save that throws brings no message that speech was switched.
    await saveSettings({ tts_enabled: isOn });
    if (isOn) CenteredToast.success(S('settings.tts_on_msg'));
    else CenteredToast.warning(S('settings.tts_off_msg'));
  };
  const restart = async (): Promise<void> => {
    // The engine reports failure by a false result, which is turned into an error message here.
    if (await voice.restart()) CenteredToast.success(S('settings.tts_restart_success'));
    else CenteredToast.error(S('settings.tts_restart_failed'));
  };
  const test = async (): Promise<void> => {
    // A test that works is its own answer and shows nothing. After a failure the diagnostics are
    // read once the attempt is over, so they can tell of it, and stay for five seconds.
    if (!(await voice.testSpeak())) MessageBar.show(S('settings.tts_failed', { details: voice.diagnostics }), { seconds: 5 });
  };
  const isOn = setting('tts_enabled');
  // The broadcast dialog is imported at the press of its button and not at the top, so this card
  // does not pull in its code when it loads.
  return (
    <SettingCard icon={<SpeakerIcon size={20} />} title={S('settings.tts')} hint={S(isAvailable ? 'settings.tts_desc_on' : 'settings.tts_desc_off')} isOn={isOn} onSwitch={change}>
      {isOn && (
        <>
          <SwitchPair>
            {spoken.map(([key, label]) => (
              <SwitchRow key={key} label={S(label)} isOn={setting(key)} onSwitch={(value) => saveSettings({ [key]: value })} />
            ))}
          </SwitchPair>
          <div className={styles.actions}>
            <span data-missing={!isAvailable || undefined}>
              {isAvailable ? <CheckCircleIcon size={20} /> : <WarningIcon size={20} />}
              {S(isAvailable ? 'settings.tts_available' : 'settings.tts_missing')}
            </span>
            <TouchButton size="small" kind="soft" icon={<PlayIcon size={20} />} onClick={test}>
              {S('settings.tts_test')}
            </TouchButton>
            <TouchButton size="small" icon={<RefreshIcon size={20} />} onClick={restart}>
              {S('settings.tts_restart')}
            </TouchButton>
            <TouchButton size="small" kind="soft" icon={<SpeakerIcon size={20} />} onClick={async () => void ask((await import('./promo-broadcast-dialog')).PromoBroadcastDialog, {})}>
              {S('settings.tts_promo')}
            </TouchButton>
          </div>
        </>
      )}
    </SettingCard>
  );
});
