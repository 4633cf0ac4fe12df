import { fromBase64, toBase64 } from '../../../utils/base64';
import { sha256 } from '../../../utils/sha256';

/** Slow on purpose: who steals the file must pay this for every guess. Raising it upgrades stored digests as people log in. */
const iterations = 210_000;
const scheme = 'pbkdf2-sha512';

export async function digestPassword(password: string): Promise<string> {
  const salt = crypto.getRandomValues(new Uint8Array(16));
  return [scheme, iterations, toBase64(salt), await derive(password, salt, iterations)].join('$');
}

export async function matchesDigest(password: string, digest: string): Promise<boolean> {
  const [kind, rounds, salt, derived] = digest.split('$');
  if (kind === scheme) return derived === (await derive(password, fromBase64(salt!), Number(rounds)));
  // Tills stored the bare SHA-256 before.
  return digest === (await sha256(password));
}

/** Whether the digest is weaker than what `digestPassword` makes today. */
export const isOutdated = (digest: string): boolean => !digest.startsWith(`${scheme}$${iterations}$`);

async function derive(password: string, salt: Uint8Array<ArrayBuffer>, rounds: number): Promise<string> {
  const key = await crypto.subtle.importKey('raw', encoded(password), 'PBKDF2', false, ['deriveBits']);
  return toBase64(new Uint8Array(await crypto.subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-512', salt, iterations: rounds }, key, 512)));
}

const encoded = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);
