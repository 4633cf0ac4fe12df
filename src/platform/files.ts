export interface FileStatus {
  name: string;
  isFile: boolean;
  size: number;
  /** Epoch milliseconds. */
  modifiedAt: number;
}

/**
 * The till's own folder. Paths are relative to it, with forward slashes, and begin with one of `folders`;
 * a path that leads outside is refused.
 */
export interface FilesPlatform {
  readText(path: string): Promise<string>;
  readBytes(path: string): Promise<Uint8Array>;
  /** Replaces the file in one step: a reader, or a power cut, finds the old or the new text, never half of one. */
  writeText(path: string, text: string): Promise<void>;
  writeBytes(path: string, bytes: Uint8Array): Promise<void>;
  /** Appends and, when `flush` is set, returns only once the text is on the disk. */
  appendText(path: string, text: string, flush?: boolean): Promise<void>;
  /** Null when there is nothing at the path. */
  status(path: string): Promise<FileStatus | null>;
  /** The folder's direct entries; empty when there is no such folder. */
  list(path: string): Promise<FileStatus[]>;
  makeFolder(path: string): Promise<void>;
  /** Removes a file or a whole folder; nothing there is not an error. */
  remove(path: string): Promise<void>;
  move(from: string, to: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  /** The MD5 digest of a file of any size, in lower-case hexadecimal digits. */
  md5(path: string): Promise<string>;
}

export const folders = {
  documents: 'documents',
  support: 'support',
  temporary: 'temporary',
  external: 'external',
} as const;

/** The address under which the page can show a file of the till's own folder, as a picture for example. */
export const fileUrl = (path: string): string => `/files/${path.split('/').map(encodeURIComponent).join('/')}`;
