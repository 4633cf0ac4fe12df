/*
 * Profiles how codes are entered into a new goods receipt, and prints what it finds without
 * asserting anything. Eighty codes go in one by one; the first forty only fill the list, and the
 * figures are for the forty after them.
 */
import { test } from 'vitest';
import { barcode, openLargeShop } from './large-shop';
test('profile', async () => {
  const { page, inspector } = await openLargeShop();
  // The clock starts once the code is typed, so a time runs from Enter until the code stands in
  // the section.
  await page.evaluate(`
  window.receive = async (code) => {
    for (const key of code) press(key);
    const start = performance.now();
    press('Enter');
    const place = document.querySelector('section:has([data-codes])');
    await until(() => place.textContent.includes(code));
    return Math.round(performance.now() - start);
  };`);
  for (const name of ['库存', '采购入库', '新增入库']) await page.getByRole('button', { name, exact: true }).click();
  await page.getByRole('heading', { name: '入库商品' }).waitFor();
  const codes = Array.from({ length: 80 }, (_, index) => barcode(index + 1));
  const run = (list: string[]) => page.evaluate(`(async () => { const times = []; for (const code of ${JSON.stringify(list)}) { times.push(await receive(code)); await new Promise((r) => setTimeout(r, 100)); } return times; })()`);
  await run(codes.slice(0, 40));
  await inspector.send('Performance.enable');
  const metrics = async () => Object.fromEntries((await inspector.send('Performance.getMetrics')).metrics.map(({ name, value }) => [name, value]));
  // The browser's counters only add up, hence a reading before and one after.
  const before = await metrics();
  console.log(JSON.stringify(await run(codes.slice(40))));
  const after = await metrics();
  for (const name of ['LayoutCount', 'RecalcStyleCount']) console.log(name, (after[name]! - before[name]!) / 40);
  // Durations come in seconds: 0.4 more over 40 codes prints as 10.0 milliseconds.
  for (const name of ['LayoutDuration', 'RecalcStyleDuration', 'ScriptDuration', 'TaskDuration']) console.log(name, (((after[name]! - before[name]!) * 1000) / 40).toFixed(1));
  console.log('nodes', after.Nodes);
});
