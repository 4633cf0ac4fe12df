/*
 * Runs lists of key presses through `belongsToBrowser`, one list that must be held back and one
 * that must pass.
 */
import { expect, test } from 'vitest';
import { belongsToBrowser } from './browser-keys';

test("the browser's own keys are told from those with which people write", () => {
  const press = (keys: string): boolean => {
    const pressed = keys.split(' ');
    // The last word is the key and those before it are modifiers; غ gets the code `KeyC`, so the
    // Arabic letter stands for Ctrl+C and must pass.
    return belongsToBrowser({ key: pressed.at(-1)!, code: pressed.includes('غ') ? 'KeyC' : '', ctrlKey: pressed.includes('ctrl'), metaKey: pressed.includes('meta'), altKey: pressed.includes('alt'), shiftKey: pressed.includes('shift') });
  };
  const browser = ['F12', 'F5', 'F1', 'ctrl shift I', 'ctrl shift C', 'meta alt ArrowLeft', 'ctrl u', 'ctrl j', 'ctrl n', 'ctrl p', 'alt ArrowLeft', 'BrowserBack', 'shift Escape', 'ctrl shift Delete'];
  const people = ['F', 'F11', 'a', 'Enter', 'Escape', 'shift Delete', 'ctrl c', 'ctrl V', 'ctrl shift Z', 'ctrl alt q', 'ctrl ArrowLeft', 'alt 1', 'ctrl +', 'ctrl غ'];
  expect(browser.filter((keys) => !press(keys))).toEqual([]);
  expect(people.filter(press)).toEqual([]);
});
