import type { AssetsPlatform } from './assets';
import type { CameraListPlatform, CameraPlatform } from './camera';
import type { DevicePlatform } from './device';
import type { FilesPlatform } from './files';
import type { HttpPlatform, HttpProgress } from './http';
import type { LanRequest, LanServerPlatform } from './lan-server';
import { Preferences, type PreferencesPlatform } from './preferences';
import type { PresentationPlatform } from './presentation';
import type { BluetoothPrinterPlatform, BuiltInPrinterPlatform, UsbPrinterPlatform } from './printers';
import type { QihuaScalePlatform } from './qihua-scale';
import type { SecretsPlatform } from './secrets';
import type { SerialData, SerialPlatform } from './serial';
import type { SqlitePlatform } from './sqlite';
import type { TcpData, TcpEnd, TcpPlatform } from './tcp';
import type { SpeechNews, TextToSpeechPlatform } from './text-to-speech';
import type { TuvoPlatform, TuvoStart } from './tuvo';
import type { Datagram, UdpPlatform } from './udp';
import type { WebSocketEnd, WebSocketMessage, WebSocketPlatform } from './web-socket';

/** What the machine under the till can do: each capability is served by one class of the host. */
export interface Capabilities {
  sqlite: SqlitePlatform;
  files: FilesPlatform;
  assets: AssetsPlatform;
  preferences: PreferencesPlatform;
  secrets: SecretsPlatform;
  http: HttpPlatform;
  tcp: TcpPlatform;
  udp: UdpPlatform;
  lanServer: LanServerPlatform;
  webSocket: WebSocketPlatform;
  serial: SerialPlatform;
  usbPrinter: UsbPrinterPlatform;
  builtInPrinter: BuiltInPrinterPlatform;
  bluetoothPrinter: BluetoothPrinterPlatform;
  qihuaScale: QihuaScalePlatform;
  presentation: PresentationPlatform;
  textToSpeech: TextToSpeechPlatform;
  cameraList: CameraListPlatform;
  camera: CameraPlatform;
  tuvo: TuvoPlatform;
  device: DevicePlatform;
}

/** What the machine tells without being asked. */
export interface PlatformEvents {
  'http.progress': HttpProgress;
  'tcp.data': TcpData;
  'tcp.end': TcpEnd;
  'udp.data': Datagram;
  'lanServer.request': LanRequest;
  'webSocket.message': WebSocketMessage;
  'webSocket.end': WebSocketEnd;
  'serial.data': SerialData;
  /** A map as the scale's maker gives it. */
  'qihuaScale.reading': unknown;
  'textToSpeech.news': SpeechNews;
  'tuvo.onInit': TuvoStart;
}

export interface PlatformEventSource {
  on<Name extends keyof PlatformEvents>(name: Name, listener: (event: PlatformEvents[Name]) => void): () => void;
}

export interface Platform extends Omit<Capabilities, 'preferences'>, PlatformEventSource {
  preferences: Preferences;
  /** The base address of the merchant back-end server. */
  serverBase: string;
}

/** The program's one door to the machine. Set once before anything else runs. */
export let platform: Platform;

export async function installPlatform(capabilities: Capabilities & PlatformEventSource): Promise<void> {
  const [preferences, serverBase] = await Promise.all([Preferences.load(capabilities.preferences), capabilities.device.serverBase()]);
  platform = { ...capabilities, preferences, serverBase, on: capabilities.on.bind(capabilities) };
}

/** The `code` an error of the platform carries ("SQLITE_FULL", "ENOENT", "CONNECT_TIMEOUT"); empty for any other. */
export function errorCode(error: unknown): string {
  const code = error instanceof Error ? (error as Error & { code?: unknown }).code : undefined;
  return typeof code === 'string' ? code : '';
}
