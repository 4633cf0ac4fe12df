/*
 * Starts and stops the members' camera and checks the trouble it reports, its picture and who
 * holds the index in the shared manager. The first test uses the capture that opens nothing, the
 * second registers one that gives a picture.
 */
import { expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { registerShared, shared } from '../../utils/registry';
import { saveSettings } from '../shell/stored-settings';
import { CameraManager } from './camera-manager';
import { FaceCamera } from './face-camera';
import type { FaceCapture } from './face-capture';

test('the camera for members is not taken while it is switched off, or from the goods; one that does not open is free again', async () => {
  await startTill();
  const camera = new FaceCamera();
  // Settings add up from case to case: the third only switches the goods' recognition off, so
  // camera 1 is free but doesn't open. In the fourth an empty index reads as -1, which isn't 1.
  const cases = [
    [{}, 'member_management.face_feature_off'],
    [{ face_recognition_enabled: true, face_camera_index: 1, ai_camera_index: '1' }, 'member_management.face_camera_conflict'],
    [{ ai_recognition_enabled: false }, 'member_management.cannot_open_camera'],
    [{ ai_recognition_enabled: true, ai_camera_index: '' }, 'member_management.cannot_open_camera'],
  ] as const;
  for (const [settings, message] of cases) {
    await saveSettings(settings);
    await camera.start();
    expect(camera.trouble?.message).toBe(message);
  }
  // This succeeds only because the failed openings released camera 1.
  expect(shared(CameraManager).acquire(1, 'aiRecognition')).toBe(true);
  await camera.start();
  expect(camera.trouble?.message).toBe('member_management.face_camera_conflict');
});

test('it shows what it sees until it is stopped, also while it was still being opened', async () => {
  await startTill();
  const close = vi.fn();
  const picture = new Blob(['face']);
  registerShared<Partial<FaceCapture>>(await import('./face-capture').then((module) => module.FaceCapture), { open: () => Promise.resolve({ picture: () => Promise.resolve(picture), close }) });
  const camera = new FaceCamera();
  await camera.start(3);
  await vi.waitFor(() => expect(camera.picture).toBe(picture));
  expect(shared(CameraManager).acquire(3, 'aiRecognition')).toBe(false);
  camera.stop();
  expect([camera.picture, camera.isOn, shared(CameraManager).getOccupant(3)]).toEqual([null, false, null]);
  // The stop comes while the opening is pending, so the camera that arrives late is closed at
  // once: the second close.
  const opening = camera.start(3);
  camera.stop();
  await opening;
  expect([camera.isOn, close.mock.calls.length]).toEqual([false, 2]);
});
