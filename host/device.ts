import { readFile, statfs } from 'node:fs/promises';
import { freemem, hostname, release, totalmem, type } from 'node:os';
import type { DeviceInformation, DevicePlatform, MemoryInformation, PackageInformation } from '../src/platform/device';
import { HostError } from './host-error';

export class DeviceHost implements DevicePlatform {
  constructor(
    private readonly folder: string,
    private readonly packageFile: string,
    private readonly server: string,
    private readonly end: (code: number) => void,
  ) {}

  async serverBase(): Promise<string> {
    return this.server;
  }

  async information(): Promise<DeviceInformation> {
    const hardwareId = await readFile('/etc/machine-id', 'utf8').then((text) => text.trim(), () => '');
    return { hardwareId: hardwareId || null, model: hostname(), manufacturer: '', system: type(), systemVersion: release() };
  }

  async package(): Promise<PackageInformation> {
    const { name, version } = JSON.parse(await readFile(this.packageFile, 'utf8')) as { name: string; version: string };
    return { name, version, buildNumber: version };
  }

  async memory(): Promise<MemoryInformation> {
    return { total: totalmem(), available: freemem(), swapTotal: 0, swapFree: 0, resident: process.memoryUsage.rss() };
  }

  async storage(): Promise<{ total: number; free: number }> {
    const { blocks, bavail, bsize } = await statfs(this.folder);
    return { total: blocks * bsize, free: bavail * bsize };
  }

  async installPackage(): Promise<void> {
    throw new HostError('UNSUPPORTED', 'this machine has no package installer');
  }

  async exit(code: number): Promise<void> {
    this.end(code);
  }
}
