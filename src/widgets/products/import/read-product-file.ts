import { S } from '../../../l10n/localization-service';
import { type ImportRow, readImportRows } from '../../../services/products/import/import-rows';
import { readAtServer } from '../../../services/products/import/server-table';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { readWorkbook } from '../../kit/workbook';

/** The goods that a spreadsheet holds. What the till cannot read may be readable at the server. */
export async function readProductFile(file: File): Promise<ImportRow[]> {
  const isOld = /\.xls$/i.test(file.name);
  const table = isOld ? null : await readWorkbook(file).catch((error: unknown) => (debugLog(`⚠️ 解析文件失败: ${errorText(error)}`), null));
  if (table) return readImportRows(table);
  try {
    return await readAtServer(file.name, new Uint8Array(await file.arrayBuffer()));
  } catch (error) {
    throw new Error(isOld ? S('batch_import.old_format', { error: errorText(error) }) : whyUnreadable(file.name), { cause: error });
  }
}

/** A picker offers other files too, where somebody asks it to. */
const whyUnreadable = (fileName: string): string => (/\.xlsx$/i.test(fileName) ? S('batch_import.unreadable') : S('batch_import.other_format', { extension: /\.[^.]+$/.exec(fileName)?.[0].toLowerCase() ?? '' }));
