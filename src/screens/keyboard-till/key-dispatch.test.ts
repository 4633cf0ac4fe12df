/*
 * Tests how KeyDispatch tells a scanned code from keys that are pressed for their function.
 * KeyPace and ScanInput are the real ones, time is faked, and the shortcut service is reduced to a
 * table of two keys. All targets of the dispatcher write into one list, so each test can compare
 * not only what was done but also in which order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KeyboardShortcutService } from '../../services/shortcuts/keyboard-shortcut-service';
import { clearShared, registerShared, shared } from '../../utils/registry';
import { ScanInput } from '../../widgets/cart/scan-input';
import { KeyPace } from '../../widgets/shell/keys/key-pace';
import { KeyDispatch } from './key-dispatch';

/**
 * "=" has to be listed here, because the fixed keys pass over it and leave it to the shortcut
 * service.
 */
const shortcuts: Readonly<Record<string, string>> = { m: 'memberTrade', '=': 'quantityAdd' };

beforeEach(() => {
  clearShared();
  vi.useFakeTimers();
  registerShared(KeyboardShortcutService, { handleKeyEvent: ({ key }: KeyboardEvent) => shortcuts[key] ?? null } as unknown as KeyboardShortcutService);
  // Vitest runs a function returned from beforeEach after the test, so the real clock is back even
  // when the test fails.
  return () => vi.useRealTimers();
});

function cashier() {
  const done: string[] = [];
  const scan = new ScanInput(() => shared(KeyPace).last);
  const keys = new KeyDispatch({
    scan,
    run: (action) => done.push(action),
    enter: () => done.push(scan.take()),
    select: (by) => done.push(String(by)),
  });
  let timeStamp = 0;
  const press = (names: readonly string[], gap: number, more: Partial<KeyboardEvent> = {}): void => {
    for (const key of names) {
      timeStamp += gap;
      // Time moves before the key arrives, so a waiting letter acts within a long gap: after 200
      // ms its timer has run, after 10 ms it is still waiting and can become part of a code.
      vi.advanceTimersByTime(gap);
      const event = { key, code: '', shiftKey: false, ctrlKey: false, altKey: false, metaKey: false, repeat: false, timeStamp, ...more };
      // KeyPace has to learn of the key first, since handle asks it at once whether this key came
      // quickly.
      shared(KeyPace).press(event);
      keys.handle(event);
    }
  };
  return { done, scan, press };
}

test('a code that begins with the key of a function is a code', () => {
  const { done, press } = cashier();
  for (const code of ['S1234567', 'C7654321', 'MEMBER_12', '+A9912345']) {
    // The first character comes after a pause, like a key pressed by hand, so "S" waits as "gift".
    // The "1" that follows 10 ms later turns it into the start of the code.
    press([code[0]!], 500);
    press([...code.slice(1), 'Enter'], 10);
  }
  expect(done).toEqual(['S1234567', 'C7654321', 'MEMBER_12', '+A9912345']);
});

test('a typed letter does its work 80 ms later, a key that no scanner begins with at once', () => {
  const { done, scan, press } = cashier();
  press(['s'], 200);
  vi.advanceTimersByTime(79);
  expect(done).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(done).toEqual(['gift']);
  press(['F9'], 200);
  // The code decides here: a plus from the number pad acts at once, while the same character from
  // the main block would wait.
  press(['+'], 200, { code: 'NumpadAdd' });
  press(['m', 'ArrowDown', '='], 200);
  vi.advanceTimersByTime(80);
  expect(done).toEqual(['gift', 'clearCart', 'quantityAdd', 'memberTrade', '1', 'quantityAdd']);
  press(['1', '2', '.', '5', 'Enter'], 200);
  press(['F9'], 200, { repeat: true });
  expect([done.at(-1), scan.text]).toEqual(['12.5', '']);
});

test('an Enter behind a typed letter comes after what that does, however late a busy page learns of both', () => {
  const { done, press } = cashier();
  press(['s'], 200);
  // The gap of 0 leaves the timer of "s" waiting, but the stamps, 200 and 350, are 150 ms apart.
  // The Enter therefore does not count as quick, and "gift" runs before the empty code is taken.
  press(['Enter'], 0, { timeStamp: 350 });
  expect(done).toEqual(['gift', '']);
});
