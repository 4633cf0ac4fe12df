/*
 * Checks that the file of a clip is there, then opens a dialog about it, or warns that it is
 * missing. The dialog has two faces, switched by isPlaying: rows of facts with a play button, and
 * the player, for which the frame widens from 460 to 960. An error of the player leads back to the
 * rows.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { VideoClip } from '../../models/video-clip';
import { platform } from '../../platform';
import { fileUrl } from '../../platform/files';
import { Money } from '../../utils/money';
import { TouchButton } from '../kit/touch-button';
import { DialogFrame } from '../shell/layers/dialog-frame';
import { PlayIcon } from '../shell/icons';
import { MessageBar } from '../shell/messages/message-bar';
import { ask } from '../shell/layers/navigator';
import { VideoIcon } from './order-icons';
import styles from './video-info-dialog.module.css';

/** What a camera saw of a checkout: when, for which order, and the clip itself. */
export async function showVideoInfo(clip: VideoClip): Promise<void> {
  // Asked once, before the dialog opens. A file that goes away later is met by onError of the
  // player.
  if (await platform.files.status(clip.filePath)) return ask(VideoInfoDialog, { clip });
  MessageBar.show(S('clip.missing'), { kind: 'warning', seconds: 4 });
}

function VideoInfoDialog({ clip }: { clip: VideoClip }) {
  const [isPlaying, setPlaying] = useState(false);
  const { startTime, endTime, cashier, amount, memberName, fileSize } = clip;
  // Fractions are cut off: 65,900 ms give 65. A clip without an end gives 0, and its length is
  // then left out.
  const seconds = endTime ? Math.trunc((endTime.getTime() - startTime.getTime()) / 1000) : 0;
  // A row with a falsy value is not drawn, so an amount that is missing or 0 shows no ¥0.00.
  const rows: readonly [string, string | false | null][] = [
    [S('clip.order'), clip.orderNo],
    [S('clip.time'), dayjs(startTime).format('YYYY-MM-DD HH:mm:ss')],
    [S('clip.length'), seconds > 0 && S('clip.seconds', { count: seconds })],
    [S('clip.cashier'), cashier],
    [S('clip.amount'), (amount ?? 0) > 0 && `¥${Money.format(amount!)}`],
    [S('clip.member'), memberName],
    [S('clip.size'), sizeText(fileSize ?? 0)],
  ];
  // Back to the rows first: the next press on play mounts a new video element and so tries afresh.
  const fail = (reason: string) => {
    setPlaying(false);
    MessageBar.show(S('clip.failed', { reason }), { kind: 'error' });
  };
  return (
    <DialogFrame title={S('clip.title')} icon={<VideoIcon size={26} />} width={isPlaying ? 960 : 460}>
      {isPlaying ? (
        <video className={styles.video} src={fileUrl(clip.filePath)} controls autoPlay onError={({ currentTarget }) => fail(currentTarget.error?.message || S('clip.unplayable'))} />
      ) : (
        <>
          {rows.map(([label, value]) =>
            value ? (
              <p key={label} className={styles.row}>
                <span>{label}</span>
                {value}
              </p>
            ) : null,
          )}
          <TouchButton wide kind="primary" icon={<PlayIcon size={20} />} onClick={() => setPlaying(true)}>
            {S('clip.play')}
          </TouchButton>
        </>
      )}
    </DialogFrame>
  );
}

/**
 * Counts in steps of 1024: 1,572,864 bytes give 1.5 MB, 512 bytes give 0.5 KB. A missing size
 * comes in as 0 and reads 0.0 KB, which is text, so its row stays.
 */
const sizeText = (bytes: number): string => (bytes > 1024 ** 2 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${(bytes / 1024).toFixed(1)} KB`);
