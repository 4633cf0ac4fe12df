import { closeSync, copyFileSync, fstatSync, ftruncateSync, openSync, readSync, writeSync } from 'node:fs';
import Database from 'better-sqlite3';
import { branchPage, cellsOf, childrenOf, isBranch, isLeaf, numberAt, pageSize, type Read, startOf, wholeRecord } from './table-pages';

interface FoundTable {
  name: string;
  root: number;
  sql: string;
}

/**
 * A database whose first page, list of tables or length has suffered no longer opens, though most of its tables are
 * whole. The copy opens: its list is put together from what is left of the old one, wherever that lies.
 */
export function findTables(damaged: string, copy: string): void {
  takeInLog(damaged);
  copyFileSync(damaged, copy);
  const file = openSync(copy, 'r+');
  let tables: readonly FoundTable[];
  try {
    const count = Math.ceil(fstatSync(file).size / pageSize);
    const read: Read = (number) => {
      const page = Buffer.alloc(pageSize);
      if (number > 0 && number <= count) readSync(file, page, 0, pageSize, (number - 1) * pageSize);
      return page;
    };
    const former = read(1);
    const isHeadWhole = former.toString('latin1', 0, 15) === 'SQLite format 3';
    /** Of all tables: what each page of a branch leads to; a leaf leads nowhere. */
    const pages = new Map<number, number[]>();
    const listed = new Map<number, FoundTable[]>();
    for (let number = 1; number <= count; number++) {
      const page = read(number);
      if (isBranch(page, number)) pages.set(number, childrenOf(page, number));
      if (!isLeaf(page, number)) continue;
      pages.set(number, []);
      listed.set(number, [...listedOn(page, number, read)]);
    }
    const list = new Set<number>();
    if (isHeadWhole) follow(1, pages, list);
    tables = newest(listed, list, pages);
    const mended = isHeadWhole ? mendBranch(tables, pages, freePages(former, read), read) : null;
    if (mended) writeSync(file, mended.page, 0, pageSize, (mended.number - 1) * pageSize);
    // Where its end was cut off, the new list must not come to lie where tables look for the rest of their rows.
    const formerCount = isHeadWhole ? former.readUInt32BE(28) : 0;
    const whole = formerCount < count * 10 ? Math.max(count, formerCount) : count;
    ftruncateSync(file, whole * pageSize);
    writeSync(file, firstPage(whole), 0, pageSize, 0);
  } finally {
    closeSync(file);
  }
  writeList(copy, tables);
}

/** What the list itself still names holds. Elsewhere stands what it once said, too: a table has fewer columns there. */
function newest(listed: ReadonlyMap<number, readonly FoundTable[]>, list: ReadonlySet<number>, pages: ReadonlyMap<number, unknown>): FoundTable[] {
  const tables = new Map<string, FoundTable>();
  const worth = ({ root, sql }: FoundTable): number => (pages.has(root) ? sql.length : 0);
  for (const table of [...listed.values()].flat()) {
    const known = tables.get(table.name);
    if (!known || worth(table) > worth(known)) tables.set(table.name, table);
  }
  for (const number of list) for (const table of listed.get(number) ?? []) tables.set(table.name, table);
  return [...tables.values()];
}

/** Adds what a page leads to, and answers those of it that are lost. */
function follow(first: number, pages: ReadonlyMap<number, readonly number[]>, reached: Set<number>): number[] {
  const lost: number[] = [];
  for (const open = [first]; open.length; ) {
    const number = open.pop()!;
    if (reached.has(number)) continue;
    reached.add(number);
    const below = pages.get(number);
    if (below) open.push(...below);
    else lost.push(number);
  }
  return lost;
}

/** What was written last lies beside a database until it is closed, also by whoever could not read it. */
function takeInLog(path: string): void {
  const database = new Database(path);
  try {
    database.pragma('user_version');
  } catch {
    // It is damaged.
  } finally {
    database.close();
  }
}

/** A table's first page, or one in its midst, leads to the others: where one alone is lost, those that nothing leads to are its own. */
function mendBranch(tables: readonly FoundTable[], pages: ReadonlyMap<number, readonly number[]>, free: ReadonlySet<number> | null, read: Read): { number: number; page: Buffer } | null {
  if (!free) return null;
  const reached = new Set(free);
  // What a lost part of the list has named is nobody's, either.
  if (follow(1, pages, reached).length) return null;
  const lost = tables.flatMap(({ root }) => follow(root, pages, reached));
  const stray = [...pages.keys()].filter((number) => !reached.has(number));
  const below = new Set(stray.flatMap((number) => pages.get(number)!));
  const page = lost.length === 1 ? branchPage(stray.filter((number) => !below.has(number)), read) : null;
  return page && { number: lost[0]!, page };
}

/** They still hold what was deleted; null where not all of them are known. */
function freePages(first: Buffer, read: Read): Set<number> | null {
  const free = new Set<number>();
  for (let next = first.readUInt32BE(32); next && !free.has(next); ) {
    free.add(next);
    const page = read(next);
    const count = Math.min(page.readUInt32BE(4), pageSize / 4 - 2);
    for (let index = 0; index < count; index++) free.add(page.readUInt32BE(8 + index * 4));
    next = page.readUInt32BE(0);
  }
  return free.size === first.readUInt32BE(36) ? free : null;
}

/** That of an empty database, which has so many pages all the same. */
function firstPage(count: number): Buffer {
  const empty = new Database(':memory:');
  try {
    empty.pragma('user_version = 1');
    const page = empty.serialize();
    page.writeUInt32BE(Math.max(count, 1), 28);
    return page;
  } finally {
    empty.close();
  }
}

function writeList(copy: string, tables: readonly FoundTable[]): void {
  const database = new Database(copy);
  try {
    database.unsafeMode();
    database.pragma('writable_schema = ON');
    const insert = database.prepare("INSERT INTO sqlite_schema (type, name, tbl_name, rootpage, sql) VALUES ('table', ?, ?, ?, ?)");
    for (const { name, root, sql } of tables) insert.run(name, name, root, sql);
  } finally {
    database.close();
  }
}

/** The rows of a page that name a table: its kind, its name twice, where it begins, and how it was made. */
function* listedOn(page: Buffer, number: number, read: Read): Generator<FoundTable> {
  for (const cell of cellsOf(page, startOf(number))) {
    try {
      const [size, afterSize] = numberAt(page, cell);
      const [, at] = numberAt(page, afterSize);
      // Five values, the first of them a text of five letters.
      if (page[at + 1] !== 23 || page.toString('latin1', at + page[at]!, at + page[at]! + 5) !== 'table') continue;
      const table = tableOf(wholeRecord(page, at, size, read));
      if (table?.sql.startsWith('CREATE TABLE')) yield table;
    } catch (error) {
      // What only looks like a list leads nowhere.
      if (!(error instanceof RangeError)) throw error;
    }
  }
}

function tableOf(record: Buffer): FoundTable | null {
  const [headerSize, first] = numberAt(record, 0);
  const kinds: number[] = [];
  for (let at = first; at < headerSize && kinds.length < 6; ) {
    const [kind, next] = numberAt(record, at);
    kinds.push(kind);
    at = next;
  }
  if (kinds.length !== 5) return null;
  let at = headerSize;
  const [, name, , root, sql] = kinds.map((kind) => {
    const length = kind < 12 ? kind : Math.floor((kind - 12) / 2);
    const value = record.subarray(at, (at += length));
    if (value.length < length) throw new RangeError('broken off');
    return value;
  });
  return { name: name!.toString(), root: root!.readUIntBE(0, root!.length), sql: sql!.toString() };
}
