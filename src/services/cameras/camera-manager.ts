import { debugLog } from '../../utils/debug-logger';
import { type Camera, type CameraEntry, listCameras, openCamera } from './camera';

/** What a camera is for. */
export type CameraUsage = 'faceRecognition' | 'aiRecognition' | 'surveillance';

const names: Record<CameraUsage, string> = { faceRecognition: '人脸识别', aiRecognition: 'AI识别', surveillance: '监控录像' };

/** Who uses which camera: each has one user at a time, and openings follow one another. */
export class CameraManager {
  private readonly users = new Map<number, CameraUsage>();
  private work: Promise<unknown> = Promise.resolve();

  list(): Promise<CameraEntry[]> {
    return listCameras();
  }

  getOccupant(index: number): CameraUsage | null {
    return this.users.get(index) ?? null;
  }

  /** Null where there is no such camera, where it shows nothing, or while somebody else has it. */
  open(index: number, usage: CameraUsage): Promise<Camera | null> {
    const opened = this.work.then(() => this.openNow(index, usage));
    this.work = opened.catch(() => null);
    return opened;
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

  private async openNow(index: number, usage: CameraUsage): Promise<Camera | null> {
    const entry = (await this.list()).find((camera) => camera.index === index);
    if (!entry || !this.acquire(index, usage)) return null;
    const camera = await openCamera(entry).catch((error: unknown) => void debugLog(`❌ 摄像头 ${index} 打开失败: ${String(error)}`));
    if (!camera) {
      this.release(index, usage);
      return null;
    }
    return {
      picture: camera.picture,
      close: () => {
        camera.close();
        this.release(index, usage);
      },
    };
  }
}
