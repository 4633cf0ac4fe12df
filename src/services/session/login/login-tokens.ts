import type { DatabaseConnection } from '../../../database/connection';
import { platform } from '../../../platform';

type TokenName = 'auth_token' | 'refresh_token';
type FileOfMerchant = Pick<DatabaseConnection, 'file'>;

/** Each merchant has tokens of its own, like each has a database file. */
const placeOf = (name: TokenName, { file }: FileOfMerchant): string => `${name}/${file}`;

export async function readToken(connection: DatabaseConnection, name: TokenName): Promise<string | null> {
  return (await platform.secrets.get(placeOf(name, connection))) ?? (await takeOver(connection, name));
}

export async function saveTokens(connection: DatabaseConnection, tokens: Partial<Record<TokenName, string>>): Promise<void> {
  for (const [name, token] of Object.entries(tokens) as [TokenName, string][]) {
    if (token) await platform.secrets.set(placeOf(name, connection), token);
  }
  await removeClearTokens(connection);
}

export async function removeTokens(connection: DatabaseConnection): Promise<void> {
  await removeClearTokens(connection);
  await forgetTokens(connection);
}

/** For a file that need not be open, because it goes away. */
export async function forgetTokens(owner: FileOfMerchant): Promise<void> {
  await platform.secrets.remove(placeOf('auth_token', owner));
  await platform.secrets.remove(placeOf('refresh_token', owner));
}

/** Earlier versions of the till kept the tokens in the clear, among the settings. */
async function takeOver(connection: DatabaseConnection, name: TokenName): Promise<string | null> {
  const [clear] = await connection.query<{ value: string }>('SELECT value FROM app_settings WHERE "key" = ?', [name]);
  if (!clear) return null;
  if (clear.value) await platform.secrets.set(placeOf(name, connection), clear.value);
  await connection.delete('app_settings', '"key" = ?', [name]);
  return clear.value;
}

const removeClearTokens = (connection: DatabaseConnection): Promise<number> => connection.delete('app_settings', `"key" IN ('auth_token', 'refresh_token')`);
