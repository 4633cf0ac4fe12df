/*
 * Sends labels through the real queue, template choice and transport to a demo printer, with the
 * drawing replaced. The replacement notes layout, fields and turn in one list that the tests
 * share, so its order shows what was drawn and when. The set-up empties that list and has to come
 * first in a test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { DemoLabelPrinter } from '../../../demo/devices/label-printer';
import { setUpPrinter } from '../../../test/printer';
import { startTill } from '../../../test/till';
import type { LabelTemplateModel } from '../../models/label-template-model';
import { PrinterConfigService } from '../printing/printer-config-service';
import { shared } from '../../utils/registry';
import type { Placing } from './draw-label';
import type { LabelFields } from './label-data';
import { LabelPrintHelper } from './label-print-helper';
import { LabelTemplateService } from './label-template-service';

/**
 * `vi.mock` is moved above the imports, so the list that its factory refers to has to be hoisted
 * as well.
 */
const drawn = vi.hoisted(() => [] as { layout: LabelTemplateModel; fields: LabelFields; turn: number }[]);

vi.mock('./draw-label', () => ({
  drawLabel: async (layout: LabelTemplateModel, fields: LabelFields, { turn }: Placing) => {
    drawn.push({ layout, fields, turn });
    return { width: 8, height: 1, bytes: Uint8Array.of(1) };
  },
}));

async function setUpLabelPrinter(): Promise<DemoLabelPrinter> {
  drawn.length = 0;
  await startTill();
  const printer = new DemoLabelPrinter();
  await printer.plugIn();
  onTestFinished(() => printer.unplug());
  await setUpPrinter({ type: 'label', port: printer.port, labelBrandId: 'tsc' });
  return printer;
}

const names = (): string[] => drawn.map(({ fields }) => fields.productName!);

test('copies stay together, and end with the first that fails', async () => {
  const printer = await setUpLabelPrinter();
  const helper = shared(LabelPrintHelper);
  // Neither call is awaited yet. The copies hold a single turn, the pause between them included,
  // so the label asked for meanwhile has to come after the second copy.
  const copies = helper.printCopies(2, (copy) => ({ productName: `苹果 ${copy}` }));
  const other = helper.printProductLabel({ productName: '梨' });
  expect([await copies, await other]).toEqual([{ success: true }, { success: true }]);
  expect(names()).toEqual(['苹果 1', '苹果 2', '梨']);
  await expect.poll(() => printer.labels.length).toBe(3);

  await printer.unplug();
  expect(await helper.printCopies(2, () => ({ productName: '桃' }))).toMatchObject({ success: false });
  // A label is drawn before it is sent, so the first copy still shows up here; the second is never
  // asked for.
  expect(names()).toEqual(['苹果 1', '苹果 2', '梨', '桃']);
});

test('a label is printed by the template that was asked for, else by the shop’s', async () => {
  await setUpLabelPrinter();
  const [helper, templates] = [shared(LabelPrintHelper), shared(LabelTemplateService)];
  await helper.initialize();
  const tag = templates.getDefaultTemplate('shelfTag')!;
  // Changed in memory only, which printing already follows. A turn that is asked for wins over the
  // template's 90, and an unknown id falls back to the 40 mm product label.
  templates.change({ ...tag, rotation: 90 });
  await helper.printProductLabel({}, { templateId: tag.id });
  await helper.printProductLabel({}, { templateId: tag.id, rotation: 270 });
  await helper.printProductLabel({}, { templateId: 'gone' });
  expect(drawn.map(({ layout, turn }) => [layout.width, turn])).toEqual([[75, 90], [75, 270], [40, 0]]);
});

test('one that is not printed says why, and the paper goes on by a label', async () => {
  const printer = await setUpLabelPrinter();
  const helper = shared(LabelPrintHelper);
  expect(await helper.feedPaper()).toEqual({ success: true });
  await expect.poll(() => String(printer.jobs[0])).toContain('SIZE 40 mm,30 mm');

  const printers = shared(PrinterConfigService);
  const config = printers.getLabelPrinterConfig()!;
  // A `usbVid` without a `usbPid` is refused before anything is drawn.
  await printers.savePrinter({ ...config, connectionMode: 'usb', usbVid: '1a86' });
  expect(await helper.printProductLabel({})).toEqual({ success: false, message: 'label_printing.no_usb_device' });
  await printers.deletePrinter(config.id);
  expect(await helper.printProductLabel({})).toEqual({ success: false, message: 'label_printing.no_printer' });
});

// The side is the bar code's width, kept between 12 and 18. In the first row only 30 - 18 - 3 - 1
// = 8 is left, so it is 12, y is at most 30 - 12 - 1 = 17, and digits would end at 32.5. In the
// second, x is 5 + (50 - 18) / 2 = 21 and the digits end at 31.5 of 40.
test.each([
  ['in the place of the bar code, and moved up until it fits', { width: 40, height: 30, y: 18 }, { x: 14, y: 17, width: 12 }, 2],
  ['with its digits, where there is room', { width: 60, height: 40, y: 10 }, { x: 21, y: 10, width: 18 }, 3],
])('a number of its own stands on the label %s', async (_, { width, height, y }, code, count) => {
  await setUpLabelPrinter();
  const templates = shared(LabelTemplateService);
  await templates.initialize();
  const template = templates.getDefaultTemplate('productLabel')!;
  const [name] = template.elements;
  const barcode = { ...template.elements.at(-1)!, x: width === 40 ? 2 : 5, y, width: width - (width === 40 ? 4 : 10), height: 8 };
  // With the bar code first, finding the QR code at index 1 proves that it went behind the name in
  // the list, and so is painted over it.
  templates.change({ ...template, width, height, elements: [barcode, name!] });
  await shared(LabelPrintHelper).printProductLabel({ traceNo: '2200123012340012300001' });
  const { elements } = drawn[0]!.layout;
  expect(elements[1]).toMatchObject({ type: 'qrcode', text: '2200123012340012300001', isOnWhite: true, ...code });
  expect(elements).toHaveLength(count);
});
