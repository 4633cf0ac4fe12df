import { platform } from '../../platform';

const key = 'till_locked';

/** Whether the till was locked and nobody has logged in since: a restart does not open it. */
export const isTillLocked = (): boolean => platform.preferences.getBool(key) ?? false;

export const rememberLock = (locked: boolean): Promise<void> => (locked ? platform.preferences.setBool(key, true) : platform.preferences.remove(key));
