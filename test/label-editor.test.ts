/*
 * Runs the label designer and the shelf tag dialog against a demo label printer and compares what
 * is printed with what the page shows or was told. The printer is plugged in and entered in the
 * preferences before the till opens on the same folder. For the comparison, the canvas on screen
 * is packed into the same rows of bits that the printer delivers, so that differing dots can be
 * counted.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { DemoLabelPrinter } from '../demo/devices/label-printer';
import { connectPrinter } from '../demo/devices/printer';
import { PreferencesHost } from '../host/preferences';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { temporaryFolder } from './till';

/** A till with a label printer on its counter. */
async function openTillWithLabels() {
  const data = temporaryFolder();
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  const printer = new DemoLabelPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  await connectPrinter(printer, preferences, 'label');
  await preferences.write({ function_button_order: { type: 'strings', value: ['13'] }, function_button_visibility: { type: 'strings', value: ['13'] } });
  const till = await openTill({ data });
  await logIn(till.page);
  return { ...till, printer };
}

async function drag(page: Page, selector: string, x: number, y: number): Promise<void> {
  const box = (await page.locator(selector).boundingBox())!;
  // The grip is the middle of the element, and `x` and `y` are distances from there in pixels of
  // the page, not millimetres of the label.
  const [left, top] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  await page.mouse.move(left + x, top + y, { steps: 3 });
  await page.mouse.up();
}

/** The dots of a label on screen, as a printer takes them. */
const dotsOnScreen = (page: Page): Promise<number[]> =>
  page.locator('[role=dialog] canvas').evaluate((canvas) => {
    const { width, height } = canvas as HTMLCanvasElement;
    const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height);
    // Each row starts on a new byte, so a width that is no multiple of 8 leaves unused bits at the
    // end of the row.
    const bytes = Array<number>(Math.ceil(width / 8) * height).fill(0);
    // Only the opacity decides: above 127 a pixel counts as ink, whatever its colour. The leftmost
    // dot is the highest bit. With a width of 320, pixel 325 is row 1, column 5: byte 40, mask
    // 0x80 >> 5 = 0x04.
    for (let place = 0; place < width * height; place++) if (data[place * 4 + 3]! > 127) bytes[Math.floor(place / width) * Math.ceil(width / 8) + ((place % width) >> 3)]! |= 0x80 >> (place % width & 7);
    return bytes;
  });

/**
 * Counts the ones: 5 is 101, which leaves 11 and so 2, while 0 leaves an empty text and so 0.
 */
const bits = (byte: number): number => byte.toString(2).replaceAll('0', '').length;

browserTest('a label that was pulled and turned in the editor is printed as it is shown, and stays so', async () => {
  const { page, machine, printer } = await openTillWithLabels();
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '价签', exact: true }).click();
  await page.locator('[data-element=price]').click();
  await page.getByTitle('旋转').click();
  await drag(page, '[data-element=quantity]', 0, 80);
  // The corner belongs to the element touched last. That is the quantity, whose new place and size
  // are both expected in the saved file, while the price has only been turned.
  await drag(page, '[data-corner=br]', 16, 24);
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await page.getByText('模板已保存').waitFor();
  const [{ elements }] = JSON.parse(await machine.files.readText('documents/data/label_templates.json'));
  expect(elements).toMatchObject([{}, { id: 'quantity', x: 1.5, y: 16.1, width: 20, height: 8 }, { id: 'price', rotation: 90 }, {}, {}, {}]);

  await page.getByRole('button', { name: '测试打印' }).click();
  // The preview is drawn some time after the dialog opens. Taken too early, an empty canvas would
  // be compared with the print.
  await expect.poll(async () => (await dotsOnScreen(page)).reduce((sum, byte) => sum + bits(byte), 0)).toBeGreaterThan(5000);
  const shown = await dotsOnScreen(page);
  await page.getByRole('button', { name: '打印', exact: true }).click();
  await expect.poll(() => printer.labels.length).toBe(1);
  const { bytes } = printer.labels[0]!;
  // Equal lengths come first, because the comparison below pairs the bytes by their place. XOR
  // leaves a one for each dot that differs.
  expect(bytes).toHaveLength(shown.length);
  // Soft edges of letters fall to either side.
  expect(shown.reduce((sum, byte, place) => sum + bits(byte ^ bytes[place]!), 0)).toBeLessThan(50);
});

browserTest('each scanned code orders a shelf tag, whatever is being typed', async () => {
  const { page, printer } = await openTillWithLabels();
  await page.getByRole('button', { name: '打标签' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('row').nth(2).waitFor();
  const codes = await dialog.getByRole('row').evaluateAll((rows) => rows.slice(1, 3).map((row) => row.lastElementChild!.textContent));
  await dialog.locator('input').first().fill('苹');
  // The first code comes twice and must count twice: three tags from two products.
  await scanCode(page, codes[0], codes[1], codes[0]);
  await dialog.getByRole('button', { name: '开始打印 (3)' }).click();
  await page.getByText('成功打印 3 张货架签').waitFor();
  expect(printer.labels).toHaveLength(3);
});
