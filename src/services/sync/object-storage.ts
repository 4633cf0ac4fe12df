import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { platform } from '../../platform';
import { isPrivateLine } from '../../platform/http';
import { toBase64 } from '../../utils/base64';
import { objectOf, parseJson } from '../../utils/json';

/** Where the storage of an installation lies among the till's secrets: a JSON object with the four values below. */
const storageSecret = 'object_storage';

interface Storage {
  bucket: string;
  /** The host of its region; or an address, where the bucket has no host of its own. */
  endpoint: string;
  keyId: string;
  keySecret: string;
}

/** The installation has no storage: nothing can be sent. */
export class NoStorage extends Error {
  override name = 'NoStorage';
}

export interface StoredFile {
  url: string;
  key: string;
  /** In small letters, without its dot. */
  extension: string;
}

/** Milliseconds: a film takes long on a shop's line. */
const sendingTakes = 3_600_000;

const contentTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg', jpeg: 'image/jpeg', png: 'image/png', gif: 'image/gif', webp: 'image/webp',
  mp4: 'video/mp4', avi: 'video/x-msvideo', mov: 'video/quicktime', wmv: 'video/x-ms-wmv',
};

const extensionOf = (name: string): string => name.split('.').at(-1)!.toLowerCase();

/** By the ending of a file's name. */
export const contentTypeOf = (name: string): string => contentTypes[extensionOf(name)] ?? 'application/octet-stream';

/** Puts a file into the installation's bucket, under a name that no other has. Throws where it does not arrive. */
export async function uploadToStorage(file: File, folder: string, onProgress: (share: number) => void = () => undefined): Promise<StoredFile> {
  const storage = await readStorage();
  const extension = extensionOf(file.name);
  const key = `${folder}/${Date.now()}_${randomName()}.${extension}`;
  const url = `${addressOf(storage)}/${key}`;
  if (!isPrivateLine(new URL(url))) throw new Error(`object storage without encryption: ${url}`);
  const type = contentTypeOf(file.name);
  const date = new Date().toUTCString();
  const signature = signed(storage.keySecret, ['PUT', '', type, date, `/${storage.bucket}/${key}`]);
  const id = crypto.randomUUID();
  const stop = platform.on('http.progress', ({ id: request, direction, done, total }) => {
    if (request === id && direction === 'send' && total > 0) onProgress(done / total);
  });
  try {
    const { status } = await platform.http.request({
      method: 'PUT',
      url,
      id,
      headers: { Authorization: `OSS ${storage.keyId}:${signature}`, Date: date, 'Content-Type': type },
      body: new Uint8Array(await file.arrayBuffer()),
      timeouts: { send: sendingTakes },
    });
    if (status !== 200) throw new Error(`HTTP ${status}`);
    return { url, key, extension };
  } finally {
    stop();
  }
}

async function readStorage(): Promise<Storage> {
  const { bucket, endpoint, keyId, keySecret } = objectOf(parseJson((await platform.secrets.get(storageSecret)) ?? '')) ?? {};
  if (!bucket || !endpoint || !keyId || !keySecret) throw new NoStorage();
  return { bucket: String(bucket), endpoint: String(endpoint), keyId: String(keyId), keySecret: String(keySecret) };
}

const addressOf = ({ bucket, endpoint }: Storage): string => (endpoint.includes('://') ? endpoint : `https://${bucket}.${endpoint}`);

const signed = (secret: string, lines: readonly string[]): string => toBase64(hmac(sha1, utf8ToBytes(secret), utf8ToBytes(lines.join('\n'))));

/** Eight letters and digits. Bytes from 252 on would make the first four of them likelier. */
function randomName(): string {
  const letters = 'abcdefghijklmnopqrstuvwxyz0123456789';
  let name = '';
  while (name.length < 8) for (const byte of crypto.getRandomValues(new Uint8Array(16))) if (byte < 252 && name.length < 8) name += letters[byte % 36];
  return name;
}
