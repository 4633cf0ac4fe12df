import { md5 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { toBase64 } from '../../../utils/base64';

/** In lower-case hexadecimal digits. */
export const md5Hex = (text: string): string => bytesToHex(md5(utf8ToBytes(text)));

export const digestBase64 = (text: string, kind: 'MD5' | 'SHA-256'): string => toBase64((kind === 'MD5' ? md5 : sha256)(utf8ToBytes(text)));

/** The fields by name, without those that are empty: name=value&name=value. Nested values are written as JSON. */
export function signedText(fields: Readonly<Record<string, unknown>>, leftOut: readonly string[] = ['sign']): string {
  const written = Object.entries(fields).filter(([name, value]) => value !== null && value !== undefined && value !== '' && !leftOut.includes(name));
  return written
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => `${name}=${typeof value === 'object' ? JSON.stringify(value) : String(value)}`)
    .join('&');
}
