/*
 * Tests the machine's figures and number, the opening of files with the system's program, the
 * repair of the browser's folder and the retrying of file operations. Desktop tests use no real
 * desktop: a small script named xdg-open, found first on the search path, leaves a mark beside
 * what it was asked to open. Environment and platform are changed for the whole process, so each
 * such test registers the way back before it changes anything.
 */
import { chmodSync, existsSync, lstatSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill, temporaryFolder } from '../test/till';
import { openWithSystem, prepareProfile, startRemoteHelp } from './desktop';
import { patiently } from './files';

test('the machine tells true figures and keeps its number', async () => {
  const { machine, data } = await startTill();
  const { hardwareId } = await machine.device.information();
  // Seventeen characters are the length of one network address: six pairs of digits and five
  // separators.
  expect(hardwareId).toMatch(/^[0-9a-f:-]{17,}$/i);
  // A second till on the same data folder must give the same number, even where that number is one
  // the till made up and stored.
  expect((await (await startTill({ data })).machine.device.information()).hardwareId).toBe(hardwareId);
  const memory = await machine.device.memory();
  expect(memory.total).toBeGreaterThan(memory.available);
  expect(memory.available).toBeGreaterThan(0);
  // Equality is allowed because a machine without swap reports 0 for both.
  expect(memory.swapTotal).toBeGreaterThanOrEqual(memory.swapFree);
  const { total, free } = await machine.device.storage();
  expect(total).toBeGreaterThan(free);
});

test.runIf(process.platform === 'linux')('a file is handed to the program that the system has for it, or refused', async () => {
  const folder = temporaryFolder();
  onTestFinished(() => void vi.unstubAllEnvs());
  // An empty variable counts as no display, so the refusal comes before any program is started.
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  await expect(openWithSystem('door')).rejects.toMatchObject({ code: 'UNSUPPORTED' });

  const opener = join(folder, 'xdg-open');
  vi.stubEnv('DISPLAY', ':0');
  vi.stubEnv('PATH', [folder, process.env.PATH].join(delimiter));
  // The script exits with 0 once the mark is made, and openWithSystem resolves on that exit, so
  // the file can be checked straight away.
  writeFileSync(opener, '#!/bin/sh\ntouch "$1.opened"');
  chmodSync(opener, 0o755);
  await openWithSystem(join(folder, 'door'));
  expect(existsSync(join(folder, 'door.opened'))).toBe(true);

  // The folder list is read from the environment on every system, so this makes the Windows places
  // searchable on Linux.
  vi.stubEnv('ProgramFiles', folder);
  expect(await startRemoteHelp(folder)).toBe(false);
  // Each comes before the one above it.
  for (const program of ['tools/SunloginClientSOS.exe', 'Oray/AweSun/AweSun.exe', 'Oray/SunLogin/SunloginClient/SunloginClient.exe'].map((name) => join(folder, name))) {
    mkdirSync(dirname(program), { recursive: true });
    writeFileSync(program, '', { mode: 0o755 });
    expect(await startRemoteHelp(folder)).toBe(true);
    // Earlier programs stay in place, so a mark beside the newest one shows that it was preferred
    // to them.
    expect(existsSync(`${program}.opened`)).toBe(true);
  }

  // A failing exit code must become a refusal, although the program itself did start.
  writeFileSync(opener, '#!/bin/sh\nexit 3');
  await expect(openWithSystem('door')).rejects.toMatchObject({ code: 'UNSUPPORTED' });
});

test.runIf(process.platform !== 'win32')('the browser opens its folder after a power cut, under any name of the machine, and keeps what it knows', async () => {
  const folder = temporaryFolder();
  const lock = join(folder, 'SingletonLock');
  const preferences = join(folder, 'Default/Preferences');
  mkdirSync(join(folder, 'Default'));
  writeFileSync(preferences, JSON.stringify({ printing: { printer: 'office' } }));
  // The link's target does not exist, and existsSync would follow the link and report nothing
  // there. lstat looks at the link itself.
  const isLocked = (): boolean => lstatSync(lock, { throwIfNoEntry: false }) !== undefined;
  // A lock under the present host name may belong to a running browser and stays; one under
  // another name is removed.
  for (const [holder, stays] of [[`${hostname()}-7`, true], ['shop-till-7', false]] as const) {
    if (!isLocked()) symlinkSync(holder, lock);
    await prepareProfile(folder, 'http://127.0.0.1:5180');
    expect(isLocked()).toBe(stays);
    if (stays) rmSync(lock);
  }
  // The printer written at the start must survive beside the added setting: preferences are
  // merged, not replaced.
  expect(JSON.parse(readFileSync(preferences, 'utf8'))).toMatchObject({ printing: { printer: 'office', print_header_footer: false } });
});

test('a file that Windows holds for a moment is waited for', async () => {
  const { platform } = process;
  onTestFinished(() => void Object.defineProperty(process, 'platform', { value: platform }));
  // process.platform is read-only, so a plain assignment would not change it.
  Object.defineProperty(process, 'platform', { value: 'win32' });
  let tries = 0;
  const move = (code: string) => async (): Promise<number> => {
    // Tries one and two fail and the third returns 3, the value expected below.
    if (++tries < 3) throw Object.assign(new Error(code), { code });
    return tries;
  };
  expect(await patiently(move('EBUSY'))).toBe(3);
  // Counting starts again at 0, so if ENOSPC were retried, the third try would succeed and the
  // rejection expected here would not come.
  tries = 0;
  await expect(patiently(move('ENOSPC'))).rejects.toThrow('ENOSPC');
});
