/*
 * Shows the settings card of the reader and carries its installation and start. TapToPay holds
 * what the card observes: the status text and whether the reader is deployed or being deployed.
 * Its look asks the service first, then starts what is there or runs the step given for a missing
 * reader. The switch and the serial number are kept in the stored settings, and SerialNumberDialog
 * starts a deployed reader again once a new number is saved.
 */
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

/**
 * The number is read at the call: a status already put up keeps the old one until the next text.
 */
const withNumber = (word: string): string => (setting('nfc_sn') ? `${word} · SN:${setting('nfc_sn')}` : word);

/** The reader that customers touch with their phones. It outlives the page: a download goes on. */
class TapToPay {
  isDeployed = false;
  isDeploying = false;
  status: string;

  constructor() {
    this.status = S('settings.nfc_off');
    // The methods are handed around bare, switchTo and deploy to the card and say to the service;
    // autoBind keeps them tied to this object.
    makeAutoObservable(this, {}, { autoBind: true });
    // Here a missing reader is only reported, while switchTo installs it.
    if (setting('nfc_enabled')) void this.look(withNumber(S('settings.nfc_installed')), () => this.say(S('settings.nfc_missing')));
  }

  /**
   * Switching on installs what is missing without a further press. Switching off stores the
   * setting and changes the text, no more.
   */
  async switchTo(isOn: boolean): Promise<void> {
    this.say(S(isOn ? 'settings.nfc_looking' : 'settings.nfc_off'));
    await saveSettings({ nfc_enabled: isOn });
    if (!isOn) return;
    await this.look(S('settings.nfc_installed'), async () => {
      this.say(S('settings.nfc_installing'));
      await this.deploy();
    });
  }

  async deploy(): Promise<void> {
    // The flag is set before the first await, so a second call meanwhile returns at once; finish
    // clears it.
    if (this.isDeploying) return;
    this.isDeploying = true;
    this.say(S('settings.nfc_preparing'));
    CenteredToast.info(S('settings.nfc_wait'));
    const { success, message } = await shared(AlipayNfcService).deploy(this.say);
    this.finish(success, message);
    if (!success) return CenteredToast.warning(message);
    CenteredToast.success(S('settings.nfc_done'));
    // Installed is not yet started: a warning can follow the message of success.
    if (!(await this.start())) CenteredToast.warning(S('settings.nfc_not_started'));
  }

  /**
   * The status tells the outcome as well, so only deploy looks at the answer.
   */
  async start(): Promise<boolean> {
    const isReady = await shared(AlipayNfcService).init(setting('nfc_sn'));
    this.say(isReady ? withNumber(S('settings.nfc_ready')) : S('settings.nfc_failed'));
    return isReady;
  }

  /**
   * What runs after an await is outside the MobX action that began before it. Changes made there
   * go through say and finish, which are actions themselves.
   */
  private say(status: string): void {
    this.status = status;
  }

  /**
   * One action for all three fields, so the card never draws the final text beside a wheel that
   * still turns.
   */
  private finish(isDeployed: boolean, message: string): void {
    this.isDeploying = false;
    this.isDeployed = isDeployed;
    this.say(message);
  }

  /**
   * The found text goes up in either case; start or the missing step then writes its own over it.
   */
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
  // While a deployment runs, the wheel takes the place of both buttons. React leaves out
  // data-ready when it is undefined, but would write a false as text, and the attribute would be
  // there.
  return (
    <SettingCard icon={<NfcIcon size={20} />} title={S('settings.nfc_title')} hint={S('settings.nfc_hint')} isOn={isOn} onSwitch={reader.switchTo}>
      {isOn && (
        <div className={styles.state}>
          <span data-ready={isDeployed || undefined}>{status}</span>
          {isDeploying ? (
            <Wheel size={20} />
          ) : (
            <>
              <TouchButton size="small" kind="soft" icon={<DownloadIcon size={20} />} onClick={deploy}>
                {S(isDeployed ? 'settings.nfc_again' : 'settings.nfc_download')}
              </TouchButton>
              <TouchButton size="small" kind="soft" icon={<TuneIcon size={20} />} onClick={() => void ask(SerialNumberDialog, {})}>
                {S('settings.nfc_number')}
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
    // Init takes the number only when it is called, so a running reader is started again. Switched
    // off or not deployed, the number is just stored for the next start.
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
    <DialogFrame title={S('settings.nfc_setup')} actions={actions} scans="fields" onConfirm={() => void save()}>
      <TextField autoFocus data-figure label={S('settings.nfc_serial')} placeholder={S('settings.nfc_serial_hint')} value={number} onChange={setNumber} />
      <small>{S('settings.nfc_no_keys')}</small>
    </DialogFrame>
  );
}
