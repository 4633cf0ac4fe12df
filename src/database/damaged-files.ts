import { platform } from '../platform';
import { debugLog } from '../utils/debug-logger';

const keyOf = (file: string): string => `damaged_file/${file}`;

/** Whether somebody has met something in the file that can't be read. */
export const isKnownDamaged = (file: string): boolean => platform.preferences.has(keyOf(file));

/** The next login asks what is to become of it. */
export function rememberDamage(file: string): void {
  if (isKnownDamaged(file)) return;
  platform.preferences.setBool(keyOf(file), true).catch((error: unknown) => debugLog(`⚠️ 无法记录已损坏的数据文件 ${file}: ${String(error)}`));
}

export const forgetDamage = (file: string): Promise<void> => platform.preferences.remove(keyOf(file));
