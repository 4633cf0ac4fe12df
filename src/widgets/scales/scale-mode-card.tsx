/*
 * Draws one settings card whose switch shows and stores `isScaleMode`, and confirms each change
 * with a message.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { SettingCard } from '../kit/setting-card';
import { ScaleIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';

/** Whether weighed goods take the weight that lies on the scale. */
export const ScaleModeCard = observer(function ScaleModeCard() {
  const change = async (isOn: boolean): Promise<void> => {
    // Stored first, so the message appears only after the save has succeeded: a success when
    // switched on, a warning when switched off.
    await saveSettings({ isScaleMode: isOn });
    if (isOn) CenteredToast.success(S('settings.scale_mode_on_msg'));
    else CenteredToast.warning(S('settings.scale_mode_off_msg'));
  };
  return <SettingCard icon={<ScaleIcon size={20} />} title={S('settings.scale_mode')} hint={S('settings.scale_mode_desc')} isOn={setting('isScaleMode')} onSwitch={change} />;
});
