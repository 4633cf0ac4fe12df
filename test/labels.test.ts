/*
 * Prints labels and receipts to demo devices or straight to bytes, then decodes those bytes and
 * reads the codes and pictures in them. The first test goes the whole way through the till, from
 * the scale to a label and back into the cart by a scan. The others call the label functions in a
 * bare machine page, which hands back the finished job, so that languages, rotations, offsets and
 * long names can be compared dot by dot without a sale.
 */
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { DemoLabelPrinter, readLabel } from '../demo/devices/label-printer';
import { Paper } from '../demo/devices/paper';
import { connectPrinter } from '../demo/devices/printer';
import { connectScale, DemoScale } from '../demo/devices/scale';
import { PreferencesHost } from '../host/preferences';
import type { Dots } from '../src/services/labels/printer-languages';
import { browserTest, logIn, openTill, scanCode } from './browser';
import { openMachinePage } from './machine-page';
import { readCodes } from './read-codes';
import { temporaryFolder } from './till';

browserTest('loose goods are weighed, labelled, and sold by their label', async () => {
  const data = temporaryFolder();
  const preferences = new PreferencesHost(join(data, 'preferences.json'));
  const printer = new DemoLabelPrinter();
  const scale = new DemoScale();
  for (const device of [printer, scale]) {
    await device.plugIn();
    onTestFinished(() => device.unplug());
  }
  await connectPrinter(printer, preferences, 'label');
  await connectScale(scale, preferences);
  await preferences.write({ auto_print_label: { type: 'bool', value: true } });

  const { page } = await openTill({ data });
  await logIn(page);
  scale.load = 1.25;
  // The weight must have reached the till before the goods are tapped, or they would be sold by an
  // older reading.
  await page.getByText('1.250').first().waitFor();
  await page.getByRole('button', { name: '新鲜水果' }).click();
  await page.locator('[data-product]', { hasText: '草莓' }).click();
  const lines = page.locator('ol li', { hasText: '草莓' });
  await lines.waitFor();

  await expect.poll(() => printer.labels.length).toBe(1);
  const [code = ''] = await readCodes(printer.labels[0]!);
  expect(code).toMatch(/^EAN13 22/);
  await scanCode(page, code.slice('EAN13 '.length));
  await expect.poll(() => lines.count()).toBe(2);
  // Takes the amount with two decimals that ends the line, and so passes over the weight and the
  // unit price before it. Equal amounts mean that the label carries what the weighed goods cost.
  const amounts = (await lines.allInnerTexts()).map((line) => /\d+\.\d\d(?=\s*$)/.exec(line)?.[0]);
  expect(amounts[0]).toBe(amounts[1]);
  // The label that was scanned gets no other one.
  expect(printer.labels).toHaveLength(1);
});

browserTest('a label can be read in every language of printers, however it lies on the roll', async () => {
  const page = await openMachinePage();
  const print = async (settings: object, rotation: number) =>
    readLabel(Uint8Array.from(await page.evaluate(async ([settings, rotation]) => (await (await (await window.machine).labels()).labelApples(settings, rotation)).job, [settings, rotation] as const)));
  for (const [settings, rotation] of [
    [{ labelBrandId: 'tsc' }, 0],
    [{ labelBrandId: 'tsc' }, 90],
    [{ labelBrandId: 'tsc' }, 180],
    [{ labelBrandId: 'zebra' }, 180],
    [{ labelBrandId: 'zebra_mobile' }, 270],
    [{ commandSet: 'epl' }, 90],
    [{ labelBrandId: 'niimbot' }, 0],
  ] as const) {
    const label = await print(settings, rotation);
    // A quarter turn swaps the sides: 90 and 270 leave 90 when divided by 180 and give 240 by 320,
    // while 0 and 180 keep 320 by 240.
    expect([rotation, label.width, label.height]).toEqual(rotation % 180 ? [rotation, 240, 320] : [rotation, 320, 240]);
    expect(await readCodes(label)).toEqual(['EAN13 2200123012258']);
  }
  const traceNo = '2200123012258012300001';
  const traced = await page.evaluate(async (traceNo) => (await (await window.machine).labels()).labelTraced(traceNo), traceNo);
  expect(await readCodes(readLabel(Uint8Array.from(traced)))).toEqual([`QRCode ${traceNo}`]);
  // Two millimetres to the right and one up: a label keeps its size, a mere picture grows.
  const moved = { offsetRight: 2, offsetDown: -1 };
  // At 8 dots to the millimetre, 2 to the right adds 16 to the width of 320, and 1 up takes 8 from
  // the height of 240.
  expect(await print({ labelBrandId: 'niimbot', ...moved }, 0)).toMatchObject({ width: 336, height: 232 });
  const [still, shifted] = [await print({}, 0), await print(moved, 0)];
  // A row of 320 dots has 40 bytes. Moved up by 8 rows, row 20 becomes row 12. Moved right by 16
  // dots, it starts 2 bytes later and loses its last 2 bytes, so these two slices must be equal.
  expect(shifted.bytes.slice(12 * 40 + 2, 13 * 40)).toEqual(still.bytes.slice(20 * 40, 21 * 40 - 2));
  expect(shifted).toMatchObject({ width: 320, height: 240 });
});

browserTest('a long name loses its end on a label, whichever way it runs', async () => {
  const page = await openMachinePage();
  const print = (name: string) => page.evaluate(async (name) => (await (await (await window.machine).labels()).labelApples({}, 0, name)).job, name);
  for (const [first, other, rest] of [['قىزىل', 'يېشىل', ' شىنجاڭ ئالمىسى 500 گىراملىق قاپلانغان ئالاھىدە سۈپەتلىك'], ['红富士', '青苹果', '新疆阿克苏特级冰糖心礼盒装五百克家庭分享装']] as const) {
    const label = await print(first + rest);
    // More text behind the name changes no dot, so the end is what was cut off. A different first
    // word does change the label, so the beginning is still there, also in a script that runs from
    // right to left.
    expect(await print(`${first + rest}!!!`)).toEqual(label);
    expect(await print(other + rest)).not.toEqual(label);
  }
});

browserTest('a receipt shows names that printers have no letters for', async () => {
  const page = await openMachinePage();
  const names = ['ئالما', 'قىزىل ئالما 500g، شىنجاڭنىڭ ئەڭ ياخشى ئالمىسى'];
  const bytes = await page.evaluate(async (names) => (await (await window.machine).labels()).receiptOf(['红富士苹果', ...names], 'ئالىم'), names);
  const { slips, pictures } = new Paper(32, Uint8Array.from(bytes));
  expect(slips[0]!.text).not.toContain('？');
  // The Chinese name stays text, while the next one is a picture, which the paper's text marks
  // with ▦ on a line of its own above the weight.
  expect(slips[0]!.text).toMatch(/红富士苹果\n.*1\.500kg.*\n▦\n.*1\.500kg/);
  const inked = (dots: Dots): number => dots.bytes.filter((byte) => byte).length;
  // Both names, the longer one in two lines, and the member beside the label.
  expect(pictures.map((dots) => [dots.width, Math.round(dots.height / 32), inked(dots) > 40])).toEqual([[384, 1, true], [384, 2, true], [384, 1, true]]);
});
