import type { Executor, Row } from '../../../database/executor';
import type { FieldList, RecordFields } from '../../../models/record-fields';
import type { DataSyncTypeName } from '../data-sync-type';
import type { SyncRun } from '../sync-run';
import type { ServerRow } from './page-reader';

export type Draft = Record<string, unknown>;

export interface Slice {
  /** The records about to be written, by their number; a rule may change or remove them. */
  drafts: Map<number, Draft>;
  /** The same records as the server sent them. */
  sources: ReadonlyMap<number, ServerRow>;
  /** The whole list that they are part of, where one was fetched. */
  list?: readonly ServerRow[];
  merchantId: number;
}

export interface SaveRule {
  /** The column that holds the record's number; `id` when absent. */
  key?: string;
  /** The server's name for it, where it has one of its own. */
  sentAs?: string;
  /** Field rules, on the server's own names. */
  fields?: (row: Draft) => void;
  /** What a new record gets in columns of which the server says nothing, and any record where it says that there is nothing. */
  defaults?: Draft;
  /** Columns that each sale moves. Where only they were written while the server's word was on its way, the rest of it holds. */
  figures?: readonly string[];
  /** Columns that name the same thing here as there: a record that the server lists under another number is recognised by them. */
  sameBy?: readonly string[];
  /** What people call it. It does not make two records one: it only tells whether an addition that nobody has answered can be there. */
  name?: string;
  /** Whether a record of this till can be recognised at all. */
  isAlive?: (local: Row) => boolean;
  /**
   * What a waiting change protects: the fields it speaks of, or the whole record with all that hangs on it.
   * Its fields when absent.
   */
  protects?: 'fields' | 'record';
  /** The record's properties: by them the server's names become columns, and a waiting change protects all columns of what it speaks of. */
  record?: Pick<RecordFields<FieldList>, 'columnsOf' | 'nameColumns'>;
  /** Records that changes waiting for other tables speak of; they are protected whole. */
  alsoUnsent?: (txn: Executor, ids: readonly number[]) => Promise<number[]>;
  /** One record a merchant, whatever number it has here or there. */
  single?: boolean;
  /** Further knowledge of this till, read and applied in the transaction that writes the slice. What it answers follows there, once that is written. */
  merge?: (slice: Slice, txn: Executor) => Promise<void | (() => Promise<void>)>;
  /** What becomes of a record that the server no longer has: deleted when absent. */
  absent?: 'delete' | 'keep' | 'off-sale';
  /** The column that marks such a record where it stays. */
  absentMark?: string;
  /** Whether an absent record may go at all. */
  mayGo?: (local: Row) => boolean;
  /** An empty list is not believed: nothing goes because of it. */
  neverEmpty?: boolean;
  /** Follows when the type has been written. */
  afterwards?: (run: SyncRun, rows: readonly ServerRow[]) => Promise<void>;
}

export type SaveRules = Partial<Record<DataSyncTypeName, SaveRule>>;
