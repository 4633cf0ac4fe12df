import { type KeyPress, latinKey } from '../shortcuts/key-names';

/** With Ctrl: editing a text, and the size of the page. */
const keptWithControl = 'acvxyz+-=0';

/**
 * Keeps the browser's own keys and its menu from whoever stands at the till: they lead to its tools, away from the
 * page, or into a window that nobody asked for. Scanners press some of them too, as Ctrl+J at the end of a code.
 */
export function keepBrowserKeysOut(): void {
  window.addEventListener('keydown', (event) => void (belongsToBrowser(event) && event.preventDefault()), { capture: true });
  keepBrowserPagesOut();
}

/** Of each window: from the browser's menu, or a file that is dropped on the page, a way leads out of the till. */
export function keepBrowserPagesOut(): void {
  for (const event of ['contextmenu', 'dragover', 'drop']) window.addEventListener(event, (way) => way.preventDefault());
}

export function belongsToBrowser(event: KeyPress & Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey'>): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const key = latinKey(event);
  if (/^F\d+$/.test(key)) return key !== 'F11';
  if (key.startsWith('Browser')) return true;
  // The browser's own tasks, and what it has stored: each opens a window of its own.
  if (shiftKey && (key === 'Escape' || (key === 'Delete' && (ctrlKey || metaKey)))) return true;
  // Both together write characters on some keyboards.
  if (altKey) return !ctrlKey && (key.startsWith('Arrow') || key === 'Home');
  if (!(ctrlKey || metaKey) || key.length !== 1) return false;
  return !keptWithControl.includes(key.toLowerCase()) || (shiftKey && key.toLowerCase() === 'c');
}
