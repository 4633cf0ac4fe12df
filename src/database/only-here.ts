import { platform } from '../platform';
import { DatabaseConnection } from './connection';
import { mainScript } from './schema-completion';

/** So the schema says above a table what of it no server could send again. */
const declaration = /^-- lies here alone as (\w+)(?: while (.+))?\nCREATE TABLE IF NOT EXISTS (\w+)/gm;

/** What of a merchant's file lies on this till alone: how many of each kind. */
export async function countOnlyHere(file: string): Promise<Record<string, number>> {
  const declared = [...(await platform.assets.text(mainScript)).matchAll(declaration)];
  const connection = await DatabaseConnection.open(file);
  try {
    const present = new Set((await connection.query<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'")).map(({ name }) => name));
    const counts: Record<string, number> = {};
    for (const [, kind, condition = 'true', table] of declared) {
      if (!present.has(table!)) continue;
      const [row] = await connection.query<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table} WHERE ${condition}`);
      if (row!.count) counts[kind!] = (counts[kind!] ?? 0) + row!.count;
    }
    return counts;
  } finally {
    await connection.close();
  }
}
