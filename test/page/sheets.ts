import { readImportRows } from '../../src/services/products/import/import-rows';
import { readWorkbook } from '../../src/widgets/kit/workbook';

/** Reads a spreadsheet of goods, given in base 64; the whole time, and the longest that a frame had to wait. */
export async function readGoods(file: string, count: number): Promise<{ time: number; longestFrame: number }> {
  const content = await (await fetch(`data:application/octet-stream;base64,${file}`)).blob();
  let isReading = true;
  let longestFrame = 0;
  let last = performance.now();
  requestAnimationFrame(function frame(now) {
    longestFrame = Math.max(longestFrame, now - last);
    last = now;
    if (isReading) requestAnimationFrame(frame);
  });
  const start = performance.now();
  const rows = await readImportRows(await readWorkbook(content));
  const time = performance.now() - start;
  isReading = false;
  if (rows.length !== count || rows.some(({ name, fault }) => !name || fault)) throw new Error(`${rows.length} rows were read`);
  return { time, longestFrame };
}
