/*
 * Checks the path from a key press to a shortcut action. The first two tests feed plain key data
 * to the pure naming functions; the others start a till and take a service through its stored
 * preference. A second service stands for a restart, since `initialize` reads the preference just
 * once per instance.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { latinKey, nameOfKey } from './key-names';
import { KeyboardShortcutService } from './keyboard-shortcut-service';
import { effectiveKey } from './shortcut-table';

// Digit8 gives '*' on the strength of its code and shift alone, so the '(' that this layout writes
// there doesn't matter.
test.each([
  ['p', 'KeyP', false, 'P'],
  ['P', 'KeyP', true, 'P'],
  ['پ', 'KeyP', false, 'P'],
  ['8', 'Digit8', false, null],
  ['(', 'Digit8', true, '*'],
  ['=', 'Equal', false, '+'],
  ['/', 'NumpadDivide', false, '/'],
  ['Enter', 'Enter', false, 'ENTER'],
  ['Enter', 'NumpadEnter', false, null],
  ['F13', 'F13', false, null],
  ['ArrowUp', 'ArrowUp', false, null],
])('the key %s (%s) is called %s', (key, code, shiftKey, name) => {
  expect(nameOfKey({ key, code, shiftKey })).toBe(name);
});

test('on a Uyghur keyboard, too, a scanned code is Latin', () => {
  // 'لا' is two characters but not ASCII, so KeyL with shift decides: 'L'.
  const keys = [['ھ', 'KeyA', true], ['ب', 'KeyB', false], ['لا', 'KeyL', true], ['ئ', 'Slash', false], ['؟', 'Slash', true], ['-', 'Minus', false], ['7', 'Digit7', false], ['Enter', 'Enter', false]] as const;
  expect(keys.map(([key, code, shiftKey]) => latinKey({ key, code, shiftKey }))).toEqual(['A', 'b', 'L', '/', '?', '-', '7', 'Enter']);
});

test('a key that the shop has chosen frees the old one, is refused to a second action, and outlives a restart', async () => {
  await startTill();
  const first = new KeyboardShortcutService();
  expect(first.getAction('F1')).toBeNull();
  first.initialize();
  // The calls run in order: P still belongs to hold, so help is refused; help then moves to F3,
  // which leaves F1 free for hold.
  expect([await first.saveShortcut('help', 'P'), await first.saveShortcut('help', 'f3'), await first.saveShortcut('hold', 'F1')]).toEqual([false, true, true]);

  const second = new KeyboardShortcutService();
  second.initialize();
  expect(['F3', 'F1', 'P'].map((key) => second.getAction(key))).toEqual(['help', 'hold', null]);
  expect(second.getAllConfigs().slice(0, 2)).toMatchObject([{ action: 'help', defaultKey: 'F1', customKey: 'F3' }, { action: 'settings', customKey: null }]);
});

test('what was stored stands as a whole, and what cannot be read gives way to the defaults', async () => {
  await startTill();
  const started = async (stored: string) => {
    await platform.preferences.setString('keyboard_shortcuts', stored);
    const service = new KeyboardShortcutService();
    service.initialize();
    return service;
  };
  const partial = await started('{"help":"F3"}');
  // The stored object has no hold, so P does nothing, yet the last config, priceModify, still
  // reports its default F6.
  expect([partial.getAction('P'), effectiveKey(partial.getAllConfigs().at(-1)!)]).toEqual([null, 'F6']);
  expect((await started('[1')).getAction('p')).toBe('hold');
});
