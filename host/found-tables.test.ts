/*
 * Checks findTables on a database whose list of tables was spread over many pages, then thinned
 * out and rewritten: the copy must name the same tables, with the same first pages and SQL, as the
 * original did.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../test/till';
import { findTables } from './found-tables';

test('tables are found with their newest columns, though older lists still stand on pages that are free', () => {
  const folder = temporaryFolder();
  const [damaged, copy] = [join(folder, 'damaged.db'), join(folder, 'copy.db')];
  const made = new Database(damaged);
  const numbers = Array.from({ length: 60 }, (_, number) => number);
  const columns = Array.from({ length: 20 }, (_, number) => `column_${number} TEXT DEFAULT NULL`).join(', ');
  for (const number of numbers) made.exec(`CREATE TABLE goods_${number} (id INTEGER PRIMARY KEY, ${columns})`);
  // Numbers 0, 6, 12 and so on up to 54 stay, the ten tables expected below. Dropping the other 50
  // frees pages of the list, where old rows still stand.
  for (const number of numbers) if (number % 6) made.exec(`DROP TABLE goods_${number}`);
  for (const number of numbers) if (number % 6 === 0) made.exec(`ALTER TABLE goods_${number} ADD COLUMN price REAL`);
  const tables = "SELECT name, rootpage, sql FROM sqlite_schema WHERE sql LIKE '%price%' ORDER BY name";
  const known = made.prepare(tables).all();
  made.close();
  findTables(damaged, copy);
  const found = new Database(copy);
  expect(known).toHaveLength(10);
  expect(found.prepare(tables).all()).toEqual(known);
  found.close();
});
