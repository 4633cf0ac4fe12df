import dayjs from 'dayjs';
import { useState } from 'react';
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
  if (await platform.files.status(clip.filePath)) return ask(VideoInfoDialog, { clip });
  MessageBar.show('录像文件不存在或已被清理', { kind: 'warning', seconds: 4 });
}

function VideoInfoDialog({ clip }: { clip: VideoClip }) {
  const [isPlaying, setPlaying] = useState(false);
  const { startTime, endTime, cashier, amount, memberName, fileSize } = clip;
  const seconds = endTime ? Math.trunc((endTime.getTime() - startTime.getTime()) / 1000) : 0;
  const rows: readonly [string, string | false | null][] = [
    ['订单号', clip.orderNo],
    ['录像时间', dayjs(startTime).format('YYYY-MM-DD HH:mm:ss')],
    ['时长', seconds > 0 && `${seconds} 秒`],
    ['收银员', cashier],
    ['交易金额', (amount ?? 0) > 0 && `¥${Money.format(amount!)}`],
    ['会员', memberName],
    ['文件大小', sizeText(fileSize ?? 0)],
  ];
  const fail = (reason: string) => {
    setPlaying(false);
    MessageBar.show(`播放失败: ${reason}`, { kind: 'error' });
  };
  return (
    <DialogFrame title="订单录像" icon={<VideoIcon size={26} />} width={isPlaying ? 960 : 460}>
      {isPlaying ? (
        <video className={styles.video} src={fileUrl(clip.filePath)} controls autoPlay onError={({ currentTarget }) => fail(currentTarget.error?.message || '无法播放该文件')} />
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
            播放录像
          </TouchButton>
        </>
      )}
    </DialogFrame>
  );
}

export const sizeText = (bytes: number): string => (bytes > 1024 ** 2 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${(bytes / 1024).toFixed(1)} KB`);
