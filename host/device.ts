/*
 * Answers the page's questions about the machine: its identity, network, memory, storage and the
 * program's version. Sources that exist on one system only are read through textOf and outputOf,
 * which turn a failure into an empty text, so the callers fall back on what Node knows or leave
 * the value empty. The machine's number is put together from the system's own number and an
 * adapter's address, and is made up and stored in the data folder only when both are lacking.
 */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, readFile, statfs } from 'node:fs/promises';
import { freemem, hostname, networkInterfaces, release, totalmem, type } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { DeviceInformation, DevicePlatform, MemoryInformation, NetworkInformation, PackageInformation } from '../src/platform/device';
import { startRemoteHelp } from './desktop';
import { replaceFile } from './files';
import { HostError } from './host-error';
import type { MachineSettings } from './machine';

export class DeviceHost implements DevicePlatform {
  constructor(
    private readonly settings: MachineSettings,
    private readonly end: (code: number) => void,
  ) {}

  async serverBase(): Promise<string> {
    return this.settings.server;
  }

  async information(): Promise<DeviceInformation> {
    const [hardwareId, vendor, model] = await Promise.all([this.hardwareId(), textOf('/sys/class/dmi/id/sys_vendor'), textOf('/sys/class/dmi/id/product_name')]);
    // The maker's name serves as brand and manufacturer alike. Without a product name, the host
    // name stands for the model.
    return { hardwareId, brand: vendor, model: model || hostname(), manufacturer: vendor, system: type(), systemVersion: release(), fingerprint: '' };
  }

  async network(): Promise<NetworkInformation> {
    const all = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
    // Loopback addresses are left out, as no other machine can reach this one by them.
    return { name: hostname(), addresses: all.filter(({ internal }) => !internal).map(({ address }) => address) };
  }

  async package(): Promise<PackageInformation> {
    const { name, version } = JSON.parse(await readFile(join(this.settings.program, 'package.json'), 'utf8')) as { name: string; version: string };
    return { name, version, buildNumber: version };
  }

  async memory(): Promise<MemoryInformation> {
    const figures = await textOf('/proc/meminfo');
    // The file counts in kB, so a line with 2048 kB gives 2097152 bytes. A missing line gives 0,
    // and where the file cannot be read every figure is 0: total, free and available then come
    // from Node, while swap stays 0.
    const figure = (name: string): number => Number(new RegExp(`^${name}:\\s+(\\d+) kB$`, 'm').exec(figures)?.[1] ?? 0) * 1024;
    return {
      total: figure('MemTotal') || totalmem(),
      free: figure('MemFree') || freemem(),
      available: figure('MemAvailable') || freemem(),
      swapTotal: figure('SwapTotal'),
      swapFree: figure('SwapFree'),
      resident: process.memoryUsage.rss(),
    };
  }

  async storage(): Promise<{ total: number; free: number }> {
    // bavail counts the blocks that an ordinary user may still fill, without those that the file
    // system reserves.
    const { blocks, bavail, bsize } = await statfs(this.settings.data);
    return { total: blocks * bsize, free: bavail * bsize };
  }

  async releaseMemory(): Promise<void> {
    // V8 puts gc only into contexts created after the flag is set. The running context does not
    // get it, so it is fetched from a new one.
    setFlagsFromString('--expose-gc');
    (runInNewContext('gc') as () => void)();
  }

  /** On a desk the program lies in a folder of its own, which no package of the back-end replaces. */
  async installable(): Promise<string[]> {
    return [];
  }

  async installPackage(path: string): Promise<void> {
    throw new HostError('UNSUPPORTED', `this machine installs no such package: ${path}`);
  }

  startRemoteHelp(): Promise<boolean> {
    // The bare name means the imported function, not this method, so this does not call itself.
    return startRemoteHelp(this.settings.program);
  }

  async exit(code: number): Promise<void> {
    this.end(code);
  }

  /**
   * The number that the system keeps for its machine, which a copy of its disk has too, with the address of its network
   * adapter, which no other machine has. Where there is neither, a number of the till's own.
   */
  private async hardwareId(): Promise<string> {
    // A system without an entry in machineIds gives an empty text. With both parts the number is
    // the two joined by a dash; with one, that part alone.
    const given = await Promise.all([machineIds[process.platform]?.() ?? '', adapterAddress()]);
    if (given.some(Boolean)) return given.filter(Boolean).join('-');
    const path = join(this.settings.data, 'machine-id');
    const kept = await textOf(path);
    // The stored number comes before a new one, so the till keeps its identity from one start to
    // the next.
    if (kept) return kept;
    const made = randomUUID();
    // Written before it is returned: if the write fails, the call fails, and no number is given
    // out that the next start would not know.
    await replaceFile(path, made);
    return made;
  }
}

/**
 * Each entry returns an empty text when its source cannot be read or does not match, which
 * hardwareId treats as lacking.
 */
const machineIds: Partial<Record<NodeJS.Platform, () => Promise<string>>> = {
  linux: () => textOf('/etc/machine-id'),
  darwin: () => outputOf(/"IOPlatformUUID" = "(.+)"/, 'ioreg', '-rd1', '-c', 'IOPlatformExpertDevice'),
  win32: () => outputOf(/MachineGuid\s+REG_SZ\s+(\S+)/, 'reg', 'query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'),
};

/** That of the first adapter that is a device, not made up by a program. Linux names those too that are not plugged in. */
async function adapterAddress(): Promise<string> {
  // Off Linux, or when the folder cannot be read, the list is empty and the search goes on with
  // Node's own list below.
  const names = process.platform === 'linux' ? await readdir('/sys/class/net').catch(() => []) : [];
  // Sorted, so that the same adapter is chosen each time, whatever order the folder is read in.
  for (const name of names.sort()) {
    const folder = join('/sys/class/net', name);
    // Linux has a device entry here for adapters backed by hardware; loopback and bridges have
    // none.
    if (existsSync(join(folder, 'device'))) return textOf(join(folder, 'address'));
  }
  // A second digit of 0, 4, 8 or c has its two lowest bits clear, which marks a single adapter's
  // address given by its maker. One that begins with 02 is passed over, since software chose it.
  const addresses = Object.values(networkInterfaces()).flatMap((adapter) => adapter ?? []);
  // The second digit tells whether the maker gave the address.
  return addresses.find(({ internal, mac }) => !internal && /^.[048c]/i.test(mac) && !/^00:(00:00|15:5d)/i.test(mac))?.mac ?? '';
}

/**
 * The trim removes the line break at the end, which would otherwise become part of the machine's
 * number.
 */
const textOf = (path: string): Promise<string> => readFile(path, 'utf8').then((text) => text.trim(), () => '');

/**
 * The first group of the pattern is the result. A command that is missing or fails gives an empty
 * text, just like output that does not match.
 */
const outputOf = (pattern: RegExp, command: string, ...args: string[]): Promise<string> =>
  promisify(execFile)(command, args).then(({ stdout }) => pattern.exec(stdout)?.[1] ?? '', () => '');
