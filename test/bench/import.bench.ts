/*
 * Builds a workbook of 3,000 goods, has the slowed page read it, and reports the total time and
 * the longest frame.
 */
import write from 'write-excel-file/node';
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';

const count = 3000;

async function readSheet(): Promise<{ time: number; longestFrame: number }> {
  const heads = ['*商品条码', '商品名称(必填)', '单位', '分类', '售价(元)', '进价(元)', 'PLU码', '供应商', '库存'];
  // The barcodes count up from 6901000000000, so no two rows share one.
  const rows = Array.from({ length: count }, (_, index) => [6_901_000_000_000 + index, `进口饼干${index}号`, '包', '休闲零食', 5.5, 2.5, '', '城北粮油批发部', 10.5]);
  const file = await write([heads, ...rows].map((row) => row.map((value) => ({ value })))).toBuffer();
  const page = await openMachinePage();
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  // Arguments to the page must be serialisable, so the workbook travels as base64 text.
  return page.evaluate(async ([content, count]) => (await (await window.machine).sheets()).readGoods(content, count), [file.toString('base64'), count] as const);
}

// Each of the two measurements builds and reads a sheet of its own.
measure('a spreadsheet of 3,000 goods read, the processor slowed six times', '1500 ms', async () => (await readSheet()).time);
measure('the longest frame meanwhile', '50 ms', async () => (await readSheet()).longestFrame);
