import { makeAutoObservable } from 'mobx';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { objectOf } from '../../utils/json';
import { type KeyPress, nameOfKey } from './key-names';
import { defaultShortcuts, type ShortcutAction, shortcutActions, type ShortcutConfig } from './shortcut-table';

const preference = 'keyboard_shortcuts';

/** Which key does what at the keyboard till. What the shop has stored replaces the defaults as a whole. */
export class KeyboardShortcutService {
  /** Key names by action; none until they were read. */
  private shortcuts: Readonly<Record<string, string>> | null = null;

  constructor() {
    makeAutoObservable(this, {}, { deep: false, autoBind: true });
  }

  initialize(): void {
    this.shortcuts ??= readShortcuts();
  }

  handleKeyEvent(event: KeyPress): string | null {
    const name = nameOfKey(event);
    return name && this.getAction(name);
  }

  /** Of two that hold the same key, the later one has it. */
  getAction(keyName: string): string | null {
    const wanted = keyName.toUpperCase();
    return Object.entries(this.shortcuts ?? {}).findLast(([, key]) => key.toUpperCase() === wanted)?.[0] ?? null;
  }

  getAllConfigs(): ShortcutConfig[] {
    return shortcutActions.map((action) => {
      const [defaultKey, key] = [defaultShortcuts[action], this.shortcuts?.[action]];
      return { action, defaultKey, customKey: key && key !== defaultKey ? key : null };
    });
  }

  /** The other action that has the key. */
  getConflictAction(keyName: string, action: ShortcutAction): string | null {
    const holder = this.getAction(keyName);
    return holder === action ? null : holder;
  }

  /** False where another action has the key: then nothing changes. */
  async saveShortcut(action: ShortcutAction, keyName: string): Promise<boolean> {
    this.initialize();
    if (this.getConflictAction(keyName, action)) return false;
    this.shortcuts = { ...this.shortcuts, [action]: keyName.toUpperCase() };
    await platform.preferences.setString(preference, JSON.stringify(this.shortcuts));
    return true;
  }
}

function readShortcuts(): Readonly<Record<string, string>> {
  const stored = platform.preferences.getString(preference);
  if (!stored) return defaultShortcuts;
  try {
    const shortcuts = objectOf(JSON.parse(stored));
    if (!shortcuts) throw new Error('不是对象');
    return Object.fromEntries(Object.entries(shortcuts).map(([action, key]) => [action, String(key)]));
  } catch (error) {
    debugLog(`❌ 加载快捷键配置失败: ${String(error)}`);
    return defaultShortcuts;
  }
}
