/*
 * Takes `CentralBarcodeForm` through typing, loading and saving, and reads the effects back from
 * the till's database. Each test begins with a started till, an initialised localisation and
 * merchant 12. `open` gives a form whose lists are loaded, and `type` presses keys one after
 * another and answers the active price.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startTill } from '../../../../test/till';
import { database } from '../../../database/database-helper';
import { AppLanguage, LocalizationService } from '../../../l10n/localization-service';
import type { LibraryRecord } from '../../../services/products/codes/central-barcode-service';
import { shared } from '../../../utils/registry';
import { CentralBarcodeForm } from './central-barcode-form';

const juice: LibraryRecord = { product_name: '杏汁', retail_price: 12.5, unit_name: '瓶', category_name: '饮料' };

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await startTill();
  await shared(LocalizationService).initialize();
  // The rows that the tests insert carry the same merchant id, so that the form finds them.
  await database().switchToMerchant(12);
});

async function open(record: LibraryRecord): Promise<CentralBarcodeForm> {
  const form = new CentralBarcodeForm('6990009000016', record);
  await form.load();
  return form;
}

const type = (form: CentralBarcodeForm, keys: string): string => {
  // Goes by characters, so each ⌫ in the string is one key.
  for (const key of keys) form.pressKey(key);
  return form.prices[form.activePrice];
};

test('the first key replaces a price, the others extend it', async () => {
  const form = await open(juice);
  expect(form.prices).toEqual({ retail: '12.5', purchase: '0' });
  // The calls run from left to right on one form, each on top of the last. "8" replaces 12.5, the
  // second point of ".5." is ignored, the fourth ⌫ meets an empty text, and after `C` the 0 begins
  // anew and the 5 extends it.
  expect([type(form, '8'), type(form, '.5.'), type(form, '⌫⌫⌫⌫'), type(form, '.'), type(form, 'C'), type(form, '05')]).toEqual(['8', '8.5', '', '0.', '', '05']);
  form.activePrice = 'purchase';
  // Each price has its own mark for the first key, so the purchase price is still replaced here.
  expect(type(form, '.2')).toBe('0.2');
});

test('the category and the unit of the library are found, or made', async () => {
  // The unit exists beforehand and the category does not, so only the category has to be made.
  await database().insert('product_units', { merchant_id: 12, unit_name: '瓶' });
  const form = await open(juice);
  expect([form.category?.name, form.unit?.name]).toEqual(['饮料', '瓶']);
  // Opening again finds the category made before instead of adding a second.
  expect((await open(juice)).categories).toHaveLength(1);
  expect(await database().query('SELECT table_name, operation, record_id FROM sync_queue')).toEqual([{ table_name: 'product_categories', operation: 'INSERT', record_id: form.category!.id }]);

  const outcome = await form.save();
  expect(outcome).toMatchObject({ kind: 'saved', product: { id: expect.any(Number), name: '杏汁', price: 12.5, costPrice: 0, unit: '瓶', categoryName: '饮料', barcode: '6990009000016' } });
  // The barcode is the same, so the second save meets the product just stored.
  expect(await (await open(juice)).save()).toMatchObject({ kind: 'taken', by: { productName: '杏汁' } });
});

test('goods go into the category that the library names, also where the shop hides it', async () => {
  // A visible category to fall back on: choosing merely the first one offered would fail here.
  await database().insert('product_categories', { merchant_id: 12, category_name: '水果', status: 1 });
  const id = await database().insert('product_categories', { merchant_id: 12, category_name: '饮料', status: 0 });
  expect((await open(juice)).category).toMatchObject({ id, name: '饮料' });
});

test('the shop has one unit for pieces, whatever language its cashiers speak', async () => {
  // Put in before 件, so that the right unit must be found by its name and not by its place.
  await database().insert('product_units', { merchant_id: 12, unit_name: '斤' });
  await database().insert('product_units', { merchant_id: 12, unit_name: '件' });
  await shared(LocalizationService).setLanguage(AppLanguage.ug);
  expect((await open({ ...juice, unit_name: '', category_name: '' })).unit?.name).toBe('件');
  // Neither the existing unit nor the unnamed category led to a new row to be synchronised.
  expect(await database().query('SELECT table_name FROM sync_queue')).toEqual([]);
});

test('a product that nobody knows needs a name, a category and a price that can be one', async () => {
  const form = await open({ product_name: '', retail_price: 0 });
  expect(await form.save()).toEqual({ kind: 'refused', field: 'name' });
  expect(form.isNameMissing).toBe(true);
  form.setName(' 面包 ');
  expect(await form.save()).toEqual({ kind: 'refused', message: '请选择商品分类' });
  form.category = { id: 1, name: '烘焙', mnemonic: 'HB' };
  // Set to the other price on purpose: the refusal must bring the active price back to retail,
  // where the next keys then go.
  form.activePrice = 'purchase';
  expect(await form.save()).toEqual({ kind: 'refused', message: expect.stringContaining('零售价必须大于 0'), field: 'retail' });
  type(form, '6990009000016');
  expect(await form.save()).toEqual({ kind: 'refused', message: expect.stringContaining('零售价超出范围：6990009000016\n'), field: 'retail' });
  // The refusal also lets the next key begin anew, so 6 replaces the thirteen digits.
  type(form, '6');
  form.activePrice = 'purchase';
  // An emptied purchase price is no fault and is saved as 0.
  type(form, 'C');
  expect(await form.save()).toMatchObject({ kind: 'saved', product: { name: '面包', price: 6, costPrice: 0, unit: '件' } });
});
