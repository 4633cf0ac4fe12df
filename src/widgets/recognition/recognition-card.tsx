import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { CameraEntry } from '../../services/cameras/camera';
import { CameraManager } from '../../services/cameras/camera-manager';
import { Placement } from '../../services/recognition/placement';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { Dropdown } from '../kit/dropdown';
import { Field } from '../kit/fields';
import { Setting, SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { ScaleIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { CenteredToast } from '../shell/messages/centered-toast';

/** The code that looks at pictures comes only when it is needed. */
async function forgetAll(): Promise<void> {
  if (!(await confirm({ title: S('recognition.forget'), content: S('recognition.forget_question'), danger: true }))) return;
  const { LocalAiRecognitionService } = await import('../../services/recognition/local-recogniser');
  if (await shared(LocalAiRecognitionService).clearAllLearned()) CenteredToast.success(S('recognition.forgotten'));
  else CenteredToast.error(S('recognition.not_forgotten'));
}

/** Whether and how goods on the scale are recognised. It only stores: the engine follows its settings. */
export const RecognitionCard = observer(function RecognitionCard() {
  const [cameras, setCameras] = useState<readonly CameraEntry[]>([]);
  useEffect(() => void shared(CameraManager).list().then(setCameras), []);
  const isOn = setting('ai_recognition_enabled');
  return (
    <SettingCard icon={<ScaleIcon size={20} />} title={S('recognition.title')} hint={S('recognition.hint')} isOn={isOn} onSwitch={(value) => saveSettings({ ai_recognition_enabled: value })}>
      <Field label={S('recognition.camera')}>
        {cameras.length ? (
          <Dropdown
            label={S('recognition.camera')}
            choices={cameras.map(({ index, name }) => ({ value: String(index), label: `${index}: ${name}` }))}
            value={setting('ai_camera_index') || '0'}
            onChange={(index) => void saveSettings({ ai_camera_index: index })}
          />
        ) : (
          S('recognition.no_camera')
        )}
      </Field>
      {isOn && cameras.length > 0 && <small>{S(shared(Placement).isSeeing ? 'recognition.camera_is_on' : 'recognition.camera_is_off')}</small>}
      <Setting title={S('recognition.learn')} isOn={setting('ai_auto_learn')} onSwitch={(value) => saveSettings({ ai_auto_learn: value })} />
      <Setting title={S('recognition.add_alone')} isOn={setting('ai_auto_add_to_cart')} onSwitch={(value) => saveSettings({ ai_auto_add_to_cart: value })} />
      <TouchButton kind="softDanger" onClick={() => void forgetAll()}>
        {S('recognition.forget')}
      </TouchButton>
    </SettingCard>
  );
});
