/*
 * Tests the batch form and the alert lists without drawing a screen. The form is filled in step by
 * step and saved after each mistake, so later expectations build on earlier input. The list is
 * tried with answers released by hand in the wrong order, and then against a database that lacks
 * its table.
 */
import { expect, test, vi } from 'vitest';
import { speakChinese } from '../../../../test/chinese';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { AlertList } from './alert-list';
import { BatchEntryForm } from './batch-entry-form';
import { ExpiryAlerts } from './expiry-alerts';

test('a batch needs its dates and a quantity; what is typed shows when it expires', () => {
  speakChinese();
  const form = new BatchEntryForm({ productName: '牛奶', quantity: 12, purchasePrice: 3.5, supplierId: 9 });
  expect([form.quantity, form.purchasePrice, form.expiryDate]).toEqual(['12.0', '3.5', null]);
  form.quantity = '-1';
  expect(form.save()).toBeNull();
  expect(form.errors).toMatchObject({ productionDate: '请选择生产日期', quantity: '数量必须大于0' });

  // Months count from 0, so this is 10 March 2024. February 29 is already past, and 365 days lead
  // to the same day of 2025.
  form.setProductionDate(new Date(2024, 2, 10));
  expect(form.expiryDate).toBe('2025-03-10');
  // An emptied field still previews with 365 days, but saving asks for the figure.
  form.setShelfLife('');
  expect(form.expiryDate).toBe('2025-03-10');
  expect([form.save(), form.errors.shelfLife]).toEqual([null, '请输入保质期']);
  // Thirteen digits, as from a barcode scanned into the wrong field, give no date at all.
  form.setShelfLife('6901234567892');
  expect([form.expiryDate, form.save(), form.errors.shelfLife]).toEqual([null, null, '保质期过长']);
  // The digits left are 30: 21 days to the end of March and 9 more make 9 April. The blank price
  // and remark must come out as null.
  form.setShelfLife('a30天');
  Object.assign(form, { quantity: '2.5', purchasePrice: '', remark: '  ' });
  expect(form.save()).toEqual({
    batch_no: expect.stringMatching(/^B\d{16}$/),
    production_date: '2024-03-10',
    expiry_date: '2024-04-09',
    shelf_life: 30,
    quantity: 2.5,
    purchase_price: null,
    supplier_id: 9,
    supplier_name: null,
    remark: null,
  });
});

test('an alert lists what was asked for last, however the answers come', async () => {
  const answers: (() => void)[] = [];
  // Each read waits until its entry in answers is called, which lets the test choose the order.
  // The row repeats the filter and search that were asked with.
  const list = new AlertList<'low' | 'out', string>((filter, search) => new Promise((resolve) => answers.push(() => resolve({ counts: { low: 1, out: 2 }, rows: [`${filter} ${search}`] }))));
  const first = list.load();
  list.search = '苹果';
  const second = list.choose('low');
  // The newer question is answered first; the older answer that follows must not replace its rows.
  answers[1]!();
  await second;
  answers[0]!();
  await first;
  expect(list).toMatchObject({ rows: ['low 苹果'], loading: false });
  expect([list.countOf('low'), list.countOf(null)]).toEqual([1, 3]);
});

test('an alert that cannot be read is no good news', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  // Makes the read fail, so that the list has to report an error and an unknown count instead of
  // zero.
  await database().execute('DROP TABLE product_batches');
  const { list } = new ExpiryAlerts();
  await list.load();
  expect([list.loading, String(list.error), list.countOf('expired')]).toEqual([false, expect.stringContaining('product_batches'), null]);
});
