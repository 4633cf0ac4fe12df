import { dateTime, integer, type JsonRecord, real, text } from './read-json';

/** What a camera saw of a checkout: a row of `video_clips`. */
export interface VideoClip {
  id: number | null;
  orderNo: string;
  startTime: Date;
  endTime: Date | null;
  filePath: string;
  /** Bytes. */
  fileSize: number | null;
  cashier: string | null;
  /** Yuan. */
  amount: number | null;
  memberName: string | null;
}

export const VideoClip = {
  // A start that can't be read becomes the epoch, 1970, not null. An empty or 0 `end_time` is made
  // null before it is parsed.
  fromJson: (map: JsonRecord): VideoClip => ({
    id: integer(map.id),
    orderNo: text(map.order_no) ?? '',
    startTime: dateTime(map.start_time) ?? new Date(0),
    endTime: dateTime(map.end_time || null),
    filePath: text(map.file_path) ?? '',
    fileSize: integer(map.file_size),
    cashier: text(map.cashier),
    amount: real(map.amount),
    memberName: text(map.member_name),
  }),
};
