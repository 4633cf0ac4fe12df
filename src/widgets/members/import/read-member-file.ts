/*
 * Turns a chosen workbook into sheet rows, at the till where it can and otherwise through the
 * server. An .xls file goes straight to the server; other files are tried here first, and of those
 * only .xlsx gets a second attempt there. Both ways end in the same SheetRow shape.
 */
import { S } from '../../../l10n/localization-service';
import { readServerTable, readSheetRows, type SheetRow } from '../../../services/members/import/member-sheet';
import { callServer } from '../../../services/sync/server-client';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectOf } from '../../../utils/json';
import { readWorkbook } from '../../kit/workbook';

/** The members that a workbook holds. What the till cannot read may be readable at the server. */
export async function readMemberFile(file: File): Promise<SheetRow[]> {
  // The last dot and what follows, in small letters: "List.2.XLSX" gives ".xlsx". A name without a
  // dot gives an empty text.
  const [extension = ''] = /\.[^.]*$/.exec(file.name.toLowerCase()) ?? [];
  if (extension === '.xls') {
    return readAtServer(file).catch((error: unknown) => {
      throw new Error(S('member_management.import_old_workbook'), { cause: error });
    });
  }
  try {
    return readSheetRows(await readWorkbook(file));
  } catch (error) {
    debugLog(`⚠️ 解析文件失败: ${errorText(error)}`);
    // The first error is kept as the cause, so the message can speak of the format without losing
    // what went wrong.
    if (extension !== '.xlsx') throw new Error(S('member_management.import_other_format', { extension }), { cause: error });
    return readAtServer(file);
  }
}

/**
 * Cells become text, with null and undefined as an empty one; 0 stays "0".
 */
const text = (value: unknown): string => (value === null || value === undefined ? '' : String(value));
const texts = (values: unknown): string[] => (Array.isArray(values) ? values.map(text) : []);

async function readAtServer(file: File): Promise<SheetRow[]> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const { verdict, body, message } = await callServer({ method: 'POST', path: '/backend/merchant-backend/api/member_excel_parse.php', multipart: [{ name: 'file', bytes, fileName: file.name }] });
  const data = objectOf(body.data);
  // The verdict comes before the data, so a refusal shows the server's own message and not the one
  // about an empty answer.
  if (verdict !== 'accepted') throw new Error(message || S('member_management.import_server_failed'));
  if (!data) throw new Error(S('member_management.import_server_empty'));
  return readServerTable(texts(data.headers), Array.isArray(data.rows) ? data.rows.map(texts) : [], objectOf(data.header_mapping) ?? {});
}
