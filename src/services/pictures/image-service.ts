import { md5 } from '@noble/hashes/legacy.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { debugLog } from '../../utils/debug-logger';
import { exchange } from '../../utils/http';
import { fetchPicture, pickPicture, shrinkPicture } from './picture-file';

/** One hit of the stock-photo search. */
export interface PexelsImage {
  id: number;
  /** The address of the picture to keep. */
  large: string;
  /** The address of the picture to show among the hits. */
  small: string;
}

/** Where the key of the stock-photo service lies among the till's secrets. */
export const pexelsKey = 'pexels_api_key';
/** The preference that names another address of the stock-photo service. */
export const pexelsAddress = 'pexels_api_base';

const folder = `${folders.documents}/product_images`;

/** Makes the pictures of products: files of their own in the documents folder. */
export class ImageService {
  /** Whether the installation may ask the stock-photo service. */
  isSetUp = async (): Promise<boolean> => Boolean(await platform.secrets.get(pexelsKey));

  /** Empty when nothing was found, or nothing could be asked. */
  async searchPexelsImages(text: string): Promise<PexelsImage[]> {
    try {
      const key = await platform.secrets.get(pexelsKey);
      if (!key) throw new Error('没有设置 API 密钥');
      const base = platform.preferences.getString(pexelsAddress) ?? 'https://api.pexels.com/v1';
      const answer = await exchange('GET', `${base}/search`, { query: { query: text, per_page: 20, locale: 'zh-CN' }, headers: { authorization: key } });
      if (answer.status !== 200) {
        debugLog(`⚠️ Pexels API请求失败: ${answer.status}`);
        return [];
      }
      const { photos = [] } = JSON.parse(answer.text) as { photos?: unknown[] };
      return photos.map(pexelsImage);
    } catch (error) {
      debugLog(`⚠️ 搜索Pexels图片失败: ${error}`);
      return [];
    }
  }

  /** Lets the user choose a picture and keeps a small copy of it; null when none was chosen or kept. */
  async pickAndSaveLocalImage(productName: string | null, pick = pickPicture, shrink = shrinkPicture): Promise<string | null> {
    try {
      const picture = await pick();
      if (!picture) return null;
      const extension = /\.[\w-]+$/.exec(picture.name)?.[0].toLowerCase() ?? '.jpg';
      const path = `${folder}/${randomDigits()}${namePart(productName)}${extension}`;
      const small = await shrink(picture);
      await platform.files.writeBytes(path, new Uint8Array(await small.arrayBuffer()));
      return path;
    } catch (error) {
      debugLog(`⚠️ 选择图片失败: ${error}`);
      return null;
    }
  }

  /** Keeps the picture of an address for a product; the same picture is not fetched twice for it. */
  async downloadAndSaveImage(url: string, productName: string): Promise<string | null> {
    try {
      const path = `${folder}/${digitsOf(url)}${namePart(productName)}${url.includes('.png') ? '.png' : '.jpg'}`;
      if (await platform.files.status(path)) return path;
      const status = await fetchPicture(url, path);
      if (status === 200) return path;
      debugLog(`⚠️ 下载图片失败: ${status}`);
    } catch (error) {
      debugLog(`⚠️ 下载图片失败: ${error}`);
    }
    return null;
  }
}

function pexelsImage(photo: unknown): PexelsImage {
  const { id, src } = photo as { id: unknown; src: Record<string, unknown> };
  const large = src['large'] ?? src['original'];
  const small = src['small'] ?? src['tiny'];
  if (!Number.isInteger(id) || typeof large !== 'string' || typeof small !== 'string') throw new Error('无法识别的图片记录');
  return { id: id as number, large, small };
}

const namePart = (productName: string | null): string => (productName || 'product').replace(/[^\u4E00-\u9FA5A-Za-z0-9]/g, '');

const randomDigits = (): string => Array.from({ length: 8 }, () => Math.floor(Math.random() * 10)).join('');

/** Eight digits that stay the same for one address. */
const digitsOf = (url: string): string => md5(utf8ToBytes(url)).slice(0, 8).map((byte) => byte % 10).join('');
