import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { DeviceService } from '../../services/device/device-service';
import { LossPreventionService } from '../../services/loss-prevention/loss-prevention-service';
import { LossPreventionSyncService } from '../../services/loss-prevention/loss-prevention-sync-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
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
import styles from './loss-prevention-row.module.css';

/** Labels with a number of their own, by which goods that leave unpaid are noticed. */
export const LossPreventionRow = observer(function LossPreventionRow() {
  const { deviceSeq, deviceAlias, enabled } = shared(LossPreventionService);
  const hasStation = deviceSeq !== null;
  const title = (
    <>
      防损模式
      {hasStation && <Badge color="info">称台 {deviceAlias}</Badge>}
      {enabled && <Badge>{setting('loss_lan_role') === 'master' ? '主机' : '副机'}</Badge>}
      {!hasStation && (
        <TouchButton size="small" kind="quiet" onClick={assign}>
          联网分配
        </TouchButton>
      )}
      <TouchButton size="small" kind="quiet" onClick={() => void openStation()}>
        {hasStation ? '防损设置' : '手动设置'}
      </TouchButton>
    </>
  );
  const hint = hasStation ? '开启后，称重/普通标签的条码替换为带流水号的二维码，用于核销与超时追溯' : '未分配称台号，请先联网完成设备注册后再开启';
  return <Setting icon={<ShieldIcon size={20} />} title={title} label="防损模式" hint={hint} isOn={enabled} disabled={!hasStation} onSwitch={change} />;
});

async function change(isOn: boolean): Promise<void> {
  if (isOn && !(await confirm({ title: '开启前请确认', icon: <WarningIcon />, content: <Warning />, yes: '确认开启', no: S('common.cancel') }))) return;
  if (!(await shared(LossPreventionService).setEnabled(isOn))) CenteredToast.error('未分配称台号，无法开启');
  else if (isOn) CenteredToast.success('防损模式已开启');
  else CenteredToast.warning('防损模式已关闭');
}

const Warning = () => (
  <>
    开启后标签上的条码将替换为二维码。
    <br />
    <b>请确认所有收银台的扫码枪都支持扫二维码（能扫微信付款码的即支持）。</b>
    <br />
    <span className={styles.danger}>若扫码枪仅支持一维条码，开启后将无法正常结账。</span>
  </>
);

async function assign(): Promise<void> {
  CenteredToast.info('正在联网分配称台号...');
  if (await shared(LossPreventionSyncService).registerDevice()) CenteredToast.success(`已分配称台号 ${shared(LossPreventionService).deviceSeq}`);
  else CenteredToast.error('分配失败，请检查网络或手动设置');
}

async function openStation(): Promise<void> {
  await ask(StationDialog, { deviceCode: await shared(DeviceService).getDeviceCodeOrNull() });
}

const roles = [
  { value: 'master', label: '主机' },
  { value: 'slave', label: '副机' },
] as const;

function StationDialog({ deviceCode, close }: { deviceCode: string | null } & DialogProps<void>) {
  const labels = shared(LossPreventionService);
  const [station, setStation] = useState(String(labels.deviceSeq ?? ''));
  const [alias, setAlias] = useState(labels.deviceSeq === null ? '' : labels.deviceAlias);
  const [minutes, setMinutes] = useState(String(labels.timeoutMin));
  const [role, setRole] = useState(setting('loss_lan_role'));
  const number = /^\d+$/.test(station.trim()) ? Number(station) : 0;
  const isValid = number >= 1 && number <= 99;
  const save = async (): Promise<void> => {
    await labels.saveDeviceSeq(number, alias.trim());
    await saveSettings({ loss_lan_role: role });
    if (/^\d+$/.test(minutes.trim()) && Number(minutes) > 0) await labels.setTimeoutMin(Number(minutes));
    close();
    CenteredToast.success(`称台 ${number} 已设置（超时 ${labels.timeoutMin} 分钟）`);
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
    <DialogFrame title="防损设置" icon={<ShieldIcon />} actions={actions}>
      <div className={styles.station}>
        <Field label="本机设备码">{deviceCode ? <code>{deviceCode}</code> : <span className={styles.danger}>获取失败，请重启程序后再试</span>}</Field>
        <TextField label="称台号（1-99，同门店不可重复）" isFigure value={station} onChange={setStation} />
        <TextField label="称台别名（选填）" placeholder="如：生鲜区1号台" value={alias} onChange={setAlias} />
        <TextField label="超时时间（分钟）" isFigure value={minutes} onChange={setMinutes} />
        <Field label="局域网角色">
          <Segments choices={roles} value={role} onChange={setRole} />
        </Field>
        <small>{role === 'master' ? '全店只设一台主机，由它判定超时并上报；其余设为副机' : '副机只打印和核销，结果自动汇报给主机'}</small>
      </div>
    </DialogFrame>
  );
}
