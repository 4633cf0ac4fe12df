/*
 * Lists the shop's adverts and lets them be added, refreshed and removed. The list is taken from
 * storedMedia at each render and never copied into state; after an upload or a removal the card
 * counts on that store to show the change. Its own state is just the progress of a running upload,
 * and in each row whether the picture failed to load. Failures of these actions end in a toast and
 * go no further.
 */
import { Progress } from '@mantine/core';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { SecondaryScreenMedia } from '../../models/secondary-screen-media';
import { fileUrl } from '../../platform/files';
import { addMedia, refreshMedia, removeMedia, storedMedia } from '../../services/displays/display-media';
import { NoStorage } from '../../services/sync/object-storage';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { Notice } from '../kit/notice';
import { SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { chooseFile } from '../kit/workbook';
import { PictureIcon, PlayIcon, PlusIcon, RefreshIcon, TrashIcon } from '../shell/icons';
import { confirm } from '../shell/layers/confirm';
import { CenteredToast } from '../shell/messages/centered-toast';
import styles from './customer-display-cards.module.css';

/** In megabytes. More than that doesn't fit on the page's line to its host. */
const largest = 300;

/** What the customer's window shows between sales, on all tills of the shop. */
export const DisplayMediaCard = observer(function DisplayMediaCard() {
  /** How much of a file has arrived; null while none is sent. */
  const [sent, setSent] = useState<number | null>(null);
  const media = storedMedia();
  const add = async (): Promise<void> => {
    const file = await chooseFile('.jpg,.jpeg,.png,.gif,.mp4,.mov');
    // The choice was called off, which needs no message.
    if (!file) return;
    // Checked before anything is sent. The limit is 300 * 1024 * 1024 = 314,572,800 bytes, and a
    // file of exactly that size still passes.
    if (file.size > largest * 1024 * 1024) return CenteredToast.error(S('settings.ad_too_large', { megabytes: largest }));
    // Zero is not null: the button turns busy and the bar appears at once, before the first
    // progress is reported.
    setSent(0);
    try {
      // The progress comes as a fraction and is multiplied by 100 where it is shown, so 0.426
      // reads as 43 percent.
      await addMedia(file, setSent);
      CenteredToast.success(S('settings.ad_upload_success'));
    } catch (error) {
      debugLog(`❌ 上传失败: ${errorText(error)}`);
      // Missing storage is told apart from other failures, whose details go to the log alone.
      CenteredToast.error(S(error instanceof NoStorage ? 'settings.ad_upload_unset' : 'settings.ad_upload_local'));
    } finally {
      // Runs after success and failure alike; otherwise the button would stay busy and the bar
      // would remain.
      setSent(null);
    }
  };
  return (
    <SettingCard
      icon={<PictureIcon size={20} />}
      title={S('settings.ad_management')}
      hint={S('settings.ad_format_tip')}
      end={
        <div className={styles.actions}>
          <TouchButton icon={<RefreshIcon size={20} />} onClick={refresh}>
            {S('common.refresh')}
          </TouchButton>
          <TouchButton kind="primary" icon={<PlusIcon size={20} />} busy={sent !== null} onClick={add}>
            {S(sent === null ? 'settings.ad_select_file' : 'settings.ad_uploading')}
          </TouchButton>
        </div>
      }
    >
      {sent !== null && (
        <div role="status">
          <Progress value={sent * 100} size="lg" radius="xl" />
          <small>{S('settings.ad_upload_progress', { percent: Math.round(sent * 100) })}</small>
        </div>
      )}
      <small>{S('settings.ad_miniapp_tip')}</small>
      {media.length === 0 && <Notice icon={<PictureIcon size={44} />} title={S('settings.ad_empty')} />}
      <ol className={styles.media}>
        {media.map((medium, index) => (
          <Medium key={medium.id ?? medium.url} medium={medium} place={index + 1} />
        ))}
      </ol>
    </SettingCard>
  );
});

/**
 * Needs nothing from the card, so it stands outside and isn't made anew at each render.
 */
async function refresh(): Promise<void> {
  try {
    await refreshMedia();
    CenteredToast.success(S('settings.ad_refreshed'));
  } catch (error) {
    CenteredToast.error(S('settings.refresh_failed', { error: errorText(error) }));
  }
}

function Medium({ medium: { id, url, localPath, type }, place }: { medium: SecondaryScreenMedia; place: number }) {
  // Held by each row for itself, so one picture that can't be loaded doesn't affect the others.
  const [isBroken, setBroken] = useState(false);
  const isVideo = type === 'video';
  const remove = async (): Promise<void> => {
    // Without an id there is nothing to name to removeMedia. The button is disabled then too, but
    // this check also narrows the type. The question comes second, so it is asked only about a
    // medium that can be removed.
    if (id === null || !(await confirm({ title: S('settings.ad_delete_title'), content: S('settings.ad_delete_content'), yes: S('common.delete'), danger: true }))) return;
    try {
      await removeMedia(id);
      CenteredToast.success(S('settings.ad_deleted'));
    } catch (error) {
      CenteredToast.error(S('settings.ad_not_deleted', { error: errorText(error) }));
    }
  };
  // A video shows an icon and is not loaded here. A picture comes from the local copy if there is
  // one, otherwise from its address, and gives way to an icon once loading fails.
  return (
    <li>
      <span>{isVideo ? <PlayIcon size={28} /> : isBroken ? <PictureIcon size={28} /> : <img src={localPath ? fileUrl(localPath) : url} alt="" onError={() => setBroken(true)} />}</span>
      <div>
        <b>{S('settings.ad_index', { n: place })}</b>
        <i data-type={type}>{S(isVideo ? 'settings.ad_type_video' : 'settings.ad_type_image')}</i>
        <small>
          <bdi>{url.split('/').at(-1)}</bdi>
        </small>
      </div>
      <TouchButton kind="softDanger" icon={<TrashIcon size={20} />} aria-label={S('common.delete')} title={S('common.delete')} disabled={id === null} onClick={remove} />
    </li>
  );
}
