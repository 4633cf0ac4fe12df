/*
 * Puts loss prevention on the settings page as a switch, with a title that carries the station,
 * the till's role and the buttons to set them. The switch stays disabled until the till has a
 * station number, which comes either from `assign`, which registers the device, or from
 * `StationDialog`, where it is typed in. Both go through the shared services, and the row, being
 * an observer, follows what they hold. `StationDialog` works on copies of the settings, so nothing
 * changes before `save`.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DeviceService } from '../../services/device/device-service';
import { LossPreventionLanService } from '../../services/loss-prevention/loss-prevention-lan-service';
import { LossPreventionService } from '../../services/loss-prevention/loss-prevention-service';
import { LossPreventionSyncService } from '../../services/loss-prevention/loss-prevention-sync-service';
import { shared } from '../../utils/registry';
import { S } from '../../l10n/localization-service';
import { Badge } from '../kit/badge';
import { Field, TextField } from '../kit/fields';
import { Setting } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { ShieldIcon, WarningIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import { MessageBar } from '../shell/messages/message-bar';
import styles from './loss-prevention-row.module.css';

/** Labels with a number of their own, by which goods that leave unpaid are noticed. */
export const LossPreventionRow = observer(function LossPreventionRow() {
  // Read from the service during render, which is what makes this observer draw again once a
  // number is assigned or the switch has been changed.
  const { deviceSeq, deviceAlias, enabled } = shared(LossPreventionService);
  // Compared with null and not tested for truth, so that only an absent number counts as having no
  // station.
  const hasStation = deviceSeq !== null;
  const title = (
    <>
      {S('loss_prevention.title')}
      {hasStation && <Badge color="info">{S('loss_prevention.station', { name: deviceAlias })}</Badge>}
      {enabled && <Badge>{S(`loss_prevention.${shared(LossPreventionLanService).role}`)}</Badge>}
      {!hasStation && (
        <TouchButton size="small" kind="quiet" onClick={assign}>
          {S('loss_prevention.assign')}
        </TouchButton>
      )}
      <TouchButton size="small" kind="quiet" onClick={() => void openStation()}>
        {S(hasStation ? 'loss_prevention.settings' : 'loss_prevention.by_hand')}
      </TouchButton>
    </>
  );
  const hint = S(hasStation ? 'loss_prevention.hint' : 'loss_prevention.no_station');
  return <Setting icon={<ShieldIcon size={20} />} title={title} label={S('loss_prevention.title')} hint={hint} isOn={enabled} disabled={!hasStation} onSwitch={change} />;
});

/**
 * Keeps no switch position of its own. The row shows `enabled` from the service, so when the
 * question is declined or `setEnabled` answers false there is nothing to turn back.
 */
async function change(isOn: boolean): Promise<void> {
  // Only switching on is asked about. Switching off skips the question, because `isOn` is false
  // and the rest of the condition is not evaluated.
  if (isOn && !(await confirm({ title: S('loss_prevention.ask'), icon: <WarningIcon />, content: <Warning />, yes: S('loss_prevention.switch_on'), no: S('common.cancel') }))) return;
  // A false answer means that the change was not made, in either direction, so it is tested before
  // the messages for on and off.
  if (!(await shared(LossPreventionService).setEnabled(isOn))) CenteredToast.error(S('loss_prevention.cannot'));
  else if (isOn) CenteredToast.success(S('loss_prevention.on'));
  else CenteredToast.warning(S('loss_prevention.off'));
}

const Warning = () => (
  <>
    {S('loss_prevention.warning')}
    <br />
    <b>{S('loss_prevention.scanners')}</b>
    <br />
    <span className={styles.danger}>{S('loss_prevention.danger')}</span>
  </>
);

async function assign(): Promise<void> {
  CenteredToast.info(S('loss_prevention.assigning'));
  // The number in the message is read after `registerDevice` has answered, so it is the newly
  // assigned one; the empty string only stands in for null.
  if (await shared(LossPreventionSyncService).registerDevice()) CenteredToast.success(S('loss_prevention.assigned', { number: shared(LossPreventionService).deviceSeq ?? '' }));
  else CenteredToast.error(S('loss_prevention.not_assigned'));
}

async function openStation(): Promise<void> {
  // The device code is fetched before the dialog opens, so the dialog needs no loading state; null
  // is shown there as a notice that there is no code.
  await ask(StationDialog, { deviceCode: await shared(DeviceService).getDeviceCodeOrNull() });
}

const roles = ['master', 'slave'] as const;

const StationDialog = observer(function StationDialog({ deviceCode, close }: { deviceCode: string | null } & DialogProps<void>) {
  const labels = shared(LossPreventionService);
  // These states are drafts taken from the services when the dialog opens. Cancelling simply drops
  // them.
  const [station, setStation] = useState(String(labels.deviceSeq ?? ''));
  // Without a station number the alias starts blank, whatever `deviceAlias` holds, so that its
  // placeholder shows.
  const [alias, setAlias] = useState(labels.deviceSeq === null ? '' : labels.deviceAlias);
  const [minutes, setMinutes] = useState(String(labels.timeoutMin));
  const tills = shared(LossPreventionLanService);
  const { master } = tills;
  const [role, setRole] = useState(tills.role);
  // Anything but plain digits becomes 0, which the range below refuses. " 07 " gives 7, while
  // "1.5", "-3" and an empty field give 0; "100" is a number but lies above 99.
  const number = /^\d+$/.test(station.trim()) ? Number(station) : 0;
  const isValid = number >= 1 && number <= 99;
  const save = async (): Promise<void> => {
    // The dialog frame's own confirm calls `save` as well and does not pass through the disabled
    // button, so the check is repeated here.
    if (!isValid) return;
    await labels.saveDeviceSeq(number, alias.trim());
    // `setRole` is called only for a changed role. If it answers false, a warning names the master
    // and the saving goes on: the station number and alias are already stored by then, and the
    // minutes still follow.
    if (role !== tills.role && !(await tills.setRole(role))) MessageBar.show(S('loss_alarms.master_stays', { name: master?.alias ?? '' }), { kind: 'warning' });
    // Minutes that are blank, zero or not plain digits are passed over and the earlier timeout
    // stays. The message below reads `timeoutMin` back from the service, so it names the value in
    // force and not the one typed.
    if (/^\d+$/.test(minutes.trim()) && Number(minutes) > 0) await labels.setTimeoutMin(Number(minutes));
    close();
    CenteredToast.success(S('loss_prevention.saved', { number, minutes: labels.timeoutMin }));
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" disabled={!isValid} onClick={save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('loss_prevention.settings')} icon={<ShieldIcon />} actions={actions} onConfirm={() => void save()}>
      <div className={styles.station}>
        <Field label={S('loss_prevention.device_code')}>{deviceCode ? <code>{deviceCode}</code> : <span className={styles.danger}>{S('loss_prevention.no_code')}</span>}</Field>
        <TextField autoFocus label={S('loss_prevention.number')} isFigure value={station} onChange={setStation} />
        <TextField label={S('loss_prevention.alias')} placeholder={S('loss_prevention.alias_hint')} value={alias} onChange={setAlias} />
        <TextField label={S('loss_prevention.minutes')} isFigure value={minutes} onChange={setMinutes} />
        <Field label={S('loss_prevention.role')}>
          <Segments choices={roles.map((value) => ({ value, label: S(`loss_prevention.${value}`) }))} value={role} onChange={setRole} />
        </Field>
        <small>{S(role === 'master' ? 'loss_prevention.master_hint' : 'loss_prevention.slave_hint')}</small>
        {master && <small className={styles.warning}>{S('loss_alarms.has_master', { name: master.alias, address: master.address })}</small>}
      </div>
    </DialogFrame>
  );
});
