/*
 * Draws the settings card for quick weighing, with two switches for label printing and the row for
 * loss prevention inside it. What is shown is read from the stored settings at each drawing, and
 * each switch writes straight back to them, so the card keeps no state of its own.
 */
import { observer } from 'mobx-react-lite';
import { S } from '../../l10n/localization-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { SettingCard, SwitchPair, SwitchRow } from '../kit/setting-card';
import { LossPreventionRow } from '../loss-prevention/loss-prevention-row';
import { FlashIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';

/** What follows a weighing: whether it is confirmed, and which labels are printed. */
export const QuickWeighCard = observer(function QuickWeighCard() {
  const change = async (isOn: boolean): Promise<void> => {
    // The message waits for the save, so a save that fails is not announced as done. The two label
    // switches store without a message.
    await saveSettings({ quick_weigh_mode: isOn });
    if (isOn) CenteredToast.info(S('settings.quick_weigh_on'));
    else CenteredToast.warning(S('settings.quick_weigh_off'));
  };
  return (
    <SettingCard icon={<FlashIcon size={20} />} title={S('settings.quick_weigh')} hint={S('settings.quick_weigh_desc')} isOn={setting('quick_weigh_mode')} onSwitch={change}>
      <SwitchPair>
        <SwitchRow label={S('settings.auto_print_weight_label')} isOn={setting('auto_print_weight_label')} onSwitch={(isOn) => saveSettings({ auto_print_weight_label: isOn })} />
        <SwitchRow label={S('settings.auto_print_normal_label')} isOn={setting('auto_print_normal_label')} onSwitch={(isOn) => saveSettings({ auto_print_normal_label: isOn })} />
      </SwitchPair>
      <LossPreventionRow />
    </SettingCard>
  );
});
