/*
 * Keeps the pictures that a shop shows and a small object store for what is uploaded. A signed PUT
 * under /storage/ is checked, kept as base64 under its key and read back by a GET on the same
 * path, while add and list deal with references to media and not with their bytes. connectStorage
 * and the signature check share one storage constant, so the settings handed out and the key
 * expected agree. Stored files belong to the back-end as a whole, the media list to a single shop.
 */
import { createHmac } from 'node:crypto';
import type { SecretsPlatform } from '../../src/platform/secrets';
import type { Shop } from '../backend';
import { type Call, Refusal, type Routes } from '../call';
import type { Fields, Row } from '../records';

const script = '/backend/merchant-backend/api/secondary-screen-api.php';
const storage = { bucket: 'demo-media', keyId: 'demo-till', keySecret: 'demo-secret' };

/** Gives the till the demo shop's storage for what it uploads, unless it has one of its own. */
export async function connectStorage(address: string, secrets: SecretsPlatform): Promise<void> {
  const stored = JSON.parse((await secrets.get('object_storage')) ?? '{}') as Partial<typeof storage>;
  // A bucket of another name is a storage of the installation's own and is left alone. With the
  // demo bucket the settings are written anew, because the endpoint depends on the address passed
  // in.
  if (stored.bucket && stored.bucket !== storage.bucket) return;
  await secrets.set('object_storage', JSON.stringify({ ...storage, endpoint: `${address}/storage` }));
}

/** Drawn here, so that the shop has something to show from the start. */
const adverts = [
  { title: '今日鲜果', text: '苹果 ¥5.98 / 斤', from: '#f6d365', to: '#fda085' },
  { title: '会员日', text: '每周三 会员全场 9 折', from: '#84fab0', to: '#1ba6b2' },
  { title: '清晨直送', text: '蔬菜每天六点到店', from: '#a1c4fd', to: '#5b6ee1' },
];

function advert({ title, text, from, to }: (typeof adverts)[number]): string {
  const words = `<g font-family="sans-serif" text-anchor="middle" fill="#fff"><text x="800" y="440" font-size="170" font-weight="700">${title}</text><text x="800" y="600" font-size="80">${text}</text></g>`;
  const ground = `<linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1600 1000">${ground}<rect width="1600" height="1000" fill="url(#g)"/>${words}</svg>`;
}

function mediaOf(shop: Shop): Row[] {
  const media = shop.records('display_media');
  // The marker in display_settings, not an empty media list, tells that the adverts were added.
  // Without it, deleting the last medium would bring all three back.
  if (!shop.records('display_settings').size) {
    shop.records('display_settings').add({ drawn: true });
    for (const index of adverts.keys()) media.add({ path: `/adverts/${index}.svg`, type: 'image' });
  }
  return media.all();
}

/** As the storage of a cloud does, which lets in whoever has signed with the installation's key. */
function keepFile({ backend, headers, files: [file], path }: Call): Fields {
  const key = path.replace('/storage/', '');
  // The signer must build these five parts in the same order, joined by newlines, so content type
  // and date have to be the very headers sent.
  const signed = ['PUT', '', headers['content-type'], headers.date, `/${storage.bucket}/${key}`].join('\n');
  const signature = createHmac('sha1', storage.keySecret).update(signed).digest('base64');
  if (!file || headers.authorization !== `OSS ${storage.keyId}:${signature}`) throw new Refusal(403, 'SignatureDoesNotMatch');
  backend.records('stored_files').add({ key, content: file.content.toString('base64'), type: headers['content-type'] });
  return {};
}

export const displayMediaRoutes: Routes = {
  [`GET ${script} list`]: {
    answer: ({ shop, origin }) => ({
      success: true,
      data: { list: mediaOf(shop).map(({ id, url, path, type }, sort_order) => ({ id, url: url ?? `${origin}${String(path)}`, type, sort_order })) },
    }),
  },
  [`POST ${script} add`]: {
    answer({ shop, body: { url, oss_key, type } }) {
      // Puts the adverts in before the first upload. Otherwise they would follow it at the next
      // list, where the position becomes sort_order.
      mediaOf(shop);
      shop.records('display_media').add({ url, oss_key, type });
      return { success: true, message: '添加成功' };
    },
  },
  [`POST ${script} delete`]: {
    answer({ shop, body }) {
      const medium = shop.records('display_media').get(Number(body.id));
      if (medium) shop.records('display_media').remove(medium);
      return medium ? { success: true, message: '删除成功' } : { success: false, message: '素材不存在' };
    },
  },
  'GET /adverts/*': { open: true, answer: ({ name }) => ({ content: Buffer.from(advert(adverts[Number.parseInt(name, 10)] ?? adverts[0]!)), type: 'image/svg+xml' }) },
  'PUT /storage/*': { open: true, answer: keepFile },
  'GET /storage/*': {
    open: true,
    answer({ backend, path }) {
      const file = backend.records('stored_files').find({ key: path.replace('/storage/', '') });
      if (!file) throw new Refusal(404, 'NoSuchKey');
      return { content: Buffer.from(String(file.content), 'base64'), type: String(file.type) };
    },
  },
  'GET /backend/merchant-backend/api/miniprogram.php qrcode': { answer: ({ shop, origin }) => ({ success: true, data: { qrcode: `${origin}/join/${shop.id}` } }) },
};
