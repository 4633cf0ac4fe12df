/*
 * Runs one supplier and one wholesale customer through adding, changing and deleting against the
 * demo server, which loses the answers to the add and the delete. After each step it looks at the
 * server's records, and after the add also at this till's table, so a change sent twice or a
 * second local row would show.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Control } from '../../../demo/control';
import { openShop } from '../../../test/shop';
import { localFrom } from '../../database/adopt-server-id';
import { database } from '../../database/database-helper';
import { deleteParty, saveParty } from './parties';

let server: Control;
beforeEach(async () => void (server = await openShop()));

test.each([
  ['supplier', 'suppliers', 'saveSupplier', 'supplier_name', 'suppliers', 'supplier_name', 'deleteSupplier'],
  ['customer', 'wholesalers', 'addWholesaleCustomer', 'customer_name', 'wholesalers', 'wholesaler_name', 'deleteWholesaleCustomer'],
] as const)('a %s whose answers are lost stands once, here under the number that the server gave it', async (party, records, add, name, table, column, remove) => {
  const there = () => server.shop().records(records).all().filter((row) => row[name] === '顺风');
  // Made here before, and never sent.
  await database().insert(table, { id: localFrom + 7, [column]: '顺风', merchant_id: database().currentMerchantIdInt! });
  // The add reaches the server but its answer does not come back, so `done` can only rest on what
  // was found out afterwards.
  server.fail('lose-answer', { action: add, times: 1 });
  expect(await saveParty(party, null, { name: '顺风', contact_person: '王', phone: '', credit_limit: 500, address: '' })).toMatchObject({ state: 'done' });
  const [{ id } = { id: 0 }] = there();
  expect(there()).toHaveLength(1);
  // One row under the server's id: the row made here at `localFrom + 7` was taken over, not joined
  // by another.
  expect(await database().query(`SELECT id, contact_person, credit_limit FROM ${table} WHERE ${column} = ?`, ['顺风'])).toEqual([{ id, contact_person: '王', credit_limit: 500 }]);
  expect(await saveParty(party, id, { name: '顺风', contact_person: '李', phone: '1', credit_limit: 0, address: '' })).toMatchObject({ state: 'done' });
  expect(there()).toMatchObject([{ id, contact_person: '李' }]);
  server.fail('lose-answer', { action: remove, times: 1 });
  expect(await deleteParty(party, id, '顺风')).toMatchObject({ state: 'done' });
  expect(there()).toEqual([]);
});
