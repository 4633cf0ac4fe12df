import { platform } from '../../platform';
import type { HttpTimeouts } from '../../platform/http';
import { debugLog } from '../../utils/debug-logger';

/** Lets the user choose a picture of the machine; null when none was chosen. */
export function pickPicture(): Promise<File | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  return new Promise((resolve) => {
    input.addEventListener('cancel', () => resolve(null));
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null));
    input.click();
  });
}

/** A JPEG of at most 800 pixels a side, made beside the page's own work; what is no picture stays as it is. */
export function shrinkPicture(picture: Blob): Promise<Blob> {
  return new Promise((resolve) => {
    const worker = new Worker(new URL('shrink-worker.ts', import.meta.url), { type: 'module' });
    const end = (small: Blob | null, reason: string) => {
      worker.terminate();
      if (!small) debugLog(`⚠️ 图片缩略失败: ${reason}`);
      resolve(small ?? picture);
    };
    worker.addEventListener('message', ({ data }: MessageEvent<Blob | string>) => (data instanceof Blob ? end(data, '') : end(null, data)));
    worker.addEventListener('error', ({ message }) => end(null, message));
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker has none
    worker.postMessage(picture);
  });
}

/** Bytes; no camera's picture is larger, and a packed answer can unpack to more than the disk has. */
const largestPicture = 30_000_000;

/** Brings the picture of an address to a path, where it then stands if the answer is 200. */
export async function fetchPicture(url: string, path: string, timeouts?: Partial<HttpTimeouts>): Promise<number> {
  const { status, headers } = await platform.http.request({ method: 'GET', url, saveTo: path, limit: largestPicture, timeouts });
  // A network that wants a login, or a payment, answers for the server with a page of its own.
  const isPage = status === 200 && headers['content-type']?.startsWith('text/');
  if (status !== 200 || isPage) await platform.files.remove(path);
  if (isPage) throw new Error('a page in place of a picture');
  return status;
}
