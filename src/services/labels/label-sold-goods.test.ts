/*
 * Checks how many labels goods get when they are put into the cart, depending on their kind and
 * the shop's settings. The registered print helper is a double that only counts, so quantities can
 * be compared with labels: 3 portions make three, 1.25 kg makes one.
 */
import { expect, test } from 'vitest';
import { startTill } from '../../../test/till';
import { Product } from '../../models/product';
import { registerShared, shared } from '../../utils/registry';
import { Notices } from '../shell/notices';
import { saveSettings } from '../shell/stored-settings';
import type { LabelFields } from './label-data';
import { LabelPrintHelper, type LabelPrintResult } from './label-print-helper';
import { labelSoldGoods } from './label-sold-goods';

const weighed = { unit: 'kg', isWeighed: 1, pluCode: '7' };

test.each([
  ['weighed goods once', {}, weighed, 1.25, 1],
  ['each portion', {}, { unit: '份', pluCode: '7' }, 3, 3],
  ['no pieces', {}, { unit: '件' }, 1, 0],
  ['pieces where the shop wants it', { auto_print_normal_label: true }, { unit: '件' }, 1, 1],
  ['nothing else then', { auto_print_normal_label: true, auto_print_weight_label: false }, weighed, 1, 0],
  ['nothing where it packs nothing', { auto_print_label: false }, weighed, 1, 0],
  ['nothing whose code would name another amount', {}, { ...weighed, price: 1000 }, 1, 0],
] as const)('the till labels %s', async (_, settings, values, quantity, count) => {
  await startTill();
  // The row's settings come last, so that one of them can switch labelling off altogether.
  await saveSettings({ auto_print_label: true, ...settings });
  let labels = 0;
  // Asks for the fields copy by copy, as the real helper does, and always succeeds. A notice can
  // therefore only come from goods whose fields could not be made.
  const printCopies = async (copies: number, fieldsOf: (copy: number) => Promise<LabelFields>): Promise<LabelPrintResult> => {
    for (let copy = 1; copy <= copies; copy++) if ((await fieldsOf(copy)).productName) labels++;
    return { success: true };
  };
  registerShared(LabelPrintHelper, { printCopies } as unknown as LabelPrintHelper);
  await labelSoldGoods(Product.create({ name: '苹果', price: 9.8, ...values }), quantity);
  expect(labels).toBe(count);
  // The cashier hears of goods that need a label and get none.
  expect(shared(Notices).current).toHaveLength('price' in values ? 1 : 0);
});
