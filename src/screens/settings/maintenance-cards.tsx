/*
 * Draws the cards for the upkeep of the machine: camera clips, system parameters, clearing of
 * data, the operation log and the clock. The cards share no state and take no props; each asks a
 * shared service or the stored settings while it is drawn. Whatever needs more room than a card
 * opens as a dialog, and the promise of that dialog is dropped with `void`, because nothing here
 * depends on its answer.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { VideoRecorderService } from '../../services/cameras/video-recorder-service';
import { AuthService } from '../../services/session/auth-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { TimeSyncService } from '../../services/sync/time-sync-service';
import { shared } from '../../utils/registry';
import { ParameterSettingsDialog } from '../../widgets/device/parameter-settings-dialog';
import { Badge } from '../../widgets/kit/badge';
import { Setting, SettingCard } from '../../widgets/kit/setting-card';
import { TouchButton } from '../../widgets/kit/touch-button';
import { OperationLogDialog } from '../../widgets/logs/operation-log-dialog';
import { BroomIcon, CameraIcon, ClockIcon, HistoryIcon, SearchIcon, TuneIcon } from '../../widgets/shell/icons';
import { notice } from '../../widgets/shell/layers/confirm';
import { ask } from '../../widgets/shell/layers/navigator';
import { MessageBar } from '../../widgets/shell/messages/message-bar';
import { clearData } from '../session/clear-data';
import { closeProgram } from '../shell/close-program';

/**
 * Exactly 1,048,576 bytes still count as kilobytes and give "1024 KB", while 1,572,864 give "1.5
 * MB". Below half a kilobyte the rounding leaves "0 KB", the same as for no clips at all.
 */
const sizeText = (bytes: number): string => (bytes > 1_048_576 ? `${(bytes / 1_048_576).toFixed(1)} MB` : `${(bytes / 1024).toFixed(0)} KB`);

/**
 * Both buttons of the surveillance card lead to this one notice.
 */
const tellOfCameras = (): Promise<void> => notice({ title: S('settings.surveillance'), icon: <CameraIcon />, content: S('settings.surveillance_later') });

/** The shop's cameras, and what their clips take. */
export const SurveillanceCard = observer(function SurveillanceCard() {
  // The zeros are shown until the statistics arrive, and they stay if the statistics cannot be
  // read.
  const [clips, setClips] = useState({ total_clips: 0, total_size: 0 });
  // Asked once each time the card is mounted, so clips recorded while it stands open do not change
  // the numbers. `void` keeps the promise from React, which expects an effect to return a cleanup
  // function or nothing. The second handler swallows a failure, as the card is of use without the
  // numbers.
  useEffect(() => void shared(VideoRecorderService).getStorageStats().then(setClips, () => undefined), []);
  return (
    <SettingCard icon={<CameraIcon size={20} />} title={S('settings.surveillance_camera')} hint={S('settings.surveillance_smart')} end={<Badge>{S('common.unknown')}</Badge>}>
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 8 }}>
        <TouchButton size="small" kind="soft" icon={<TuneIcon size={20} />} onClick={() => void tellOfCameras()}>
          {S('settings.config')}
        </TouchButton>
        <TouchButton size="small" icon={<SearchIcon size={20} />} onClick={() => void tellOfCameras()}>
          {S('settings.query')}
        </TouchButton>
      </div>
      <Setting title={S('settings.surveillance_storage')} end={<span dir="ltr">{S('settings.clips', { count: clips.total_clips, size: sizeText(clips.total_size) })}</span>} />
    </SettingCard>
  );
});

export const SystemParametersCard = observer(function SystemParametersCard() {
  // The dialog is given closeProgram as an argument, so an end that starts there takes the same
  // path as any other: the question if something is busy, then the closing steps.
  const button = (
    <TouchButton size="small" kind="soft" onClick={() => void ask(ParameterSettingsDialog, { closeProgram })}>
      {S('settings.system_params_btn')}
    </TouchButton>
  );
  return <SettingCard icon={<TuneIcon size={20} />} title={S('settings.system_params')} hint={S('settings.system_params_desc')} end={button} />;
});

/** For the owner alone, who finds it at the login screen too. */
export const ClearingCard = observer(function ClearingCard() {
  // The card decides for itself whether it appears, so the section can list it without a
  // condition. Returning early is allowed here because no hook comes after it; a hook added to
  // this component has to go above this line.
  if (shared(AuthService).userType !== 'phone') return null;
  const button = (
    <TouchButton size="small" kind="softDanger" onClick={clearData}>
      {S('clear.title')}
    </TouchButton>
  );
  return <SettingCard icon={<BroomIcon size={20} />} title={S('clear.title')} hint={S('clear.card_hint')} end={button} />;
});

export const OperationLogCard = observer(function OperationLogCard() {
  // The empty object is the dialog's arguments: it needs none from here.
  const button = (
    <TouchButton size="small" kind="soft" onClick={() => void ask(OperationLogDialog, {})}>
      {S('settings.operation_log_btn')}
    </TouchButton>
  );
  return <SettingCard icon={<HistoryIcon size={20} />} title={S('settings.operation_log')} hint={S('settings.operation_log_desc')} end={button} />;
});

export const ClockCard = observer(function ClockCard() {
  // Sets the clock now, whatever the switch says: time_sync_enabled is not looked at here.
  // syncTime reports by its result, and a falsy one brings the error bar instead of the success
  // bar; either stands for two seconds.
  const synchronise = async (): Promise<void> => {
    if (await shared(TimeSyncService).syncTime()) MessageBar.show(S('settings.clock_set'), { kind: 'success', seconds: 2 });
    else MessageBar.show(S('settings.clock_failed'), { kind: 'error', seconds: 2 });
  };
  // The switch has no state of its own. It shows the stored setting, and turning it writes the new
  // value back to the same place.
  return (
    <SettingCard icon={<ClockIcon size={20} />} title={S('settings.clock')} hint={S('settings.clock_hint')} isOn={setting('time_sync_enabled')} onSwitch={(isOn) => saveSettings({ time_sync_enabled: isOn })}>
      <TouchButton size="small" kind="soft" onClick={synchronise}>
        {S('settings.clock_now')}
      </TouchButton>
    </SettingCard>
  );
});
