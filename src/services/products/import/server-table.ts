import { objectOf } from '../../../utils/json';
import { callServer } from '../../sync/server-client';
import { type ImportColumns, type ImportRow, readImportRows } from './import-rows';

const text = (value: unknown): string => (value === null || value === undefined ? '' : String(value).trim());

/** The server reads sheets that the till cannot, such as those of old programs. Throws why it could not. */
export async function readAtServer(fileName: string, bytes: Uint8Array): Promise<ImportRow[]> {
  const { verdict, body, message } = await callServer({ method: 'POST', path: '/backend/merchant-backend/api/excel_parse.php', multipart: [{ name: 'file', bytes, fileName }] });
  if (verdict !== 'accepted') throw new Error(message || '云端解析失败');
  const data = objectOf(body.data);
  if (!data) throw new Error('云端返回数据为空');
  const [heads, rows] = [data.headers, data.rows].map((value) => (Array.isArray(value) ? (value as unknown[]) : []));
  const cells = rows!.map((row) => (Array.isArray(row) ? row.map(text) : []));
  return readImportRows([heads!.map(text), ...cells], columnsOf(data.header_mapping));
}

/** By field, from what the server says by column. It need not have found any. */
function columnsOf(mapping: unknown): ImportColumns | undefined {
  const entries = Object.entries(objectOf(mapping) ?? {}).filter(([column]) => /^\d+$/.test(column));
  return entries.length ? (Object.fromEntries(entries.map(([column, field]) => [field, Number(column)])) as ImportColumns) : undefined;
}

/** The rows of the sheet that shops fill in; throws where there are none to have. */
export async function fetchImportTemplate(): Promise<string[][]> {
  const { verdict, body, message } = await callServer({ method: 'POST', path: '/backend/merchant-backend/api/products.php', query: { action: 'template-download' } });
  const rows = [objectOf(body.data)?.data, body.data].find(Array.isArray) as unknown[] | undefined;
  if (verdict !== 'accepted' || !rows) throw new Error(message);
  return rows.map((row) => (Array.isArray(row) ? row.map(text) : []));
}
