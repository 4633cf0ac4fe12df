import { integer } from '../../../models/read-json';
import { saysBusy } from '../../../utils/says-busy';
import { type DataSyncType, type ProgressListener, typeName } from '../data-sync-type';
import { askServer } from '../server-line';
import type { SyncRun } from '../sync-run';

export type ServerRow = Readonly<Record<string, unknown>>;

export interface DownloadedType {
  rows: ServerRow[];
  /**
   * The list is all that the server has: it was a proper list, and it did not change between its pages.
   * Only then does a missing record mean that the server deleted it.
   */
  complete: boolean;
}

/** The server has said no, as one does that knows no such list. */
export class ListRefusedError extends Error {}

const pageSize = 500;

/** All rows of one type. A page that fails, or that cannot be read, fails the whole type: half a list is none. */
export async function readPages(run: SyncRun, type: DataSyncType, onProgress: ProgressListener): Promise<DownloadedType> {
  const rows: ServerRow[] = [];
  const totals = new Set<unknown>();
  const report = (total: number): void =>
    onProgress({ type: type.name, typeName: typeName(type), current: rows.length, total: Math.max(total, rows.length), isCompleted: false, hasError: false });

  report(0);
  let begins: string | undefined;
  for (let page = 1; ; page++) {
    const { status, verdict, body, message } = await askServer(run, { method: 'GET', path: pagePath(type, page), timeouts: { receive: 60_000 } });
    if (verdict !== 'accepted') {
      const reason = `API错误: ${message || (status === 200 ? '服务器返回失败' : `HTTP ${status}`)}`;
      throw verdict === 'refused' && !saysBusy(message) ? new ListRefusedError(reason) : new Error(reason);
    }
    const list = rowsOf(body.data, type);
    if (!list) return { rows, complete: false };
    const source = isObject(body.data) ? (isObject(body.data.pagination) ? body.data.pagination : body.data) : body;
    const total = integer(source.total) ?? 0;
    totals.add(source.total);
    // A server that knows no pages sends the same list again.
    const sameAgain = list.length > 0 && begins === (begins = JSON.stringify(list[0]));
    if (!sameAgain) for (const row of list) rows.push(row);
    report(total || Number(source.count) || 0);
    if (sameAgain || !list.length || (list.length < pageSize && rows.length >= total)) return { rows, complete: totals.size === 1 && rows.length >= total };
  }
}

function pagePath({ path }: DataSyncType, page: number): string {
  const url = new URL(path, 'http://server');
  url.searchParams.set('page', String(page));
  for (const name of ['size', 'page_size', 'pageSize']) url.searchParams.set(name, String(pageSize));
  return url.pathname + url.search;
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value);

const isNothing = (value: unknown): boolean => value === null || value === '' || value === false || (isObject(value) && !Object.keys(value).length);

/** Null where the answer holds no list at all, which says nothing about what the server has: a shop without points rules has none to show. */
export function rowsOf(data: unknown, { name, listFields }: Pick<DataSyncType, 'name' | 'listFields'>): ServerRow[] | null {
  if (Array.isArray(data)) return data as ServerRow[];
  if (!isObject(data) || !Object.keys(data).length) return null;
  if (name === 'memberPointsSettings' || name === 'memberSettings') {
    const settings = [data.config, data.settings].filter(isObject).find((value) => !isNothing(value));
    if (settings) return [settings];
    if ('id' in data || 'merchant_id' in data) return [data];
  }
  const named = listFields.map((field) => data[field]).find(Array.isArray);
  const list = named ?? Object.values(data).find((value) => Array.isArray(value) && isObject(value[0]));
  if (list) return list as ServerRow[];
  if (listFields.some((field) => isNothing(data[field]))) return null;
  throw new Error(`服务器返回的数据无法识别: ${Object.keys(data).join(', ')}`);
}
