/*
 * Follows one pack through a till that is set up for labels: from the weight on the scale, over
 * the printed label, to the line in the cart. The printer and the mode are written to the
 * preferences in a temporary folder, and the till is then opened on that same folder. The label is
 * read back from the printed dots, so the code that gets scanned is the one a customer's pack
 * would carry.
 */
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { DemoLabelPrinter } from '../demo/devices/label-printer';
import { connectPrinter } from '../demo/devices/printer';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { readCodes } from './read-codes';
import { temporaryFolder } from './till';

browserTest('a till for labels begins with the station: a pack is weighed, priced and labelled by one tap, and sold by its label', async () => {
  const data = temporaryFolder();
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  const printer = new DemoLabelPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  await connectPrinter(printer, preferences, 'label');
  await preferences.write({ label_print_mode: { type: 'bool', value: true } });

  const { page, demo } = await openTill({ data, hasPan: true });
  await logIn(page);
  const station = page.getByRole('dialog');
  await station.waitFor();
  const apples = station.getByRole('button', { name: '红富士苹果' });
  await fetch(`${demo.url}/counter/scale?load=0.856`, { method: 'POST' });
  await page.keyboard.type('HFSPG');
  // 1.712 斤 at 6.80.
  await apples.getByText('11.64').waitFor();
  await apples.click();
  await expect.poll(() => printer.labels.length).toBe(1);

  // Each result is the kind of code, a space and its text; cutting off the kind leaves the digits
  // that a scanner would type.
  const [code = ''] = await readCodes(printer.labels[0]!);
  const label = code.slice('EAN13 '.length);
  // Whoever tries it out here finds the goods, and charges nobody.
  await scanCode(page, label);
  await apples.waitFor();
  await station.getByRole('button', { name: '关闭', exact: true }).click();
  // The second scan must wait until the station is gone, or it would only look up the goods once
  // more.
  await station.waitFor({ state: 'detached' });
  const lines = page.locator('ol li');
  await scanCode(page, label);
  await lines.waitFor();
  // A single line after two scans shows that the one made in the open station added nothing to the
  // cart.
  expect([await lines.count(), await lines.innerText()]).toEqual([1, expect.stringContaining('11.64')]);
});
