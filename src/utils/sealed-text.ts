import { platform } from '../platform';
import { fromBase64, toBase64 } from './base64';

const keyName = 'sealed_text_key';
const nonceLength = 12;

/** Hides texts that hold keys or passwords before they are stored; the key lies among the till's secrets. */
export class SealedText {
  private key: Promise<CryptoKey> | undefined;

  async seal(text: string): Promise<string> {
    const iv = crypto.getRandomValues(new Uint8Array(nonceLength));
    const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await this.loadKey(), new TextEncoder().encode(text));
    return `${toBase64(iv)}.${toBase64(new Uint8Array(sealed))}`;
  }

  /** Throws where the text was sealed with another key, or changed since. */
  async open(sealed: string): Promise<string> {
    const [iv, content] = sealed.split('.', 2).map(fromBase64);
    if (!iv || !content) throw new Error('not a sealed text');
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, await this.loadKey(), content));
  }

  private loadKey(): Promise<CryptoKey> {
    this.key ??= readKey().catch((error: unknown) => {
      this.key = undefined;
      throw error;
    });
    return this.key;
  }
}

async function readKey(): Promise<CryptoKey> {
  const stored = await platform.secrets.get(keyName);
  const key = stored ? fromBase64(stored) : crypto.getRandomValues(new Uint8Array(32));
  if (!stored) await platform.secrets.set(keyName, toBase64(key));
  return crypto.subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt', 'decrypt']);
}
