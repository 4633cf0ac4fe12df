/*
 * Lists and opens cameras through the shared manager, with spies in place of the machine's own
 * calls. The second test runs on a faked clock, so that the waits of opening and of taking a
 * picture pass at once; real timers return after each test.
 */
import { afterEach, expect, type MockInstance, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { shared } from '../../utils/registry';
import { CameraManager } from './camera-manager';

afterEach(() => vi.useRealTimers());

test('a machine may list its cameras in part, or not at all', async () => {
  const { machine } = await startTill();
  const list = vi.spyOn(machine.camera, 'enumerateCameras') as unknown as MockInstance<() => Promise<unknown>>;
  // The entry without an index is dropped, and a missing name becomes empty text.
  list.mockResolvedValueOnce([{ index: 2 }, { friendlyName: '?' }]).mockResolvedValueOnce(null);
  expect(await shared(CameraManager).list()).toEqual([{ index: 2, name: '', deviceId: null }]);
  expect(await shared(CameraManager).list()).toEqual([]);
});

test('a camera of the machine is open once it shows something, and what comes too late is no picture', async () => {
  const { machine } = await startTill();
  vi.useFakeTimers();
  const jpeg = new Uint8Array([0xff, 0xd8]);
  const close = vi.spyOn(machine.camera, 'close');
  vi.spyOn(machine.camera, 'enumerateCameras').mockResolvedValue([{ index: 0, friendlyName: 'USB' }]);
  vi.spyOn(machine.camera, 'open').mockResolvedValue(true);
  const snapshot = vi.spyOn(machine.camera, 'snapshot').mockResolvedValue(new Uint8Array());
  const manager = shared(CameraManager);

  const mute = manager.open(0, 'aiRecognition');
  // Empty bytes are no picture, so opening asks again every 50 ms until its 10 s are over.
  await vi.advanceTimersByTimeAsync(11_000);
  expect([await mute, close.mock.calls.length, manager.getOccupant(0)]).toEqual([null, 1, null]);

  snapshot.mockResolvedValueOnce(new Uint8Array()).mockResolvedValue(jpeg);
  const slow = manager.open(0, 'aiRecognition');
  await vi.advanceTimersByTimeAsync(100);
  const camera = (await slow)!;
  expect((await camera.picture())?.size).toBe(2);
  // A snapshot that never settles loses the race against the 2000 ms for a fresh picture.
  snapshot.mockReturnValue(new Promise(() => undefined));
  const late = camera.picture();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await late).toBeNull();
  manager.dispose();
  // The second close comes from dispose, which frees the index too.
  expect([close.mock.calls.length, manager.getOccupant(0)]).toEqual([2, null]);
});
