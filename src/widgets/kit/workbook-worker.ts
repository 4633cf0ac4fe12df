import { readSheet } from 'read-excel-file/web-worker';

/** Reads a workbook away from the page, which goes on drawing meanwhile. */
globalThis.addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  readSheet(data).then(
    (rows) => postMessage({ rows }),
    (error: unknown) => postMessage({ error: error instanceof Error ? error.message : String(error) }),
  );
});
