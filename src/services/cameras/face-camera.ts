import { makeAutoObservable, runInAction } from 'mobx';
import { S } from '../../l10n/localization-service';
import { pause } from '../../utils/pause';
import { shared } from '../../utils/registry';
import { setting } from '../shell/stored-settings';
import type { Camera } from './camera';
import { CameraManager } from './camera-manager';

/** Why there is no picture, in words for the user, with what can be done about it. */
export interface CameraTrouble {
  message: string;
  hint: string;
}

/** In milliseconds. */
const betweenPictures = 100;

/** The camera that looks at members, for one place that shows it. */
export class FaceCamera {
  /** What it shows now. */
  picture: Blob | null = null;
  /** Why it could not be started. */
  trouble: CameraTrouble | null = null;
  private camera: Camera | null = null;
  /** A start that was stopped meanwhile opens nothing. */
  private starts = 0;

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  get isOn(): boolean {
    return this.camera !== null;
  }

  /** The settings try one; everywhere else it is the chosen one, while members are known by their faces. */
  async start(tried?: number): Promise<void> {
    this.stop();
    const start = this.starts;
    const index = tried ?? setting('face_camera_index');
    const isWanted = tried !== undefined || setting('face_recognition_enabled');
    const isFree = !shared(CameraManager).looksAtGoods(index);
    const camera = isWanted && isFree ? await shared(CameraManager).open(index, 'faceRecognition') : null;
    if (start !== this.starts) return camera?.close();
    runInAction(() => {
      this.camera = camera;
      if (!isWanted) this.trouble = { message: S('member_management.face_feature_off'), hint: S('member_management.face_feature_off_hint') };
      else if (!isFree) this.trouble = { message: S('member_management.face_camera_conflict'), hint: S('member_management.face_camera_conflict_hint') };
      else if (!camera) this.trouble = { message: S('member_management.cannot_open_camera'), hint: S('member_management.cannot_open_camera_hint', { index }) };
    });
    if (camera) void this.follow(camera);
  }

  stop(): void {
    this.starts += 1;
    this.camera?.close();
    this.camera = this.picture = this.trouble = null;
  }

  private async follow(camera: Camera): Promise<void> {
    while (this.camera === camera) {
      const picture = await camera.picture().catch(() => null);
      if (this.camera === camera) runInAction(() => (this.picture = picture));
      await pause(betweenPictures);
    }
  }
}
