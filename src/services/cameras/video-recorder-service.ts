import { database } from '../../database/database-helper';
import { VideoClip } from '../../models/video-clip';
import { platform } from '../../platform';

/** The clips that were recorded at checkouts. */
export class VideoRecorderService {
  /** The newest of an order. One whose file has gone is forgotten. */
  async getClipByOrderNo(orderNo: string): Promise<VideoClip | null> {
    const [row] = await database().query('SELECT * FROM video_clips WHERE order_no = ? ORDER BY start_time DESC LIMIT 1', [orderNo]);
    if (!row) return null;
    const clip = VideoClip.fromJson(row);
    if (await platform.files.status(clip.filePath)) return clip;
    await database().delete('video_clips', 'id = ?', [clip.id]);
    return null;
  }

  /** What the clips that are still there take, in bytes. */
  async getStorageStats(): Promise<{ total_clips: number; total_size: number }> {
    const stats = { total_clips: 0, total_size: 0 };
    for (const row of await database().query('SELECT * FROM video_clips')) {
      const clip = VideoClip.fromJson(row);
      const file = await platform.files.status(clip.filePath);
      if (file) {
        stats.total_clips += 1;
        stats.total_size += file.size;
      } else {
        await database().delete('video_clips', 'id = ?', [clip.id]);
      }
    }
    return stats;
  }
}
