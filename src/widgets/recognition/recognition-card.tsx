/*
 * Shows the settings for recognising goods: whether it is on, which provider does it, in which
 * mode and look, and with which model. The cards keep no state of their own; they read the stored
 * settings and, as observers, render again when these change. Each handler saves first and reports
 * afterwards. Changing the model is the exception, as it needs a model that can be found, a
 * confirmation and the clearing of all that was learned before anything is saved.
 */
import { when } from 'mobx';
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { findModel } from '../../services/recognition/find-model';
import { Placement } from '../../services/recognition/placement';
import { chosenRecogniser } from '../../services/recognition/chosen-recogniser';
import { saveSettings, setting, type SettingValue } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { SettingCard } from '../kit/setting-card';
import { ScaleIcon, TuneIcon, WarningIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './recognition-card.module.css';

/**
 * These values are stored as they stand and also complete the keys of their labels, such as
 * `settings.ai_provider_local`. A new value needs a text under the matching key as well.
 */
const providers = ['local', 'tamsu'] as const;
const modes = ['smart', 'loop'] as const;
const looks = ['classic', 'pelnik'] as const;
const models = ['resnet18', 'efficientnet'] as const;

/**
 * Any stored value but 'local' counts as the other provider, so the dropdown gets one of its two
 * choices whatever is stored.
 */
const providerNow = (): (typeof providers)[number] => (setting('ai_recognition_provider') === 'local' ? 'local' : 'tamsu');

/** Whether goods on the scale are recognised, and by what. It only stores: whoever looks at the pan follows it. */
export const RecognitionCard = observer(function RecognitionCard() {
  const provider = providerNow();
  return (
    <SettingCard icon={<ScaleIcon size={20} />} title={S('settings.ai_enable')} hint={S('settings.ai_enable_hint')} isOn={setting('ai_recognition_enabled')} onSwitch={change}>
      <div className={styles.choices}>
        <Field label={S('settings.ai_provider')}>
          <Dropdown label={S('settings.ai_provider')} choices={providers.map((value) => ({ value, label: S(`settings.ai_provider_${value}`) }))} value={provider} onChange={(value) => void changeProvider(value)} />
        </Field>
        <Field label={S('settings.ai_mode')}>
          <Dropdown label={S('settings.ai_mode')} disabled={provider === 'local'} choices={modes.map((value) => ({ value, label: S(`settings.ai_mode_${value}`) }))} value={setting('ai_recognition_mode')} onChange={(value) => void changeMode(value)} />
        </Field>
        <Field label={S('settings.ai_style')}>
          <Dropdown label={S('settings.ai_style')} choices={looks.map((value) => ({ value, label: S(`settings.ai_style_${value}`) }))} value={setting('ai_dialog_style')} onChange={(value) => void changeLook(value)} />
        </Field>
      </div>
    </SettingCard>
  );
});

async function change(isOn: boolean): Promise<void> {
  await saveSettings({ ai_recognition_enabled: isOn });
  if (!isOn) return CenteredToast.warning(S('settings.ai_disabled'));
  // Saving doesn't wait for the engine, so the result is known only when opening is over.
  await when(() => !shared(Placement).isOpening);
  // Success is told only if the pan is really seen; an engine that didn't open must not be
  // reported as switched on.
  if (shared(Placement).isSeeing) CenteredToast.success(S('settings.ai_enabled', { name: S(`settings.ai_provider_${providerNow()}`) }));
}

async function changeProvider(provider: string): Promise<void> {
  await saveSettings({ ai_recognition_provider: provider });
  // Read again after saving, so the message names the provider now in force.
  CenteredToast.success(S(`settings.ai_now_${providerNow()}`));
}

async function changeMode(mode: SettingValue<'ai_recognition_mode'>): Promise<void> {
  await saveSettings({ ai_recognition_mode: mode });
  CenteredToast.success(S('settings.ai_mode_changed', { mode: S(`settings.ai_mode_${mode}`) }));
}

async function changeLook(look: SettingValue<'ai_dialog_style'>): Promise<void> {
  await saveSettings({ ai_dialog_style: look });
  CenteredToast.success(S(`settings.ai_now_${look}`));
}

/** What the till's own engine sees with. */
export const RecognitionModelCard = observer(function RecognitionModelCard() {
  // The model belongs to the local engine alone, so the card vanishes with another provider.
  if (providerNow() !== 'local') return null;
  return (
    <SettingCard
      icon={<TuneIcon size={20} />}
      title={S('settings.ai_model')}
      end={<Dropdown width={220} label={S('settings.ai_model')} choices={models.map((value) => ({ value, label: S(`settings.ai_model_${value}`) }))} value={setting('ai_model_type')} onChange={(value) => void changeModel(value)} />}
    />
  );
});

/** Nothing is forgotten for a model that isn't there. */
async function changeModel(wanted: SettingValue<'ai_model_type'>): Promise<void> {
  // Without this, picking the current model again would ask for confirmation and clear everything
  // learned for no change.
  if (wanted === setting('ai_model_type')) return;
  const { name } = await findModel(wanted);
  // `findModel` can come back with another model than the wanted one. Only 'efficientnet' is
  // refused then; 'resnet18' goes on to the question.
  if (wanted === 'efficientnet' && name !== wanted) return CenteredToast.warning(S('settings.ai_model_missing'));
  const model = S(`settings.ai_model_${wanted}`);
  const question = { title: S('settings.ai_model_question_title'), icon: <WarningIcon />, content: <p className={styles.question}>{S('settings.ai_model_question', { model })}</p>, yes: S('settings.ai_model_confirm'), danger: true };
  if (!(await confirm(question))) return;
  // Clearing comes before saving: if it fails, the old model stays selected and the setting is
  // untouched.
  if (!(await (await chosenRecogniser()).clearAllLearned())) return CenteredToast.error(S('settings.ai_not_cleared'));
  await saveSettings({ ai_model_type: wanted });
  CenteredToast.success(S('settings.ai_model_changed', { model }));
}
