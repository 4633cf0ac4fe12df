import { makeAutoObservable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import { AlipayNfcService } from '../../services/payments/alipay-nfc-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { TextField } from '../kit/fields';
import { SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { DownloadIcon, NfcIcon, TuneIcon } from '../shell/icons';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../shell/layers/navigator';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './alipay-nfc-card.module.css';

const withNumber = (word: string): string => (setting('nfc_sn') ? `${word} · SN:${setting('nfc_sn')}` : word);

/** The reader that customers touch with their phones. It outlives the page: a download goes on. */
class TapToPay {
  isDeployed = false;
  isDeploying = false;
  status = '未启用';

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
    if (setting('nfc_enabled')) void this.look(withNumber('已部署'), () => this.say('未部署，请点击下载安装'));
  }

  async switchTo(isOn: boolean): Promise<void> {
    this.say(isOn ? '检测中...' : '未启用');
    await saveSettings({ nfc_enabled: isOn });
    if (!isOn) return;
    await this.look('已部署', async () => {
      this.say('未部署，开始自动下载安装...');
      await this.deploy();
    });
  }

  async deploy(): Promise<void> {
    if (this.isDeploying) return;
    this.isDeploying = true;
    this.say('准备下载...');
    CenteredToast.info('正在部署碰一碰，请稍候...');
    const { success, message } = await shared(AlipayNfcService).deploy(this.say);
    this.finish(success, message);
    if (!success) return CenteredToast.warning(message);
    CenteredToast.success('碰一碰部署成功，正在初始化...');
    if (!(await this.start())) CenteredToast.warning('部署成功，但初始化未完成，请检查SN/网络');
  }

  async start(): Promise<boolean> {
    const isReady = await shared(AlipayNfcService).init(setting('nfc_sn'));
    this.say(isReady ? withNumber('已就绪') : '初始化失败，请检查SN/网络');
    return isReady;
  }

  private say(status: string): void {
    this.status = status;
  }

  private finish(isDeployed: boolean, message: string): void {
    this.isDeploying = false;
    this.isDeployed = isDeployed;
    this.say(message);
  }

  private async look(found: string, missing: () => unknown): Promise<void> {
    const isDeployed = await shared(AlipayNfcService).isDeployed();
    this.finish(isDeployed, found);
    await (isDeployed ? this.start() : missing());
  }
}

export const AlipayNfcCard = observer(function AlipayNfcCard() {
  const reader = shared(TapToPay);
  const { isDeployed, isDeploying, status, deploy } = reader;
  const isOn = setting('nfc_enabled');
  return (
    <SettingCard icon={<NfcIcon size={20} />} title="碰一碰收款" hint="支付宝碰一下，付款码自动进收银台" isOn={isOn} onSwitch={reader.switchTo}>
      {isOn && (
        <div className={styles.state}>
          <span data-ready={isDeployed || undefined}>{status}</span>
          {isDeploying ? (
            <Wheel size={20} />
          ) : (
            <>
              <TouchButton size="small" kind="soft" icon={<DownloadIcon size={20} />} onClick={deploy}>
                {isDeployed ? '重新部署' : '下载安装'}
              </TouchButton>
              <TouchButton size="small" kind="soft" icon={<TuneIcon size={20} />} onClick={() => void ask(SerialNumberDialog, {})}>
                配置SN
              </TouchButton>
            </>
          )}
        </div>
      )}
    </SettingCard>
  );
});

function SerialNumberDialog({ close }: DialogProps<void>) {
  const [number, setNumber] = useState(setting('nfc_sn'));
  const save = async (): Promise<void> => {
    await saveSettings({ nfc_sn: number.trim() });
    close();
    const reader = shared(TapToPay);
    if (setting('nfc_enabled') && reader.isDeployed) await reader.start();
  };
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={save}>
        {S('common.save')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title="碰一碰配置" actions={actions} scans="fields" onConfirm={() => void save()}>
      <TextField label="设备 SN" placeholder="可用设备助手扫码获取" value={number} onChange={setNumber} />
      <small>应用凭据已内置，无需填写</small>
    </DialogFrame>
  );
}
