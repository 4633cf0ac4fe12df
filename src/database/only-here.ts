import { platform } from '../platform';
import { DatabaseConnection } from './connection';
import { completeSchema, mainScript } from './schema-completion';

/** So the schema says above a table what of it no server could send again. */
const declaration = /^-- lies here alone as (\w+)(?: while (.+))?\nCREATE TABLE IF NOT EXISTS (\w+)/gm;

/** What of a merchant's file lies on this till alone: how many of each kind. */
export async function countOnlyHere(file: string): Promise<Record<string, number>> {
  const declared = [...(await platform.assets.text(mainScript)).matchAll(declaration)];
  const connection = await DatabaseConnection.open(file);
  try {
    // An earlier version may have left it without what the conditions ask for.
    await completeSchema(connection);
    const counts: Record<string, number> = {};
    for (const [, kind, condition = 'true', table] of declared) {
      const [row] = await connection.query<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table} WHERE ${condition}`);
      if (row!.count) counts[kind!] = (counts[kind!] ?? 0) + row!.count;
    }
    return counts;
  } finally {
    await connection.close();
  }
}
