import { parseJson } from '../utils/json';

/** A column that names records of a table: one by its number, or several in JSON. */
export interface Reference {
  table: string;
  column: string;
  target: string;
  isJson: boolean;
}

/**
 * What names what, as the schema scripts declare it beside each column: "refers to products". A record whose id is
 * "numbered by the server" has a number of this till until the server has given it its own.
 */
class References {
  readonly numbered = new Set<string>();
  readonly all: Reference[] = [];
  private readonly byPlace = new Map<string, string>();
  /** By the column alone, where all tables agree: so it is read in what is no row of a table, such as the lines of an order. */
  private readonly byName = new Map<string, string | null>();

  constructor(script: string) {
    for (const [, table, body] of script.matchAll(/CREATE TABLE IF NOT EXISTS (\w+) \(\n(.*?)\n\)/gs)) {
      if (/^ *id .*-- numbered by the server/m.test(body!)) this.numbered.add(table!);
      for (const [, column, type, target] of body!.matchAll(/^ *(\w+) (\w+).*-- refers to (\w+)/gm)) this.add({ table: table!, column: column!, target: target!, isJson: type === 'TEXT' });
    }
  }

  targetOf(table: string, column: string): string | null {
    return this.byPlace.get(`${table}.${column}`) ?? this.byName.get(column) ?? null;
  }

  private add(reference: Reference): void {
    const { table, column, target } = reference;
    this.all.push(reference);
    this.byPlace.set(`${table}.${column}`, target);
    const known = this.byName.get(column);
    this.byName.set(column, known === undefined || known === target ? target : null);
  }
}

let references = new References('');

/** To be called with the schema when it has been read. */
export function declareReferences(script: string): void {
  references = new References(script);
}

export const isNumberedByServer = (table: string): boolean => references.numbered.has(table);

export const numberedTables = (): string[] => [...references.numbered];

export const referencesTo = (table: string): Reference[] => references.all.filter(({ target }) => target === table);

export type Renumber = (table: string, id: number) => number;

/**
 * A copy of `data` in which each number of a record is what `renumber` answers for it: its own, those in its columns, and
 * those in lists, in records within it and in JSON that was packed as text.
 */
export function mapReferences<T>(table: string, data: T, renumber: Renumber): T {
  const follow = (value: unknown, target: string | null): unknown => {
    if (typeof value === 'number') return target ? renumber(target, value) : value;
    if (typeof value === 'string') {
      if (target && /^[1-9]\d*$/.test(value)) return String(renumber(target, Number(value)));
      return /^[[{]/.test(value) ? packed(value, target) : value;
    }
    if (Array.isArray(value)) return value.map((item) => follow(item, target));
    if (typeof value !== 'object' || value === null || value instanceof Date) return value;
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, follow(item, name === 'id' ? target : references.targetOf(table, name))]));
  };
  /** A text in which nothing changes stays as it was written. */
  const packed = (text: string, target: string | null): string => {
    const value = parseJson(text);
    const mapped = JSON.stringify(follow(value, target));
    return mapped === JSON.stringify(value) ? text : mapped;
  };
  return follow(data, table) as T;
}

/** The records that a row of a table names, itself included. */
export function namedRecords(table: string, data: unknown): { table: string; id: number }[] {
  const named: { table: string; id: number }[] = [];
  mapReferences(table, data, (target, id) => {
    named.push({ table: target, id });
    return id;
  });
  return named;
}
