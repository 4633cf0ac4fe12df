/*
 * Puts the till's databases through a full disk, a large answer, statements that reach for other
 * folders, and a power cut while a damaged file is replaced. Each test begins with startTill. The
 * first two then work through DatabaseConnection, while the others drive machine.sqlite directly,
 * because they need single statements or the files themselves. The default import of fs stands
 * beside the named ones because breakRenaming changes that object.
 */
import fs, { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DatabaseConnection } from '../src/database/connection';
import { startTill, temporaryFolder } from '../test/till';

test('a disk that fills up in the middle of a sale costs that sale, whole, and nothing else', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('sales.db');
  await connection.execute('CREATE TABLE sales (id INTEGER PRIMARY KEY, receipt TEXT)');
  await connection.insert('sales', { receipt: 'before' });
  // Plays the full disk: at SQLite's usual 4096 bytes a page, five pages hold 20,480 bytes, far
  // less than the 100,000 characters inserted below.
  await connection.query('PRAGMA max_page_count = 5');
  const failing = connection.transaction('sale', async (txn) => {
    await txn.insert('sales', { receipt: 'first half' });
    await expect(txn.insert('sales', { receipt: 'x'.repeat(100_000) })).rejects.toMatchObject({ code: 'SQLITE_FULL' });
    // The error above was caught, so the sale goes on. SQLite may already have given up the
    // transaction, and this row would then be stored by itself; the host refuses it with the first
    // error until a ROLLBACK arrives.
    await txn.insert('sales', { receipt: 'second half' });
  });
  await expect(failing).rejects.toMatchObject({ code: 'SQLITE_FULL' });
  await connection.insert('sales', { receipt: 'after' });
  expect(await connection.query('SELECT receipt FROM sales')).toEqual([{ receipt: 'before' }, { receipt: 'after' }]);
});

test('a large answer that is read in slices holds what a query answers', async () => {
  await startTill();
  const connection = await DatabaseConnection.open('sales.db');
  await connection.execute('CREATE TABLE products (id INTEGER PRIMARY KEY, name TEXT, price REAL, note)');
  // Values that a detour through JSON could bend: quotes, line breaks, an emoji, and reals that
  // need all their digits. The column note has no type, so the text "12" and the number 12 must
  // stay different.
  const values: [string | null, number | null, string | number | null][] = [['"苹果"\n\\ 🍎', 0.1 + 0.2, '12'], [null, 1 / 3, 12], ['', -1.5e-9, 2 ** 53], ['ئالما', 4, null]];
  for (const [name, price, note] of values) await connection.insert('products', { name, price, note });
  // Two columns are called id, and the last product has no follower, so its joined columns are
  // null.
  const sql = 'SELECT p.*, o.id, o.name AS other FROM products p LEFT JOIN products o ON o.id = p.id + 1 WHERE p.id <= ? ORDER BY p.id DESC';
  // In slices of two, 0 gives no rows, 3 ends with a half-filled slice, and 4 fills the last one
  // exactly.
  for (const count of [0, 3, 4]) {
    const read: unknown[] = [];
    for await (const rows of connection.slices(sql, [count], 2)) read.push(...rows);
    expect(read).toEqual(await connection.query(sql, [count]));
    expect(read).toHaveLength(count);
  }
});

test('no statement leads out of the folder of the databases', async () => {
  const { machine, data } = await startTill();
  const { connection } = await machine.sqlite.open('sales.db');
  const outside = join(temporaryFolder(), 'outside.db');
  const statements = [
    `ATTACH '${outside}' AS other`, `/* */;attach database ? as other`, `VACUUM INTO '${outside}'`, `vacuum main/*\n*/into'${outside}'`, `PRAGMA temp_store_directory = '${dirname(outside)}'`, `SELECT load_extension('${outside}')`,
  ];
  // Most are stopped by the host's own pattern, which says "leads out"; loading an extension is
  // refused by SQLite as not authorized.
  for (const sql of statements) await expect(machine.sqlite.run(connection, [{ sql, args: sql.includes('?') ? [outside] : [] }]), sql).rejects.toThrow(/leads out|not authorized/);
  await expect(machine.sqlite.openCursor(connection, { sql: statements[0]! })).rejects.toThrow();
  // The pattern must not catch too much: "attachments" only begins with the word, and a VACUUM
  // without INTO stays in its file.
  await machine.sqlite.run(connection, [{ sql: 'CREATE TABLE attachments (id)' }, { sql: 'VACUUM' }]);
  expect(existsSync(outside)).toBe(false);
  expect(readdirSync(data)).toEqual(['databases']);
});

test('a successor that was chosen takes its place, wherever on the way the power fails', async () => {
  const { machine, data } = await startTill();
  const folder = join(data, 'databases');
  const { renameSync } = fs;
  onTestFinished(() => breakRenaming(renameSync));
  // The number of renames that succeed before the power fails. The swap needs four: marking the
  // successor, moving the old file, moving its -wal, and putting the successor in place. So 0 to 3
  // covers each point of failure.
  for (let steps = 0; steps < 4; steps++) {
    const file = `shop${steps}.db`;
    for (const [name, text] of [[file, 'damaged'], [`new_${file}`, 'whole']] as const) {
      const { connection } = await machine.sqlite.open(name);
      await machine.sqlite.run(connection, [{ sql: 'CREATE TABLE texts (text)' }, { sql: 'INSERT INTO texts VALUES (?)', args: [text] }]);
      await machine.sqlite.close(connection);
    }
    // Closing the database has removed its -wal; an empty one gives the swap a companion file to
    // move.
    writeFileSync(join(folder, `${file}-wal`), '');
    let left = steps;
    breakRenaming((from, to) => {
      if (!left--) throw new Error('no power');
      renameSync(from, to);
    });
    const failed = await machine.sqlite.setAside(file, `new_${file}`).then(() => false, () => true);
    expect(failed).toBe(true);
    breakRenaming(renameSync);

    const { connection } = await machine.sqlite.open(file);
    // With 0 steps nothing was chosen yet and the old file stays. From the first rename on, the
    // next open finishes the swap.
    expect(await machine.sqlite.run(connection, [{ sql: 'SELECT text FROM texts' }])).toMatchObject([{ rows: [[steps ? 'whole' : 'damaged']] }]);
    expect(readdirSync(folder).filter((name) => name.startsWith(file) && name.endsWith('.damaged'))).toHaveLength(steps ? 1 : 0);
    await machine.sqlite.close(connection);
  }
});

function breakRenaming(rename: typeof fs.renameSync): void {
  fs.renameSync = rename;
  // Modules that import renameSync by name see the replacement only after this call.
  syncBuiltinESMExports();
}
