/*
 * Runs the connection watcher against a faked health request on a faked clock, so that minutes of
 * polling pass at once. The tests set what the next request will meet, move the clock on, and
 * compare the status changes recorded so far with the number of requests made.
 */
import { reaction } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { shared } from '../../utils/registry';
import { NetworkManager, type NetworkStatus } from './network-manager';

afterEach(() => void vi.useRealTimers());

/** The server's health, as the test wants it: a status, or no answer at all. */
async function startWatching() {
  await startTill();
  vi.useFakeTimers();
  const health = { status: 200 as number | null, delay: 0, asked: 0 };
  vi.spyOn(platform.http, 'request').mockImplementation(async ({ url }) => {
    expect(new URL(url).pathname).toBe('/health');
    health.asked += 1;
    const { status, delay } = health;
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay));
    if (status === null) throw Object.assign(new Error('refused'), { code: 'CONNECTION' });
    return { status, headers: {}, body: new Uint8Array() };
  });
  const network = shared(NetworkManager);
  const changes: NetworkStatus[] = [];
  // A reaction does not run for the value it starts with, so the first 'checking' is not in the
  // list.
  reaction(() => network.status, (status) => changes.push(status));
  return { network, health, changes };
}

test('three failures in a row are an outage, one answer ends it', async () => {
  const { network, health, changes } = await startWatching();
  await network.initialize();
  expect(network.isOnline).toBe(true);
  health.status = 503;
  await vi.advanceTimersByTimeAsync(30_000);
  // 404 counts as an answer: it clears the failure of the 503, and the rhythm goes back to 30 s.
  // 401 and the lost connection are then failures one and two, too few for a change.
  for (const status of [404, 401, null]) {
    health.status = status;
    await vi.advanceTimersByTimeAsync(status === 401 ? 30_000 : 2000);
  }
  expect(changes).toEqual(['online']);
  // The third failure in a row; from here on polls come every 5 s.
  health.status = 403;
  await vi.advanceTimersByTimeAsync(2000);
  expect(changes).toEqual(['online', 'offline']);
  const { asked } = health;
  health.status = 404;
  await vi.advanceTimersByTimeAsync(5000);
  expect(health.asked).toBe(asked + 1);
  expect(changes).toEqual(['online', 'offline', 'online']);
  network.dispose();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(health.asked).toBe(asked + 1);
});

test('a start waits 8 s for the first answer; a later one still counts', async () => {
  const { network, health, changes } = await startWatching();
  health.delay = 12_000;
  const started = network.initialize();
  await vi.advanceTimersByTimeAsync(8000);
  await started;
  expect(network.status).toBe('offline');
  // The first request answers after 12 s, the next poll is due at 13 s: 'online' comes from the
  // late answer.
  await vi.advanceTimersByTimeAsync(4000);
  expect(changes).toEqual(['offline', 'online']);
});
