import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTill } from '../test/till';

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

test.runIf(process.platform === 'linux')('a package is handed to the program that the system has for it, or refused', async () => {
  const { machine, data } = await startTill();
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  await expect(machine.device.installPackage('support/till.deb')).rejects.toMatchObject({ code: 'UNSUPPORTED' });

  const tools = join(data, 'tools');
  const opener = join(tools, 'xdg-open');
  mkdirSync(tools);
  vi.stubEnv('DISPLAY', ':0');
  vi.stubEnv('PATH', [tools, process.env.PATH].join(delimiter));
  writeFileSync(opener, '#!/bin/sh\ntouch "$1.opened"');
  chmodSync(opener, 0o755);
  await machine.files.writeText('support/till.deb', 'package');
  await machine.device.installPackage('support/till.deb');
  expect(existsSync(join(data, 'support/till.deb.opened'))).toBe(true);
  writeFileSync(opener, '#!/bin/sh\nexit 3');
  await expect(machine.device.installPackage('support/till.deb')).rejects.toMatchObject({ code: 'UNSUPPORTED' });
});
