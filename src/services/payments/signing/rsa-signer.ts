import { fromBase64, toBase64 } from '../../../utils/base64';
import { debugLog } from '../../../utils/debug-logger';
import { derTag, readSequence, writeDer } from './der';

const markers = /-----(BEGIN|END) (RSA )?PRIVATE KEY-----/g;

/** Version 0, and the name of RSA: what a key needs around it to be read. */
const rsaHeading = Uint8Array.of(0x02, 0x01, 0x00, 0x30, 0x0d, 0x06, 0x09, 0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 0x01, 0x01, 0x01, 0x05, 0x00);

export const RsaSigner = {
  /** The signature by PKCS#1 v1.5 in Base64. The key comes with its marker lines or without, as PKCS#1 or PKCS#8. */
  async sign(content: string, privateKey: string, hash: 'SHA-1' | 'SHA-256' = 'SHA-1'): Promise<string> {
    try {
      const name = 'RSASSA-PKCS1-v1_5';
      const key = await crypto.subtle.importKey('pkcs8', writeDer(derTag.sequence, rsaHeading, writeDer(derTag.octets, pkcs1KeyOf(privateKey))), { name, hash }, false, ['sign']);
      return toBase64(new Uint8Array(await crypto.subtle.sign(name, key, new TextEncoder().encode(content))));
    } catch (error) {
      debugLog(`❌ RSA签名失败: ${String(error)}`);
      throw error;
    }
  },
};

function pkcs1KeyOf(text: string): Uint8Array<ArrayBuffer> {
  const bytes = fromBase64(text.replace(markers, '').replace(/[\n\r ]/g, ''));
  const elements = readSequence(bytes);
  if (elements.length === 9) return bytes;
  if (elements.length !== 3) throw new Error(`不支持的私钥格式，元素数量: ${elements.length}`);
  return elements[2]!.content;
}
