export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>;

const named: Readonly<Record<string, string>> = { CapsLock: 'CAPS_LOCK', Escape: 'ESC', Delete: 'DELETE', Backspace: 'BACKSPACE', '+': '+', '=': '+', '-': '-', '*': '*', '/': '/' };

/**
 * The name under which a key stands in the table of shortcuts; null for those that cannot stand there. A letter is known
 * by its place where the keyboard writes another alphabet.
 */
export function nameOfKey({ key, code, shiftKey }: KeyPress): string | null {
  if (/^F([1-9]|1[0-2])$/.test(key)) return key;
  if (key === 'Enter') return code === 'NumpadEnter' ? null : 'ENTER';
  if (code === 'Digit8' && shiftKey) return '*';
  if (/^[a-z]$/i.test(key)) return key.toUpperCase();
  return named[key] ?? /^Key([A-Z])$/.exec(code)?.[1] ?? null;
}
