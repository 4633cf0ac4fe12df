import { S } from '../../l10n/localization-service';
import { setting } from '../shell/stored-settings';

/** Why there is no picture, in words for the user, with what can be done about it. */
export interface CameraTrouble {
  message: string;
  hint: string;
}

/** Opens the camera that knows members by their faces. No machine of the till gives its pictures yet: what stands in the way is answered. */
export function openFaceCamera(): CameraTrouble {
  if (!setting('face_recognition_enabled')) return { message: S('member_management.face_feature_off'), hint: S('member_management.face_feature_off_hint') };
  const index = setting('face_camera_index');
  const isTaken = setting('ai_recognition_enabled') && setting('ai_camera_index').trim() === String(index);
  if (isTaken) return { message: S('member_management.face_camera_conflict'), hint: S('member_management.face_camera_conflict_hint') };
  return { message: S('member_management.cannot_open_camera'), hint: S('member_management.cannot_open_camera_hint', { index }) };
}
