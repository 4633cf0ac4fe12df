/*
 * Feeds literal SQL text to the script reader and to the two functions that cut a column
 * definition down for ALTER TABLE; no database is involved. The first test reads one script that
 * mixes usable statements with others that have to drop out. The table after it gives each
 * definition with what is tried first and what is left to try when SQLite refuses that.
 */
import { expect, test } from 'vitest';
import { fallbackColumnDef, sanitizeColumnDefForAlter } from './schema-alter-utils';
import { parseSchemaDefinitions } from './schema-script';

test('a schema script gives its tables, columns and indexes, and what it cannot read is left out', () => {
  // `members` drops out because it lacks IF NOT EXISTS, and its index goes with it, having no
  // table to belong to. The quote in `broken` must stay the last one in the script: a later
  // apostrophe would close it, and the list would no longer run to the end of the text.
  const definitions = parseSchemaDefinitions(`
    -- CREATE TABLE IF NOT EXISTS old_table (a TEXT);
    CREATE TABLE IF NOT EXISTS orders (
      id    INTEGER   PRIMARY KEY, -- the key
      amount DECIMAL(10, 2) NOT NULL,
      note TEXT DEFAULT 'a,b(c',
      remark,
      unique_code TEXT,
      PRIMARY KEY (id, amount), UNIQUE(note), FOREIGN KEY (id) REFERENCES members(id), CONSTRAINT pk CHECK (amount > 0)
    );
    CREATE TABLE members (id INTEGER);
    create table if not exists broken (id INTEGER, name TEXT DEFAULT '(;
    CREATE INDEX IF NOT EXISTS idx_note ON orders(note) WHERE note IS NOT NULL;
    CREATE INDEX IF NOT EXISTS idx_members ON members(id);
  `);
  expect([...definitions.keys()]).toEqual(['orders']);
  const { createSql, columns, indexes } = definitions.get('orders')!;
  // The comma and parenthesis in 'a,b(c' split nothing, and `remark` without a type becomes TEXT.
  // `unique_code` is no constraint, since the keyword must end at a word boundary and an
  // underscore is none.
  expect(Object.fromEntries(columns)).toEqual({
    id: 'INTEGER PRIMARY KEY',
    amount: 'DECIMAL(10, 2) NOT NULL',
    note: "TEXT DEFAULT 'a,b(c'",
    remark: 'TEXT',
    unique_code: 'TEXT',
  });
  expect(createSql).toMatch(/^CREATE TABLE IF NOT EXISTS orders \([^]*CHECK \(amount > 0\)\s*\)$/);
  expect(indexes).toEqual(['CREATE INDEX IF NOT EXISTS idx_note ON orders(note)']);
});

// NOT NULL stays only while a default is left: CURRENT_TIMESTAMP is taken out first, so 'TEXT NOT
// NULL DEFAULT CURRENT_TIMESTAMP' ends as 'TEXT'. The fallback knows a fixed set of types, which
// is why VARCHAR(50) turns into TEXT.
test.each([
  ['INTEGER PRIMARY KEY AUTOINCREMENT', 'INTEGER', 'INTEGER'],
  ['TEXT NOT NULL', 'TEXT', 'TEXT'],
  ['INTEGER NOT NULL DEFAULT 0', 'INTEGER NOT NULL DEFAULT 0', 'INTEGER'],
  ["TEXT DEFAULT (datetime('now','localtime'))", 'TEXT', 'TEXT'],
  ['TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP', 'TEXT', 'TEXT'],
  ['TEXT UNIQUE COLLATE NOCASE', 'TEXT', 'TEXT'],
  ['INTEGER REFERENCES members(id) ON DELETE CASCADE', 'INTEGER', 'INTEGER'],
  ["REAL CHECK (price >= 0 AND name <> ')') DEFAULT 0", 'REAL DEFAULT 0', 'REAL'],
  ['VARCHAR(50) DEFAULT NULL', 'VARCHAR(50) DEFAULT NULL', 'TEXT'],
  ['int not null', 'int', 'INT'],
  ['UNIQUE', '', 'TEXT'],
  ['  ', '', ''],
])('a column defined as "%s" is added to a table as "%s", or else as "%s"', (definition, added, fallback) => {
  expect(sanitizeColumnDefForAlter(definition)).toBe(added);
  expect(fallbackColumnDef(definition)).toBe(fallback);
});
