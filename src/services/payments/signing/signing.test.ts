/*
 * Checks both signers against something other than themselves: RSA signatures against Node's own
 * crypto with a fresh key, SM2 and SM3 against fixed vectors. Both tests also feed the key
 * encodings that the signers accept, and input that they must refuse.
 */
import { generateKeyPairSync, verify } from 'node:crypto';
import { sm2, sm3 } from 'sm-crypto-v2';
import { expect, test } from 'vitest';
import { RsaSigner } from './rsa-signer';
import { Sm2Signer } from './sm2-signer';

const base64 = (hex: string): string => Buffer.from(hex, 'hex').toString('base64');
const pem = (label: string, body: string): string => `-----BEGIN ${label}-----\n${body.match(/.{1,64}/g)!.join('\n')}\n-----END ${label}-----\n`;

test('an RSA key signs alike in every form in which it comes', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const forms = (['pkcs1', 'pkcs8'] as const).flatMap((type) => {
    const text = String(privateKey.export({ type, format: 'pem' }));
    // With line feeds, with CRLF, and as bare Base64: three texts for each of two encodings, six
    // in all.
    return [text, text.replaceAll('\n', '\r\n'), text.replace(/-.*-|\n/g, '')];
  });
  for (const [hash, name] of [['SHA-1', 'sha1'], ['SHA-256', 'sha256']] as const) {
    const signatures = new Set(await Promise.all(forms.map((key) => RsaSigner.sign('金额=1.00', key, hash))));
    // PKCS#1 v1.5 padding has no randomness, so one key and text give one signature.
    expect(signatures.size).toBe(1);
    expect(verify(name, Buffer.from('金额=1.00'), publicKey, Buffer.from([...signatures][0]!, 'base64'))).toBe(true);
  }
  // A public key holds just modulus and exponent, hence the 2 in the message.
  const publicText = String(publicKey.export({ type: 'pkcs1', format: 'der' }).toString('base64'));
  await expect(RsaSigner.sign('abc', publicText)).rejects.toThrow('不支持的私钥格式，元素数量: 2');
  await expect(RsaSigner.sign('abc', 'nonsense!')).rejects.toThrow();
});

/** The example of GM/T 0003.5, annex A. */
const example = {
  message: 'message digest',
  d: '3945208f7b2144b13f36e38ac6d39f95889393692860b51a42fb81ef4df7c5b8',
  x: '09f9df311e5421a150dd7d161e4bc5c672179fad1833fc076bb08ff356f35020',
  y: 'ccea490ce26775a52dc6ea718cc1aa600aed05fbf35e084a6632f6072da9ad13',
  r: 'f5a03b0648d2c4630eeac513e1bb81a15944da3827d5b74143ac7eaceee720b3',
  s: 'b1b6aa29df212fd8763182bc0d421ca1bb9038fd1f7f42d4840b69c485bbc1aa',
};

test('SM2 and SM3 agree with their published examples', () => {
  expect(sm3('abc')).toBe('66c7f0f462eeedd9d1f2d46bdc10e4e24167c4875cf2f7a2297da02b8f4ba8e0');
  const { message, d, x, y, r, s } = example;
  expect(sm2.getPublicKeyFromPrivateKey(d)).toBe(`04${x}${y}`);
  // Both numbers begin with a byte above 7f, so DER puts 00 before them: 33 bytes each, and 2 × 35
  // = 70 = 0x46.
  const signature = base64(`3046022100${r}022100${s}`);
  const point = base64(`04${x}${y}`);
  // Here the point starts at byte 26 of 91, the last place where 65 bytes still fit.
  const spki = pem('PUBLIC KEY', base64(`3059301306072a8648ce3d020106082a811ccf5501822d03420004${x}${y}`));
  expect([point, spki].map((key) => Sm2Signer.verify(message, signature, key))).toEqual([true, true]);
  // In turn: r in place of s, a zero r, no DER around the numbers, and unreadable text. Each must
  // give false, not an exception.
  for (const forged of [base64(`3046022100${r}022100${r}`), base64(`30250201000220${s}`), base64(r + s), 'no base64!', '']) expect(Sm2Signer.verify(message, forged, point), forged).toBe(false);
  expect(Sm2Signer.verify('another message', signature, point)).toBe(false);

  // The second wraps the first. Its outer octets are marked 04 27, so the search for 04 20 passes
  // them and finds the key inside.
  const forms = [`30250201010420${d}`, `3041020100301306072a8648ce3d020106082a811ccf5501822d042730250201010420${d}`].map(base64);
  // SM2 draws a random number for each signature, so the results are verified, not compared.
  for (const key of [...forms, pem('EC PRIVATE KEY', forms[0]!)]) expect(Sm2Signer.verify('金额', Sm2Signer.sign('金额', key), point)).toBe(true);
  expect(() => Sm2Signer.sign('abc', base64(d))).toThrow('无法解析私钥格式');
});
