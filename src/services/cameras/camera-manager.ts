import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { Turns } from '../../utils/turns';
import { setting } from '../shell/stored-settings';
import { type Camera, type CameraEntry, listCameras, openCamera } from './camera';
import { FaceCapture } from './face-capture';

/** What a camera is for. */
export type CameraUsage = 'faceRecognition' | 'aiRecognition' | 'surveillance';

const names: Record<CameraUsage, string> = { faceRecognition: '人脸识别', aiRecognition: 'AI识别', surveillance: '监控录像' };

/** Who uses which camera: each has one user at a time, and openings follow one another. */
export class CameraManager {
  private readonly users = new Map<number, CameraUsage>();
  private readonly opened = new Set<Camera>();
  private readonly turns = new Turns();

  list(): Promise<CameraEntry[]> {
    return listCameras();
  }

  getOccupant(index: number): CameraUsage | null {
    return this.users.get(index) ?? null;
  }

  /** The one that looks at the scale; -1 where none was chosen. */
  get aiCameraIndex(): number {
    const stored = setting('ai_camera_index').trim();
    return /^\d+$/.test(stored) ? Number(stored) : -1;
  }

  /** Whether it is there for the goods: it can't know members by their faces as well. */
  looksAtGoods(index: number): boolean {
    return this.getOccupant(index) === 'aiRecognition' || (setting('ai_recognition_enabled') && index === this.aiCameraIndex);
  }

  /** Whether it is there for members' faces. Before one was chosen for them, all are free. */
  looksAtMembers(index: number): boolean {
    return setting('face_recognition_enabled') && platform.preferences.getInt('face_camera_index') === index;
  }

  /** Null where there is no such camera, where it shows nothing, or while somebody else has it. */
  open(index: number, usage: CameraUsage): Promise<Camera | null> {
    return this.turns.take(() => this.openNow(index, usage));
  }

  /** Claims a camera. Whoever has it already keeps it. */
  acquire(index: number, usage: CameraUsage): boolean {
    const user = this.users.get(index);
    if (index < 0 || (user && user !== usage)) {
      debugLog(`❌ [CameraManager] 摄像头 ${index} 已被 ${user ? names[user] : '其它功能'} 占用`);
      return false;
    }
    this.users.set(index, usage);
    return true;
  }

  release(index: number, usage: CameraUsage): void {
    if (this.users.get(index) === usage) this.users.delete(index);
  }

  dispose(): void {
    for (const camera of this.opened) camera.close();
  }

  private async openNow(index: number, usage: CameraUsage): Promise<Camera | null> {
    if (!this.acquire(index, usage)) return null;
    const camera = await this.start(index, usage).catch((error: unknown) => void debugLog(`❌ 摄像头 ${index} 打开失败: ${String(error)}`));
    if (!camera) {
      this.release(index, usage);
      return null;
    }
    const opened: Camera = {
      picture: camera.picture,
      close: () => {
        if (!this.opened.delete(opened)) return;
        camera.close();
        this.release(index, usage);
      },
    };
    this.opened.add(opened);
    return opened;
  }

  private async start(index: number, usage: CameraUsage): Promise<Camera | null> {
    if (usage === 'faceRecognition') return shared(FaceCapture).open(index);
    const entry = (await this.list()).find((camera) => camera.index === index);
    return entry ? openCamera(entry) : null;
  }
}
