import { Packr } from 'msgpackr/pack';
import type { Capabilities, PlatformEvents } from '.';

type Names<T> = Readonly<Record<keyof T, true>>;

/** What the page may call: every method of every capability, and nothing else that the host's classes have. */
export const calls: { readonly [Capability in keyof Capabilities]: Names<Capabilities[Capability]> } = {
  sqlite: { open: true, close: true, run: true, attempt: true, openCursor: true, fetch: true, closeCursor: true, list: true, size: true, remove: true, copyFound: true, setAside: true },
  files: {
    readText: true, readBytes: true, writeText: true, writeBytes: true, appendText: true,
    status: true, list: true, makeFolder: true, remove: true, move: true, copy: true, md5: true,
  },
  assets: { text: true, bytes: true },
  preferences: { load: true, write: true },
  secrets: { get: true, set: true, remove: true },
  http: { request: true, cancel: true },
  tcp: { connect: true, write: true, close: true },
  udp: { open: true, send: true, close: true },
  lanServer: { open: true, answer: true, append: true, close: true },
  webSocket: { open: true, send: true, close: true },
  serial: { list: true, adapters: true, open: true, write: true, close: true },
  usbPrinter: { list: true, print: true },
  builtInPrinter: { bind: true, print: true, cut: true, feed: true, openDrawer: true },
  bluetoothPrinter: { isConnected: true, print: true },
  qihuaScale: { open: true, close: true, zero: true, tare: true },
  presentation: { displays: true, show: true, hide: true, transfer: true },
  textToSpeech: { engines: true, select: true, isLanguageAvailable: true, speak: true, stop: true },
  cameraList: { enumerateCameras: true },
  camera: { open: true, snapshot: true, close: true },
  tuvo: {
    initialize: true, release: true, getModelVersion: true, recognize: true, learn: true, preLearn: true, getSkuList: true,
    delete: true, clearFeature: true, setUsbCamera: true, openCamera: true, closeCamera: true, snapshot: true,
  },
  device: { serverBase: true, information: true, network: true, package: true, memory: true, storage: true, releaseMemory: true, installable: true, installPackage: true, startRemoteHelp: true, exit: true },
};

export const events: Names<PlatformEvents> = {
  'http.progress': true, 'tcp.data': true, 'tcp.end': true, 'udp.data': true, 'lanServer.request': true,
  'webSocket.message': true, 'webSocket.end': true, 'serial.data': true, 'qihuaScale.reading': true, 'textToSpeech.news': true, 'tuvo.onInit': true,
};

/** What native terminals serve under names of their own travels by these. */
const nativeNames: Partial<Record<keyof Capabilities | keyof PlatformEvents, string>> = {
  serial: 'co.tamsu.norvex/native_serial',
  'serial.data': 'co.tamsu.norvex/native_serial_stream',
  usbPrinter: 'co.tamsu.norvex/usb_printer',
  qihuaScale: 'co.tamsu.norvex/qihua_scale',
  cameraList: 'com.norvextamsu/camera',
  camera: 'co.tamsu.norvex/uvc_frame',
  tuvo: 'co.tamsu.norvex/tuvo',
  'tuvo.onInit': 'co.tamsu.norvex/tuvo/onInit',
  'qihuaScale.reading': 'co.tamsu.norvex/qihua_scale_stream',
};

const ownNames = new Map(Object.entries(nativeNames).map(([own, native]) => [native, own]));

export const wireName = (name: keyof Capabilities | keyof PlatformEvents): string => nativeNames[name] ?? name;

/** Any text may come as a name: what is none of ours stays what it is, and is refused by whoever looks it up. */
export const ownName = (name: string): string => ownNames.get(name) ?? name;

export const namesIn = <T extends object>(names: T): (keyof T & string)[] => Object.keys(names) as (keyof T & string)[];

/** The page's half of the conversation: what the host calls. */
export interface PageFunctions {
  event(name: string, event: unknown): void;
}

/** The host's half: one function, for every method of every capability. */
export interface HostFunctions {
  /** Answers the name of the host's start, once it has taken this page for its own. */
  hello(): Promise<string>;
  call(capability: string, method: string, args: unknown[]): Promise<unknown>;
}

const packr = new Packr({ useRecords: false, encodeUndefinedAsNil: true, int64AsType: 'number' });

/** An error travels as its name, message and code. */
export function pack(message: unknown): Uint8Array {
  const { e: error } = message as { e?: unknown };
  if (!(error instanceof Error)) return packr.pack(message);
  const { name, message: text, code } = error as Error & { code?: string };
  return packr.pack({ ...(message as object), e: { name, message: text, code: code ?? '' } });
}

export function unpack(data: Uint8Array): unknown {
  const message = packr.unpack(data) as { e?: unknown };
  if (message.e && typeof message.e === 'object') {
    const { name, message: text, code } = message.e as { name?: string; message?: string; code?: string };
    message.e = Object.assign(new Error(text ?? ''), { name: name ?? 'Error', code });
  }
  return message;
}
