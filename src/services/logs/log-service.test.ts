/*
 * Tries the log files on a real folder: what `debugLog` and `LogService` write, how `LineWriter`
 * keeps lines in order, when files are replaced or removed, and what `AppTrace` keeps from an
 * earlier start. Most tests start a till, prepare files of a chosen size or age, log a little, and
 * read the files back. Awaiting a log call is enough to find its line on the disk; where no
 * promise is handed out, `vi.waitFor` looks again until the line is there.
 */
import { mkdirSync, readdirSync, readFileSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import dayjs from 'dayjs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../test/till';
import { platform } from '../../platform';
import { debugLog } from '../../utils/debug-logger';
import { shared } from '../../utils/registry';
import { AppTrace } from './app-trace';
import { LineWriter } from './line-writer';
import { LogService } from './log-service';

const day = dayjs().format('YYYY-MM-DD');

// The services echo to the console, which would fill the test output.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => vi.restoreAllMocks());

/**
 * The folder is made here because some tests put files into it before anything is logged.
 */
async function logFolder(): Promise<string> {
  const { data } = await startTill();
  const folder = join(data, 'documents/logs');
  mkdirSync(folder, { recursive: true });
  return folder;
}

test('warnings and errors reach the day files whole and in order, from the first one of the program on', async () => {
  const folder = await logFolder();
  // Logged before there is a sink, and still expected as the first line of the file.
  debugLog('⚠️ before the file log');
  debugLog('no mark, no line');
  await shared(LogService).initialize();
  for (let number = 0; number < 500; number++) debugLog(`❌ failure ${number}`);
  debugLog('marked by its flag', { isError: true });
  await shared(LogService).error('order failed', { exception: new Error('disk full') });
  await shared(LogService).warning('last');

  const lines = readFileSync(join(folder, `system_${day}.log`), 'utf8').split('\n');
  // One early warning, 500 failures, the flagged one and `last` make 503; the line end after the
  // last adds an empty string. `order failed` is of type error and goes to the other file.
  expect(lines).toHaveLength(504);
  expect(lines[0]).toMatch(/^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\] \[WARNING\] \[SYSTEM\] ⚠️ before the file log$/);
  expect(lines.slice(1, 501).map((line) => line.split(' ').at(-1))).toEqual(Array.from({ length: 500 }, (_, number) => String(number)));
  expect(lines[501]).toContain('[ERROR] [SYSTEM] marked by its flag');
  expect(readFileSync(join(folder, `error_${day}.log`), 'utf8')).toMatch(/\[ERROR\] \[ERROR\] order failed\nStack Trace:\nError: disk full\n/);
});

test('a line that comes while the last write is ending is written too', async () => {
  // The writer needs a few microtasks to notice that a write has ended. Each round hands over the
  // second line one microtask later, to meet the gap between the last look for lines and the
  // moment `writing` is cleared.
  for (let moment = 0; moment < 4; moment++) {
    const written: string[] = [];
    let end!: () => void;
    const lines = new LineWriter((text) => {
      written.push(text);
      return new Promise((resolve) => (end = resolve));
    });
    void lines.write('first');
    end();
    for (let turn = 0; turn < moment; turn++) await Promise.resolve();
    void lines.write('last');
    await vi.waitFor(() => expect(written).toEqual(['first\n', 'last\n']));
  }
});

test('a day file that has grown too large is followed by another; files of more than 30 days go', async () => {
  const folder = await logFolder();
  const full = join(folder, `system_${day}.log`);
  writeFileSync(full, '');
  // Gives the file its size without writing 10 MiB. Exactly the limit is not yet too large, so the
  // first message still goes in; the second finds it above the limit and opens a new file, whose
  // path is then kept for the third.
  truncateSync(full, 10 * 1024 * 1024);
  for (const [name, days] of [['old.log', 31], ['recent.log', 29]] as const) {
    writeFileSync(join(folder, name), '');
    const time = dayjs().subtract(days, 'day').toDate();
    utimesSync(join(folder, name), time, time);
  }
  const log = shared(LogService);
  await log.initialize();
  for (const message of ['still fits', 'next file', 'same file']) await log.warning(message);

  const names = readdirSync(folder).toSorted();
  expect(names).toEqual(['recent.log', `system_${day}.log`, expect.stringMatching(new RegExp(`^system_${day}_\\d{13}\\.log$`))]);
  expect(readFileSync(full, 'utf8')).toContain('still fits');
  expect(readFileSync(join(folder, names[2]!), 'utf8')).toMatch(/next file\n.*same file\n$/);
});

test('a full disk costs the lines that it refuses, and nothing else', async () => {
  const folder = await logFolder();
  const log = shared(LogService);
  // Only the first append fails. The error is caught below the writer, so awaiting `warning` does
  // not throw, and the refused line is not tried again.
  vi.spyOn(platform.files, 'appendText').mockRejectedValueOnce(new Error('ENOSPC'));
  await log.warning('refused');
  await log.warning('written');
  expect(readFileSync(join(folder, `system_${day}.log`), 'utf8')).toMatch(/^[^\n]* written\n$/);
});

test.each([
  [512 * 1024, true],
  [512 * 1024 + 1, false],
])('the trace that an earlier start left with %i bytes is kept: %s', async (size, kept) => {
  const folder = await logFolder();
  const file = join(folder, 'app_trace.log');
  writeFileSync(file, 'x'.repeat(size));
  const trace = shared(AppTrace);
  // Before `init` a mark is dropped, so this one must not show up in the file.
  trace.mark('before the start');
  trace.init();
  trace.route = '/home';
  trace.mark('cart.sync.done');
  // The mark waits for the size check to finish, so an emptied file holds just the new line. A
  // kept one has it after the old bytes, which `slice` skips.
  await vi.waitFor(() => expect(readFileSync(file, 'utf8').slice(kept ? size : 0)).toMatch(/^\[\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}\] route=\/home \| cart\.sync\.done\n$/));
});
