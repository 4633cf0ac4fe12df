import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { DemoLabelPrinter } from '../demo/devices/label-printer';
import { connectPrinter } from '../demo/devices/printer';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { readCodes } from './read-codes';
import { temporaryFolder } from './till';

browserTest('goods that were taught are weighed, priced and labelled by one tap, and sold by their label', async () => {
  const data = temporaryFolder();
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  const printer = new DemoLabelPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  await connectPrinter(printer, preferences, 'label');
  await preferences.write({ function_button_order: { type: 'strings', value: ['12'] }, function_button_visibility: { type: 'strings', value: ['12'] } });

  const { page, demo } = await openTill({ data, hasPan: true });
  await logIn(page);
  const counter = await page.context().newPage();
  await counter.goto(`${demo.url}/counter`);
  await page.bringToFront();
  const lay = (name: string) => counter.locator('#goods button', { hasText: name }).evaluate((button: HTMLElement) => button.click());
  await page.getByRole('main').getByRole('button', { name: '预包装' }).click();
  const station = page.getByRole('dialog');
  const press = (name: string) => station.getByRole('button', { name, exact: true }).click();
  const apples = station.getByRole('button', { name: '红富士苹果' });

  await lay('苹果');
  await station.getByText('请选择秤上的商品').waitFor();
  await press('重新识别');
  await page.getByText('未识别到商品').waitFor();
  await page.keyboard.type('HFSPG');
  await apples.click();
  await lay('拿走');
  await station.getByText('秤盘为空').waitFor();
  await lay('苹果');
  await apples.waitFor();
  const total = /小计: ([\d.]+)/.exec(await apples.innerText())?.[1];
  await apples.click();
  await expect.poll(() => printer.labels.length).toBe(2);

  const [code = ''] = await readCodes(printer.labels[1]!);
  const label = code.slice('EAN13 '.length);
  // Whoever tries it out here finds the goods, and charges nobody.
  await scanCode(page, label);
  await apples.waitFor();
  await press('关闭');
  const lines = page.locator('ol li');
  await scanCode(page, label);
  await lines.waitFor();
  expect([await lines.count(), await lines.innerText()]).toEqual([1, expect.stringContaining(total!)]);
});
