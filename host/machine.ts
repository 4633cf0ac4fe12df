import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import type { Capabilities, PlatformEvents, PlatformEventSource } from '../src/platform';
import { noBluetoothPrinter, noBuiltInPrinter, noPresentation, noQihuaScale, noTextToSpeech, noTuvo } from './absent-devices';
import { AssetsHost } from './assets';
import { DeviceHost } from './device';
import { FilesHost } from './files';
import { HttpHost } from './http';
import { LanServerHost } from './lan-server';
import { NetworkCamera } from './network-camera';
import { PreferencesHost } from './preferences';
import { SecretsHost } from './secrets';
import { SerialHost } from './serial';
import { SqliteHost } from './sqlite';
import { TcpHost } from './tcp';
import { UdpHost } from './udp';
import { UsbPrinterHost } from './usb-printer';
import { WebSocketHost } from './web-socket';
import { WindowsPrinterHost } from './windows-printers';

export interface MachineSettings {
  /** The till's own folder: everything that it keeps. */
  data: string;
  /** The folder that the program was installed to. */
  program: string;
  /** The base address of the merchant back-end server. */
  server: string;
  /** Where a camera in the shop's network shows what lies on the scale, if there is one. */
  camera?: string | undefined;
}

/** The classes that serve the page, over one data folder. Tests use them as they are, without a page. */
export class Machine implements Capabilities, PlatformEventSource {
  readonly files: FilesHost;
  readonly sqlite: SqliteHost;
  readonly assets: AssetsHost;
  readonly preferences: PreferencesHost;
  readonly secrets: SecretsHost;
  readonly http: HttpHost;
  readonly tcp = new TcpHost((name, event) => this.events.emit(name, event));
  readonly udp = new UdpHost((event) => this.events.emit('udp.data', event));
  readonly lanServer = new LanServerHost((event) => this.events.emit('lanServer.request', event));
  readonly webSocket = new WebSocketHost((name, event) => this.events.emit(name, event));
  readonly serial = new SerialHost((event) => this.events.emit('serial.data', event));
  readonly usbPrinter = process.platform === 'win32' ? new WindowsPrinterHost() : new UsbPrinterHost();
  readonly builtInPrinter = noBuiltInPrinter;
  readonly bluetoothPrinter = noBluetoothPrinter;
  readonly qihuaScale = noQihuaScale;
  readonly presentation = noPresentation;
  readonly textToSpeech = noTextToSpeech;
  readonly tuvo = noTuvo;
  readonly camera: NetworkCamera;
  readonly cameraList: NetworkCamera;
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
    this.camera = this.cameraList = new NetworkCamera(settings.camera);
    this.device = new DeviceHost(settings, end);
  }

  on<Name extends keyof PlatformEvents>(name: Name, listener: (event: PlatformEvents[Name]) => void): () => void {
    this.events.on(name, listener);
    return () => this.events.off(name, listener);
  }

  /** What a page leaves behind when it goes away is ended here. */
  async release(): Promise<void> {
    this.http.release();
    this.tcp.release();
    this.udp.release();
    this.webSocket.release();
    await Promise.all([this.lanServer.release(), this.serial.release(), this.sqlite.closeAll()]);
  }
}
