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

/**
 * What a key writes on a Latin keyboard, whatever alphabet it is set to: scanners press keys, and mean Latin letters. A named
 * key keeps its name. A long `key` is not always one: on a Uyghur keyboard one key writes two letters.
 */
export function latinKey({ key, code, shiftKey }: KeyPress): string {
  if (/^[ -~]+$/.test(key)) return key;
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (letter) return shiftKey ? letter : letter.toLowerCase();
  if (code === 'Slash') return shiftKey ? '?' : '/';
  return key;
}
