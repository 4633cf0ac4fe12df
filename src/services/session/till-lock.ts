import { lastMerchantKey } from '../../database/database-helper';
import { platform } from '../../platform';
import { folders } from '../../platform/files';

/** There only while the till is open: to lock it a file is removed, which a full disk allows. */
const openTill = `${folders.support}/till_is_open`;

/** Whether nobody has logged in since the till was locked: a restart does not open it. Where nobody has ever worked nothing is locked. */
export const isTillLocked = async (): Promise<boolean> => platform.preferences.has(lastMerchantKey) && !(await platform.files.status(openTill));

export const rememberLock = (locked: boolean): Promise<void> => (locked ? platform.files.remove(openTill) : platform.files.writeText(openTill, ''));
