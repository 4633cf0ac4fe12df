import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { observable } from 'mobx';
import { platform } from '../../platform';
import { fileUrl, folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { Turns } from '../../utils/turns';
import { fetchPicture, shrinkPicture } from './picture-file';

const folder = `${folders.documents}/images`;
const retryAfter = 5 * 60_000;
const downloadsAtOnce = 6;
/** Bytes above which a picture is kept as a small copy: decoding large ones holds up a grid that is being scrolled. */
const largestKept = 100_000;
/** A file of a few kilobytes can unpack to more than the memory of a small till: each pixel takes 4 bytes. */
const mostPixels = 50_000_000;

/** Keeps a local copy of each picture that a record names by its address, so that it shows at once, and without a network. */
export class ImageCacheService {
  /** By address: where its copy lies, or null when none could be had. */
  private readonly copies = observable.map<string, string | null>(undefined, { deep: false });
  /** By address, for those that failed: when it may be asked for again. */
  private readonly retryAt = new Map<string, number>();
  private readonly pending = new Map<string, Promise<string | null>>();
  private readonly reported = new Set<string>();
  private initialized = false;
  private downloads = 0;
  private readonly waiting: (() => void)[] = [];

  async initialize(): Promise<void> {
    if (this.initialized) return;
    try {
      await platform.files.makeFolder(folder);
      this.initialized = true;
    } catch (error) {
      debugLog(`❌ 图片缓存服务初始化失败: ${error}`);
      throw error;
    }
  }

  /** What can be shown of a picture right now: its path, null when there is nothing, undefined when it has yet to be asked for. */
  known(reference: string): string | null | undefined {
    if (!reference) return null;
    if (!isAddress(reference)) return reference;
    const copy = this.copies.get(reference);
    return copy === null && Date.now() >= this.retryAt.get(reference)! ? undefined : copy;
  }

  /** The local copy of the picture, fetched when there is none; a local path is its own answer. */
  async getImagePath(text: string): Promise<string | null> {
    const reference = text.trim();
    const known = this.known(reference);
    if (known !== undefined) return known;
    const running = this.pending.get(reference);
    if (running) return running;
    const fetching = this.fetch(reference).finally(() => this.pending.delete(reference));
    this.pending.set(reference, fetching);
    return fetching;
  }

  /** For a view that could not draw the file: once for each, however many views meet it. */
  reportBroken(path: string): void {
    if (this.reported.has(path)) return;
    this.reported.add(path);
    debugLog(`⚠️ 加载本地图片失败: ${path}`);
  }

  private async fetch(url: string): Promise<string | null> {
    this.copies.delete(url);
    const path = `${folder}/${cacheFileName(url)}`;
    try {
      await this.initialize();
      const isThere = (await platform.files.status(path)) ? await removeHuge(path) : await this.inTurn(() => download(url, path));
      if (isThere) return this.remember(url, path);
      this.retryAt.set(url, Infinity);
    } catch {
      // Nobody answered: that says nothing about the picture.
      this.retryAt.set(url, Date.now() + retryAfter);
    }
    return this.remember(url, null);
  }

  private remember(url: string, copy: string | null): string | null {
    this.copies.set(url, copy);
    return copy;
  }

  /** Few at once, so that sales keep their share of the line; the latest first, since that is what is on screen. */
  private async inTurn<T>(work: () => Promise<T>): Promise<T> {
    if (this.downloads < downloadsAtOnce) this.downloads += 1;
    else await new Promise<void>((go) => this.waiting.push(go));
    try {
      return await work();
    } finally {
      const next = this.waiting.pop();
      if (next) next();
      else this.downloads -= 1;
    }
  }
}

const isAddress = (reference: string): boolean => /^https?:\/\//.test(reference);

function cacheFileName(url: string): string {
  const extension = /\.[\w-]+$/.exec(url.split(/[?#]/)[0]!.split('/').slice(3).at(-1) ?? '')?.[0] ?? '.jpg';
  return bytesToHex(md5(utf8ToBytes(url))) + extension;
}

/** False when the server refuses the picture, or it is too large to be shown. */
async function download(url: string, path: string): Promise<boolean> {
  if ((await fetchPicture(url, path, { send: 10_000, receive: 15_000 })) !== 200) return false;
  if (!(await removeHuge(path))) return false;
  const { size } = (await platform.files.status(path))!;
  if (size > largestKept) await shrinkFile(path);
  return true;
}

/** Answers whether it may stay. Only its head is read for that: a picture is not unpacked until it is drawn. */
async function removeHuge(path: string): Promise<boolean> {
  const picture = new Image();
  await new Promise((resolve) => {
    picture.onload = picture.onerror = resolve;
    picture.src = fileUrl(path);
  });
  const { naturalWidth: width, naturalHeight: height } = picture;
  if (width * height <= mostPixels) return true;
  debugLog(`⚠️ 图片尺寸过大，不予显示: ${path} ${width}×${height}`);
  await platform.files.remove(path);
  return false;
}

/** One after another: unpacked, several large ones are more than a small till has room for. */
const shrinking = new Turns();

async function shrinkFile(path: string): Promise<void> {
  const picture = await (await fetch(fileUrl(path))).blob();
  const small = await shrinking.take(() => shrinkPicture(picture));
  if (small !== picture) await platform.files.writeBytes(path, new Uint8Array(await small.arrayBuffer()));
}
