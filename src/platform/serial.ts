export interface SerialSettings {
  /** As `list` gives it, or the `deviceName` of an adapter. */
  path: string;
  baudRate: number;
  /** 8 when absent. */
  dataBits?: 5 | 6 | 7 | 8;
  /** 1 when absent. */
  stopBits?: 1 | 2;
  /** "none" when absent. */
  parity?: 'none' | 'even' | 'odd';
}

/** A serial line at the end of a USB plug. */
export interface SerialAdapter {
  deviceName: string;
  /** Four hexadecimal digits in small letters, as the product's. */
  vid: string;
  pid: string;
  /** Tells two of one make apart; empty when they have nothing for that. */
  deviceId: string;
}

export interface SerialData {
  path: string;
  data: Uint8Array;
}

/** Serial lines, each known by its path. What arrives is told by the event `serial.data`, for all of them. */
export interface SerialPlatform {
  /** The paths of the machine's lines. */
  list(): Promise<string[]>;
  adapters(): Promise<SerialAdapter[]>;
  /** True when the line is open, with the signals DTR and RTS on. Several can use one line, at one speed; another is refused. */
  open(settings: SerialSettings): Promise<boolean>;
  /** Returns once the last byte has left the machine. */
  write(message: SerialData): Promise<void>;
  /** The last of its users ends a line, and what is still being written. One that is not open is not an error. */
  close(line: { path: string }): Promise<void>;
}
