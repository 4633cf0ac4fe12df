/*
 * Checks on a clock moved by hand how long a passing entry withstands `goOn`, and that an ordinary
 * entry is left alone.
 */
import { expect, test, vi } from 'vitest';
import { Overlay } from './overlay';

test('the next key ends what was told in passing, but not what it has just brought about itself', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const overlay = new Overlay();
  const shown = () => overlay.entries.map(({ content }) => content);
  overlay.show('paid');
  overlay.show('no such code', { inPassing: true });
  overlay.goOn(400);
  expect(shown()).toEqual(['paid', 'no such code']);
  vi.advanceTimersByTime(400);
  // Its age is now exactly 400, no longer less than the limit, so it goes.
  overlay.goOn(400);
  expect(shown()).toEqual(['paid']);
  vi.useRealTimers();
});
