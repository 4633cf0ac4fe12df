import type { Camera } from './camera';

/** Opens the camera that looks at members. No machine of the till gives its pictures: what could would take this place. */
export class FaceCapture {
  open(_index: number): Promise<Camera | null> {
    return Promise.resolve(null);
  }
}
