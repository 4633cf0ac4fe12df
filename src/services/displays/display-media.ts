import { database } from '../../database/database-helper';
import { S } from '../../l10n/localization-service';
import { readList } from '../../models/read-json';
import { SecondaryScreenMedia } from '../../models/secondary-screen-media';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { errorText } from '../../utils/error-text';
import { objectOf, parseJson } from '../../utils/json';
import { saveSettings, setting } from '../shell/stored-settings';
import { callServer, type ServerAnswer, type ServerRequest } from '../sync/server-client';
import { uploadToStorage } from '../sync/object-storage';

/** What is shown between sales. The server keeps the list for all tills of a merchant, each till a copy for starts without it. */
export const storedMedia = (): SecondaryScreenMedia[] => readList(parseJson(setting('secondary_screen_media_list')), SecondaryScreenMedia.fromJson, '副屏素材');

const ask = (merchant_id: string, action: string, request: Partial<ServerRequest> = {}): Promise<ServerAnswer> =>
  callServer({ path: '/backend/merchant-backend/api/secondary-screen-api.php', query: { action, merchant_id }, keepsLogin: true, ...request });

/** Throws, with words for the user, where the server has not done it. */
async function command(merchant: string, action: string, body: object): Promise<void> {
  const { verdict, message } = await ask(merchant, action, { method: 'POST', body });
  if (verdict !== 'accepted') throw new Error(message || S('common.operation_failed'));
}

function currentMerchant(): string {
  const merchant = database().currentMerchantIdStr;
  if (merchant === null) throw new Error(S('common.operation_failed'));
  return merchant;
}

/** What another merchant has left here is not theirs to show. */
export async function keepToMerchant(): Promise<void> {
  const merchant = currentMerchant();
  if (setting('secondary_screen_merchant') === merchant) return;
  await saveSettings({ secondary_screen_merchant: merchant, secondary_screen_media_list: '[]', secondary_screen_member_qrcode_url: '' });
}

/** Fetches the list. Throws where the server does not give it; the one that is known stays. */
export async function refreshMedia(): Promise<void> {
  const merchant = currentMerchant();
  const { verdict, body, message } = await ask(merchant, 'list');
  if (verdict !== 'accepted') throw new Error(message || S('common.load_failed'));
  const media = readList(objectOf(body.data)?.list, SecondaryScreenMedia.fromJson, '副屏素材');
  // The answer may come when another merchant works here.
  if (setting('secondary_screen_merchant') === merchant) await saveSettings({ secondary_screen_media_list: JSON.stringify(media.map(SecondaryScreenMedia.toJson)) });
}

/** The same for whoever has nobody to tell. */
export const followMedia = (): Promise<void> => refreshMedia().catch((error: unknown) => debugLog(`⚠️ 加载副屏素材失败: ${errorText(error)}`));

/** Puts a file where all tills find it, and on their list. */
export async function addMedia(file: File, onProgress: (share: number) => void): Promise<void> {
  const merchant = currentMerchant();
  const { url, key, extension } = await uploadToStorage(file, `secondary_screen/${merchant}`, onProgress);
  await command(merchant, 'add', { url, oss_key: key, type: ['mp4', 'mov'].includes(extension) ? 'video' : 'image' });
  await refreshMedia();
}

/** By its number, since the list may have changed; then what the server has is shown. */
export async function removeMedia(id: number): Promise<void> {
  await command(currentMerchant(), 'delete', { id });
  await refreshMedia();
}

/** Finds the code by which customers become members; where the server names none, the picture that it keeps of it. */
export async function findMemberCode(): Promise<void> {
  const merchant = currentMerchant();
  const { verdict, status, body } = await callServer({ path: '/backend/merchant-backend/api/miniprogram.php', query: { action: 'qrcode', merchant_id: merchant }, keepsLogin: true });
  if (status === 0 || setting('secondary_screen_merchant') !== merchant) return;
  const code = verdict === 'accepted' ? objectOf(body.data)?.qrcode : null;
  const url = typeof code === 'string' && code ? code : `${platform.serverBase}/uploads/qrcodes/cache_${merchant}.png`;
  await saveSettings({ secondary_screen_member_qrcode_url: url });
}
