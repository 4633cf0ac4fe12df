import { bytesToHex } from '@noble/hashes/utils.js';
import { sm2 } from 'sm-crypto-v2';
import { fromBase64, toBase64 } from '../../../utils/base64';
import { debugLog } from '../../../utils/debug-logger';
import { derTag, readSequence } from './der';

const hashed = { hash: true, der: false };

/** Signatures by SM2 over SM3 with the usual identity, as DER in Base64. Keys come as PEM or as its bare Base64. */
export const Sm2Signer = {
  /** The first signature of a run computes tables, for which no customer should wait. */
  prepare: (): void => void sm2.getPublicKeyFromPrivateKey('01'.padStart(64, '0')),

  sign(content: string, privateKey: string): string {
    try {
      return toBase64(sm2.hexToArray(sm2.doSignature(content, privateKeyOf(privateKey), { ...hashed, der: true })));
    } catch (error) {
      debugLog(`❌ SM2签名失败: ${String(error)}`);
      throw error;
    }
  },

  verify(content: string, signature: string, publicKey: string): boolean {
    try {
      return sm2.doVerifySignature(content, signatureOf(signature), publicKeyOf(publicKey), hashed);
    } catch (error) {
      debugLog(`❌ SM2验签失败: ${String(error)}`);
      return false;
    }
  },
};

const bytesOf = (key: string): Uint8Array<ArrayBuffer> => fromBase64(key.replace(/-----(BEGIN|END) [^-]+-----/g, '').replace(/\s/g, ''));

/** The first 32 octets that are marked as such, whatever is around them. */
function privateKeyOf(text: string): string {
  const bytes = bytesOf(text);
  const at = bytes.findIndex((byte, index) => byte === 0x04 && bytes[index + 1] === 0x20 && index + 34 <= bytes.length);
  if (at < 0) throw new Error('无法解析私钥格式');
  return bytesToHex(bytes.subarray(at + 2, at + 34));
}

/** The first point of the curve that is found in it. */
function publicKeyOf(text: string): string {
  const bytes = bytesOf(text);
  for (let at = 0; at < bytes.length - 64; at++) {
    const point = bytesToHex(bytes.subarray(at, at + 65));
    if (bytes[at] === 0x04 && isPoint(point)) return point;
  }
  throw new Error('无法解析公钥格式');
}

function isPoint(hex: string): boolean {
  try {
    return sm2.verifyPublicKey(hex);
  } catch {
    return false;
  }
}

/** Both numbers of the signature, in 32 bytes each. */
function signatureOf(text: string): string {
  const [r, s] = readSequence(fromBase64(text));
  if (r?.tag !== derTag.integer || s?.tag !== derTag.integer) throw new Error('无效的DER签名格式');
  return [r, s].map(({ content }) => bytesToHex(content).replace(/^0+/, '').padStart(64, '0')).join('');
}
