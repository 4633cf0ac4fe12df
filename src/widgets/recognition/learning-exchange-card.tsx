/*
 * Lets a till choose its part in the exchange of learned goods and shows the controls for that
 * part. The role is kept in the settings, so choosing a segment saves it and the stored value
 * decides which lower half is shown. The host half only reports its addresses and status; the
 * client half picks a host, starts an exchange and sets whether it runs by itself. Progress and
 * found hosts come from the shared AiLearnSyncService.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { platform } from '../../platform';
import { AiLearnSyncService, hostPort } from '../../services/recognition/ai-learn-sync-service';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { KeptField } from '../kit/kept-field';
import { Setting, SettingCard } from '../kit/setting-card';
import { Segments } from '../kit/tabs';
import { TouchButton } from '../kit/touch-button';
import { DownloadIcon, SyncIcon } from '../shell/icons';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './learning-exchange-card.module.css';

/**
 * Each value is both what is stored in ai_sync_role and the end of a text key, so 'host' is
 * labelled by learning_exchange.role_host. A new role needs such a text too.
 */
const roles = ['off', 'host', 'client'] as const;

/** Whether this till gives what it has learned to the others of the shop, or takes it from them. */
export const AiLearnSyncPanel = observer(function AiLearnSyncPanel() {
  // The exchange is offered for the local recogniser alone. No hook follows in this component, so
  // leaving early does not upset their order.
  if (setting('ai_recognition_provider') !== 'local') return null;
  const role = setting('ai_sync_role');
  return (
    <SettingCard icon={<SyncIcon size={20} />} title={S('learning_exchange.title')} hint={S('learning_exchange.hint')}>
      <Segments label={S('learning_exchange.title')} choices={roles.map((value) => ({ value, label: S(`learning_exchange.role_${value}`) }))} value={role} onChange={(value) => void saveSettings({ ai_sync_role: value })} />
      {role === 'host' && <Host />}
      {role === 'client' && <Client />}
    </SettingCard>
  );
});

const Host = observer(function Host() {
  const [addresses, setAddresses] = useState<readonly string[]>([]);
  // Asked once on mounting. The void keeps the promise from being returned to React, which takes
  // an effect's return value for its cleanup. A failed request leaves the list empty, and the line
  // then shows the text for no address.
  useEffect(
    () =>
      void platform.device.network().then(
        ({ addresses }) => setAddresses(addresses),
        () => undefined,
      ),
    [],
  );
  return (
    <div className={styles.lines}>
      <span>{S('learning_exchange.own_address', { addresses: addresses.join(' / ') || S('learning_exchange.no_address'), port: hostPort })}</span>
      <span>{S('learning_exchange.status', { status: shared(AiLearnSyncService).status || '-' })}</span>
    </div>
  );
});

const Client = observer(function Client() {
  // Here syncNow is taken off the service and later called without it, so it must not rely on
  // being called as a method.
  const { hosts, isSyncing, status, syncNow } = shared(AiLearnSyncService);
  // False comes from the button for now, true from the one for everything. The service words the
  // message in both outcomes; isDone merely picks the kind of toast.
  const fetch = async (isFull: boolean): Promise<void> => {
    const { isDone, message } = await syncNow(isFull);
    CenteredToast.show(message, isDone ? 'success' : 'error');
  };
  // Works on the text alone, without converting the time zone: a stored time ending in
  // T08:30:15.250Z is shown ending in 08:30:15. An empty setting stays empty and gives the text
  // for never.
  const last = setting('ai_sync_last_time').replace('T', ' ').replace(/\..*/, '');
  return (
    <>
      {hosts.length > 0 && (
        <div className={styles.hosts}>
          <span>{S('learning_exchange.found')}</span>
          {hosts.map(({ address, name }) => (
            <TouchButton key={address} kind="soft" size="small" dir="ltr" onClick={() => saveSettings({ ai_sync_host_ip: address })}>
              {name} {address}
            </TouchButton>
          ))}
        </div>
      )}
      <KeptField label={S('learning_exchange.host_address')} placeholder={S('learning_exchange.address_example')} value={setting('ai_sync_host_ip')} onKeep={(address) => saveSettings({ ai_sync_host_ip: address.trim() })} />
      <div className={styles.buttons}>
        <TouchButton kind="primary" icon={<SyncIcon size={20} />} busy={isSyncing} onClick={() => fetch(false)}>
          {S('learning_exchange.now')}
        </TouchButton>
        <TouchButton icon={<DownloadIcon size={20} />} disabled={isSyncing} onClick={() => fetch(true)}>
          {S('learning_exchange.all')}
        </TouchButton>
      </div>
      <Setting title={S('learning_exchange.auto')} isOn={setting('ai_sync_auto')} onSwitch={(isOn) => saveSettings({ ai_sync_auto: isOn })} />
      <div className={styles.lines}>
        <span>{S('learning_exchange.last', { time: last || S('learning_exchange.never') })}</span>
        <span>{status}</span>
      </div>
    </>
  );
});
