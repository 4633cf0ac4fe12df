import { debugLog } from '../utils/debug-logger';

const writing = /\b(?:INSERT(?:\s+OR\s+\w+)?\s+INTO|REPLACE\s+INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(?:main\.)?"?(\w+)/i;

/** The table whose rows a statement writes. */
export const writtenTable = (sql: string): string | undefined => writing.exec(sql)?.[1]?.toLowerCase();

/** Tells whoever watches a table that its rows have been written, as soon as that is stored. */
export class TableWatch {
  private readonly watchers = new Set<{ tables: ReadonlySet<string>; changed: () => void }>();

  /** Answers how to end it. `changed` is called at once and often: it only notes that something has to be read anew. */
  watch(tables: readonly string[], changed: () => void): () => void {
    const watcher = { tables: new Set(tables), changed };
    this.watchers.add(watcher);
    return () => void this.watchers.delete(watcher);
  }

  /** Another merchant's file has taken the place of the last: everything in it is new. */
  tellAll(): void {
    for (const { changed } of this.watchers) tell(changed);
  }

  tell(written: ReadonlySet<string>): void {
    if (!written.size) return;
    for (const { tables, changed } of this.watchers) if ([...tables].some((table) => written.has(table))) tell(changed);
  }
}

/** What a watcher does wrong must not fail what was stored. */
function tell(changed: () => void): void {
  try {
    changed();
  } catch (error) {
    debugLog(`❌ ${String(error)}`);
  }
}
