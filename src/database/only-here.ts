import { platform } from '../platform';
import { DatabaseConnection } from './connection';
import { DatabaseError } from './database-error';
import { completeSchema, mainScript } from './schema-completion';

/** So the schema says above a table what of it no server could send again. */
const declaration = /^-- lies here alone as (\w+)(?: while (.+))?\nCREATE TABLE IF NOT EXISTS (\w+)/gm;

/** What of a merchant's file lies on this till alone: how many of each kind, and of tables that can't be read. */
export async function countOnlyHere(file: string): Promise<Record<string, number>> {
  const declared = [...(await platform.assets.text(mainScript)).matchAll(declaration)];
  const connection = await DatabaseConnection.open(file);
  try {
    // An earlier version may have left it without what the conditions ask for.
    await completeSchema(connection);
    const counts: Record<string, number> = {};
    for (const [, kind, condition = 'true', table] of declared) {
      const rows = await connection.query<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table} WHERE ${condition}`).catch((error: unknown) => {
        if (error instanceof DatabaseError && error.trouble === 'damaged') return null;
        throw error;
      });
      const [name, count] = rows ? [kind!, rows[0]!.count] : ['unreadable', 1];
      if (count) counts[name] = (counts[name] ?? 0) + count;
    }
    return counts;
  } finally {
    await connection.close();
  }
}
