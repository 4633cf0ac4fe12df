import { lastMerchantKey } from '../../database/database-helper';
import { platform } from '../../platform';
import { folders } from '../../platform/files';
import { shared } from '../../utils/registry';
import { StorageService } from './storage-service';

/** There only while the till is open, and names for whom: to lock it a file is removed, which a full disk allows. */
const openTill = `${folders.support}/till_is_open`;

/**
 * Whether a restart must not open the till: nobody has logged in since it was locked, or somebody whom a full disk kept it
 * from storing, so that it would open for another. Where nobody has ever worked nothing is locked.
 */
export async function isTillLocked(): Promise<boolean> {
  if (!platform.preferences.has(lastMerchantKey)) return false;
  const openFor = await platform.files.readText(openTill).catch(() => null);
  return openFor === null || openFor !== (await shared(StorageService).getSetting('login_username'));
}

/** `account`: as the till stores it. */
export const rememberOpen = (account: string): Promise<void> => platform.files.writeText(openTill, account);

export const rememberLocked = (): Promise<void> => platform.files.remove(openTill);
