export interface UsbPrinter {
  name: string;
  /** Four hexadecimal digits in small letters, as the product's. */
  vid: string;
  pid: string;
  deviceName: string;
}

export interface UsbPrintJob {
  /** Of the printer: the first with both numbers takes the job. */
  vid: string;
  pid: string;
  data: Uint8Array;
}

/** Printers at the machine's own USB plugs, which take bytes as they are. */
export interface UsbPrinterPlatform {
  list(): Promise<UsbPrinter[]>;
  /** True once the printer has taken all of it. What it has not taken within ten seconds of silence is withdrawn, and the call fails. */
  print(job: UsbPrintJob): Promise<boolean>;
}

/** The printer that is built into some terminals, reached through its maker's service. */
export interface BuiltInPrinterPlatform {
  /** False when this machine has none. */
  bind(): Promise<boolean>;
  print(data: Uint8Array): Promise<void>;
  cut(): Promise<void>;
  feed(lines: number): Promise<void>;
  openDrawer(): Promise<void>;
}

/** The printer with which the system itself keeps a Bluetooth connection. */
export interface BluetoothPrinterPlatform {
  isConnected(): Promise<boolean>;
  print(data: Uint8Array): Promise<boolean>;
}
