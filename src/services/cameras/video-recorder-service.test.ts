/*
 * Looks up clips by order and adds up their sizes, with rows in the database and only some of
 * their files on disk.
 */
import { expect, test } from 'vitest';
import { openShop } from '../../../test/shop';
import { database } from '../../database/database-helper';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { VideoRecorderService } from './video-recorder-service';

test('an order has its newest clip, and clips whose files have gone are forgotten', async () => {
  await openShop();
  const add = (order_no: string, start_time: number, file_path: string) => database().insert('video_clips', { order_no, start_time, end_time: 0, file_path });
  await platform.files.writeText('documents/clips/1.mp4', 'one');
  await platform.files.writeText('documents/clips/2.mp4', 'two!');
  await add('A', 200, 'documents/clips/2.mp4');
  // The older clip goes in last, so the order of insertion can't pass for the newest start.
  await add('A', 100, 'documents/clips/1.mp4');
  await add('B', 300, 'documents/clips/gone.mp4');
  await add('C', 300, 'documents/clips/gone.mp4');
  const service = shared(VideoRecorderService);
  expect(await service.getClipByOrderNo('A')).toMatchObject({ filePath: 'documents/clips/2.mp4', startTime: new Date(200_000), endTime: null });
  expect(await service.getClipByOrderNo('B')).toBeNull();
  // The files hold 3 and 4 bytes. This count also deletes the row of C; that of B went with its
  // lookup.
  expect(await service.getStorageStats()).toEqual({ total_clips: 2, total_size: 7 });
  expect(await database().query('SELECT order_no FROM video_clips ORDER BY id')).toEqual([{ order_no: 'A' }, { order_no: 'A' }]);
});
