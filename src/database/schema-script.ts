import { readList } from './schema-alter-utils';

export interface TableDefinition {
  createSql: string;
  /** Column name to definition, in the order of the script. */
  columns: Map<string, string>;
  indexes: string[];
}

/** Reads the tables of a schema script with their columns and indexes; what it cannot read it leaves out. */
export function parseSchemaDefinitions(script: string): Map<string, TableDefinition> {
  const text = script.replace(/--[^\n]*/g, '');
  const definitions = new Map<string, TableDefinition>();
  for (const match of text.matchAll(/CREATE\s+TABLE\s+IF\s+NOT\s+EXISTS\s+(\w+)\s*\(/gi)) {
    const opening = match.index + match[0].length - 1;
    const { clauses, end } = readList(text, opening);
    if (end === text.length) continue;
    definitions.set(match[1]!, { createSql: text.slice(match.index, end + 1), columns: columnsOf(clauses), indexes: [] });
  }
  for (const [statement, table] of text.matchAll(/CREATE\s+(?:UNIQUE\s+)?INDEX\s+IF\s+NOT\s+EXISTS\s+\w+\s+ON\s+(\w+)\s*\([^)]+\)/gi)) {
    definitions.get(table!)?.indexes.push(statement);
  }
  return definitions;
}

function columnsOf(clauses: readonly string[]): Map<string, string> {
  const columns = new Map<string, string>();
  for (const clause of clauses) {
    if (!clause || /^(UNIQUE|FOREIGN|CHECK|CONSTRAINT|PRIMARY)\b/i.test(clause)) continue;
    const [name] = /^\S+/.exec(clause)!;
    columns.set(name, clause.slice(name.length).trim().replace(/\s+/g, ' ') || 'TEXT');
  }
  return columns;
}
