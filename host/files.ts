import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { copyFile, cp, mkdir, open, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { type FilesPlatform, type FileStatus, folders } from '../src/platform/files';
import { pause } from '../src/utils/pause';
import { HostError } from './host-error';

const allowed = new Set<string>(Object.values(folders));
let temporaryNumber = 0;

export class FilesHost implements FilesPlatform {
  constructor(private readonly root: string) {}

  /** The place on the disk of a path that the page names; refuses one that leads out of the till's own folders. */
  resolve(path: string): string {
    const target = resolve(this.root, path);
    const inside = target.startsWith(resolve(this.root) + sep) && allowed.has(target.slice(resolve(this.root).length + 1).split(sep)[0]!);
    if (!inside || path.includes('\0')) throw new HostError('BAD_PATH', `not a path of the till: ${path}`);
    return target;
  }

  readText(path: string): Promise<string> {
    return readFile(this.resolve(path), 'utf8');
  }

  async readBytes(path: string): Promise<Uint8Array> {
    return readFile(this.resolve(path));
  }

  writeText(path: string, text: string): Promise<void> {
    return replaceFile(this.resolve(path), text);
  }

  writeBytes(path: string, bytes: Uint8Array): Promise<void> {
    return replaceFile(this.resolve(path), bytes);
  }

  async appendText(path: string, text: string, flush = false): Promise<void> {
    const target = this.resolve(path);
    await mkdir(dirname(target), { recursive: true });
    const file = await open(target, 'a');
    try {
      await file.appendFile(text);
      if (flush) await file.datasync();
    } finally {
      await file.close();
    }
  }

  async status(path: string): Promise<FileStatus | null> {
    return statusOf(this.resolve(path));
  }

  async list(path: string): Promise<FileStatus[]> {
    const folder = this.resolve(path);
    const names = await readdir(folder).catch(absent<string[]>([]));
    const entries = await Promise.all(names.map((name) => statusOf(join(folder, name))));
    return entries.filter((entry) => entry !== null);
  }

  async makeFolder(path: string): Promise<void> {
    await mkdir(this.resolve(path), { recursive: true });
  }

  remove(path: string): Promise<void> {
    return patiently(() => rm(this.resolve(path), { recursive: true, force: true }));
  }

  async move(from: string, to: string): Promise<void> {
    const target = this.resolve(to);
    await mkdir(dirname(target), { recursive: true });
    await patiently(() => rename(this.resolve(from), target));
  }

  async copy(from: string, to: string): Promise<void> {
    const source = this.resolve(from);
    const target = this.resolve(to);
    await mkdir(dirname(target), { recursive: true });
    if ((await stat(source)).isDirectory()) await cp(source, target, { recursive: true });
    else await copyFile(source, target);
  }

  async md5(path: string): Promise<string> {
    const hash = createHash('md5');
    for await (const part of createReadStream(this.resolve(path))) hash.update(part as Uint8Array);
    return hash.digest('hex');
  }
}

/** Writes beside the file, sees it onto the disk, then puts it in the old one's place; a failure leaves nothing. */
export async function replaceFile(path: string, content: string | Uint8Array | AsyncIterable<Uint8Array>, mode?: number): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const temporary = `${path}.${process.pid}-${++temporaryNumber}.new`;
  try {
    const file = await open(temporary, 'w', mode);
    try {
      await writeFile(file, content);
      await file.datasync();
    } finally {
      await file.close();
    }
    await patiently(() => rename(temporary, path));
    await keepNames(dirname(path));
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

const isHeld = ({ code }: NodeJS.ErrnoException): boolean => code === 'EPERM' || code === 'EACCES' || code === 'EBUSY';

/** On Windows, a virus scanner holds a fresh file for a moment: until it lets go, what moves or removes the file is tried again. */
export async function patiently<T>(work: () => T | Promise<T>): Promise<T> {
  const end = performance.now() + 5000;
  while (true) {
    try {
      return await work();
    } catch (error) {
      if (process.platform !== 'win32' || !isHeld(error as NodeJS.ErrnoException) || performance.now() > end) throw error;
      await pause(100);
    }
  }
}

/** Without this, a power cut could bring the old file back. Windows has no such call and needs none. */
export async function keepNames(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const opened = await open(folder);
  try {
    await opened.sync();
  } finally {
    await opened.close();
  }
}

async function statusOf(path: string): Promise<FileStatus | null> {
  const found = await stat(path).catch(absent(null));
  return found && { name: basename(path), isFile: found.isFile(), size: found.size, modifiedAt: found.mtimeMs };
}

/** What to answer when there is no such file; any other trouble stays one. */
export function absent<T>(value: T): (error: NodeJS.ErrnoException) => T {
  return (error) => {
    if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return value;
    throw error;
  };
}
