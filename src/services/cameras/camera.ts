import { integer, text } from '../../models/read-json';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { objectsOf } from '../../utils/json';
import { pause } from '../../utils/pause';

/** A camera that is open. */
export interface Camera {
  /** JPEG, of this moment; null where the camera shows nothing any more. */
  picture(): Promise<Blob | null>;
  close(): void;
}

export interface CameraEntry {
  index: number;
  name: string;
  /** Null for one that the machine itself opens. */
  deviceId: string | null;
}

const size = { width: 640, height: 480 };
/** In milliseconds: an older picture shows what lay there before. */
const freshFor = 2000;
/** So long a camera may take until it shows something. */
const patience = 10_000;

/** Those of the machine first, then those that the browser reaches. */
export async function listCameras(): Promise<CameraEntry[]> {
  const [own, reached] = await Promise.all([findOwn().catch(noneFor), findInputs().catch(noneFor)]);
  const next = Math.max(-1, ...own.map(({ index }) => index)) + 1;
  return [...own, ...reached.map(({ label, deviceId }, place) => ({ index: next + place, name: label, deviceId }))];
}

function noneFor(error: unknown): [] {
  debugLog(`⚠️ 扫描摄像头失败: ${String(error)}`);
  return [];
}

/** Terminals name them in their own ways. */
const findOwn = async (): Promise<CameraEntry[]> =>
  objectsOf(await platform.cameraList.enumerateCameras()).flatMap((device) => {
    const index = integer(device.index);
    return index === null ? [] : [{ index, name: text(device.friendlyName) ?? '', deviceId: null }];
  });

const findInputs = async (): Promise<MediaDeviceInfo[]> =>
  typeof navigator === 'undefined' || !navigator.mediaDevices ? [] : (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');

export const openCamera = ({ index, deviceId }: CameraEntry): Promise<Camera | null> => (deviceId === null ? openOwn(index) : openReached(deviceId));

async function openOwn(index: number): Promise<Camera | null> {
  if (!(await platform.camera.open({ index, ...size }))) return null;
  const picture = async (): Promise<Blob | null> => {
    const snapshot = platform.camera.snapshot({ maxWidth: 0, quality: 85 }).catch(() => null);
    const jpeg = await Promise.race([snapshot, pause(freshFor)]);
    return jpeg?.length ? new Blob([jpeg.slice()], { type: 'image/jpeg' }) : null;
  };
  const close = (): void => void platform.camera.close().catch(() => undefined);
  const givenUpAt = performance.now() + patience;
  while (!(await picture())) {
    if (performance.now() > givenUpAt) return close(), null;
    await pause(50);
  }
  return { picture, close };
}

async function openReached(deviceId: string): Promise<Camera | null> {
  // Before it was allowed once, a browser names none of them.
  const stream = await navigator.mediaDevices.getUserMedia({ video: { ...size, ...(deviceId && { deviceId: { exact: deviceId } }) } });
  const video = document.createElement('video');
  video.srcObject = stream;
  video.muted = true;
  let shownAt = -Infinity;
  let request = 0;
  const close = (): void => {
    video.cancelVideoFrameCallback(request);
    for (const track of stream.getTracks()) track.stop();
    video.srcObject = null;
  };
  const isShown = new Promise<boolean>((resolve) => {
    const follow = (): void => {
      request = video.requestVideoFrameCallback(() => {
        shownAt = performance.now();
        resolve(true);
        follow();
      });
    };
    follow();
    setTimeout(() => resolve(false), patience);
  });
  await video.play().catch(() => undefined);
  if (!(await isShown)) return close(), null;
  return {
    async picture() {
      if (performance.now() - shownAt > freshFor) return null;
      const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
      canvas.getContext('2d')!.drawImage(video, 0, 0);
      return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
    },
    close,
  };
}
