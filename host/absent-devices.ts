/*
 * Stands in for devices that a machine does not have, with one object for each platform interface.
 * Questions and closing calls get a quiet answer such as false, an empty list or nothing, so a
 * caller can ask first and close without a special case. Most work that needs the device is
 * refused with an UNSUPPORTED error.
 */
import type { BluetoothPrinterPlatform, BuiltInPrinterPlatform } from '../src/platform/printers';
import type { PresentationPlatform } from '../src/platform/presentation';
import type { QihuaScalePlatform } from '../src/platform/qihua-scale';
import type { TextToSpeechPlatform } from '../src/platform/text-to-speech';
import type { TuvoPlatform } from '../src/platform/tuvo';
import { HostError } from './host-error';

/**
 * Being async, the function rejects its promise instead of throwing at the call. Its never result
 * fits whatever type a method promises, so one helper serves them all.
 */
const missing = (what: string) => async (): Promise<never> => {
  throw new HostError('UNSUPPORTED', `this machine has no ${what}`);
};

/** What only some terminals have built in: a machine without it says so. */
export const noBuiltInPrinter: BuiltInPrinterPlatform = {
  bind: async () => false,
  print: missing('built-in printer'),
  cut: missing('built-in printer'),
  feed: missing('built-in printer'),
  openDrawer: missing('built-in printer'),
};

export const noBluetoothPrinter: BluetoothPrinterPlatform = {
  isConnected: async () => false,
  print: missing('Bluetooth printer'),
};

export const noQihuaScale: QihuaScalePlatform = {
  open: async () => false,
  close: async () => undefined,
  zero: missing('built-in scale'),
  tare: missing('built-in scale'),
};

export const noPresentation: PresentationPlatform = {
  displays: async () => [],
  // A plain false, not an error: the caller learns from the result that nothing is shown.
  show: async () => false,
  hide: async () => undefined,
  transfer: async () => false,
};

export const noTextToSpeech: TextToSpeechPlatform = {
  engines: async () => [],
  select: missing('speech engine'),
  isLanguageAvailable: async () => false,
  speak: async () => false,
  stop: async () => undefined,
};

const noTuvoLibrary = missing('recognition library');

export const noTuvo: TuvoPlatform = {
  initialize: noTuvoLibrary,
  release: async () => undefined,
  getModelVersion: async () => '',
  recognize: noTuvoLibrary,
  learn: noTuvoLibrary,
  preLearn: noTuvoLibrary,
  getSkuList: noTuvoLibrary,
  delete: noTuvoLibrary,
  clearFeature: noTuvoLibrary,
  setUsbCamera: noTuvoLibrary,
  openCamera: noTuvoLibrary,
  // Nothing can be open here, so closing counts as done.
  closeCamera: async () => true,
  snapshot: noTuvoLibrary,
};
