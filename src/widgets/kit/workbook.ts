import { S } from '../../l10n/localization-service';
import { tell } from '../../services/shell/notices';
import type { WorkbookMessage } from './workbook-worker';

/** The first sheet of an .xlsx file, each cell as the text that a person reads there: 6901234567890, never 6.9E+12. */
export function readWorkbook(file: Blob): Promise<string[][]> {
  const worker = new Worker(new URL('./workbook-worker.ts', import.meta.url), { type: 'module' });
  const read: string[][] = [];
  return new Promise<string[][]>((resolve, reject) => {
    worker.addEventListener('message', ({ data }: MessageEvent<WorkbookMessage>) => {
      if ('rows' in data) read.push(...data.rows);
      else if ('error' in data) reject(new Error(data.error));
      else resolve(read);
    });
    worker.addEventListener('error', ({ message }) => reject(new Error(message)));
    worker.postMessage(file, []);
  }).finally(() => worker.terminate());
}

/** Saves a sheet as a download of the browser, and tells where: the till's window shows none. The first row is its head. */
export async function saveWorkbook(name: string, rows: readonly (readonly (string | number | null)[])[]): Promise<void> {
  const { default: write } = await import('write-excel-file/browser');
  const cells = rows.map((row, index) => row.map((value) => ({ value: value ?? undefined, fontWeight: index === 0 ? ('bold' as const) : undefined })));
  await write(cells).toFile(name);
  tell(S('common.downloaded', { name }), { kind: 'success', topic: 'download' });
}

/** Lets the user choose a file; null where none was chosen. */
export const chooseFile = async (accept: string): Promise<File | null> => (await chooseFiles(accept, false))[0] ?? null;

export function chooseFiles(accept: string, multiple = true): Promise<readonly File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
}
