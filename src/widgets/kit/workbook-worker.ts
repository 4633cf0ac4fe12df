import { readSheet } from 'read-excel-file/web-worker';
import { cellText } from './cell-text';

/** So many rows travel together: the page takes each part in between two frames. */
const together = 200;

export type WorkbookMessage = { rows: string[][] } | { isWhole: true } | { error: string };

const tell = (message: WorkbookMessage): void => postMessage(message);

/** Reads a workbook away from the page, which goes on drawing meanwhile. */
globalThis.addEventListener('message', async ({ data }: MessageEvent<Blob>) => {
  try {
    const rows = await readSheet(data);
    for (let first = 0; first < rows.length; first += together) tell({ rows: rows.slice(first, first + together).map((row) => row.map(cellText)) });
    tell({ isWhole: true });
  } catch (error) {
    tell({ error: error instanceof Error ? error.message : String(error) });
  }
});
