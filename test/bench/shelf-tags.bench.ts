import { onTestFinished, vi } from 'vitest';
import { DemoLabelPrinter } from '../../demo/devices/label-printer';
import { connectPrinter } from '../../demo/devices/printer';
import type { StoredPreference } from '../../src/platform/preferences';
import { measure } from '../measure';
import { barcode, openLargeShop } from './large-shop';

const count = 300;
/** So many tell how the others go. */
const watched = 100;

/** The longest frame while the tags of one product are printed, every one on a picture of its own. */
async function printTags(): Promise<number> {
  const printer = new DemoLabelPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  const preferences: Record<string, StoredPreference> = { function_button_order: { type: 'strings', value: ['13'] } };
  await connectPrinter(printer, { load: async () => ({}), write: async (changes) => void Object.assign(preferences, changes) }, 'label');
  const { page } = await openLargeShop({ preferences: { ...preferences, function_button_visibility: { type: 'strings', value: ['13'] } } });
  await page.getByRole('button', { name: '打标签' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.locator('input').first().fill(barcode(7));
  await page.keyboard.press('Enter');
  await dialog.locator('[data-count]').click();
  for (const key of String(count)) await page.getByRole('dialog').last().getByRole('button', { name: key, exact: true }).click();
  await page.getByRole('dialog').last().getByRole('button', { name: '确认' }).click();
  await page.waitForTimeout(1000);
  await page.evaluate('window.stop = watchFrames()');
  await page.getByRole('button', { name: `开始打印 (${count})` }).click();
  // Whoever looked for words on the page would slow it down.
  await vi.waitUntil(() => printer.labels.length >= watched, { timeout: 80_000, interval: 500 });
  return Number(await page.evaluate('stop()'));
}

measure('the longest frame while 300 shelf tags are printed, the processor slowed six times', '50 ms', printTags);
