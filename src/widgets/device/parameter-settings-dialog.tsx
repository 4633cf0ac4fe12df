/*
 * Tells the user which till this is and lets them look for an update by hand. The device's details
 * are fetched once on opening and fill in one by one, while the update check runs on a press of
 * its button. That check asks for consent through isWanted, closes this dialog and hands over to
 * carryOutUpdate, which opens a progress dialog of its own.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import { canInstall } from '../../services/device/auto-update-service';
import { type Advertisement, fileSizeStr, type UpdateInfo } from '../../services/device/device-answers';
import { DeviceService } from '../../services/device/device-service';
import { AuthService } from '../../services/session/auth-service';
import { Interruption } from '../../services/shell/interruption';
import { errorText } from '../../utils/error-text';
import { shared } from '../../utils/registry';
import { TouchButton } from '../kit/touch-button';
import { CopyIcon, DownloadIcon, RefreshIcon, TuneIcon, UpdateIcon } from '../shell/icons';
import { confirm, notice } from '../shell/layers/confirm';
import { DialogFrame } from '../shell/layers/dialog-frame';
import type { DialogProps } from '../shell/layers/navigator';
import { useInSight } from '../shell/layers/page-shown';
import { MessageBar } from '../shell/messages/message-bar';
import { carryOutUpdate } from './offer-update';
import styles from './parameter-settings-dialog.module.css';

/**
 * A function, so that the text is looked up as the dialog mounts and not when the module loads;
 * useState calls it for the first value.
 */
const pending = (): string => S('settings.params_fetching');

/** Which till this is, for whom, in which version, and what its makers announce. */
export const ParameterSettingsDialog = observer(function ParameterSettingsDialog({ closeProgram, close }: { closeProgram: () => unknown } & DialogProps<void>) {
  const [code, setCode] = useState(pending);
  const [failure, setFailure] = useState('');
  const [version, setVersion] = useState(pending);
  /** Undefined until they have come, null where they did not. */
  const [news, setNews] = useState<readonly Advertisement[] | null>();
  // The empty dependency list makes this run once per mounting. The three requests go out together
  // and each fills its own state, so a slow one does not hold up the others.
  useEffect(() => {
    const device = shared(DeviceService);
    // A rejection fills failure, which takes the place of the code together with its copy button.
    device.getDeviceCode().then(setCode, (error: unknown) => setFailure(S('settings.params_device_code_failed', { error: errorText(error) })));
    void device.getAppVersion().then(setVersion);
    void device.getAdvertisements().then(setNews);
  }, []);
  const merchantId = shared(AuthService).currentMerchantIdStr;
  const isInSight = useInSight();
  // The order of the checks matters: update must be there before hasUpdate is read, and hasUpdate
  // must be true before the user is told that this till cannot install it.
  const look = async (): Promise<void> => {
    const update = await shared(DeviceService).checkUpdate(merchantId);
    // canInstall is asked only when there is an update. After a failed check or without a newer
    // version isOurs is false as well, but the returns below deal with those two cases first.
    const isOurs = !!update?.hasUpdate && (await canInstall(update));
    // Both calls above take time, and the user may have left the dialog meanwhile; the answer is
    // then dropped instead of being put over other work.
    if (!isInSight()) return;
    if (!update) return notice({ title: S('settings.params_update_check_failed') });
    if (!update.hasUpdate) return notice({ title: S('settings.params_latest_version') });
    if (!isOurs) return notice({ title: S('settings.params_update_not_here', { version: update.latestVersion }) });
    // False and undefined both end here without a notice.
    if (!(await isWanted(update, version))) return;
    // A sale may have begun while the question stood open. carryOutUpdate makes the same test but
    // returns silently, so without this line the user's yes would seem to do nothing.
    if (!shared(Interruption).mayEnd) return notice({ title: S('settings.params_update_busy') });
    // Closed before the progress dialog opens, so that the two do not lie on each other. The
    // function can go on afterwards, as it holds update and closeProgram itself.
    close();
    await carryOutUpdate(update, closeProgram);
  };
  return (
    <DialogFrame title={S('settings.params_dialog_title')} icon={<TuneIcon />} width={760}>
      <div className={styles.columns}>
        <div>
          {merchantId && (
            <Section title={S('settings.params_merchant_id')}>
              <Copied text={merchantId} said={S('settings.params_merchant_id_copied')} />
            </Section>
          )}
          <Section title={S('settings.params_device_code')}>
            {failure ? <p className={styles.failure}>{failure}</p> : <Copied text={code} said={S('settings.params_copied')} />}
            <small>{S('settings.params_device_desc')}</small>
          </Section>
        </div>
        <div>
          <Section title={S('settings.params_version')}>
            <p>
              {S('settings.params_current_version')}: <b>v{version}</b>
            </p>
            <TouchButton size="small" kind="primary" icon={<RefreshIcon size={20} />} onClick={look}>
              {S('settings.params_check_update')}
            </TouchButton>
          </Section>
          <Section title={S('settings.params_announcement')}>
            {news === null && <small>{S('common.load_failed')}</small>}
            {news?.length === 0 && <small>{S('settings.params_no_announcement')}</small>}
            {news?.map((item) => <Announcement key={item.id} {...item} />)}
          </Section>
        </div>
      </div>
    </DialogFrame>
  );
});

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <b>{title}</b>
    {children}
  </section>
);

const Copied = ({ text, said }: { text: string; said: string }) => {
  const copy = async (): Promise<void> => {
    await globalThis.navigator.clipboard.writeText(text);
    // Reached only once the text has been written, so a refused clipboard does not report success.
    MessageBar.show(said, { kind: 'success', seconds: 2 });
  };
  return (
    <div className={styles.copied}>
      <code dir="ltr">{text}</code>
      <TouchButton size="small" kind="soft" icon={<CopyIcon size={20} />} aria-label={S('settings.params_copy')} onClick={copy} />
    </div>
  );
};

/** Only pages of the web, in a window of their own: what else comes from a server could be a script. */
function openLink(link: string): void {
  // The scheme must stand at the very start, in capitals or not; a link with another scheme, or a
  // relative one, is dropped silently. With noopener the new page gets no handle on this window.
  if (/^https?:\/\//i.test(link)) window.open(link, '_blank', 'noopener,noreferrer');
}

/**
 * For other kinds data-notice is undefined and not false, because React would write a false out as
 * text and the attribute would still be present.
 */
const Announcement = ({ title, content, linkUrl, adType }: Advertisement) => (
  <div className={styles.news} data-notice={adType === 'notice' || undefined}>
    <b>{title}</b>
    {content && <span dir="auto">{content}</span>}
    {linkUrl && (
      <button type="button" onClick={() => openLink(linkUrl)}>
        {S('settings.params_view_detail')}
      </button>
    )}
  </div>
);

/**
 * A forced update leaves no way to put it off: no is null and dismissible is false. Otherwise the
 * user can answer later or dismiss the question, and look treats both as a refusal.
 */
const isWanted = (update: UpdateInfo, version: string): Promise<boolean | undefined> =>
  confirm(
    {
      title: S(update.forceUpdate ? 'settings.params_new_version_force' : 'settings.params_new_version'),
      icon: <UpdateIcon />,
      yes: S('settings.params_update_now'),
      no: update.forceUpdate ? null : S('settings.params_update_later'),
      content: (
        <div className={styles.update}>
          <span>
            {S('settings.params_current_ver')}: {version}
          </span>
          <span>
            {S('settings.params_latest_ver')}: {update.latestVersion}
            {update.versionName && ` (${update.versionName})`}
          </span>
          <span>
            <DownloadIcon size={16} /> {S('settings.params_file_size')}: {fileSizeStr(update)}
          </span>
          <b>{S('settings.params_update_log')}</b>
          <p>{update.updateLog || S('settings.params_no_update_log')}</p>
        </div>
      ),
    },
    { dismissible: !update.forceUpdate },
  );
