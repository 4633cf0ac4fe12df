/*
 * Drives the serial host and both printer hosts without hardware, against substitutes from the
 * operating system: a pseudo terminal held by Python, named pipes in place of printer devices, and
 * a shell script called powershell.exe. Bytes really pass through the system, so partial writes,
 * stalls and refusals happen as they would on a device. Each test is skipped where the system
 * cannot offer its substitute.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SerialData } from '../src/platform/serial';
import { temporaryFolder } from '../test/till';
import { SerialHost } from './serial';
import { UsbPrinterHost } from './usb-printer';
import { WindowsPrinterHost } from './windows-printers';

const onLinux = test.runIf(process.platform === 'linux');
/**
 * Where Python is missing, spawnSync gives a null status and does not throw, so the test is
 * skipped.
 */
const withPseudoTerminals = test.runIf(process.platform === 'linux' && spawnSync('python3', ['--version']).status === 0);

/** A scale at the end of a line: it answers what it is told, in capitals. */
const scale = `
import os, pty, tty
host, device = pty.openpty()
tty.setraw(device)
print(os.ttyname(device), flush=True)
while True: os.write(host, os.read(host, 1000).upper())`;

withPseudoTerminals('a serial line takes what is written and tells what comes, until it is closed', async () => {
  const device: ChildProcess = spawn('python3', ['-c', scale], { stdio: ['ignore', 'pipe', 'inherit'] });
  onTestFinished(() => void device.kill());
  // The script prints the device's name only after it has set the terminal to raw, so from here on
  // bytes pass unchanged and without waiting for the end of a line.
  const path = String((await once(device.stdout!, 'data'))[0]).trim();
  const told: SerialData[] = [];
  const serial = new SerialHost((event) => told.push(event));
  onTestFinished(() => serial.release());

  await expect(serial.open({ path: '/dev/ttyNone', baudRate: 9600 })).rejects.toMatchObject({ code: 'CONNECTION' });
  // A scale, and a pole display that goes again.
  expect(await Promise.all([serial.open({ path, baudRate: 9600 }), serial.open({ path, baudRate: 9600 })])).toEqual([true, true]);
  // The refused open must not count as a user. Two users remain, the close below leaves one, and
  // the line still takes the write after it.
  await expect(serial.open({ path, baudRate: 115_200 })).rejects.toMatchObject({ code: 'IN_USE' });
  await serial.close({ path });
  await serial.write({ path, data: new TextEncoder().encode('weight') });
  // The answer may come in several pieces, so they are joined before the comparison.
  await expect.poll(() => Buffer.concat(told.map(({ data }) => data)).toString()).toBe('WEIGHT');
  expect(new Set(told.map((event) => event.path))).toEqual(new Set([path]));

  await serial.close({ path });
  await expect(serial.write({ path, data: new Uint8Array(1) })).rejects.toMatchObject({ code: 'CONNECTION' });
  // The last user has gone and the line is forgotten, so another speed is no conflict now.
  expect(await serial.open({ path, baudRate: 115_200 })).toBe(true);
});

onLinux('a slip goes whole to the printer with these numbers; one that takes nothing is given up', async () => {
  const folder = temporaryFolder();
  const [devices, system] = [join(folder, 'usb'), join(folder, 'usbmisc')];
  // Lays out the files as Linux shows a USB printer: the device link leads to the interface
  // folder, and the numbers and the name lie one folder above that.
  const plugIn = (device: string, pid: string): void => {
    const plug = join(folder, `plug-${pid}`);
    for (const made of [devices, join(plug, 'interface'), join(system, device)]) mkdirSync(made, { recursive: true });
    for (const [name, text] of Object.entries({ idVendor: '0483', idProduct: pid, product: 'POS-80' })) writeFileSync(join(plug, name), `${text}\n`);
    symlinkSync(join(plug, 'interface'), join(system, device, 'device'));
    // A named pipe can be written to like a device, and takes only as much as its reader leaves
    // room for.
    execFileSync('mkfifo', [join(devices, device)]);
  };
  const printers = new UsbPrinterHost(devices, system, 300);
  // Neither folder exists yet: that means no printers, not a failure.
  expect(await printers.list()).toEqual([]);
  plugIn('lp0', '5743');
  plugIn('lp1', '5720');
  expect(await printers.list()).toMatchObject([{ name: 'POS-80', vid: '0483', pid: '5743' }, { pid: '5720', deviceName: join(devices, 'lp1') }]);

  // More than the 64 KiB that a Linux pipe usually holds, so the slip cannot go in one piece and
  // the rest must follow as the reader takes it.
  const data = Buffer.alloc(200_000, '小票');
  const printed = buffer(createReadStream(join(devices, 'lp1')));
  expect(await printers.print({ vid: '0483', pid: '5720', data })).toBe(true);
  expect((await printed).equals(data)).toBe(true);

  // The pipe gets a reader, but nothing consumes this stream, so the pipe fills up and the writing
  // stalls.
  const jammed = createReadStream(join(devices, 'lp0'), { highWaterMark: 1 });
  onTestFinished(() => void jammed.destroy());
  await expect(printers.print({ vid: '0483', pid: '5743', data })).rejects.toMatchObject({ code: 'SEND_TIMEOUT' });
  await expect(printers.print({ vid: '0483', pid: 'ffff', data })).rejects.toMatchObject({ code: 'NO_DEVICE' });
});

onLinux('on Windows, a slip goes to the printer of this name, by the script that can reach it', async () => {
  const folder = temporaryFolder();
  // In place of the shell: it knows three printers, of which one is jammed, and one has Windows never answer.
  const names = Buffer.from('POS-80 小票\nXP-365B\nHung').toString('base64');
  // The first pattern that fits the arguments decides. One printer ends with code 4, one sleeps,
  // and for the third the empty loop leaves the last argument in file, which is copied to where
  // the test can read it. Any other call prints the names in base64. With exec, the sleep takes
  // the place of the shell, so ending the process ends the sleep too.
  const shell = `#!/bin/sh\ncase "$*" in *"-Printer XP-365B"*) exit 4;; *"-Printer Hung"*) exec sleep 60;; *"-Printer POS-80 小票 -File "*) for file; do :; done; cp "$file" '${folder}/printed';; *) echo ${names};; esac`;
  writeFileSync(join(folder, 'powershell.exe'), shell, { mode: 0o755 });
  // The folder comes first in the path, so this script is found before any real one.
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  onTestFinished(() => void vi.unstubAllEnvs());
  const printers = new WindowsPrinterHost();
  const [receipts, labels, hung] = await printers.list();
  expect([receipts!.name, labels!.name]).toEqual(['POS-80 小票', 'XP-365B']);
  // Zero and 0xff would not survive a way that treats the slip as text.
  const data = Buffer.from([0x1b, 0x40, 0, 0xff]);
  // A new host that has listed nothing must find the printer from the listed fields alone.
  expect(await new WindowsPrinterHost().print({ ...receipts!, data })).toBe(true);
  expect(readFileSync(join(folder, 'printed')).equals(data)).toBe(true);
  await expect(printers.print({ ...labels!, data })).rejects.toMatchObject({ code: 'SEND_TIMEOUT' });
  // The script would sleep for a minute, so the host has to give up by itself.
  const impatient = new WindowsPrinterHost(1000);
  await expect(impatient.print({ ...hung!, data })).rejects.toMatchObject({ code: 'SEND_TIMEOUT' });
  await expect(printers.print({ vid: '0483', pid: '5743', data })).rejects.toMatchObject({ code: 'NO_DEVICE' });
});
