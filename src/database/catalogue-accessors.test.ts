/*
 * Checks what the catalogue's readers and savers make of incomplete or unusual input. Records go
 * in through the save functions or as plain SQL, and come back through the readers or a direct
 * query. Every test starts as merchant 12; one then switches to an id that is no number.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTill } from '../../test/till';
import { getProductCategories, getProductCount, getProducts, getSuppliers, getUnits, saveSupplier, saveWholesaleCustomer } from './catalogue-accessors';
import { database } from './database-helper';

beforeEach(async () => {
  await startTill();
  await database().switchToMerchant(12);
});

test('a supplier and a customer keep what an update does not speak of', async () => {
  expect(await saveSupplier({ id: '15', name: '绿源', total_debt: 320.5 })).toBe(15);
  // The first call found no row 15 to update and inserted one. This one updates only the phone, so
  // the name and the debt of 320.5 stay.
  expect(await saveSupplier({ id: 15, phone: '139' })).toBe(15);
  expect(await database().query('SELECT supplier_name, phone, total_debt, status FROM suppliers')).toEqual([{ supplier_name: '绿源', phone: '139', total_debt: 320.5, status: 1 }]);

  const id = await saveWholesaleCustomer({ customer_name: '老李', credit_limit: 5000 });
  await saveWholesaleCustomer({ id, contact_person: '李强' });
  expect(await database().query('SELECT wholesaler_name, contact_person, credit_limit FROM wholesalers')).toEqual([{ wholesaler_name: '老李', contact_person: '李强', credit_limit: 5000 }]);
});

test('a merchant whose id is no number finds the suppliers that it saved', async () => {
  await database().switchToMerchant('A12');
  await saveSupplier({ supplier_name: '绿源' });
  expect(await getSuppliers()).toMatchObject([{ supplier_name: '绿源' }]);
  // An id that is given but is no number is refused, rather than stored as a new supplier.
  expect(await saveSupplier({ id: '1x', supplier_name: '别家' })).toBeNull();
});

test('the catalogue is read for its merchant, without what was taken off sale', async () => {
  expect(await getUnits()).toHaveLength(8);
  await database().batch([
    { sql: "INSERT INTO product_categories (id, merchant_id, category_name, sort_order) VALUES (1, '12', '水果', 2), (2, 12, '蔬菜', 1), (3, 13, '别家', 0)" },
    { sql: "INSERT INTO products (merchant_id, product_name, category_id, status) VALUES (12, '苹果', 1, 1), (12, '梨', 1, 0), (12, '白菜', 2, NULL)" },
  ]);
  expect((await getProductCategories()).map((row) => row.category_name)).toEqual(['蔬菜', '水果']);
  // The pear has status 0 and is left out; the cabbage has none and counts as on sale. It was
  // inserted last, so it comes first.
  expect(await getProducts({}, 10)).toMatchObject([{ product_name: '白菜', category_name: '蔬菜' }, { product_name: '苹果' }]);
  expect(await getProductCount({ keyword: '果' })).toBe(1);
  expect(await getProductCount({ status: 0 })).toBe(1);
});
