import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { saveSettings } from '../shell/stored-settings';
import { openFaceCamera } from './face-camera';

test('the face camera is not taken while it is switched off, or from the goods', async () => {
  await startTill();
  const cases = [
    [{}, 'member_management.face_feature_off'],
    [{ face_recognition_enabled: true, face_camera_index: 1, ai_camera_index: '1' }, 'member_management.face_camera_conflict'],
    [{ ai_recognition_enabled: false }, 'member_management.cannot_open_camera'],
    [{ ai_recognition_enabled: true, ai_camera_index: '' }, 'member_management.cannot_open_camera'],
  ] as const;
  for (const [settings, message] of cases) {
    await saveSettings(settings);
    expect(openFaceCamera().message).toBe(message);
  }
});
