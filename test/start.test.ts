/*
 * Runs the program as its own process through npm and judges it by its output, its exit code and
 * what answers at its address. One test brings up the whole till, opens it in a browser, starts it
 * a second time on the same folder and then kills the first. The other gives settings that must
 * end the start with an explanation. Each start gets a temporary folder, so runs do not meet
 * unless a test hands on the same one.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { browserTest, openContext } from './browser';
import { programFolder } from './program-folder';
import { serve } from './serve';
import { temporaryFolder } from './till';

/** `npm start` as on a new machine: nothing built, no data. */
function npmStart(settings: Record<string, string>, folder = temporaryFolder()): ChildProcess {
  // Values set here replace those of the surrounding shell, and those of a test come last and win.
  // Port 0 lets the system choose a free one, which the till then prints.
  const environment = { ...process.env, TILL_SERVER: '', TILL_PORT: '0', TILL_OPEN: '0', TILL_DATA: join(folder, 'data'), TILL_PAGE: join(folder, 'page') };
  const started = spawn('npm', ['start'], { cwd: programFolder, env: { ...environment, ...settings }, stdio: ['ignore', 'pipe', 'pipe'] });
  onTestFinished(() => void started.kill());
  return started;
}

browserTest('one command brings up the whole till, and its end leaves nothing running', async () => {
  const folder = temporaryFolder();
  const till = npmStart({}, folder);
  let address: string | undefined;
  // A chunk can hold several lines, hence the m flag in the pattern. Leaving the loop destroys the
  // stream, so whatever the till prints later finds no reader.
  for await (const line of till.stdout!) {
    address = /^ready (\S+)/m.exec(String(line))?.[1];
    if (address) break;
  }
  // Whoever listened has gone, and there is something to say: the settings are damaged.
  writeFileSync(join(folder, 'data/demo/preferences.json'), '{');
  const page = await (await openContext()).newPage();
  await page.goto(pathToFileURL(join(folder, 'data/demo/open.html')).href);
  await page.locator('[name=phone]').waitFor();
  // Only the origin is kept of the printed address. Without the rest of it the host refuses the
  // page that open.html has just led to.
  expect((await fetch(new URL('/', address))).status).toBe(403);
  // No rights for group or others: 0o700 & 0o077 is 0, while 0o755 would leave 0o055.
  expect(statSync(join(folder, 'data')).mode & 0o077).toBe(0);
  // Whoever has closed its window starts it once more: a second host would take the first one's scale away.
  const second = npmStart({}, folder);
  // Output and exit are awaited together, since an exit event that comes before its listener is
  // lost.
  const [said, [code]] = await Promise.all([text(second.stdout!), once(second, 'exit')]);
  expect([code, said]).toEqual([0, expect.stringContaining('runs already')]);
  till.kill();
  // A refused connection rejects the fetch, which is the proof that the host has ended with npm.
  await expect.poll(() => fetch(address!).then(() => 'answers', () => 'gone')).toBe('gone');
});

test('a setting with which the till cannot start is explained', async () => {
  // This server holds a port for as long as the test runs, so that the last case finds it taken.
  // That case also shows that plain http is accepted for this computer.
  const { address } = await serve((_, response) => void response.end());
  const { port } = new URL(address);
  const cases: [settings: Record<string, string>, explanation: string][] = [
    [{ TILL_SERVER: 'http://shop.example' }, 'TILL_SERVER must begin with https://'],
    [{ TILL_SERVER: 'shop.example' }, 'TILL_SERVER must begin with https://'],
    [{ TILL_SERVER: 'http://127.0.0.1:9', TILL_PORT: port }, `Port ${port} is taken`],
  ];
  for (const [settings, explanation] of cases) {
    const till = npmStart(settings);
    const [said, [code]] = await Promise.all([text(till.stderr!), once(till, 'exit')]);
    expect([code, said]).toEqual([1, expect.stringContaining(explanation)]);
  }
});
