/*
 * Checks that one price change at the back-end reaches two devices, a label scale and the shelf
 * labels, and that the goods can also be sent to the scale by hand. The devices are entered in the
 * machine's preferences and the range of goods is cut down before the page opens and logs in, so
 * the first transfer already finds both. Only then is the price pushed.
 */
import { expect, onTestFinished } from 'vitest';
import { connectLabelScale, DemoLabelScale } from '../demo/devices/label-scale';
import { connectShelfLabels } from '../demo/devices/price-panels';
import { browserTest, logIn, openContext, serveTill } from './browser';

browserTest('a price that the office changes reaches the label scale and the shelf by itself, and by hand', async () => {
  const { address, demo, machine } = await serveTill();
  const scale = new DemoLabelScale();
  await scale.plugIn();
  onTestFinished(() => scale.unplug());
  await connectLabelScale(scale, machine.preferences);
  await connectShelfLabels(demo.url, machine.preferences);
  // Scales need their time for each.
  const products = demo.control.shop().records('products');
  // Code 1004 goes and 1003 stays. Goods without a code stay too, as null becomes 0 and undefined
  // becomes NaN, and neither is greater than 1003.
  for (const product of products.all()) if (Number(product.plu_code) > 1003) products.remove(product);

  const page = await (await openContext()).newPage();
  await page.goto(address, { waitUntil: 'commit' });
  await logIn(page);
  await expect.poll(() => [...scale.goods.keys()]).toEqual([1001, 1002, 1003]);
  // The till has to be listening before the price is posted, or the push would reach nobody.
  await expect.poll(() => demo.control.push.listeners()).toBe(1);
  // A jin is half a kilogram: 9.99 has to arrive at the scale as 2 × 9.99 = 19.98, and at the
  // shelf unchanged.
  await fetch(`${demo.url}/counter/push?kind=price&product=红富士苹果&price=9.99`, { method: 'POST' });
  // The shop sells by the jin, the scale by the kilogram.
  await expect.poll(() => scale.goods.get(1001)?.price).toBe(19.98);
  const tags = async () => ((await (await fetch(`${demo.url}/counter/shelf-labels`)).json()) as { goods: unknown[] }).goods;
  await expect.poll(tags).toContainEqual(expect.objectContaining({ itemName: '红富士苹果', price1: '9.99' }));

  await page.getByRole('button', { name: '设置' }).first().click();
  await page.getByRole('button', { name: '条码秤' }).click();
  await page.locator('article').getByRole('button', { name: '一键传称' }).click();
  await page.getByRole('button', { name: '开始同步 (3)' }).click();
  await page.getByText('同步完成！成功 3 个商品').waitFor();
  // The list of a single transfer keeps order and repeats, which the keys of scale.goods cannot
  // show: three goods make four entries, with 1003 twice at the end.
  expect(scale.downloads.at(-1)).toEqual([1001, 1002, 1003, 1003]);
});
