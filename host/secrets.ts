/*
 * Keeps secrets encrypted in a JSON file, with their key in a file of its own, and moves certain
 * values there that were typed among the settings. Reading, setting and removing take turns,
 * because a change reads the whole file and writes it back. An entry is nonce, tag and text, each
 * in base64 and joined by dots; set and get must agree on this order.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { PreferencesPlatform } from '../src/platform/preferences';
import type { SecretsPlatform } from '../src/platform/secrets';
import { Turns } from '../src/utils/turns';
import { absent, replaceFile } from './files';

const typedAsSettings = ['object_storage', 'pexels_api_key'];

/** Whoever sets the till up types these where its settings are, which anybody may read who helps with them: they don't stay there. */
export async function hideTypedSecrets(preferences: PreferencesPlatform, secrets: SecretsPlatform): Promise<void> {
  const stored = await preferences.load();
  const typed = typedAsSettings.filter((key) => stored[key]);
  for (const key of typed) {
    // For an entry with a kind, this takes the value inside. A bare string such as 'open' has no
    // value field, so the default takes the string itself.
    const { value = stored[key] }: { value?: unknown } = stored[key]!;
    await secrets.set(key, typeof value === 'string' ? value : JSON.stringify(value));
  }
  if (typed.length === 0) return;
  // Reached only when all of them are stored as secrets; if storing fails, the settings still have
  // them.
  const removal = Object.fromEntries(typed.map((key) => [key, null]));
  await preferences.write(removal);
  // The copy that is kept of the file before still has them.
  await preferences.write(removal);
}

/** AES-256-GCM over each value, under a key that only this user of this machine can read. */
export class SecretsHost implements SecretsPlatform {
  private key: Buffer | undefined;
  private readonly turns = new Turns();

  constructor(
    private readonly path: string,
    private readonly keyPath: string,
  ) {}

  get(key: string): Promise<string | null> {
    return this.turns.take(async () => {
      const sealed = (await this.read())[key];
      if (!sealed) return null;
      try {
        const [nonce, tag, text] = sealed.split('.').map((part) => Buffer.from(part, 'base64'));
        // The name is authenticated along with the text, so an entry that was moved to another
        // name does not open.
        const cipher = createDecipheriv('aes-256-gcm', await this.secretKey(), nonce!).setAAD(Buffer.from(key)).setAuthTag(tag!);
        // The tag is checked by final, which throws if key, name or text do not fit; nothing of
        // the text is returned then.
        return Buffer.concat([cipher.update(text!), cipher.final()]).toString('utf8');
      } catch {
        console.log(`⚠️ a stored secret cannot be read and counts as absent: ${key}`);
        return null;
      }
    });
  }

  set(key: string, value: string): Promise<void> {
    return this.turns.take(async () => {
      // GCM must not see a nonce twice under one key, so even the same value gets a new one each
      // time.
      const nonce = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', await this.secretKey(), nonce).setAAD(Buffer.from(key));
      const text = Buffer.concat([cipher.update(value, 'utf8'), cipher.final()]);
      const sealed = [nonce, cipher.getAuthTag(), text].map((part) => part.toString('base64')).join('.');
      await this.write({ ...(await this.read()), [key]: sealed });
    });
  }

  remove(key: string): Promise<void> {
    return this.turns.take(async () => {
      const { [key]: removed, ...rest } = await this.read();
      if (removed !== undefined) await this.write(rest);
    });
  }

  private async read(): Promise<Record<string, string>> {
    const text = await readFile(this.path, 'utf8').catch(absent('{}'));
    try {
      // Text such as null is valid JSON too; this makes an empty object of it, so that lookups
      // work.
      return Object.assign({}, JSON.parse(text));
    } catch {
      console.log('⚠️ the stored secrets are damaged and count as absent');
      return {};
    }
  }

  private write(secrets: Record<string, string>): Promise<void> {
    return replaceFile(this.path, JSON.stringify(secrets));
  }

  private async secretKey(): Promise<Buffer> {
    // Called only within a turn, so two first uses cannot each make a key.
    return (this.key ??= await this.loadKey());
  }

  private async loadKey(): Promise<Buffer> {
    const stored = await readFile(this.keyPath).catch(absent(null));
    // AES-256 needs exactly 32 bytes. With a file of another length a new key is made, and entries
    // sealed under an earlier key then count as absent.
    if (stored?.length === 32) return stored;
    const key = randomBytes(32);
    // Stored before its first use, so that no secret is sealed under a key that the disk doesn't
    // have. The mode lets only the owner read and write it.
    await replaceFile(this.keyPath, key, 0o600);
    return key;
  }
}
