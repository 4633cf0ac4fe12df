/*
 * Runs the wait of KeyPace on fake timers, against keys that are pressed on the same clock.
 */
import { expect, test, vi } from 'vitest';
import { KeyPace } from './key-pace';

test('what waits for a pause lets a price be typed to its Enter, and comes right after that, or after a second', async () => {
  vi.useFakeTimers();
  const pace = new KeyPace();
  const press = (key: string): void => pace.press({ key, repeat: false, timeStamp: performance.now() });
  const wait = async (milliseconds: number): Promise<boolean> => {
    await vi.advanceTimersByTimeAsync(milliseconds);
    return hasPaused;
  };
  let hasPaused = false;
  const begin = (): void => {
    hasPaused = false;
    void pace.pause().then(() => (hasPaused = true));
  };
  press('1');
  begin();
  for (const key of ['2', '.', '8', 'Enter']) {
    expect(await wait(700)).toBe(false);
    press(key);
  }
  // After Enter the wait is measured by scannerGap: 79 ms still hold it, 80 end it. After a digit
  // it is longestStall, 1000 ms, which the 700 between the keys above stay below.
  expect([await wait(79), await wait(1)]).toEqual([false, true]);
  press('1');
  begin();
  expect([await wait(999), await wait(1)]).toEqual([false, true]);
  vi.useRealTimers();
});
