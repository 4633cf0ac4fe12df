import type { Transaction } from '../../../database/connection';
import type { JsonRecord } from '../../../models/read-json';
import type { SyncOperation } from '../../../models/sync-task';
import type { JsonObject } from '../../../utils/json';
import type { SyncRun } from '../sync-run';

export type ChangeData = Record<string, unknown>;

/** A queued change, ready to be sent: its data names the merchant of the run, and its member by phone and card. */
export interface Change {
  /** Its row in the queue. */
  id: number;
  operation: SyncOperation;
  data: ChangeData;
  /** It was sent before, and no answer came. */
  isRepetition: boolean;
}

export interface UploadRequest {
  /**
   * What the server is asked for. A record that is already there settles an `add`; one that is no longer
   * there settles a `delete`; an `update` is done only when the server says so.
   */
  kind: 'add' | 'update' | 'delete';
  /** Whether "there already" can be said of another till's record, as where both have handed out the same code: this one is not settled by it. */
  canBeAnother?: boolean;
  method?: 'POST' | 'PUT' | 'DELETE';
  /** Where the server takes this one, if not where it takes the others of its table. */
  path?: string;
  /** The `action` of the server's script; the path alone decides where there is none. */
  action?: string;
  /** Further parts of the query. */
  query?: Readonly<Record<string, unknown>>;
  body?: unknown;
}

/** `held`: why the change has to wait for a later run. */
export type Prepared = UploadRequest | { held: string } | null;

/** How one of the server's lists shows a record. */
export interface Listing {
  search: Readonly<Record<string, string>>;
  isIt: (row: JsonRecord) => boolean;
}

/** The same in each of these fields; nothing, however it is written, is the same as nothing. */
export const agreesIn =
  (data: ChangeData, ...names: readonly string[]) =>
  (row: JsonRecord): boolean =>
    names.every((name) => String(row[name] ?? '') === String(data[name] ?? ''));

export interface UploadRule {
  /** Null where the server takes no such change: it then stays on the till, and its row is done. */
  request(change: Change, run: SyncRun): Prepared | Promise<Prepared>;
  /** For scripts that do not heed that a request comes again: a new record that was sent before is looked for there first. */
  listing?(data: ChangeData): Listing | null;
  /** Words of a refused `add` which say that the record is there; the usual ones when absent. */
  existsWords?: readonly string[];
  /** Stands before the error where no proper answer came. */
  errorPrefix?: string | Partial<Record<SyncOperation, string>>;
  /**
   * Asked where the server says, by its `answer`, that it has a record already. Null where that can be the same one; else
   * why this one is not there, and whether it can go at once, by another number that it has been given.
   */
  mistaken?(change: Change, run: SyncRun, answer: JsonObject): Promise<{ reason: string; canGoAgain: boolean } | null>;
  /** What an accepted change means for the till, by the server's answer; stored together with the end of its row. A new record has its number from there by then. */
  accepted?(change: Change, txn: Transaction, answer: JsonObject): Promise<void>;
}

export type UploadRules = Readonly<Record<string, UploadRule>>;

/** What the server says of a record that it has already. */
export const recordExists: UploadRule['existsWords'] = ['已存在', 'duplicate', 'exists'];

/** Where a key of the server's record comes from. */
export interface Field {
  /** The keys of the change, the first that is there; the key itself when absent. */
  from?: readonly string[];
  /** What a new record gets where the change says nothing. */
  otherwise?: unknown;
  as?: (value: unknown) => unknown;
}

export type Fields = Readonly<Record<string, Field>>;

/** A whole record, as the server needs it for a new one. */
export function wholeRecord(data: ChangeData, fields: Fields): ChangeData {
  return Object.fromEntries(Object.entries(fields).map(([key, field]) => [key, valueOf(data, key, field) ?? field.otherwise ?? null]));
}

/** Only what the change speaks of: an update leaves every other field of the server's record as it is. */
export function changedFields(data: ChangeData, fields: Fields): ChangeData {
  const named = Object.entries(fields).filter(([key, { from = [key] }]) => from.some((source) => source in data));
  return Object.fromEntries(named.map(([key, field]) => [key, valueOf(data, key, field) ?? null]));
}

function valueOf(data: ChangeData, key: string, { from = [key], as }: Field): unknown {
  const value = first(...from.map((source) => data[source]));
  return as ? as(value) : value;
}

/** The first value that is there. */
export const first = (...values: unknown[]): unknown => values.find((value) => value !== undefined && value !== null) ?? null;

/** The usual three actions, each with the data as it was queued. */
export function byOperation(actions: Record<'INSERT' | 'UPDATE' | 'DELETE', string>, { deletion = (data) => data }: { deletion?: (data: ChangeData) => ChangeData } = {}): UploadRule['request'] {
  return ({ operation, data }) => {
    if (operation === 'INSERT') return { kind: 'add', action: actions.INSERT, body: data };
    if (operation === 'UPDATE') return { kind: 'update', action: actions.UPDATE, body: data };
    return { kind: 'delete', action: actions.DELETE, body: deletion(data) };
  };
}

/** Records that are only ever added: whatever the operation, the server is told of the record itself. */
export const alwaysAdd = (action: string): UploadRule['request'] => ({ data }) => ({ kind: 'add', action, body: data });
