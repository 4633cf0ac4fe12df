import type { JsonRecord } from './read-json';

/** Where a property of a record stands outside the program, and what becomes of it there. */
export interface FieldOptions<Value> {
  /** What is read where nothing stands; null when absent. */
  otherwise?: Value;
  /** The table's column, where it is not the key. Some values stand in two columns, which hold the same; some in none. */
  column?: string | readonly string[];
  /** Its name in the program's own JSON, where that is not the property's name in snake case. */
  key?: string;
  /** Where it is sought, in this order: in the columns, the key and the property's own name when absent. */
  names?: readonly string[];
  /** Whether an edit of the record writes it. */
  edited?: boolean;
  /** What is written where nothing is set; `otherwise` when absent. */
  unset?: Value | Stored;
  /** What the server takes it as: what an edit writes goes under its columns when absent, anything else stays here. */
  sent?: string | readonly string[];
}

export interface Field<Value = unknown> extends FieldOptions<Value> {
  /** Takes a value of whatever kind it came as; null where it cannot be one. */
  read: (value: unknown) => Value | null;
}

/** One property, by the reader of its kind. With `otherwise` it always holds something. */
export function field<Value>(read: Field<Value>['read'], options: FieldOptions<Value> & { otherwise: Value }): Field<Value>;
export function field<Value>(read: Field<Value>['read'], options?: FieldOptions<Value | null>): Field<Value | null>;
export function field<Value>(read: Field<Value>['read'], options?: FieldOptions<Value | null>): Field<Value | null> {
  return { ...options, read };
}

export type FieldList = Readonly<Record<string, Field>>;

export type RecordOf<Fields extends FieldList> = { [Name in keyof Fields]: Fields[Name] extends Field<infer Value> ? Value : never };

interface Place {
  name: string;
  key: string;
  columns: readonly string[];
  names: readonly string[];
  /** Those names that mean this property alone: another's column is not one of them. */
  ownNames: readonly string[];
  read: Field['read'];
  otherwise: unknown;
}

/**
 * All that is known of a record's properties, said once: reading and writing it, its row, what the server is told of it
 * and what a record of the server brings follow from the one list.
 */
export class RecordFields<Fields extends FieldList> {
  private readonly places: readonly Place[];
  private readonly nothing: Readonly<Record<string, unknown>>;

  constructor(private readonly fields: Fields) {
    const places = Object.entries(fields).map(([name, { read, otherwise = null, key = snakeCase(name), column = key, names }]) => {
      const columns = listOf(column);
      return { name, key, columns, names: names ?? [...new Set([...columns, key, name])], read, otherwise };
    });
    const owners = new Map(places.flatMap((place) => place.columns.map((column) => [column, place])));
    this.places = places.map((place) => ({ ...place, ownNames: place.names.filter((name) => (owners.get(name) ?? place) === place) }));
    this.nothing = Object.fromEntries(this.places.map(({ name, otherwise }) => [name, otherwise]));
  }

  /** From a row, from the server or from what the program itself saved. */
  fromJson(map: JsonRecord): RecordOf<Fields> {
    return this.read(map, this.places);
  }

  /** Rows of one query have the same columns: what none of them has is not sought in each. */
  fromRows(rows: readonly JsonRecord[]): RecordOf<Fields>[] {
    const [first] = rows;
    if (!first) return [];
    const places = this.places.map((place) => ({ ...place, names: place.names.filter((name) => name in first) })).filter(({ names }) => names.length);
    return rows.map((row) => this.read(row, places));
  }

  /** What holds nothing is left out. */
  toJson(record: RecordOf<Fields>): Record<string, unknown> {
    return Object.fromEntries(this.places.flatMap(({ name, key }) => (holdsNothing(record[name]) ? [] : [[key, record[name]]])));
  }

  /** The columns that an edit writes. */
  toRow(record: RecordOf<Fields>): Record<string, Stored> {
    return this.columns(record, ({ edited }) => edited === true);
  }

  /** A whole row, for a record that is new to the table: besides what an edit writes, all that holds something. */
  toNewRow(record: RecordOf<Fields>): Record<string, Stored> {
    return this.columns(record, ({ edited }, value) => edited === true || value !== null);
  }

  /** The columns of some properties alone, as a change of them writes. */
  columnsFor(changes: Partial<RecordOf<Fields>>): Record<string, Stored> {
    const row: Record<string, Stored> = {};
    for (const { name, columns, otherwise } of this.places) {
      const { unset = otherwise } = this.fields[name]!;
      if (changes[name] !== undefined) for (const column of columns) row[column] = stored(changes[name] ?? unset);
    }
    return row;
  }

  /** What the server takes, by its own names, each with the names under which a change has it. */
  sent(): Record<string, { from: readonly string[]; otherwise: Stored }> {
    return Object.fromEntries(
      this.places.flatMap(({ name, columns, names: from, otherwise }) => {
        const { edited, sent = edited ? columns : [] } = this.fields[name]!;
        return listOf(sent).map((key) => [key, { from, otherwise: stored(otherwise) }]);
      }),
    );
  }

  /** Has a record from elsewhere hold its values under the columns too, where it knows them by other names. */
  nameColumns(record: Record<string, unknown>): void {
    for (const { columns, ownNames } of this.places) {
      const missing = columns.filter((column) => record[column] === undefined);
      const name = missing.length && ownNames.find((other) => record[other] !== undefined);
      if (name) for (const column of missing) record[column] = record[name];
    }
  }

  /** The columns that a change speaks of when it has this name. */
  columnsOf(name: string): readonly string[] {
    return this.places.flatMap(({ ownNames, columns }) => (ownNames.includes(name) ? columns : []));
  }

  private columns(record: RecordOf<Fields>, isWritten: (field: Field, value: Stored) => boolean): Record<string, Stored> {
    const row: Record<string, Stored> = {};
    for (const { name, columns, otherwise } of this.places) {
      const field = this.fields[name]!;
      const { unset = otherwise } = field;
      const value = stored(record[name] ?? unset);
      if (isWritten(field, value)) for (const column of columns) row[column] = value;
    }
    return row;
  }

  private read(map: JsonRecord, places: readonly Place[]): RecordOf<Fields> {
    const record = { ...this.nothing };
    for (const { name, names, read } of places) {
      for (const other of names) {
        const value = map[other];
        const found = value === null || value === undefined ? null : read(value);
        if (found === null) continue;
        record[name] = found;
        break;
      }
    }
    return record as RecordOf<Fields>;
  }
}

type Stored = string | number | null;

const holdsNothing = (value: unknown): boolean => value === null || value === undefined || (Array.isArray(value) && !value.length);

function stored(value: unknown): Stored {
  if (holdsNothing(value)) return null;
  if (typeof value === 'boolean') return Number(value);
  return typeof value === 'object' ? JSON.stringify(value) : (value as Stored);
}

const listOf = (names: string | readonly string[]): readonly string[] => (typeof names === 'string' ? [names] : names);

const snakeCase = (name: string): string => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
