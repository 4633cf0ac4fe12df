/*
 * Feeds `ScanInput` with keys at chosen gaps, since pace is what tells a scanner from a hand: 10
 * ms stand for the one, 300 ms for the other.
 */
import { expect, test } from 'vitest';
import { ScanInput } from './scan-input';

/**
 * The clock is a variable that only `type` and `wait` move, so no test really waits. Shift counts
 * as held, hence the capital L below.
 */
function typist() {
  let now = 1000;
  const input = new ScanInput(() => now);
  const type = (keys: Iterable<string>, gap: number, code = ''): void => {
    for (const key of keys) {
      now += gap;
      input.type({ key, code, shiftKey: true, ctrlKey: false, altKey: false, metaKey: false });
    }
  };
  return { input, type, wait: (time: number) => (now += time) };
}

test('a scan counts by itself, whatever stood in the field before', () => {
  const { input, type, wait } = typist();
  type('12', 300);
  wait(300);
  type('6901234567892', 10);
  expect(input.text).toBe('126901234567892');
  expect(input.take()).toBe('6901234567892');
  expect(input.text).toBe('');
  const link = `https://www.iesdouyin.com/share/${'a1'.repeat(40)}`;
  type(link, 10);
  expect(input.take()).toBe(link);
});

test('a scanner means Latin letters on a Uyghur keyboard, too; a hand does not', () => {
  const { input, type, wait } = typist();
  // An array, because this one key yields two characters, which a string would hand over one by
  // one.
  type(['لا'], 300, 'KeyL');
  wait(300);
  type(['لا'], 10, 'KeyL');
  type('-1234567', 10);
  expect([input.takeScan(), input.text]).toEqual(['L-1234567', 'لا']);
});

test.each([2, 6])('what was typed by hand goes while a code is scanned, of which %d keys are there, and the code is whole', (keys) => {
  const { input, type, wait } = typist();
  type('12', 300);
  wait(300);
  type('690123'.slice(0, keys), 10);
  // Empties the field of '12' but keeps the burst, so the keys from before still belong to the
  // code.
  input.clearTyped();
  type('6901234'.slice(keys), 10);
  expect([input.take(), input.text]).toEqual(['6901234', '']);
});

test('a scanner that stutters, or is slow over the air, loses nothing', () => {
  const { input, type, wait } = typist();
  type('12', 300);
  wait(300);
  type('690123', 60);
  // With the next key the gap is 160 ms. Were that a new burst, the first six digits would be
  // lost.
  wait(150);
  type('4567892', 10);
  expect(input.take()).toBe('6901234567892');
});

test('what is typed by hand is taken whole, at whatever pace', () => {
  const { input, type } = typist();
  type('690', 200);
  // As quick as a scanner, yet it must not be cut off from the 690 before it.
  type('12', 20);
  expect(input.take()).toBe('69012');
  type('13800', 400);
  type('13800012', 120);
  expect(input.take()).toBe('1380013800012');
});
