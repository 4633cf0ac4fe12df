export interface DeviceInformation {
  /** A number that stays with this machine; null when it has none. */
  hardwareId: string | null;
  brand: string;
  model: string;
  manufacturer: string;
  system: string;
  systemVersion: string;
  /** Names the build of the system, where it has such a name. */
  fingerprint: string;
}

export interface PackageInformation {
  name: string;
  version: string;
  buildNumber: string;
}

export interface MemoryInformation {
  total: number;
  /** What nobody uses. */
  free: number;
  /** That, and what the system would give up for a program. */
  available: number;
  swapTotal: number;
  swapFree: number;
  /** What the host program itself holds. */
  resident: number;
}

export interface NetworkInformation {
  /** The machine's own name. */
  name: string;
  /** Of every interface, in the system's order, without the loopback. */
  addresses: string[];
}

export interface DevicePlatform {
  /** The base address of the merchant back-end server. */
  serverBase(): Promise<string>;
  information(): Promise<DeviceInformation>;
  network(): Promise<NetworkInformation>;
  package(): Promise<PackageInformation>;
  memory(): Promise<MemoryInformation>;
  /** The volume that holds the till's own folder, in bytes. */
  storage(): Promise<{ total: number; free: number }>;
  /** Gives back to the system what the host program holds without need. */
  releaseMemory(): Promise<void>;
  /** The endings of the packages that this machine can install, as ".apk"; none where the till is brought up to date in another way. */
  installable(): Promise<string[]>;
  /** Hands a downloaded package to the system's installer; returns once the installer has started. */
  installPackage(path: string): Promise<void>;
  /** Opens the machine's program for remote help; false when it has none. */
  startRemoteHelp(): Promise<boolean>;
  /** Ends the whole program. */
  exit(code: number): Promise<void>;
}
