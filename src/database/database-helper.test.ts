/*
 * Tries the shared database helper against SQLite files in temporary folders. The tests start a
 * till before they call `database()`; where an old or broken file is needed, `leftBehind` writes
 * it under the name that the helper derives from the merchant id, and `switchToMerchant` then
 * opens, completes and repairs it. The helper is one shared instance, so its merchant and
 * connection carry on from step to step until `clearShared` drops it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { startTill, temporaryFolder } from '../../test/till';
import { platform } from '../platform';
import { clearShared } from '../utils/registry';
import { database } from './database-helper';

/** A merchant's file as an earlier build, or an accident, left it. */
function leftBehind(data: string, merchant: string, content: string | Buffer): string {
  mkdirSync(join(data, 'databases'), { recursive: true });
  const file = join(data, 'databases', `merchant_${merchant}.db`);
  // Text is run as SQL to build a database, and the handle is closed so that the till finds the
  // file free. A buffer is written byte for byte, which allows content that is no database at all.
  if (typeof content === 'string') new Sqlite(file).exec(content).close();
  else writeFileSync(file, content);
  return file;
}

// The table `Products` and its column `UNIT` are spelled in capitals on purpose: SQLite ignores
// case in names, so completing the schema must recognise them and not add a second `unit`.
test('an older file gains what this build reads, keeps its rows, and is mended', async () => {
  const data = temporaryFolder();
  leftBehind(data, '12', `
    PRAGMA user_version = 9;
    CREATE TABLE Products (id INTEGER PRIMARY KEY, merchant_id INTEGER, product_name TEXT, product_type TEXT, UNIT TEXT, status INTEGER DEFAULT 1);
    INSERT INTO Products (merchant_id, product_name, product_type, UNIT) VALUES (12, '苹果', 'weight', ''), (12, '牙刷', 'normal', NULL), (12, '可乐', 'normal', '瓶');
    CREATE TABLE dishes (id INTEGER PRIMARY KEY, name TEXT);
    CREATE TABLE dish_prices (dish_id INTEGER REFERENCES dishes(id));
    INSERT INTO dishes VALUES (1, '面条');
    INSERT INTO dish_prices VALUES (1);
    CREATE TABLE member_recharge_records (id INTEGER PRIMARY KEY, merchant_id INTEGER, member_id INTEGER, recharge_no TEXT, recharge_amount REAL);
    INSERT INTO member_recharge_records VALUES (5, 12, 1, 'R1', 100), (9, 12, 1, 'R1', 100), (12, 12, 2, 'R1', 100), (13, 12, 1, 'R1', 50), (14, 12, 1, '', 7), (15, 12, 1, '', 7);
  `);
  await startTill({ data });
  await database().switchToMerchant('12');

  // `unit AS unit` fixes the key in the result, which could otherwise come back as the stored
  // spelling `UNIT`. The weighed apple gets 斤, the toothbrush 件, and the cola keeps 瓶;
  // `alert_days` was not in the old table and arrives with its default.
  expect(await database().query('SELECT product_name, unit AS unit, unit_name, alert_days FROM products')).toEqual([
    { product_name: '苹果', unit: '斤', unit_name: '斤', alert_days: 7 },
    { product_name: '牙刷', unit: '件', unit_name: '件', alert_days: 7 },
    { product_name: '可乐', unit: '瓶', unit_name: '瓶', alert_days: 7 },
  ]);
  expect(await database().query('SELECT name, unit FROM dishes')).toHaveLength(3);
  // Only 9 goes, as it repeats 5 in all compared columns. 12 belongs to another member, 13 has
  // another amount, and 14 and 15 have an empty number, which never counts as shared.
  expect((await database().query('SELECT id FROM member_recharge_records ORDER BY id')).map(({ id }) => id)).toEqual([5, 12, 13, 14, 15]);
  // The file came with version 9, higher than the 1 it ends with, so a high number must not make
  // the opening skip the completion.
  expect(await database().query('PRAGMA user_version')).toEqual([{ user_version: 1 }]);
  // SQLite keeps this setting per connection, not in the file, so it has to be on when the opening
  // has finished.
  expect(await database().query('PRAGMA foreign_keys')).toEqual([{ foreign_keys: 1 }]);
});

test('tables in their barest form gain every column and index of a new file', async () => {
  const { data } = await startTill();
  // Lists tables by their column names and indexes by their SQL. The SQL of a table is left out,
  // since its text differs between a table made whole and one that gained its columns later. Names
  // beginning with `sqlite` are SQLite's own.
  const shape = () =>
    database().query(
      `SELECT item.name, column.name AS column, CASE item.type WHEN 'index' THEN sql END AS place
       FROM sqlite_master AS item LEFT JOIN pragma_table_info(item.name) AS column WHERE item.name NOT LIKE 'sqlite%' ORDER BY 1, 2`,
    );
  // No merchant is named yet, so this makes the helper's default file from nothing, and its shape
  // is the measure for the other one.
  await database().initialize();
  const whole = await shape();
  // One row comes back for each primary key column, and each becomes a CREATE TABLE below. A table
  // with a key of two columns would therefore be created twice and fail.
  const keys = await database().query("SELECT item.name, column.name AS key FROM sqlite_master AS item, pragma_table_info(item.name) AS column WHERE item.type = 'table' AND pk");
  // Indexes that SQLite makes by itself for a constraint have no SQL and cannot be created by
  // name, so they are left out.
  const indexes = await database().query("SELECT item.name, tbl_name, column.name AS key FROM sqlite_master AS item, pragma_table_info(tbl_name) AS column WHERE item.type = 'index' AND sql IS NOT NULL AND pk");
  const tables = keys.map(({ name, key }) => `CREATE TABLE ${name} (${key} INTEGER PRIMARY KEY);`);
  // The indexes get their right names but sit on the key column, so a completion that looked only
  // at names would leave them wrong and the shapes would differ.
  leftBehind(data, '12', [...tables, ...indexes.map(({ name, tbl_name: table, key }) => `CREATE INDEX ${name} ON ${table}(${key});`)].join(''));
  await database().switchToMerchant(12);
  expect(await shape()).toEqual(whole);
});

test('a merchant is changed when a running transaction has ended, or not at all', async () => {
  const { data } = await startTill();
  const content = Buffer.from('this was a database once'.repeat(400));
  const damaged = leftBehind(data, '13', content);
  await database().switchToMerchant(12);
  let finish!: () => void;
  // The transaction stays open until `finish` is called. `paid` records the merchant number seen
  // after the switch was asked for, so the value 12 at the end shows that the helper had not moved
  // in the meantime.
  const sale = database().transaction('sale', async (txn) => {
    await txn.insert('local_config', { key: 'sold', value: 'yes' });
    await new Promise<void>((resolve) => (finish = resolve));
    await txn.insert('local_config', { key: 'paid', value: String(database().currentMerchantIdInt) });
  });
  // Not awaited here: the switch waits for the sale, and the sale waits for the timer below, so
  // awaiting it first would never end.
  const moved = database().switchToMerchant('A12');
  setTimeout(() => finish(), 100);
  await Promise.all([sale, moved]);
  expect(await database().query('SELECT * FROM local_config')).toEqual([]);
  // `A12` is a valid id but not a whole number, so only the text form is set.
  expect([database().currentMerchantIdStr, database().currentMerchantIdInt]).toEqual(['A12', null]);

  await expect(database().switchToMerchant(13)).rejects.toMatchObject({ trouble: 'damaged', file: 'merchant_13.db' });
  // The refused file must be left byte for byte as it was, and the helper must still be on A12
  // with its connection open.
  expect(readFileSync(damaged)).toEqual(content);
  expect([database().currentMerchantIdStr, database().isInitialized]).toEqual(['A12', true]);

  // Another file is opened in between (`007` is read as 7, giving `merchant_7.db`), then the rows
  // of the sale are looked for in the file of merchant 12.
  await database().switchToMerchant('007');
  await database().switchToMerchant(12);
  expect((await database().query('SELECT value FROM local_config')).map(({ value }) => value)).toEqual(['yes', '12']);
});

// The slash, the space and the `ä` fall outside the permitted letters, digits, `_`, `.` and `-`.
// The id is refused before any turn is taken, so the current merchant stays null.
test.each(['../../etc/passwd', 'a/b', 'a b', 'ä'])('the merchant id "%s" opens no file', async (id) => {
  await startTill();
  await expect(database().switchToMerchant(id)).rejects.toMatchObject({ trouble: 'bad_merchant' });
  expect(database().currentMerchantIdStr).toBeNull();
});

test('the merchant who was open last is open again after a restart; a file that is gone is told', async () => {
  const { data, machine } = await startTill();
  // With no merchant remembered this does nothing, and in particular opens no file.
  await database().openLastMerchant();
  expect(database().currentMerchantIdStr).toBeNull();
  await database().switchToMerchant(12);
  await database().insert('local_config', { key: 'merchant_id', value: '12' });
  await database().close();
  await machine.release();
  // Dropping the shared helper makes the next `database()` build a new one, as after a restart;
  // only what is in the `data` folder is carried over.
  clearShared();

  await startTill({ data });
  await database().openLastMerchant();
  expect(await database().query('SELECT value FROM local_config')).toEqual([{ value: '12' }]);
  // The file is removed inside `close`, where openings have to wait their turn, so nobody can open
  // it halfway.
  await database().close(() => platform.sqlite.remove('merchant_12.db'));
  clearShared();
  await expect(database().openLastMerchant()).rejects.toMatchObject({ trouble: 'missing' });
  // The size is checked before anything is opened, because opening would create an empty file in
  // place of the lost one.
  expect(await platform.sqlite.list()).toEqual([]);
});

test('a file whose making was broken off is made anew, never taken for a whole one', async () => {
  const { machine } = await startTill();
  const { text } = machine.assets;
  // Appends a table that names the column `id` twice, which SQLite refuses, so the making fails at
  // its last statement.
  machine.assets.text = async (path) => `${await text.call(machine.assets, path)}\nCREATE TABLE IF NOT EXISTS last_one (id INTEGER, id INTEGER);`;
  await expect(database().switchToMerchant(12)).rejects.toThrow('1 个SQL错误');
  expect(database().currentMerchantIdStr).toBeNull();

  machine.assets.text = text;
  await database().switchToMerchant(12);
  // A stored product shows that the second attempt led to a file with its tables in place.
  expect(await database().insert('products', { merchant_id: 12, product_name: '苹果' })).toBeGreaterThan(0);
});

test('where the file was closed under it, work that had not begun goes on', async () => {
  await startTill();
  await database().insert('local_config', { key: 'a', value: '1' });
  const sale = database().transaction('sale', (txn) => txn.insert('local_config', { key: 'b', value: '2' }));
  // The three are started without waiting for one another. Work that meets the closed connection
  // is done again on a new one, which for a transaction is allowed only while its callback has not
  // begun; otherwise `b` could be stored twice.
  await Promise.all([sale, database().close(), database().insert('local_config', { key: 'c', value: '3' })]);
  expect((await database().query('SELECT key FROM local_config')).map(({ key }) => key)).toEqual(['a', 'b', 'c']);
});

test('a full disk is told as one and loses nothing', async () => {
  await startTill();
  await database().insert('local_config', { key: 'a', value: '1' });
  const [{ page_count: pages }] = (await database().query<{ page_count: number }>('PRAGMA page_count')) as [{ page_count: number }];
  // Holding the file at its present number of pages imitates a full disk: a value of a million
  // characters needs new ones.
  await database().query(`PRAGMA max_page_count = ${pages}`);
  const filling = database().insert('local_config', { key: 'b', value: 'x'.repeat(1_000_000) });
  await expect(filling).rejects.toMatchObject({ trouble: 'disk_full', code: 'SQLITE_FULL' });
  expect(await database().query('SELECT key FROM local_config')).toEqual([{ key: 'a' }]);
});

test.each([
  ['a new file', ''],
  [
    'an older file',
    `CREATE TABLE member_times_cards (id INTEGER PRIMARY KEY, merchant_id INTEGER NOT NULL, member_id INTEGER NOT NULL, times_card_id INTEGER NOT NULL, card_no TEXT NOT NULL, remaining_times INTEGER NOT NULL);
     CREATE TABLE member_gift_claim_records (id INTEGER PRIMARY KEY, merchant_id INTEGER NOT NULL, member_id INTEGER NOT NULL, recharge_record_id INTEGER NOT NULL, gift_product_id INTEGER NOT NULL);`,
  ],
])('%s takes a times card and a gift claim by either set of names', async (_, content) => {
  const data = temporaryFolder();
  leftBehind(data, '12', content);
  await startTill({ data });
  await database().switchToMerchant(12);
  const owner = { merchant_id: 12, member_id: 1 };
  await database().insert('member_times_cards', { ...owner, times_card_id: 7, card_no: 'TC1', remaining_times: 3, status: 'active' });
  // The older table demands `times_card_id` and `card_no`, which this row leaves out, so adding
  // the new columns is not enough: the old NOT NULL rules must be gone too.
  await database().insert('member_times_cards', { ...owner, card_config_id: 8, card_code: 'TC2', total_times: 3, remaining_times: 3, status: 1 });
  const cards = await database().query('SELECT coalesce(card_config_id, times_card_id) AS card, coalesce(card_code, card_no) AS number FROM member_times_cards');
  expect(cards).toEqual([{ card: 7, number: 'TC1' }, { card: 8, number: 'TC2' }]);
  const gift = { ...owner, product_id: 1, product_name: '鸡蛋', quantity: 1 };
  // No result is compared here; a refused insert rejects and fails the test. The first row omits
  // `recharge_record_id` and `gift_product_id`, the second omits `claim_no`, `status` and
  // `barcode`.
  await database().insert('member_gift_claim_records', { ...gift, claim_no: 'GC1', status: 'claimed', barcode: '690' });
  await database().insert('member_gift_claim_records', { ...gift, recharge_record_id: 1, gift_product_id: 2, claimed_quantity: 1 });
});

test('a column that went missing while the file was open is back before the next save', async () => {
  await startTill();
  await database().execute('ALTER TABLE orders DROP COLUMN daily_serial');
  await database().transaction('sale', async (txn) => {
    // `txn` is handed over because the default executor is the helper itself, which works outside
    // this transaction.
    await database().ensureOrderSnapshotColumns(txn);
    await txn.insert('orders', { order_no: 'N1', daily_serial: 7 });
  });
  expect(await database().query('SELECT daily_serial FROM orders')).toEqual([{ daily_serial: 7 }]);
});
