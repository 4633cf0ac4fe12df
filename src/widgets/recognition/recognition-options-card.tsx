/*
 * Lets someone adjust how many results are offered, from which weight recognition starts, and
 * whether the till learns, looks for several objects or adds goods alone. Every control shows the
 * stored setting and writes its change straight back, so there is no common save step.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { wholeNumber } from '../../utils/whole-number';
import { KeptField } from '../kit/kept-field';
import { Setting, SettingCard } from '../kit/setting-card';
import { TuneIcon } from '../shell/icons';
import styles from './recognition-options-card.module.css';

/**
 * Bounds for the number of results: a typed 9 is stored as 6, a typed 1 as 2.
 */
const [fewest, most] = [2, 6];
/**
 * Handed to `wholeNumber` as fallbacks for input that gives no number. The fallback of 4 lies
 * within the bounds above; the weight isn't bounded here.
 */
const usual = { results: 4, grams: 10 };

/** When goods are recognised, how many are offered, and what is learned. */
export const RecognitionOptionsCard = observer(function RecognitionOptionsCard() {
  return (
    <SettingCard icon={<TuneIcon size={20} />} title={S('settings.ai_parameters')}>
      <div className={styles.numbers}>
        <KeptField
          isFigure
          label={S('settings.ai_max_results_label')}
          value={String(setting('ai_max_results'))}
          onKeep={(typed) => saveSettings({ ai_max_results: Math.min(most, Math.max(fewest, wholeNumber(typed, usual.results))) })}
        />
        <KeptField isFigure label={S('settings.ai_trigger_weight_label')} value={String(setting('ai_trigger_weight'))} onKeep={(typed) => saveSettings({ ai_trigger_weight: wholeNumber(typed, usual.grams) })} />
      </div>
      <Setting title={S('settings.ai_auto_learn_title')} hint={S('settings.ai_auto_learn_subtitle')} isOn={setting('ai_auto_learn')} onSwitch={(isOn) => saveSettings({ ai_auto_learn: isOn })} />
      <Setting title={S('settings.ai_multi_object')} hint={S('settings.ai_multi_object_hint')} isOn={setting('ai_multi_object')} onSwitch={(isOn) => saveSettings({ ai_multi_object: isOn })} />
      <Setting title={S('recognition.add_alone')} isOn={setting('ai_auto_add_to_cart')} onSwitch={(isOn) => saveSettings({ ai_auto_add_to_cart: isOn })} />
    </SettingCard>
  );
});
