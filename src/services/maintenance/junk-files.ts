/*
 * Finds the files the till leaves behind: logs, backups of logs, temporary files and the logs
 * below the TUVO folder. One table of functions measures them, the other lists what may be
 * deleted, and both look at the disk anew with every call. The second is narrower, since it spares
 * recent files and the last backups. Nothing is deleted here; the callers get paths and sizes.
 */
import dayjs from 'dayjs';
import { platform } from '../../platform';
import { type FileStatus, folders } from '../../platform/files';
import { logFolder } from '../logs/log-service';

export interface JunkFile {
  /** A file, or a folder with all it holds. */
  path: string;
  /**
   * For a folder, the sum of all files below it.
   */
  size: number;
  modifiedAt: number;
}

const recognitionLogs = `${folders.external}/TUVO`;
const currentLog = 'app_debug.log';
const backupsKept = 2;

/** What the till's own leftovers take, by the name under which a user is told of them. */
export const leftovers: Readonly<Record<string, () => Promise<number>>> = {
  // Counts all backups, including the two that cleaning keeps.
  历史日志备份: async () => sizeOf(await logBackups()),
  当前日志: async () => (await platform.files.status(`${folders.documents}/${currentLog}`))?.size ?? 0,
  日志目录: async () => sizeOf(await filesBelow(logFolder)),
  临时文件: async () => sizeOf(await filesBelow(folders.temporary)),
  'AI 日志': async () => sizeOf(await filesBelow(recognitionLogs)),
};

/** What may be deleted of them. */
export const junk: Readonly<Record<string, () => Promise<JunkFile[]>>> = {
  历史日志备份: async () => (await logBackups()).slice(backupsKept),
  过期日志: () => untouchedForAWeek(logFolder),
  临时文件: unusedTemporaryFiles,
  'AI 日志': () => untouchedForAWeek(recognitionLogs),
};

async function logBackups(): Promise<JunkFile[]> {
  const files = await platform.files.list(folders.documents);
  const backups = files.filter(({ name, isFile }) => isFile && name.startsWith('app_debug_') && name.endsWith('.log'));
  // Descending by path, because the caller keeps the first two and gives up the rest. Without the
  // sort, the order of the directory listing would decide which survive.
  return backups.map((file) => fileIn(folders.documents, file)).sort((one, other) => (one.path < other.path ? 1 : -1));
}

/**
 * Returns single files from all depths, so the folders themselves stay even when they end up
 * empty.
 */
async function untouchedForAWeek(folder: string): Promise<JunkFile[]> {
  const limit = dayjs().subtract(7, 'day').valueOf();
  return (await filesBelow(folder)).filter(({ modifiedAt }) => modifiedAt <= limit);
}

/** What was written within the last hour may still be in use. */
async function unusedTemporaryFiles(): Promise<JunkFile[]> {
  const limit = dayjs().subtract(1, 'hour').valueOf();
  const entries = await platform.files.list(folders.temporary);
  const whole = await Promise.all(entries.map((entry) => (entry.isFile ? fileIn(folders.temporary, entry) : folderAsOne(entry))));
  return whole.filter(({ modifiedAt }) => modifiedAt <= limit);
}

async function folderAsOne({ name, modifiedAt }: FileStatus): Promise<JunkFile> {
  const path = `${folders.temporary}/${name}`;
  const files = await filesBelow(path);
  // A folder is as young as the newest thing in it. One dated three hours ago with a file written
  // ten minutes ago is ten minutes old and stays whole. An empty folder goes by its own date.
  return { path, size: sizeOf(files), modifiedAt: Math.max(modifiedAt, ...files.map((file) => file.modifiedAt)) };
}

/**
 * Goes down into each subfolder and returns one flat list of files; folders do not appear in it.
 */
async function filesBelow(folder: string): Promise<JunkFile[]> {
  const entries = await platform.files.list(folder);
  const found = await Promise.all(entries.map((entry) => (entry.isFile ? [fileIn(folder, entry)] : filesBelow(`${folder}/${entry.name}`))));
  return found.flat();
}

const fileIn = (folder: string, { name, size, modifiedAt }: FileStatus): JunkFile => ({ path: `${folder}/${name}`, size, modifiedAt });

const sizeOf = (files: readonly JunkFile[]): number => files.reduce((sum, { size }) => sum + size, 0);
