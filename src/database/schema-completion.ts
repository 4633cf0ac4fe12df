import { platform } from '../platform';
import { debugLog } from '../utils/debug-logger';
import type { DatabaseConnection, Transaction } from './connection';
import { dishViews } from './dish-views';
import type { Executor } from './executor';
import { markHandedOver } from './money-rows';
import { listEarlierCodes, productTriggers } from './product-triggers';
import { declareReferences } from './references';
import { fallbackColumnDef, sanitizeColumnDefForAlter } from './schema-alter-utils';
import { parseSchemaDefinitions, type TableDefinition } from './schema-script';

const schemaVersion = 1;
export const mainScript = 'lib/database/local_database_schema.sql';
const cateringScript = 'lib/catering/legacy/database/schema.sql';

type Definitions = ReadonlyMap<string, TableDefinition>;

interface Change {
  sql: string;
  /** What is tried instead when SQLite refuses that. */
  otherwise?: string;
  /** It reads other tables, too, whose columns must be there. */
  comesLast?: boolean;
}

/** What the rows that were there before take in a new column, where its default would be wrong for them. */
const earlierRows: Readonly<Record<string, string>> = {
  'products.unit_name': 'UPDATE products SET unit_name = unit',
  'member_faces.is_synced': 'UPDATE member_faces SET is_synced = 1',
  ...markHandedOver,
};

/** What a file holds, by lower-case name: SQLite tells no letter case apart. */
interface Existing {
  /** Their columns, and whether each must be filled in. */
  tables: Map<string, Map<string, boolean>>;
  indexes: Map<string, string>;
  views: Map<string, string>;
  triggers: Map<string, string>;
}

/**
 * Gives an open file every table, column and index that this build reads, and takes none away. A new file is
 * made in one piece: broken off on the way, it is as new as before.
 */
export async function completeSchema(connection: DatabaseConnection): Promise<void> {
  const isNew = connection.userVersion === 0;
  const [existing, definitions] = await Promise.all([readExisting(connection), readDefinitions(isNew)]);
  const changes = [...missingParts(definitions, existing), ...outdatedViews(existing), ...outdatedTriggers(existing)];
  if (changes.length || connection.userVersion !== schemaVersion) await change(connection, changes, isNew);
  const indexes = outdatedIndexes(definitions, existing);
  if (indexes.length) await replaceIndexes(connection, indexes);
}

async function change(connection: DatabaseConnection, changes: readonly Change[], isNew: boolean): Promise<void> {
  // A table may have to make way for a view while others refer to it.
  await connection.execute('PRAGMA foreign_keys = OFF');
  try {
    await connection.transaction('schema', async (txn) => {
      const refused = await apply(txn, changes);
      if (isNew && refused) throw new Error(`数据库创建过程中有 ${refused} 个SQL错误`);
      await txn.execute(`PRAGMA user_version = ${schemaVersion}`);
    });
  } finally {
    await connection.execute('PRAGMA foreign_keys = ON').catch(() => undefined);
  }
  console.log(`📊 数据库补全: ${connection.file}, ${changes.length} 项`);
}

/** They only make it faster: where there is no room for them, the till goes on with those that it has. */
async function replaceIndexes(connection: DatabaseConnection, indexes: readonly Change[]): Promise<void> {
  await connection.transaction('indexes', (txn) => txn.batch(indexes)).catch((error: unknown) => debugLog(`⚠️ 索引更新失败（不影响功能）: ${String(error)}`));
}

/** Adds the columns that the table lacks; what fails is told, and the statement that needs the column says the rest. */
export async function ensureColumns(executor: Executor, table: string, columns: Readonly<Record<string, string>>): Promise<void> {
  const present = await executor.query<{ name: string }>('SELECT lower(name) AS name FROM pragma_table_info(?)', [table]);
  const names = new Set(present.map(({ name }) => name));
  for (const [column, definition] of Object.entries(columns)) {
    if (names.has(column)) continue;
    await executor
      .execute(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`)
      .catch((error: unknown) => debugLog(`⚠️ 补列失败: ${table}.${column} → ${String(error)}`));
  }
}

async function readDefinitions(isNew: boolean): Promise<Definitions> {
  const [main, catering] = await Promise.allSettled([platform.assets.text(mainScript), platform.assets.text(cateringScript)]);
  if (main.status === 'rejected') {
    debugLog(`⚠️ 数据库自动补全异常: ${String(main.reason)}`);
    if (isNew) throw main.reason;
  }
  if (catering.status === 'rejected') debugLog(`⚠️ 餐饮表补全失败（不影响零售）: ${String(catering.reason)}`);
  const script = [main, catering].map((part) => (part.status === 'fulfilled' ? part.value : '')).join('\n');
  if (main.status === 'fulfilled') declareReferences(script);
  return parseSchemaDefinitions(script);
}

async function readExisting(executor: Executor): Promise<Existing> {
  const existing: Existing = { tables: new Map(), indexes: new Map(), views: new Map(), triggers: new Map() };
  const rows = await executor.query<{ type: string; name: string; detail: string }>(
    `SELECT type, lower(name) AS name,
      CASE type WHEN 'table' THEN (SELECT group_concat(("notnull" AND NOT pk) || lower(name), char(10)) FROM pragma_table_info(item.name)) ELSE sql END AS detail
    FROM sqlite_master AS item`,
  );
  for (const { type, name, detail } of rows) {
    if (type === 'table') existing.tables.set(name, new Map(detail.split('\n').map((column) => [column.slice(1), column.startsWith('1')])));
    else if (type === 'view') existing.views.set(name, detail);
    else if (type === 'trigger') existing.triggers.set(name, detail);
    else if (type === 'index') existing.indexes.set(name, detail);
  }
  return existing;
}

function missingParts(definitions: Definitions, { tables, indexes, views }: Existing): Change[] {
  const changes: Change[] = [];
  for (const [table, definition] of definitions) {
    const name = table.toLowerCase();
    if (views.has(name) || dishViews.has(name)) continue;
    const present = tables.get(name);
    if (present) changes.push(...missingColumns(table, definition, present), ...needlesslyRequired(table, definition, present));
    else changes.push({ sql: definition.createSql });
    changes.push(...definition.indexes.filter((sql) => !indexes.has(readIndex(sql).name)).map((sql) => ({ sql })));
  }
  return [...changes.filter(({ comesLast }) => !comesLast), ...changes.filter(({ comesLast }) => comesLast)];
}

function missingColumns(table: string, { columns }: TableDefinition, present: ReadonlyMap<string, boolean>): Change[] {
  return [...columns]
    .filter(([column]) => column !== 'id' && !present.has(column.toLowerCase()))
    .flatMap(([column, definition]) => {
      const add = `ALTER TABLE ${table} ADD COLUMN ${column}`;
      const filling = earlierRows[`${table}.${column}`];
      return [
        { sql: `${add} ${sanitizeColumnDefForAlter(definition)}`, otherwise: `${add} ${fallbackColumnDef(definition)}` },
        ...(filling ? [{ sql: filling, comesLast: true }] : []),
      ];
    });
}

/** What an earlier build wanted filled in, and this one may not know, would refuse its rows. */
const needlesslyRequired = (table: string, { columns }: TableDefinition, present: ReadonlyMap<string, boolean>): Change[] =>
  [...present]
    .filter(([column, isRequired]) => isRequired && !/\bNOT NULL\b/i.test(columns.get(column) ?? ''))
    .map(([column]) => ({ sql: `ALTER TABLE ${table} ALTER COLUMN "${column}" DROP NOT NULL` }));

/** An index can have gained columns since the file was made. */
function outdatedIndexes(definitions: Definitions, { indexes }: Existing): Change[] {
  return [...definitions.values()].flatMap((definition) =>
    definition.indexes.flatMap((sql) => {
      const { name, place } = readIndex(sql);
      const present = indexes.get(name);
      return present === undefined || present.endsWith(place) ? [] : [{ sql: `DROP INDEX ${name}` }, { sql }];
    }),
  );
}

function readIndex(sql: string): { name: string; place: string } {
  const [, name, place] = /EXISTS\s+(\w+)\s+(.*)/is.exec(sql)!;
  return { name: name!.toLowerCase(), place: place! };
}

function outdatedViews({ tables, views }: Existing): Change[] {
  return [...dishViews]
    .filter(([name, sql]) => views.get(name) !== sql)
    .flatMap(([name, sql]) => [
      ...(views.has(name) ? [{ sql: `DROP VIEW ${name}` }] : []),
      ...(tables.has(name) ? [{ sql: `DROP TABLE ${name}` }] : []),
      { sql },
    ]);
}

function outdatedTriggers({ triggers }: Existing): Change[] {
  const outdated = [...productTriggers].filter(([name, sql]) => triggers.get(name) !== sql);
  if (!outdated.length) return [];
  return [...outdated.flatMap(([name, sql]) => [{ sql: `DROP TRIGGER IF EXISTS ${name}` }, { sql }]), { sql: listEarlierCodes }];
}

/** Answers how many changes the database refused. */
async function apply(txn: Transaction, changes: readonly Change[]): Promise<number> {
  const results = await txn.attempt(changes);
  const refused = changes.flatMap(({ sql, otherwise }, index) => {
    const result = results[index]!;
    return 'error' in result ? [{ sql, otherwise, error: result.error }] : [];
  });
  const again = refused.filter(({ sql, otherwise }) => otherwise && otherwise !== sql);
  const retried = await txn.attempt(again.map(({ otherwise }) => ({ sql: otherwise! })));
  const mended = new Set(again.filter((_, index) => !('error' in retried[index]!)));
  const failed = refused.filter((change) => !mended.has(change));
  for (const { sql, error } of failed) debugLog(`⚠️ 数据库补全失败: ${sql.slice(0, 80)} → ${error.message}`);
  return failed.length;
}
