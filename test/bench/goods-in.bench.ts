/*
 * Measures a delivery of goods in two ways. `scanDelivery` works the real page of a large shop,
 * scanning code after code until 300 lines stand; `approveDelivery` has the machine page book a
 * delivery of as many lines and hand back the time.
 */
import { openMachinePage } from '../machine-page';
import { measure } from '../measure';
import { barcode, openLargeShop } from './large-shop';

const lines = 300;

/** As text: see `large-shop.ts`. */
const helpers = `
  window.receive = async (code) => {
    for (const key of code) press(key);
    const start = performance.now();
    press('Enter');
    const lines = [...document.querySelectorAll('section')].at(-1);
    await until(() => lines.textContent.includes(code));
    return performance.now() - start;
  };
`;

/** Milliseconds from the end of a scan to the frame with its line, in the median of the last fifty. */
async function scanDelivery(): Promise<number> {
  const { page } = await openLargeShop();
  // `receive` calls `press` and `until`, which `openLargeShop` has already put into the page.
  await page.evaluate(helpers);
  for (const name of ['库存', '采购入库', '新增入库']) await page.getByRole('button', { name, exact: true }).click();
  await page.getByRole('heading', { name: '入库商品' }).waitFor();
  // The codes 6900000000001 to 6900000000300, which `large-shop.ts` gave to its first products.
  const codes = Array.from({ length: lines }, (_, index) => barcode(index + 1));
  // The loop runs within the page, so no round trip to the browser falls between scans.
  const times = (await page.evaluate(`(async () => { const times = []; for (const code of ${JSON.stringify(codes)}) times.push(await receive(code)); return times; })()`)) as number[];
  // These are the scans that bring the delivery from 251 to 300 lines, when it is longest.
  return times.slice(-50).sort((one, other) => one - other)[25]!;
}

async function approveDelivery(): Promise<number> {
  const page = await openMachinePage();
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 6 });
  return page.evaluate(async (lines) => (await (await window.machine).purchasing()).receiveGoods(lines), lines);
}

measure('a scanned code has its line in a delivery of 300, the processor slowed six times', '50 ms', scanDelivery);
measure('its approval is booked, among 50,000 products', '500 ms', approveDelivery);
