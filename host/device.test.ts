import { chmodSync, existsSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill, temporaryFolder } from '../test/till';
import { openWithSystem } from './desktop';

test('the machine tells true figures and keeps its number', async () => {
  const { machine, data } = await startTill();
  const { hardwareId } = await machine.device.information();
  expect(hardwareId).toMatch(/^[0-9a-f-]{32,36}$/i);
  expect((await (await startTill({ data })).machine.device.information()).hardwareId).toBe(hardwareId);
  const memory = await machine.device.memory();
  expect(memory.total).toBeGreaterThan(memory.available);
  expect(memory.available).toBeGreaterThan(0);
  expect(memory.swapTotal).toBeGreaterThanOrEqual(memory.swapFree);
  const { total, free } = await machine.device.storage();
  expect(total).toBeGreaterThan(free);
});

test.runIf(process.platform === 'linux')('a file is handed to the program that the system has for it, or refused', async () => {
  const folder = temporaryFolder();
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  await expect(openWithSystem('door')).rejects.toMatchObject({ code: 'UNSUPPORTED' });

  const opener = join(folder, 'xdg-open');
  vi.stubEnv('DISPLAY', ':0');
  vi.stubEnv('PATH', [folder, process.env.PATH].join(delimiter));
  writeFileSync(opener, '#!/bin/sh\ntouch "$1.opened"');
  chmodSync(opener, 0o755);
  await openWithSystem(join(folder, 'door'));
  expect(existsSync(join(folder, 'door.opened'))).toBe(true);
  writeFileSync(opener, '#!/bin/sh\nexit 3');
  await expect(openWithSystem('door')).rejects.toMatchObject({ code: 'UNSUPPORTED' });
});
