import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import type { Capabilities, PlatformEvents, PlatformEventSource } from '../src/platform';
import { AssetsHost } from './assets';
import { DeviceHost } from './device';
import { FilesHost } from './files';
import { HttpHost } from './http';
import { PreferencesHost } from './preferences';
import { SecretsHost } from './secrets';
import { SqliteHost } from './sqlite';

export interface MachineSettings {
  /** The till's own folder: everything that it keeps. */
  data: string;
  /** The folder that the program was installed to. */
  program: string;
  /** The base address of the merchant back-end server. */
  server: string;
}

/** The classes that serve the page, over one data folder. Tests use them as they are, without a page. */
export class Machine implements Capabilities, PlatformEventSource {
  readonly files: FilesHost;
  readonly sqlite: SqliteHost;
  readonly assets: AssetsHost;
  readonly preferences: PreferencesHost;
  readonly secrets: SecretsHost;
  readonly http: HttpHost;
  readonly device: DeviceHost;
  private readonly events = new EventEmitter();

  constructor(settings: MachineSettings, end: (code: number) => void) {
    const { data, program } = settings;
    this.files = new FilesHost(data);
    this.sqlite = new SqliteHost(join(data, 'databases'));
    this.assets = new AssetsHost(join(program, 'dist/assets'));
    this.preferences = new PreferencesHost(join(data, 'preferences.json'));
    this.secrets = new SecretsHost(join(data, 'secrets.json'), join(data, 'secrets.key'));
    this.http = new HttpHost(this.files, (progress) => this.events.emit('http.progress', progress));
    this.device = new DeviceHost(settings, this.files, end);
  }

  on<Name extends keyof PlatformEvents>(name: Name, listener: (event: PlatformEvents[Name]) => void): () => void {
    this.events.on(name, listener);
    return () => this.events.off(name, listener);
  }

  /** What a page leaves behind when it goes away is ended here. */
  async release(): Promise<void> {
    this.http.release();
    await this.sqlite.closeAll();
    this.events.emit('released');
  }
}
