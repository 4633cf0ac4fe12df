/** Short texts that must not lie on the disk in the clear: tokens, passwords, keys. */
export interface SecretsPlatform {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}
