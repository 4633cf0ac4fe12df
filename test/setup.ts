import { configure } from 'mobx';
import { afterAll, vi } from 'vitest';

configure({ enforceActions: 'never' });

// As long as for `expect.poll`: what is waited for comes late on a busy machine.
const { waitFor } = vi;
vi.waitFor = (work, options) => waitFor(work, typeof options === 'number' ? options : { timeout: 30_000, ...options });

// Of a longer delay a browser keeps only 32 bits: the work would come at once, or in weeks. Node is kinder than the shops' tills.
const longestDelay = 2 ** 31 - 1;
const { setTimeout: start } = globalThis;
const startWithin = (work: () => void, delay = 0, ...given: []): NodeJS.Timeout => {
  if (Math.abs(delay) > longestDelay) throw new RangeError(`a browser can't wait for ${delay} ms`);
  return start(work, delay, ...given);
};
globalThis.setTimeout = Object.assign(startWithin, start);

// What follows a sale can still write to the log: a worker that is closed meanwhile calls that a failure.
afterAll(() => new Promise((resolve) => setTimeout(resolve, 100)));
