export type SqlValue = string | number | null | Uint8Array;

export interface SqlStatement {
  sql: string;
  args?: readonly SqlValue[];
}

/** Rows travel as plain arrays beside their column names: a large answer is then half as big. */
export interface SqlResult {
  columns: string[];
  rows: SqlValue[][];
  changes: number;
  lastInsertRowId: number;
}

export interface SqlFailure {
  error: { code: string; message: string };
}

export interface OpenedDatabase {
  connection: number;
  /** The schema version the file carries; 0 for a file that was just made. */
  userVersion: number;
}

export interface SqlitePlatform {
  /** Opens (or makes) a database of the till's own database folder by its bare file name. */
  open(file: string): Promise<OpenedDatabase>;
  close(connection: number): Promise<void>;
  /** Runs the statements in order and stops at the first that fails, which it throws. */
  run(connection: number, statements: readonly SqlStatement[]): Promise<SqlResult[]>;
  /** Runs every statement, whatever became of the ones before it. */
  attempt(connection: number, statements: readonly SqlStatement[]): Promise<(SqlResult | SqlFailure)[]>;
  /** Reads a large answer in slices, as it stood when the cursor was opened, without holding the connection. Blobs cannot be read so. */
  openCursor(connection: number, statement: SqlStatement): Promise<{ cursor: number; columns: string[] }>;
  /**
   * The next rows, an array of arrays in the JSON that SQLite itself writes: with many columns twice as fast as
   * value by value. Fewer rows than asked for are the last.
   */
  fetch(cursor: number, count: number): Promise<string>;
  closeCursor(cursor: number): Promise<void>;
  /** Files in the database folder, companions (-wal, -shm) left out. */
  list(): Promise<{ file: string; size: number }[]>;
  /** Size of one database file; 0 when there is none. */
  size(file: string): Promise<number>;
  /** Deletes a database that is not open, with its companion files. */
  remove(file: string): Promise<void>;
  /** Copies a database that no longer opens, with those of its tables that are found in it; neither is open. */
  copyFound(file: string, copy: string): Promise<void>;
  /**
   * Gives a database that is not open, with its companion files, a dated name under which only people look for it; answers
   * that name. Its successor, not open either, takes its place: at the latest when somebody next asks for a database.
   */
  setAside(file: string, successor: string): Promise<string>;
}
